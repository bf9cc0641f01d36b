#!/usr/bin/env python3
"""Puts honest letters into the forms that mail programs, web sites, firms and habits give them.

Mail at hand is seldom as broad as life: nobody writes to a list through a shop's contact form. What is learned
from such mail alone takes the traits of all other for signs of spam.

usage: letterforms.py [options] OUTPUT SOURCE...

SOURCEs are mailbox files, mails or plain texts (first line: the Subject), or folders of them. Each form gets a
folder in OUTPUT, in which a letter has the same number in every form: forms of one text belong together. What
programs and sites write stands in letterforms.txt.

  -n MOST   letters, chosen at random; without it all
  -f MOST   of these for each form, others for each; without it all
  -k WORD   only forms whose name has WORD; may be repeated
  -l        letters with links, too: else forms alone have them
  -s SEED   another seed: other letters, people, programs and dates
  -t        tells the names of the forms
"""

import base64
import copy
import datetime
import email
import email.header
import email.policy
import email.utils
import getopt
import html
import io
import itertools
import pathlib
import quopri
import random
import re
import string
import sys
import unicodedata
import uuid
import zipfile
import zlib

R = random.Random()  # seeded anew for each mail

SIGNS = {
    "a": string.ascii_letters + string.digits,
    "A": string.ascii_uppercase + string.digits,
    "z": string.ascii_lowercase + string.digits,
    "d": string.digits,
    "h": "0123456789abcdef",
    "H": "0123456789ABCDEF",
}
CHOICE = re.compile(r"\{((?:[^{}]|\{\w+\})*\|(?:[^{}]|\{\w+\})*)\}")


def some(template):
    """Draws what a template leaves to chance: {one|of these}, %4h, which is four of SIGNS["h"], and %n."""
    while CHOICE.search(template):
        template = CHOICE.sub(lambda m: R.choice(m[1].split("|")), template)
    template = re.sub(r"%(\d+)([aAzdhH])", lambda m: "".join(R.choices(SIGNS[m[2]], k=int(m[1]))), template)
    return re.sub("%n", lambda m: str(R.randint(1, 254)), template)


def one(words):
    return R.choice(words.split())


def guid():
    return str(uuid.UUID(int=R.getrandbits(128), version=4))


# --- What letterforms.txt tells ---


class Section:
    """Settings, then a header, an empty line and a text: all are templates."""

    def __init__(self, text):
        settings = re.match(r"(?:@.*\n(?:[ \t].*\n)*)*", text)[0]
        found = re.findall(r"@(\w+) ?((?:.*\n[ \t])*.*)", settings)
        self.settings = {name: re.sub(r"\n[ \t]", "\n", value) for name, value in found}
        head, _, self.text = ("\n" + text[len(settings) :].rstrip("\n")).partition("\n\n")
        self.head = head.strip("\n")


def read_sections():
    lines = pathlib.Path(__file__).with_suffix(".txt").read_text(encoding="utf-8").split("\n")
    text = "\n".join(line for line in lines if not re.match("# |#$", line))
    kinds = {}
    for kind, name, content in re.findall(r"(?m)^=== (\w+) (\S+)\n((?:(?!=== ).*\n)*)", text):
        kinds.setdefault(kind, {})[name] = Section(content)
    return kinds


KINDS = read_sections()
COMMON = KINDS["common"]["facts"]
LANGUAGES = {name: section.settings for name, section in KINDS["language"].items()}
FREQUENT_WORDS = {name: set(settings["frequent"].split()) for name, settings in LANGUAGES.items()}

# --- People ---


def ascii_of(text):
    for letter, written in zip("äöüßøæåł", "ae oe ue ss oe ae aa l".split()):
        text = text.replace(letter, written)
    return re.sub(r"[^\w.-]", "", unicodedata.normalize("NFD", text).encode("ascii", "ignore").decode())


class Person:
    def __init__(self, language):
        words = LANGUAGES[language]
        first, last, trade = (one(words[k]) for k in ("first", "last", "trades"))
        user, family = ascii_of(first.lower()), ascii_of(last.lower())
        self.name = f"{first} {last}"
        self.firm = some(f"{{{trade}-{family}|{family}-{trade}|{family}{trade}}}.{one(words['domains'])}")
        self.at_work = some(f"{{{user}|{user}.{family}|{user[0]}.{family}|info|office}}@{self.firm}")
        self.user = some(f"{{{user}.{family}|{user}{family}%2d|{family}.{user}%1d|{user[0]}{family}%4d}}")
        providers = words["mailboxes"] if R.random() < 0.6 else COMMON.settings["mailboxes"]
        self.at_home = f"{self.user}@{one(providers)}"


