#!/usr/bin/env python3
"""Writes core/charset_tables.inc, core/doublebyte_tables.inc and content/htmlentity_table.inc.

Run it only to change the tables: the build uses the written files. Published mappings come from Python's
codecs; the look-alikes of characters outside Windows-1252 from the Unicode character data and the rows below.
"""

import html.entities
import pathlib
import re
import unicodedata

ROOT = pathlib.Path(__file__).resolve().parent.parent
CORE = ROOT / "core"
HEADER = "// Written by tools/make_charset_tables.py: change that, not this.\n// clang-format off\n"

# What the rules of look_alike() don't give: an internal character and those that it stands for.
LOOK_ALIKES = {
    # Typographic punctuation, also where Windows-1252 has the character.
    "'": "\u0091\u0092‘’‛′‵ʹʻʼʽˈ",
    '"': "\u0093\u0094«»“”‟″‶ʺ",
    "-": "‐‑‒–—―−⁃",
    "<": "‹",
    ">": "›",
    "^": "ˆ",
    "~": "˜∼",
    "`": "ˋ",
    "/": "⁄∕",
    "\\": "∖",
    "|": "∣ǀ",
    "!": "ǃ",
    "*": "∗",
    ":": "∶ː",
    ";": "\u037e",
    ".": "․。｡",
    "_": "‗",
    # Every other space is found by its category.
    " ": "\u2028\u2029\u115f\u2800\u3164\uffa0",
    "´": "ˊ",
    "¯": "ˉ‾",
    "°": "˚",
    "·": "\u0387‧∙⋅",
    "•": "‣●▪◦",
    "£": "₤",
    # Letters whose diacritic has a near one in Windows-1252.
    "Ã": "ĀāĂ",
    "ã": "ă",
    "Õ": "Őő",
    "Û": "Ű",
    "û": "ű",
    "Š": "ŞȘ",
    "š": "şș",
    # Letters whose name or decomposition doesn't lead to a Latin one.
    "a": "ɑ",
    "e": "ǝə",
    "g": "ɡ",
    "i": "ıɩ",
    "k": "ĸ",
    "n": "ŉŋ",
    "s": "ʃ",
    "u": "ʊ",
    "y": "ɣ",
    "z": "ʒ",
    "E": "ƎƏ",
    "I": "Ɩ",
    "N": "Ŋ",
    "S": "Ʃ",
    "U": "Ʊ",
    "Y": "Ɣ",
    "Z": "Ʒ",
    "ß": "ẞβ",
    "µ": "μ",
}

# Letters of other scripts, and below each the internal character that it looks like.
SCRIPTS = [
    ("ΑΒΕΖΗΙΚΜΝΟΡΤΥΧϹ" "αγεηικνορςστυχωϲϳ",
     "ABEZHIKMNOPTYXC" "ayenikvopcotuxwcj"),
    ("АВЕЁЗІЇЈКМНОРСТУХЅҮӀԌԚԜҺ" "авгеёіїјкмнопрстухѕүӏԁԛԝһ",
     "ABEË3IÏJKMHOPCTYXSYIGQWH" "abreëiïjkmhonpctyxsyldqwh"),
    ("ՍՏԼՕ" "հյոսցզօ",
     "USLO" "hjnugqo"),
    ("ⲀⲂⲈⲌⲎⲒⲔⲘⲚⲞⲢⲤⲦⲨⲬ" "ⲁⲃⲉⲍⲏⲓⲕⲙⲛⲟⲣⲥⲧⲩⲭ",
     "ABEZHIKMNOPCTYX" "abezhikmnopctyx"),
    ("ᎠᎡᎢᎪᎫᎬᎳᎷᎻᏀᏃᏚᏙᏞᏟᏢᏦᏴ",
     "DRTAJEWMHGZSVLCPKB"),
    ("ᐯᑌᑎᑕᑭᒍᒪᔕᕼᖇᖴᗅᗞᗩᗪᗯᗰᗴᗷ᙭",
     "VUNCPJLSHRFADADWMEBX"),
    ("ꓐꓑꓓꓔꓖꓗꓙꓚꓜꓝꓟꓠꓡꓢꓣꓦꓧꓪꓫꓬꓮꓰꓲꓳꓴ",
     "BPDTGKJCZFMNLSRVHWXYAEIOU"),
]

LATIN_NAME = re.compile(
    r"(?!COMBINING|MODIFIER).*(?:LATIN|REGIONAL INDICATOR SYMBOL) (SMALL |CAPITAL |)LETTER "
    r"(SMALL CAPITAL |)(?:[A-Z-]{3,} )*([A-Z])(?: BAR| WITH .*)?")

