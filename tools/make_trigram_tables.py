#!/usr/bin/env python3
"""Writes shapes/trigram_tables.inc: how rare each sequence of three letters is in ordinary words.

Run it only to change the table: the build uses the written file. It reads Debian's word lists:
  apt-get install wamerican wfrench wngerman wspanish witalian wdutch wportuguese wswedish wdanish
"""

import collections
import itertools
import pathlib
import re
import string
import unicodedata

OUTPUT = pathlib.Path(__file__).resolve().parent.parent / "shapes" / "trigram_tables.inc"
WORDS = pathlib.Path("/usr/share/dict")
LISTS = "american-english french ngerman spanish italian dutch portuguese swedish danish".split()

# Sequences of the classes 0 (common), 1 and 2 (rare). Ordinary words don't have the others, class 3.
SIZES = 4597, 1084, 2043

# Of names that hosts and files are called by, every sequence is ordinary.
JARGON = """www http https html xml xhtml css php asp jsp cgi sql mysql smtp pop imap ftp dns ssl ssh vpn rpm gmt
    mgmt mgr pdf jpg jpeg png gif txt linux unix bsd tv hq ltd""".split()

# What no count may change: the classes of all sequences in these words; and of those that begin with two
# letters, one for each third letter. "+" is any class but 3, "." any.
FIXED_WORDS = {
    "0": "the ing and strength xylophone zzz",
    "+": "ion ent tio abc zne nex",
    "3": "qzxwvkjq xqz jkq rzn kdz wvx zxj bzz zzt",
}
FIXED_ROWS = {
    "aa": "03222+++....11...11.......",
    "ee": "++++++++++++++++++++++++++",
    "qu": "03330332033333033233233313",
    "th": "+++++++++33++++++++++3+3+3",
    "xq": "33333333333333333333+33333",
    "zx": "33333333333333333333333333",
}


def words(path):
    """The words of a list without accents, cut at everything else that isn't a letter."""
    data = path.read_bytes()
    try:
        text = data.decode()
    except UnicodeDecodeError:
        text = data.decode("latin-1")
    text = unicodedata.normalize("NFD", text.lower())
    return set(re.findall("[a-z]+", re.sub("[\u0300-\u036f]", "", text)))


def sequences(word):
    return [word[i : i + 3] for i in range(len(word) - 2)]


def ranking():
    """All sequences, the most frequent first; every language weighs the same."""
    share = collections.Counter()
    for name in LISTS:
        counts = collections.Counter(s for word in words(WORDS / name) for s in sequences(word))
        total = counts.total()
        for sequence, count in counts.items():
            share[sequence] += count / total
    every = ("".join(s) for s in itertools.product(string.ascii_lowercase, repeat=3))
    return sorted(every, key=lambda s: (-share[s], s))


def classes():
    fixed = {s: "+" for name in JARGON for s in sequences(name)}
    fixed |= {a + b: c for a, row in FIXED_ROWS.items() for b, c in zip(string.ascii_lowercase, row) if c != "."}
    fixed |= {s: c for c, text in FIXED_WORDS.items() for word in text.split() for s in sequences(word)}

    ranked = ranking()
    known = [s for s in ranked if fixed.get(s, "3") != "3"]
    free = [s for s in ranked if s not in fixed]
    known = set(known + free[: sum(SIZES) - len(known)])

    result = {s: c for s, c in fixed.items() if c != "+"}
    rest = iter([s for s in ranked if s in known and s not in result])
    for number, size in enumerate(SIZES):
        have = sum(c == str(number) for c in result.values())
        result |= {s: str(number) for s in itertools.islice(rest, size - have)}
    return collections.defaultdict(lambda: "3", result)


def main():
    table = classes()
    with OUTPUT.open("w") as out:
        print("// Written by tools/make_trigram_tables.py: change that, not this.", file=out)
        print("// A line for each pair of first letters, a digit for each third letter.", file=out)
        for a, b in itertools.product(string.ascii_lowercase, repeat=2):
            row = "".join(table[a + b + c] for c in string.ascii_lowercase)
            print(f'"{row}"  // {a}{b}', file=out)


if __name__ == "__main__":
    main()
