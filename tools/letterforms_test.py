#!/usr/bin/env python3
"""Each form of letterforms.py is a whole mail that brings the letter to its reader."""

import email
import email.policy
import pathlib
import re
import subprocess
import sys
import tempfile

PROGRAM = pathlib.Path(__file__).with_name("letterforms.py")
LETTERS = [
    "Gruß aus Köln\nLiebe Jürgens,\n\nder Schlüssel liegt {unter|neben} der %4h Matte.\n\nBis bald",
    "Saturday\nHello, are you open on Saturday afternoon? It is for the <green> lamp.",
]


def shown(message):
    """All text of a mail, that of letters inside too."""
    parts = (part for part in message.walk() if part.get_content_maintype() == "text")
    return "\n".join(part.get_content() if not part.is_attachment() else "" for part in parts)


with tempfile.TemporaryDirectory() as folder:
    folder = pathlib.Path(folder)
    (folder / "letters").mkdir()
    for i, letter in enumerate(LETTERS):
        (folder / "letters" / f"{i}.txt").write_text(letter, encoding="utf-8")
    for output in "first", "second":
        subprocess.run([sys.executable, PROGRAM, folder / output, folder / "letters"], check=True)

    faults, mails = [], sorted((folder / "first").rglob("*.eml"))
    # Mailbox files hold many letters, and sources without any are told.
    head = "From a Mon\nFrom: a@a.example\nDate: Mon, 5 Feb 2024 10:00:00 +0000\nSubject: Saturday\n\n"
    (folder / "box").write_text("".join(f"{head}Are you open on Saturday {i}?\n\n" for i in range(9)))
    (folder / "empty").mkdir()
    for source, count in {"box": 9, "empty": 0, "missing": 0}.items():
        command = [sys.executable, PROGRAM, "-k", "copier", folder / f"of-{source}", folder / source]
        run = subprocess.run(command, stderr=subprocess.DEVNULL)
        if len(list((folder / f"of-{source}").rglob("*.eml"))) != count or (run.returncode == 0) != (count > 0):
            faults.append(f"{source}: wrong letters, or exit code {run.returncode}")
    for path in mails:
        name, raw = path.relative_to(folder / "first"), path.read_bytes()
        message = email.message_from_bytes(raw, policy=email.policy.default)
        text, head = shown(message), raw.partition(b"\n\n")[0].decode("utf-8", "replace")
        if not all(message[field] for field in ("Received", "From", "To", "Date", "Message-ID", "MIME-Version")):
            faults.append(f"{name} lacks a field")
        if re.search(r"\{\w*[|}]|%\d*[aAdhHnzZ]\b", head):
            faults.append(f"{name} has a template in its header")
        if path.parent.name != "copier" and not re.search(r"(?i)Saturday afternoon|\{unter\|neben\} der %4h", text):
            faults.append(f"{name} has lost the letter")
        if raw != (folder / "second" / name).read_bytes():
            faults.append(f"{name} differs from run to run")
    sys.exit("\n".join(faults) if faults else len(mails) < 200)