# Characters that nobody sees, beside marks; those of them that are as wide as a letter are blanks above.
UNSEEN = [(0x81, 0x81), (0x8D, 0x8D), (0x8F, 0x90), (0x9D, 0x9D), (0xAD, 0xAD), (0x61C, 0x61C),
          (0x1160, 0x1160), (0x180E, 0x180E), (0x200B, 0x200F), (0x202A, 0x202E), (0x2060, 0x206F),
          (0xFEFF, 0xFEFF), (0xFFF0, 0xFFFC), (0x1BCA0, 0x1BCA3), (0x1D173, 0x1D17A)]


def by_hand():
    rows = {c: to for to, chars in LOOK_ALIKES.items() for c in chars}
    for letters, latin in SCRIPTS:
        assert len(letters) == len(latin)
        rows.update(zip(letters, latin))
    return rows


HAND = by_hand()


def look_alike(c):
    """The Windows-1252 character that c looks like, or None."""
    if c in HAND:
        return HAND[c]
    if ord(c) < 0x80 or c.encode("cp1252", "ignore"):
        return c
    if unicodedata.category(c) == "Zs":
        return " "
    # An accented letter is its base, or that with an accent; a full-width or otherwise styled character the
    # plain one.
    decomposed = unicodedata.decomposition(c).split()
    if decomposed and decomposed[0][0] != "<":
        base = look_alike(chr(int(decomposed[0], 16)))
        if not base or not base.isalpha():
            return None
        return accented(base, chr(int(decomposed[1], 16))) if len(decomposed) > 1 else base
    if decomposed:
        if decomposed[0] in ("<wide>", "<small>"):
            return look_alike(chr(int(decomposed[1], 16)))
        plain = unicodedata.normalize("NFKC", c)
        if "LIGATURE" in unicodedata.name(c) or "LATIN" in unicodedata.name(c):
            plain = plain[0]
        plain = plain.strip("().")  # of numbered and lettered list marks
        base = look_alike(plain) if len(plain) == 1 else None
        return base if base and base.isalnum() else None
    name = unicodedata.name(c, "")
    if "NEGATIVE CIRCLED" in name and unicodedata.digit(c, None) is not None:
        return str(unicodedata.digit(c))
    letter = LATIN_NAME.fullmatch(name)
    if letter:
        return letter[3] if letter[1] == "CAPITAL " or letter[1] + letter[2] == "" else letter[3].lower()
    return None


def accented(letter, mark):
    """The internal letter that an internal letter with a mark behind it looks like."""
    c = unicodedata.normalize("NFC", letter + mark)
    return look_alike(c) if c in HAND or (len(c) == 1 and c.encode("cp1252", "ignore")) else letter


def is_unseen(cp):
    return any(first <= cp <= last for first, last in UNSEEN) or unicodedata.category(chr(cp))[0] == "M"


def is_foreign(cp):
    """Whether it is a letter of a script other than Latin. Signs made of letters are none."""
    c = chr(cp)
    name = unicodedata.name(c, "")
    return (unicodedata.category(c)[0] == "L" and "LATIN" not in name and not name.startswith("MODIFIER")
            and cp >= 0x370 and not 0x2000 <= cp < 0x2C00 and not 0x1D000 <= cp < 0x1E000)


def ranges(name, is_member, may_join):
    """First and last characters of the ranges of members, which go on over what may join them."""
    found = []
    for cp in range(0x80, 0x20000):
        if is_member(cp):
            if found and all(map(may_join, range(found[-1] + 1, cp))):
                found[-1] = cp
            else:
                found += [cp, cp]
    return f"constexpr std::u32string_view {name} =\n    {literal(found, 'U')};\n"


def decode(codec, raw):
    """The first code point of raw, or None when the codec doesn't define it."""
    try:
        return ord(raw.decode(codec)[0])
    except UnicodeDecodeError:
        return None


def literal(code_points, prefix="u"):
    """A C++ string literal. What an editor would show badly or normalise away is escaped."""
    text = ""
    for cp in code_points:
        c = chr(cp)
        plain = (c.isprintable() and c not in '"\\' and not unicodedata.combining(c)
                 and unicodedata.bidirectional(c) not in ("R", "AL", "AN")
                 and unicodedata.normalize("NFC", c) == c)
        text += c if plain else "\\" + c if c in '"\\' else f"\\u{cp:04X}" if cp < 0x10000 else f"\\U{cp:08X}"
    return f'{prefix}"{text}"'


def single_byte(name, codecs, first):
    lines = [f"constexpr char16_t {name}[][{256 - first} + 1] = {{"]
    for codec in codecs:
        chars = [decode(codec, bytes([b])) if codec else None for b in range(first, 256)]
        lines.append(f"    {literal(0xFFFF if cp is None else cp for cp in chars)},  // {codec or 'none'}")
    return "\n".join(lines + ["};\n"])


def double_byte(name, pair, rows, first=0xA1, width=94, char="char16_t"):
    """A grid of characters: rows by lead byte from 0xA1, columns by second byte."""
    lines = [f"constexpr {char} {name}[] ="]
    for lead in range(0xA1, 0xA1 + rows):
        chars = [pair(lead, second) or 0xFFFD for second in range(first, first + width)]
        lines.append(f"    {literal(chars, 'u' if char == 'char16_t' else 'U')}")
    return "\n".join(lines) + ";\n"