def titled(firm):
    return firm.split(".")[0].replace("-", " ").title()


def clock(time):
    return email.utils.format_datetime(time)


def header(text):
    return text if text.isascii() else email.header.Header(text, "utf-8", maxlinelen=72).encode()


def address(name, box):
    name = header(name)
    return f"{name} <{box}>" if re.fullmatch(r"[\w ?=-]*", name) else f'"{name}" <{box}>'


# --- Letters and their mails ---

PACIFIC = datetime.timezone(datetime.timedelta(hours=-8))
CLOCK_DIGITS = string.digits + string.ascii_uppercase + string.ascii_lowercase


class Letter:
    """A text, who writes it to whom, and what habits add."""

    def __init__(self, subject, text, number):
        self.subject, self.text, self.number = subject, text, number
        words = re.findall(r"\w+", text.lower())
        self.language = max(FREQUENT_WORDS, key=lambda k: sum(w in FREQUENT_WORDS[k] for w in words))

    def begin(self):
        """Draws the people and the hour."""
        self.writer, self.reader = Person(self.language), Person(self.language)
        self.box = self.reader.at_work.split("@")[0] + "@" + some("{%6z|office|mail}.example")
        self.to = some(f"{{{self.box}|{address(self.reader.name, self.box)}}}")
        self.zone = datetime.timezone(datetime.timedelta(hours=int(one(LANGUAGES[self.language]["zones"]))))
        later = datetime.timedelta(days=R.randrange(900), hours=R.gauss(13, 3), seconds=R.randrange(3600))
        self.now = datetime.datetime(2024, 1, 8, tzinfo=self.zone) + later
        self.more, self.files, self.old, self.logo = [], [], "", ""
        self.has_reverse_name, self.clock_error = True, 0
        return self

    def but(self, **changes):
        other = copy.copy(self)
        vars(other).update(changes)
        return other

    def with_fields(self, *fields):
        return self.but(more=[*self.more, *fields])

    def written(self, name):
        """What the writer's language says."""
        return some(LANGUAGES[self.language].get(name) or LANGUAGES["en"][name])


def queue_ids(now):
    """Servers build the ids of their queues from the clock, and filters know."""
    seconds, exim = int(now.timestamp()), ""
    while seconds:
        seconds, digit = divmod(seconds, 62)
        exim = CLOCK_DIGITS[digit] + exim
    utc = now.astimezone(datetime.timezone.utc)
    numbers = (utc.year - 1960) % 60, utc.month - 1, utc.day, utc.hour, utc.minute, utc.second
    return {
        "exim_id": some(f"{exim}-{{%5a-%2a|0000000%4a-%4a}}"),
        "sendmail_id": "".join(CLOCK_DIGITS[n] for n in numbers) + some("%2a%6d"),
        "google_id": some(f"%13z-%13zsm%8d%3z.%2d.{now.astimezone(PACIFIC):%Y.%m.%d.%H.%M.%S}"),
    }


