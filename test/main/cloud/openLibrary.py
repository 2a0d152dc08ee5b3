"""Opens a cloud library without this program, from its published format alone, with Python's `cryptography`.

Takes JSON on standard input:
  label       the fixed text that binds every key to this kind of library
  keyFile     the text of the file "keys"
  password    or recoveryKey, as the writer has it
  file        a sealed file in base64, and the kind and id that name it
Prints the file's name in the cloud, a line end, and its content.
"""

import base64
import gzip
import json
import sys
import unicodedata

from cryptography.hazmat.primitives import hashes, hmac
from cryptography.hazmat.primitives.ciphers.aead import AESGCM
from cryptography.hazmat.primitives.kdf.hkdf import HKDF
from cryptography.hazmat.primitives.kdf.scrypt import Scrypt

ALPHABET = "0123456789ABCDEFGHJKMNPQRSTVWXYZ"


def hkdf(secret, salt, info):
    return HKDF(hashes.SHA256(), 32, salt, info.encode()).derive(secret)


def unwrap(key, wrapped, bound):
    nonce, sealed = (base64.b64decode(wrapped[part], validate=True) for part in ("iv", "ct"))
    return AESGCM(key).decrypt(nonce, sealed, bound.encode())


def data_key(order, key_file):
    """The key of all files, under the password or under the recovery key."""
    bound = f"{order['label']}:{key_file['libraryId']}:"
    if "password" in order:
        kdf = key_file["kdf"]
        password = unicodedata.normalize("NFKC", order["password"]).encode()
        key = Scrypt(base64.b64decode(kdf["salt"]), 32, kdf["N"], kdf["r"], kdf["p"]).derive(password)
        return unwrap(key, key_file["password"], bound + "password")
    number = 0
    for letter in order["recoveryKey"].replace("-", ""):
        number = number * 32 + ALPHABET.index(letter)
    recovery = key_file["recovery"]
    key = hkdf(number.to_bytes(20, "big"), base64.b64decode(recovery["salt"]), f"{order['label']} recovery")
    return unwrap(key, recovery, bound + "recovery")


def main():
    order = json.load(sys.stdin)
    key = data_key(order, json.loads(order["keyFile"]))
    file = order["file"]

    digest = hmac.HMAC(hkdf(key, b"", f"{order['label']} names"), hashes.SHA256())
    digest.update(f"{file['kind']}:{file['id']}".encode())
    name = f"{file['kind']}_{digest.finalize().hex()[:40]}"

    sealed = base64.b64decode(file["sealed"])
    if sealed[:4] != b"MLS1":
        sys.exit("not a sealed file")
    body = AESGCM(hkdf(key, b"", f"{order['label']} files")).decrypt(sealed[5:17], sealed[17:], name.encode())
    content = gzip.decompress(body) if sealed[4] & 1 else body
    sys.stdout.buffer.write(name.encode() + b"\n" + content)


main()
