/*
 * Checks how image bytes are told by their first bytes and how large images are shrunk, with a
 * fake in place of the desktop shell's image facility.
 */
import { afterEach, expect, test } from 'vitest';
import { configureImages, type ImageFacility, isImageBytes, shrinkImage } from './img.ts';

const bytes = (text: string) => Buffer.from(text, 'latin1');
/**
 * Exactly 12 bytes, the shortest length that is accepted; the row with 11 fails by length alone.
 */
const png = bytes('\x89PNG\r\n\x1a\n0000');

test.each([
  [png, '.png', true],
  [png.subarray(0, 11), '.png', false],
  [png, '.PNG', false],
  [png, '.bmp', false],
  [png, 'constructor', false],
  [bytes('PK\x03\x04 a zip file'), '.png', false],
  [bytes('\xff\xd8\xff\xe0 a photo'), '.jpeg', true],
  [bytes('RIFF0000WEBP'), '.webp', true],
  [bytes('RIFF0000WAVE'), '.webp', false],
  [bytes('GIF89a a picture'), '.gif', true],
  ['GIF89a a picture', '.gif', false],
])('%o as %s: %s', (data, ext, answer) => expect(isImageBytes(data, ext)).toBe(answer));

// The facility is shared by the whole module, so one left behind would reach the next test.
afterEach(() => configureImages(undefined));

/** Tells what was asked of it in the bytes it encodes. */
function facility(width: number, height: number): ImageFacility {
  const image = (shown: string): ReturnType<ImageFacility['createFromBuffer']> => ({
    isEmpty: () => width === 0,
    getSize: () => ({ width, height }),
    // The options become the text of the new image, so the encoded bytes show which side was asked
    // for.
    resize: (options) => image(JSON.stringify(options)),
    toPNG: () => Buffer.from(`png ${shown}`),
    toJPEG: (quality) => Buffer.from(`jpeg ${quality} ${shown}`),
  });
  return { createFromBuffer: () => image('') };
}

// Only the longer side is given: 4000 × 3000 asks for width 2000, 1000 × 3000 for height 2000.
test.each([
  [4000, 3000, '.png', 'png {"width":2000,"quality":"good"}'],
  [1000, 3000, '.jpg', 'jpeg 90 {"height":2000,"quality":"good"}'],
])('%i × %i is shrunk by its longer side', (width, height, ext, encoded) => {
  configureImages(facility(width, height));
  expect(shrinkImage(png, ext, 2000).toString()).toBe(encoded);
});

test('small, unreadable and other images come back as the very same bytes', () => {
  // No facility is set yet, so the bytes return untouched.
  expect(shrinkImage(png, '.png', 10)).toBe(png);
  configureImages(facility(2000, 1000));
  // A longer side of exactly 2000 is within the limit, and a `.gif` is never shrunk.
  expect([shrinkImage(png, '.png', 2000), shrinkImage(png, '.gif', 10)]).toEqual([png, png]);
  configureImages(facility(0, 0));
  expect(shrinkImage(png, '.png', 10)).toBe(png);
  configureImages({
    createFromBuffer() {
      throw new Error('out of memory');
    },
  });
  expect(shrinkImage(png, '.png', 10)).toBe(png);
});
