// What audio bytes tell without being decoded: their length, and the sounds inside a zip.
import { AUDIO_RE } from '../../../../shared/media/names.ts';
import { attempt, orElse } from '../../../core/attempt.ts';
import { zipEntries } from '../../../core/zip-entries.ts';

export interface NamedBytes {
  readonly name: string;
  readonly buf: Buffer;
}

const MP3_SCAN_BYTES = 65_536;
/** Layer III: kbit/s by index, and hertz by the header's version bits (3 is MPEG-1, 2 MPEG-2, 0 MPEG-2.5). */
const MPEG1_KBITS = [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320];
const MPEG2_KBITS = [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160];
const MP3_RATES = [[11_025, 12_000, 8000], [], [22_050, 24_000, 16_000], [44_100, 48_000, 32_000]];

function wavSeconds(bytes: Buffer): number {
  let byteRate = 0;
  for (let at = 12; at + 8 <= bytes.length; ) {
    const id = bytes.toString('latin1', at, at + 4);
    const size = bytes.readUInt32LE(at + 4);
    if (id === 'fmt ') byteRate = bytes.readUInt32LE(at + 16);
    // A streamed file promises more than it holds.
    if (id === 'data') return Math.min(size, bytes.length - at - 8) / byteRate;
    at += 8 + size + (size % 2);
  }
  return 0;
}

function flacSeconds(bytes: Buffer): number {
  const samples = (bytes.readUInt8(21) & 0x0f) * 2 ** 32 + bytes.readUInt32BE(22);
  return samples / (bytes.readUIntBE(18, 3) >> 4);
}

/** The length as the frame at this place tells it; nothing when no frame of Layer III begins there. */
function secondsByFrame(bytes: Buffer, at: number): number | undefined {
  const header = bytes.readUInt32BE(at);
  const bits = (from: number, count: number) => (header >>> from) & (2 ** count - 1);
  const isMpeg1 = bits(19, 2) === 3;
  const kbits = (isMpeg1 ? MPEG1_KBITS : MPEG2_KBITS)[bits(12, 4)];
  const rate = MP3_RATES[bits(19, 2)]?.[bits(10, 2)];
  if (bits(21, 11) !== 0x7ff || bits(17, 2) !== 1 || !kbits || !rate) return undefined;

  const isMono = bits(6, 2) === 3;
  const sideInfo = isMpeg1 ? (isMono ? 17 : 32) : isMono ? 9 : 17;
  const tag = at + 4 + sideInfo;
  const countsFrames =
    ['Xing', 'Info'].includes(bytes.toString('latin1', tag, tag + 4)) && bytes.readUInt8(tag + 7) & 1;
  if (countsFrames) return (bytes.readUInt32BE(tag + 8) * (isMpeg1 ? 1152 : 576)) / rate;
  return ((bytes.length - at) * 8) / (kbits * 1000);
}

function mp3Seconds(bytes: Buffer): number {
  const hasTag = bytes.toString('latin1', 0, 3) === 'ID3';
  const start = hasTag ? 10 + bytes.subarray(6, 10).reduce((size, byte) => (size << 7) | byte, 0) : 0;
  for (let at = start; at < Math.min(bytes.length - 4, start + MP3_SCAN_BYTES); at++) {
    const seconds = bytes[at] === 0xff ? secondsByFrame(bytes, at) : undefined;
    if (seconds !== undefined) return seconds;
  }
  return 0;
}

/** To a tenth of a second; 0 when the header doesn't tell. */
export function audioSeconds(bytes: Buffer, ext: string): number {
  const read = ext === 'wav' ? wavSeconds : ext === 'flac' ? flacSeconds : mp3Seconds;
  const seconds = orElse(() => read(bytes), 0);
  return Number.isFinite(seconds) ? Math.round(seconds * 10) / 10 : 0;
}

/** The first `maxCount` sound files by their base names. One that is damaged or too large is left out. */
export function unzipAudio(zip: Buffer, maxBytes: number, maxCount = Infinity): NamedBytes[] {
  const found: NamedBytes[] = [];
  attempt('[sound] the rest of a zip is damaged', () => {
    for (const { name: path, read } of zipEntries(zip)) {
      if (found.length >= maxCount) return;
      const name = path.split('/').at(-1) ?? '';
      const buf = AUDIO_RE.test(name) && !name.startsWith('.') && orElse(() => read(maxBytes), undefined);
      if (buf) found.push({ name, buf });
    }
  });
  return found;
}