class Mail:
    """A letter in a form. Its facts are what templates name in braces: those here, make_..., and settings."""

    def __init__(self, letter, form):
        self.letter, self.form, self.boundaries = letter, form, itertools.count()
        style = KINDS["style"].get(form.settings.get("style"), COMMON)
        self.head = form.head or style.head or COMMON.head
        self.settings = {**COMMON.settings, **LANGUAGES["en"], **LANGUAGES[letter.language], **style.settings}
        self.settings |= form.settings
        writer, reader, now = letter.writer, letter.reader, letter.now
        if "owner" in self.settings:  # of a site: the letter comes from a visitor
            box = some(f"{{info|info|contact|office|hello}}@{reader.firm}")
            self.letter = letter = letter.but(box=box, to=some(f"{{{box}|{address(reader.name, box)}}}"))
        place = one(self.settings["boxes"])
        box = {"home": writer.at_home, "firm": writer.at_work}.get(place, f"{writer.user}@{place}")
        ways = [way for name, way in KINDS["way"].items() if name.startswith(self.settings["way"])]
        self.way = R.choice([w for w in ways if re.search(w.settings.get("of", ""), f"{place} {box}")])
        self.settings = {**self.way.settings, **self.settings}
        ticks = int(now.timestamp() + 11644473597) * 10**7 + R.randrange(1000) * 10**4  # as Windows counts
        count = R.randint(16, 250)
        self.facts = {
            # who and what
            "name": writer.name,
            "address": box,
            "domain": box.split("@")[1],
            "firm": writer.firm,
            "company": titled(writer.firm),
            "reader": reader.name,
            "box": letter.box,
            "house": letter.box.split("@")[1],
            "site": reader.firm,
            "shop": titled(reader.firm),
            "topic": letter.subject,
            "text": letter.text,
            "more": "\n".join(letter.more),
            "language": letter.language,
            # when, and what is made of the clock
            "date": clock(now + datetime.timedelta(hours=letter.clock_error)),
            "when": clock(now),
            "utc": clock(now.astimezone(datetime.timezone.utc)),
            "pacific": clock(now.astimezone(PACIFIC)),
            "day": (now - datetime.timedelta(hours=9)).strftime(one(self.settings["days"]).replace("_", " ")),
            "seconds": str(int(now.timestamp())),
            "guid": guid(),
            **queue_ids(now),
            "count": f"{count:04X}",
            "count_before": f"{count - 1:04x}",
            "ticks_in_boundary": "%08X.%08X" % divmod(ticks, 2**32),
            "ticks_in_id": "%08x$%08x" % divmod(ticks, 2**32),
            "index": base64.b64encode(ticks.to_bytes(8, "big")[:6] + R.randbytes(16)).decode(),
        }

    def fact(self, name):
        """Drawn when first asked for, and the same from then on."""
        if name not in self.facts:
            made = getattr(self, "make_" + name, None)
            self.facts[name] = made() if made else self.fill(self.settings[name])
        return self.facts[name]

    def fill(self, template):
        return re.sub(r"\{(\w+)\}", lambda m: self.fact(m[1]), some(template))

    def make_from(self):
        name, box = re.fullmatch(r"(.*) <(.*)>", self.fill(self.settings["sender"])).groups()
        return f"{name} <{box}>" if "raw" in self.settings else address(name, box)

    def make_to(self):
        return self.fill(self.settings.get("to_group", "")) or self.letter.to or self.fact("from")

    def make_writer(self):
        return address(self.fact("name"), self.fact("address"))

    def make_subject(self):
        subject = self.fill(self.settings["headline"])
        return subject if "raw" in self.settings else header(subject)

    def make_path(self):
        return self.fill(self.way.head)

    def make_signed(self):
        key, signature = (base64_lines(R.randbytes(n), 70, "\n\t ") for n in (32, 256))
        return self.fill(
            "v=1; a=rsa-sha256; c=relaxed/{relaxed|simple}; d={signer};\n\ts={selector}; t={seconds};"
            "\n\th={From:To:Subject:Date:From|from:to:subject:date:message-id:mime-version:content-type};"
            f"\n\tbh={key};\n\tb={signature}"
        )

    def make_arrival(self):
        """What the reader's server writes on top: a server always writes in the same way."""
        ways = list(KINDS["arrival"].values())
        arrival = random.Random(self.letter.box).choice(ways)
        return self.fill(arrival.head if self.letter.has_reverse_name else arrival.text)

    def make_boundary(self):
        return self.fill(self.settings["boundaries"].replace("{part}", str(next(self.boundaries))))

    def several(self, kind, *parts):
        boundary = self.make_boundary()
        body = "".join(f"--{boundary}\n{p}\n" for p in parts)
        return f'Content-Type: multipart/{kind}; boundary="{boundary}"\n\n{body}--{boundary}--\n'

    def body(self):
        """The text, plain and as a page, as the form has them, with logo and files."""
        letter, encoding, charset = self.letter, self.fact("encoding"), self.fact("charset")
        text = self.fill(self.form.text or "{text}")
        page = some(self.settings["page"]) or letter.logo and self.settings["usual_page"]
        old = "\n".join("> " + line for line in letter.old.split("\n"))
        plain = f"{text}\n\n{self.fact('wrote')}\n{old}" if letter.old else text
        parts = (
            [part(f"text/plain; charset={charset}", plain, encoding)] if "only_page" not in self.settings else []
        )
        if page:
            self.facts["lines"] = self.lines(text)
            self.facts["logo"] = f'<br><img src="cid:{letter.logo}" alt="">' if letter.logo else ""
            self.facts["old"] = self.lines(letter.old)
            self.facts["quote"] = self.in_page(self.settings["quotes"]) if letter.old else ""
            parts.append(part(f"text/html; charset={charset}", self.in_page(page), encoding))
        body = self.several("alternative", *parts) if len(parts) > 1 else parts[0]
        if letter.logo:
            body = self.several("related", body, picture(letter.logo))
        return self.several("mixed", body, *letter.files) if letter.files else body

    def in_page(self, template):
        shown = {"text": in_html, **dict.fromkeys(("lines", "logo", "old", "quote"), str)}
        return re.sub(r"\{(\w+)\}", lambda m: shown.get(m[1], html.escape)(self.fact(m[1])), some(template))

    def lines(self, text):
        """Each line in a tag of its own, as editors write; quoted lines in a quotation."""
        line, out = some(self.settings["line"]), []
        for quoted, group in itertools.groupby(text.split("\n"), lambda t: t.startswith(">")):
            made = "\n".join(line.replace("{}", in_html(t.lstrip("> ") if quoted else t) or "<br>") for t in group)
            out.append(f'<blockquote type="cite">{made}</blockquote>' if quoted else made)
        return "\n".join(out)

    def __str__(self):
        content, _, body = self.body().partition("\n\n")
        self.facts["content"] = content
        head = self.fill("{arrival}\n" + self.head)
        if "raw" in self.settings:
            head = head.encode(self.fact("charset"), "replace").decode("utf-8", "surrogateescape")
        return re.sub(r"\n{2,}", "\n", head).strip() + "\n\n" + body