def big5(lead, second):
    # Code page 950, but the extension in use for rows C6 and C7.
    extended = 0xC6A1 <= lead << 8 | second <= 0xC7F2
    return decode("big5hkscs" if extended else "cp950", bytes([lead, second]))


def ksx1001(lead, second):
    added_in_2002 = (lead, second) == (0xA2, 0xE8)
    return 0x327E if added_in_2002 else decode("cp949", bytes([lead, second]))


def gb18030():
    """The characters of four bytes, in ranges that stand in the order of Unicode."""
    lines, shift = ["constexpr Gb18030Range kGb18030[] = {"], None
    for place in range(39420):
        cp = decode("gb18030", bytes([0x81 + place // 12600, 0x30 + place // 1260 % 10,
                                      0x81 + place // 10 % 126, 0x30 + place % 10]))
        if shift != (shift := cp and cp - place):
            lines.append(f"    {{{place}, 0x{cp or 0:04X}}},")
    return "\n".join(lines + ["    {39420, 0x0000},", "};\n"])


def main():
    stands_for, known = {}, set()
    for cp in range(0x80, 0x20000):
        if 0xD800 <= cp < 0xE000:
            continue
        to = look_alike(chr(cp))
        if to and not is_unseen(cp) and (cp > 0xFF or chr(cp) in HAND):
            known.add(cp)
            stands_for.setdefault(to.encode("cp1252")[0], []).append(cp)
    lines = [HEADER, "// Internal bytes and the characters that they stand for. Up to U+00FF all others stand for",
             "// themselves.", "constexpr LookAlikes kLookAlikes[] = {"]
    for byte, chars in sorted(stands_for.items()):
        lines.append(f"    {{0x{byte:02X}, {literal(chars, 'U')}}},")
    lines.append("};\n")

    def is_free(cp):
        return unicodedata.category(chr(cp)) == "Cn"

    lines += ["// Letters of other scripts, also between those above: first and last of each range.",
              ranges("kForeignLetters", is_foreign, lambda cp: is_free(cp) or is_unseen(cp) or cp in known),
              "// Marks and what else has no width of its own, likewise.",
              ranges("kUnseen", is_unseen, is_free),
              "// Accents, and internal letters by turns without and with them.",
              "constexpr Accent kAccents[] = {"]
    for mark in map(chr, range(0x300, 0x370)):
        letters = [chr(b) for b in range(0x41, 0x7B) if chr(b).isalpha()]
        pairs = "".join(c + accented(c, mark) for c in letters if accented(c, mark) != c)
        if pairs:
            lines.append(f"    {{0x{ord(mark):04X}, {literal(pairs.encode('cp1252'))}}},")
    lines.append("};\n")
    lines.append("// Code points from byte 0x80 (ISO: 0xA0) on; U+FFFF: undefined.")
    lines.append(single_byte("kWindows", [f"cp125{n}" for n in (2, 0, 1, 3, 4, 5, 6, 7, 8)], 0x80))
    iso_parts = [None if n in (0, 12) else f"iso8859_{n}" for n in range(17)]
    lines.append(single_byte("kIso8859", iso_parts, 0xA0))
    lines.append(single_byte("kKoi8", ["koi8_r", "koi8_u"], 0x80))
    (CORE / "charset_tables.inc").write_text("\n".join(lines).rstrip() + "\n", encoding="utf-8")

    def euc(codec, prefix=b""):
        return lambda lead, second: decode(codec, prefix + bytes([lead, second]))

    parts = [
        HEADER + "// Lead byte by lead byte from 0xA1; U+FFFD: undefined.",
        double_byte("kBig5", big5, 0xF9 - 0xA0, 0x40, 0xFF - 0x40),
        double_byte("kGb2312", euc("gb2312"), 87),
        double_byte("kKsx1001", ksx1001, 94),
        double_byte("kJisx0208", euc("euc_jp"), 84),
        double_byte("kJisx0212", euc("euc_jp", b"\x8f"), 77),
        double_byte("kJisx0213Plane1", euc("euc_jis_2004"), 94, char="char32_t"),
        double_byte("kJisx0213Plane2", euc("euc_jis_2004", b"\x8f"), 94, char="char32_t"),
        gb18030(),
    ]
    (CORE / "doublebyte_tables.inc").write_text("\n".join(parts), encoding="utf-8")

    entities = [f'    {{"{name}", 0x{ord(text[0]):X}}},'
                for name, text in sorted(html.entities.html5.items())]
    (ROOT / "content/htmlentity_table.inc").write_text(
        "\n".join([HEADER, "constexpr Entity kHtmlEntities[] = {"] + entities + ["};\n"]), encoding="utf-8")


if __name__ == "__main__":
    main()
