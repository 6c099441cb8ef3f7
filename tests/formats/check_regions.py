"""Reads the regions of the WAV files that exchange.sh got, chunk by chunk, and says where they aren't as expected."""
import struct
import sys


def chunks(data):
    while data:
        name, size = struct.unpack_from("<4sI", data)
        assert 8 + size <= len(data), f"{name} reaches beyond its end"
        yield name, data[8 : 8 + size]
        data = data[8 + size + size % 2 :]


def read(data):
    (name, riff), = chunks(data)
    assert (name, riff[:4]) == (b"RIFF", b"WAVE")
    cues, texts, loops = {}, {}, []
    for name, body in chunks(riff[4:]):
        if name == b"cue ":
            count, = struct.unpack_from("<I", body)
            assert len(body) == 4 + 24 * count
            for cue, _, chunk, _, _, start in struct.iter_unpack("<II4sIII", body[4:]):
                assert chunk == b"data" and cue not in cues
                cues[cue] = start
        elif name == b"LIST" and body[:4] == b"adtl":
            for kind, text in chunks(body[4:]):
                cue, = struct.unpack_from("<I", text)
                texts[cue, kind] = struct.unpack_from("<I", text, 4)[0] if kind == b"ltxt" else text[4:].rstrip(b"\0")
        elif name == b"smpl":
            loops = [loop[2:4] for loop in struct.iter_unpack("<6I", body[36:])]
    regions = [(start, *(texts.get((cue, kind)) for kind in (b"ltxt", b"labl", b"note"))) for cue, start in cues.items()]
    return regions, loops


expected = [(10, 90, b"odd", b"of the left hand"), (4000, None, b"end", None)], [(100, 2000)]
failed = False
for file in sys.argv[1:]:
    with open(file, "rb") as stream:
        found = read(stream.read())
    if found != expected:
        print(f"{file}: its regions and loops are {found}")
        failed = True
sys.exit(failed)
