// Whether an H.264 video may hold two half pictures in one, by the sequence header that its mp4 file carries.

/** Reads a header bit by bit, without the bytes that keep it from looking like the start of another. */
function bitsOf(header: Buffer) {
  const bytes = header.filter((byte, i) => byte !== 3 || header[i - 1] || header[i - 2]);
  let at = 0;
  const bit = () => ((bytes[at >> 3] ?? 0) >> (7 - (at++ & 7))) & 1;
  const bits = (count: number) => {
    let value = 0;
    for (let i = 0; i < count; i++) value = 2 * value + bit();
    return value;
  };
  /** A number whose length is told by the zeros before it. */
  const number = () => {
    let zeros = 0;
    while (zeros < 32 && !bit()) zeros++;
    return 2 ** zeros - 1 + bits(zeros);
  };
  return { bit, bits, number };
}

/** The profiles that state how colours are stored. */
const WITH_COLOURS = new Set([100, 110, 122, 244, 44]);

/** `header` begins with the profile. */
function allowsHalves(header: Buffer): boolean {
  const { bit, bits, number } = bitsOf(header);
  const profile = bits(8);
  // The level, and the header's own number.
  bits(16);
  number();
  if (WITH_COLOURS.has(profile)) {
    if (number() === 3) bit();
    number();
    number();
    bit();
    // Only studio cameras write scales of their own here, which no browser plays anyway.
    if (bit()) return false;
  }
  // How frames are counted, and in which order they are shown.
  number();
  const order = number();
  if (order === 0) number();
  if (order === 1) {
    bit();
    number();
    number();
    for (let rest = Math.min(255, number()); rest > 0; rest--) number();
  }
  // How many frames others are drawn from.
  number();
  bit();
  // The width and the height.
  number();
  number();
  return !bit();
}

/** `moov` is the box that describes the file. */
export function hasHalfPictures(moov: Buffer): boolean {
  const at = moov.indexOf('avcC', 0, 'latin1');
  // Behind the name stand five bytes, the number of headers, the length of the first and its kind.
  const start = at + 4 + 6 + 2;
  if (at < 0 || start > moov.length) return false;
  const length = moov.readUInt16BE(start - 2);
  return length > 4 && allowsHalves(moov.subarray(start + 1, start + length));
}