def in_html(text):
    text = html.escape(text, quote=False).replace("\n", "<br>\n")
    return re.sub(r"https?://[^\s<>]+[\w/]", lambda m: f'<a href="{m[0]}">{m[0]}</a>', text)


def base64_lines(data, width=76, by="\n"):
    text = base64.b64encode(data).decode()
    return by.join(text[i : i + width] for i in range(0, len(text), width))


def part(kind, content, encoding="base64", *fields):
    if isinstance(content, str):
        content = content.encode(re.search(r'charset="?([\w-]+)|$', kind)[1] or "utf-8", "replace")
    if encoding == "8bit":  # a mail is written as UTF-8 in the end: what isn't has to come through
        encoding, body = "7bit" if content.isascii() else "8bit", content.decode("utf-8", "surrogateescape")
    else:
        body = quopri.encodestring(content).decode() if encoding == "quoted-printable" else base64_lines(content)
    return "\n".join([f"Content-Type: {kind}", f"Content-Transfer-Encoding: {encoding}", *fields, "", body, ""])


# --- Files ---


def attached(name, kind, content):
    return part(f'{kind}; name="{name}"', content, "base64", f'Content-Disposition: attachment; filename="{name}"')


def picture(name):
    """A logo of some coloured bars, which the page calls by this name."""
    width, height, bars = R.randint(60, 300), R.randint(20, 120), [R.randbytes(3) for _ in range(8)]
    rows = zlib.compress((b"\0" + b"".join(bars[x * 8 // width] for x in range(width))) * height)
    size = width.to_bytes(4, "big") + height.to_bytes(4, "big") + b"\x08\x02\0\0\0"
    png = b"\x89PNG\r\n\x1a\n"
    for kind, data in (b"IHDR", size), (b"IDAT", rows), (b"IEND", b""):
        png += len(data).to_bytes(4, "big") + kind + data + zlib.crc32(kind + data).to_bytes(4, "big")
    return part(
        'image/png; name="logo.png"', png, "base64", f"Content-ID: <{name}>", "Content-Disposition: inline"
    )


def pdf(text):
    lines = re.sub(rb"[\\()]", rb"\\\g<0>", text.encode("cp1252", "replace")).replace(b"\n", b") Tj T*\n(")
    page = zlib.compress(b"BT /F1 11 Tf 14 TL 50 780 Td\n(" + lines + b") Tj ET")
    objects = [
        b"<</Type/Catalog/Pages 2 0 R>>",
        b"<</Type/Pages/Kids[3 0 R]/Count 1>>",
        b"<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Resources<</Font<</F1 5 0 R>>>>/Contents 4 0 R>>",
        b"<</Length %d/Filter/FlateDecode>>\nstream\n%s\nendstream" % (len(page), page),
        b"<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>",
    ]
    out, places = b"%PDF-1.5\n%\xe2\xe3\xcf\xd3\n", b""
    for i, content in enumerate(objects, 1):
        places += b"%010d 00000 n \n" % len(out)
        out += b"%d 0 obj\n%s\nendobj\n" % (i, content)
    end = b"xref\n0 6\n0000000000 65535 f \n%strailer\n<</Size 6/Root 1 0 R>>\nstartxref\n%d\n%%%%EOF\n"
    return out + end % (places, len(out))


def zipped(files):
    out = io.BytesIO()
    with zipfile.ZipFile(out, "w", zipfile.ZIP_DEFLATED) as archive:
        for name, content in files.items():
            archive.writestr(zipfile.ZipInfo(name, (2025, 3, 4, 10, 20, 30)), content, zipfile.ZIP_DEFLATED)
    return out.getvalue()


def docx(text):
    start, office = '<?xml version="1.0" encoding="UTF-8"?>\n', "http://schemas.openxmlformats.org"
    document, types = "officedocument.wordprocessingml.document", "application/vnd.openxmlformats-"
    lines = "".join(f"<w:p><w:r><w:t>{line}</w:t></w:r></w:p>" for line in html.escape(text).split("\n"))
    files = {
        "[Content_Types].xml": f"""<Types xmlns="{office}/package/2006/content-types">
<Default Extension="rels" ContentType="{types}package.relationships+xml"/>
<Override PartName="/word/document.xml" ContentType="{types}{document}.main+xml"/></Types>""",
        "_rels/.rels": f"""<Relationships xmlns="{office}/package/2006/relationships">
<Relationship Id="rId1" Type="{office}/officeDocument/2006/relationships/officeDocument"
Target="word/document.xml"/></Relationships>""",
        "word/document.xml": f"""<w:document xmlns:w="{office}/wordprocessingml/2006/main">
<w:body>{lines}</w:body></w:document>""",
    }
    return zipped({name: start + content for name, content in files.items()})


RUSSIAN = "Перед первым включением прочитайте руководство. Храните прибор в сухом месте.\r\n"
CHINESE = "首次使用前请阅读说明书。请将设备存放在干燥处。\r\n"
FILES = {  # name, type, content
    "pdf": lambda l: ("{scan%3d|letter|%8d|document|plan}.pdf", "application/{pdf|octet-stream}", pdf(l.text)),
    "docx": lambda l: ("{letter|minutes|CV|list}.docx", "application/{msword|octet-stream}", docx(l.text)),
    "zip": lambda l: ("{photos|plans}.zip", "application/{zip|x-zip-compressed}", zipped({"letter.txt": l.text})),
    "csv": lambda l: ("export%3d.csv", "text/csv", some("%5d;%3d.%2d;2025-0%1d-1%1d\r\n" * 60)),
    "xml": lambda l: ("invoice.xml", "application/xml", f"<Invoice><Note>{html.escape(l.text)}</Note></Invoice>"),
    "card": lambda l: ("card.vcf", "text/vcard", f"BEGIN:VCARD\nVERSION:3.0\nFN:{l.writer.name}\nEND:VCARD\n"),
    "page": lambda l: (
        "report.html",
        "text/html",
        f"<html><body><h1>{l.number}</h1>{in_html(l.text)}</body></html>",
    ),
    "russian": lambda l: ("readme_ru.txt", "text/plain; charset=windows-1251", RUSSIAN * R.randint(4, 30)),
    "chinese": lambda l: ("readme_cn.txt", "text/plain; charset=gb2312", CHINESE * R.randint(4, 30)),
    "binary": lambda l: ("settings.dat", "text/plain", R.randbytes(12000)),
}


def with_file(kind):
    def add(letter):
        name, type_, content = FILES[kind](letter)
        return letter.but(files=[*letter.files, attached(some(name), some(type_), content)])

    return add


# --- Habits: what people do, whatever program they use ---


def with_link(letter):
    words = [ascii_of(w.lower()) for w in re.findall(r"\w{3,}", letter.subject)[:7]]
    link = some(one(COMMON.settings["links"])).replace("TOPIC", "-".join(filter(None, words)) or "news")
    text = letter.text
    return letter.but(text=R.choice([f"{text}\n\n{link}", f"{link}\n\n{text}", f"{text} {link}"]))


def urgent(letter):
    outlook = "X-Priority: 1 (Highest)\nX-MSMail-Priority: High\nImportance: High"
    return letter.with_fields(R.choice([outlook, "Importance: high\nX-Priority: 1", "X-Priority: 2 (High)"]))


def name_in_capitals(letter):
    writer = copy.copy(letter.writer)
    first, last = writer.name.split(" ", 1)
    writer.name = R.choice([writer.name.upper(), f"{last.upper()} {first}", f"{first} {last.upper()}"])
    return letter.but(writer=writer)


def recipients_hidden(letter):
    return letter.but(to=some("{undisclosed-recipients:;|undisclosed-recipients: ;|Undisclosed recipients:;}"))


def to_many(letter):
    people = [Person(letter.language) for _ in range(R.randint(3, 25))]
    return letter.but(to=",\n\t".join([letter.to, *(address(p.name, p.at_home) for p in people)]))


def thread(letter, most=3):
    identity = f"<{{%20d.%6d|CA%48a|%32H}}@{{{letter.writer.firm}|mail.gmail.com}}>"
    past = [some(identity) for _ in range(R.randint(1, most))]
    return letter.with_fields("References: " + "\n ".join(past), f"In-Reply-To: {past[-1]}")


def answer(letter):
    """The second half of the text is what the first half answers: no word is added."""
    lines = letter.text.split("\n")
    middle = max(1, len(lines) // 2)
    text, old = ("\n".join(half).strip() for half in (lines[:middle], lines[middle:]))
    subject = f"{one('Re Re RE AW Aw SV Odp R')}: {letter.subject}"
    return thread(letter.but(text=text, old=old or letter.subject, subject=subject))


def answer_between_lines(letter):
    paragraphs = re.split(r"\n\s*\n", letter.text)
    for i in range(0, len(paragraphs) - 1, 2):
        paragraphs[i] = re.sub("(?m)^", "> ", paragraphs[i])
    return thread(letter.but(text="\n\n".join(paragraphs), subject=f"{one('Re Re RE AW')}: {letter.subject}"))


def answer_to_old_letter(letter):
    """Who looks for an address answers an old letter: its subject and thread are those of long ago."""
    return thread(letter.but(subject=f"Re: {letter.subject}"), 12)


def forwarded(letter):
    head = [
        f"{letter.written('From')}: {letter.reader.name} <{letter.reader.at_home}>",
        f"{letter.written('Subject')}: {letter.subject}",
    ]
    text = "\n".join(["---------- Forwarded message ---------", *head, "", "", letter.text])
    return letter.but(subject=f"{one('Fwd Fwd WG FW Tr')}: {letter.subject}", text=text)


def signature(letter):
    writer = letter.writer
    lines = [
        writer.name,
        titled(writer.firm),
        some("{Tel.|T|Phone|M} +%2d %3d %7d"),
        some(f"{{www.{writer.firm}|https://www.{writer.firm}|{writer.at_work}}}"),
    ]
    line = some("{-- |--||______________}")
    return letter.but(text="\n".join([letter.text, "", line, *lines[: R.randint(2, 4)]]))


def logo(letter):
    return signature(letter).but(logo=some("{image001.png@01DB%4H.%8H|logo.png|ii_%16z|part1.%8a.%8a@%8z.com}"))


def disclaimer(letter):
    letter = signature(letter)
    return letter.but(text=f"{letter.text}\n\n{letter.written('disclaimer')}")


def warned_of(letter):
    """The reader's house warns of strangers."""
    warning = letter.written("warning")
    return letter.but(subject=some("{[EXTERNAL] |[EXT] ||}") + letter.subject, text=f"{warning}\n\n{letter.text}")


def checked_for_viruses(letter):
    return letter.but(text=f"{letter.text}\n\n-- \n{letter.written('checked')}")


def short(letter):
    sentences = re.split(r"(?<=[.!?])\s+", re.sub(r"\s+", " ", letter.text))
    return letter.but(text=" ".join(sentences[: R.randint(1, 2)])[:160])


def cut(letter):
    """To 18 to 45 words."""
    return letter.but(text=re.match(r"\s*(?:\S+\s*){1,%d}" % R.randint(18, 45), letter.text)[0].rstrip())


def letter_attached(letter):
    name = 'message/rfc822; name="letter.eml"\nContent-Disposition: attachment; filename="letter.eml"'
    return letter.but(text=letter.text.partition("\n")[0], files=[f"Content-Type: {name}\n\n{by_program(letter)}"])


def away(letter):
    fields = some("Auto-Submitted: auto-replied\n{Precedence: bulk|X-Auto-Response-Suppress: All}").split("\n")
    return thread(letter.but(subject=f"{letter.written('away')}: {letter.subject}"), 1).with_fields(*fields)


HABITS = {
    "link": with_link,
    "urgent": urgent,
    "name-in-capitals": name_in_capitals,
    "recipients-hidden": recipients_hidden,
    "to-oneself-others-hidden": lambda l: l.but(to=""),
    "to-many": to_many,
    "clock-wrong": lambda l: l.but(clock_error=R.choice([-26, -9, -2, 1, 2, 7])),
    "foreign-name": lambda l: l.but(writer=Person(one("de fr es pt pl sv"))),
    "without-reverse-name": lambda l: l.but(has_reverse_name=False),
    "answer": answer,
    "answer-between-lines": answer_between_lines,
    "answer-to-old-letter": answer_to_old_letter,
    "forwarded": forwarded,
    "signature": signature,
    "logo": logo,
    "disclaimer": disclaimer,
    "warned-of": warned_of,
    "checked-for-viruses": checked_for_viruses,
    "in-capitals": lambda l: l.but(text=l.text.upper(), subject=l.subject.upper()),
    "without-subject": lambda l: l.but(subject=""),
    "short": short,
    "cut": cut,
    "letter-attached": letter_attached,
    "away": away,
    **{f"file-{kind}": with_file(kind) for kind in FILES},
}

# What proves nothing alone and little together: people who write in haste, to many, or as they always did.
ODD = """urgent name-in-capitals recipients-hidden to-oneself-others-hidden without-reverse-name clock-wrong
    cut""".split()

# --- Forms ---


def in_form(section):
    return lambda letter: str(Mail(letter, section))


def by_program(letter):
    """As often as people use them."""
    programs = list(KINDS["program"].values())
    return str(Mail(letter, R.choices(programs, [int(p.settings.get("share", 1)) for p in programs])[0]))


def by_pc(letter):
    """Programs on PCs tell more of where a letter comes from than others."""
    name = one("outlook-on-a-pc outlook-on-a-pc windows-live-mail em-client thunderbird-html")
    return str(Mail(letter, KINDS["program"][name]))


def from_site(letter):
    return str(Mail(letter, R.choice(list(KINDS["site"].values()))))


def several_habits(letter):
    for name in R.sample([*ODD, "link", "logo", "disclaimer", "answer", "file-pdf"], R.randint(2, 4)):
        letter = HABITS[name](letter)
    return by_program(letter)


def passed_on(letter):
    """By another address of the reader, which has to rewrite the envelope."""
    reader, host, house = letter.reader, f"mail.{letter.reader.firm}", letter.box.split("@")[1]
    mail = by_program(letter.but(box=reader.at_work, to=reader.at_work))
    top = some(
        f"Return-Path: <SRS0=%4a=%2A={letter.writer.firm}=%6z@{reader.firm}>\n"
        f"Received: from {host} ({host} [78.46.%n.%n])\n"
        f"\tby mx.{house} (Postfix) with ESMTPS id %10H\n\tfor <{letter.box}>; {clock(letter.now)}\n"
    )
    return top + mail.partition("\n")[2]


def invitation(letter):
    start = letter.now + datetime.timedelta(days=R.randint(1, 20))
    lines = {
        "BEGIN": "VCALENDAR",
        "METHOD": "REQUEST",
        "PRODID": some("{-//Google Inc//Google Calendar 70.9054//EN|Microsoft Exchange Server 2010}"),
        "VERSION": "2.0\nBEGIN:VEVENT",
        f"ORGANIZER;CN={letter.writer.name}": f"mailto:{letter.writer.at_work}",
        "UID": guid(),
        "SUMMARY": letter.subject,
        "DESCRIPTION": re.sub(r"([\\;,])", r"\\\1", letter.text).replace("\n", "\\n"),
        "DTSTART": f"{start:%Y%m%dT%H0000Z}",
        "DTEND": f"{start:%Y%m%dT%H4500Z}",
        "DTSTAMP": f"{letter.now:%Y%m%dT%H%M%SZ}\nEND:VEVENT\nEND:VCALENDAR\n",
    }
    event = re.sub(r"(.{70})(?=.)", "\\1\n ", "\n".join(f"{name}:{value}" for name, value in lines.items()))
    return by_program(letter.but(files=[part("text/calendar; charset=UTF-8; method=REQUEST", event)]))


def scanned(letter):
    """By a copier in the reader's house."""
    return in_form(KINDS["service"]["copier"])(with_file("pdf")(letter))


FORMS = {
    **{name: in_form(section) for kind in ("program", "site", "service") for name, section in KINDS[kind].items()},
    **{f"any-{name}": lambda letter, habit=habit: by_program(habit(letter)) for name, habit in HABITS.items()},
    **{f"pc-{name}": lambda letter, habit=HABITS[name]: by_pc(habit(letter)) for name in ODD},
    **{f"pc-link-{name}": lambda letter, habit=HABITS[name]: by_pc(habit(with_link(letter))) for name in ODD},
    "several-habits": several_habits,
    **{f"site-{name}": lambda letter, habit=HABITS[name]: from_site(habit(letter)) for name in ("short", "cut")},
    "passed-on": passed_on,
    "invitation": invitation,
    "copier": scanned,
}

# --- Letters ---


def read_letter(raw):
    """Subject and text of a mail or a plain text, without what it quotes and what stands below."""
    message = email.message_from_bytes(raw, policy=email.policy.default)
    subject, _, text = raw.decode("utf-8", "replace").partition("\n")
    if message["From"] and message["Date"]:
        body = message.get_body(("plain",))
        subject, text = message["Subject"] or "", body.get_content() if body else ""
    text = re.split(r"\n(?:-- ?|_{20,}|-+ ?Original.*)\n", text.replace("\r", ""))[0]
    text = re.sub(r"(?m)^>.*\n?|^(On|Am|At|Le|El) .*(\n.*)?(wrote|schrieb|écrit|escribió) ?:$", "", text)
    subject = re.sub(r"(?i)^((re|fwd?|aw|wg): *|\[.*?\] *)+", "", re.sub(r"\s+", " ", subject))
    return subject.strip()[:100], re.sub(r"\n{3,}", "\n\n", text).strip()


def messages_in(file):
    """The file, and where in it each message begins and ends. In mailbox files an empty line parts them."""
    starts = [0]
    with file.open("rb") as content:
        if content.read(5) == b"From ":
            starts += (5 + m.end() for m in re.finditer(rb"\n\r?\n(?=From )", content.read()))
    return [(file, start, end) for start, end in zip(starts, [*starts[1:], None])]


def files_in(source):
    files = [source] if source.is_file() else [f for f in source.rglob("*") if f.is_file()]
    return files or sys.exit(f"{source} {'has no file' if source.exists() else 'does not exist'}")


def read_letters(sources, most, with_links):
    files = sorted(f for source in sources for f in files_in(pathlib.Path(source)))
    messages = [message for file in files for message in messages_in(file)]
    R.shuffle(messages)
    seen, letters = set(), []
    for file, start, end in messages:
        with file.open("rb") as content:
            content.seek(start)
            raw = content.read(end - start if end else -1)
        try:
            subject, text = read_letter(raw)
        except (LookupError, ValueError, AttributeError):
            continue  # what nobody can read isn't worth a letter
        unfit = not 20 <= len(text) <= 5000 or re.search("[\u0370-\u1fff\u3000-\uffff]{3}", text)  # other scripts
        if unfit or text in seen or not with_links and re.search(r"://|www\.", text):
            continue
        seen.add(text)
        letters.append(Letter(subject, text, len(letters) + 1))
        if len(letters) == most:
            break
    return letters


def main():
    try:
        options, names = getopt.gnu_getopt(sys.argv[1:], "n:f:k:ls:t")
    except getopt.GetoptError as error:
        sys.exit(f"{error}\n\n{__doc__}")
    chosen, words = dict(options), [value for option, value in options if option == "-k"]
    forms = {name: form for name, form in FORMS.items() if not words or any(w in name for w in words)}
    if "-t" in chosen:
        sys.exit("\n".join(forms))
    if len(names) < 2:
        sys.exit(__doc__)
    seed = chosen.get("-s", "1")
    R.seed(seed)
    letters = read_letters(names[1:], int(chosen.get("-n", 0)), "-l" in chosen)
    if not letters:
        sys.exit("no letter fits: those with links need -l, and all 20 to 5,000 characters in Latin script")
    for name, form in forms.items():
        folder = pathlib.Path(names[0], name)
        folder.mkdir(parents=True, exist_ok=True)
        R.seed(f"{seed} {name}")
        for letter in R.sample(letters, min(int(chosen.get("-f", len(letters))), len(letters))):
            R.seed(f"{seed} {name} {letter.number}")
            mail = form(copy.copy(letter).begin())
            (folder / f"{letter.number:05}.eml").write_bytes(mail.encode("utf-8", "surrogateescape"))
    print(f"{len(letters)} letters in {len(forms)} forms")


if __name__ == "__main__":
    main()
