// Decoded frames of rendered test patterns, held against the formulas by which the monitor shows them.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Frame, Rgb } from '../../../../../test/clips.ts';
import { cutFxNorm } from '../../../../shared/montage/normalize.ts';
import type { ClipFx } from '../../../../shared/montage/record.ts';
import { gradeCurve, gradeFx } from '../../../../shared/video/video-grade.ts';
import { kfValue } from '../../../../shared/video/video-kf.ts';
import { motionAt, VIDEO_MOTIONS } from '../../../../shared/video/video-motion.ts';
import { textFxAt } from '../../../../shared/video/video-textfx.ts';
import { pipBox } from '../../../../shared/video/video-time.ts';
import { clip, expectNear, flat, folder, layer, photo, renderFrames, SIZE, video } from '../testing/films.ts';

const BROWN: Rgb = [180, 110, 60];
const BLUE: Rgb = [60, 90, 170];
const GREEN: Rgb = [0, 255, 0];
const brown = video(flat(BROWN));
/**
 * Longer than the others, since it lies beneath seven seconds of layers.
 */
const blue = video(flat(BLUE), 8);

/** A white mark on dark grey, off the middle, so that a mirror or a turn shows. */
const MARK = { left: 0.5, top: 0.4, right: 0.6, bottom: 0.5 };
/**
 * In a picture of 320x240 the mark's pixels are exactly the shares in `MARK`: 160/320 = 0.5 and
 * 96/240 = 0.4.
 */
const marked = video(flat([40, 40, 40], ',drawbox=160:96:32:24:white:fill'));
const edges = ({ left, top, right, bottom }: typeof MARK) => [left, top, right, bottom];
/**
 * The three channels of white add up to 765, those of the grey to 120, of `BLUE` to 320 and of
 * `BROWN` to 350, so 460 parts the mark from each of them.
 */
const whiteBox = (frame: Frame) => edges(frame.boxOf(([r, g, b]) => r + g + b > 460));

/** Where the monitor shows a box of the picture at second `t` of a clip of `frames` frames. */
function shownAt(box: typeof MARK, fx: ClipFx, t: number, frames: number): number[] {
  // The steps must keep this order: mirror, turn, the clip's own zoom and place, then the motion.
  // With zoom 200, px 20 and the mirror, the mark's sides at 0.5 and 0.6 become offsets 0 and
  // -0.1, then -0.1 and -0.3, so it stands from 0.2 to 0.4.
  const value = (name: 'zoom' | 'px' | 'py' | 'rot') => kfValue({ fx }, name, t);
  const angle = (value('rot') * Math.PI) / 180;
  const own = { z: value('zoom') / 100, x: value('px') / 100, y: value('py') / 100 };
  // The motion's progress reaches 1 on the last frame, not after it: of 15 frames, frame 7 is at
  // 0.5 and frame 14 at 1.
  const motion = motionAt(fx.move, fx.moveAmt, (t * 30) / (frames - 1)) ?? { z: 1, x: 0, y: 0 };
  const corners = [box.left, box.right].flatMap((u) =>
    [box.top, box.bottom].map((v) => {
      // The turn is reckoned in pixels from the middle, because shares of a frame that is not
      // square would skew it.
      const [dx, dy] = [(fx.mirror ? 0.5 - u : u - 0.5) * SIZE.w, (v - 0.5) * SIZE.h];
      const turned = {
        x: (dx * Math.cos(angle) - dy * Math.sin(angle)) / SIZE.w,
        y: (dx * Math.sin(angle) + dy * Math.cos(angle)) / SIZE.h,
      };
      // A place is a share of the room between picture and frame. At zoom 50 and px 100 the shift
      // is 0.25, which puts the picture's right side on the frame's edge; above zoom 100 the same
      // sign shifts it the other way.
      const moved = (axis: 'x' | 'y') =>
        [own, motion].reduce((at, place) => at * place.z + (place[axis] * (1 - place.z)) / 2, turned[axis]);
      return { x: 0.5 + moved('x'), y: 0.5 + moved('y') };
    }),
  );
  // A turned box is compared by the upright box around its corners, which is also what `boxOf`
  // finds in a frame.
  const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)];
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
}

/**
 * Both keys lie inside a piece of 0.5 s: frame 7 falls between them, and frame 14, at 0.47 s,
 * after the last.
 */
const keys = (first: number, last: number) => [
  [0, first],
  [0.4, last],
];
/**
 * The order matters: the test below picks rows 1, 3, 5 and 6 by their frames, as those begin
 * smaller than the frame, and row 3 also by its index.
 */
const PLACES = [
  { zoom: 200, px: 20, py: -30, mirror: true },
  { zoom: 50, px: 100, py: -100 },
  { rot: 30 },
  { zoom: 40, rot: -45, px: -50 },
  { kf: { zoom: keys(100, 250), px: keys(-20, 30) } },
  { zoom: 50, kf: { px: keys(-100, 100), py: keys(60, -60) } },
  { kf: { zoom: keys(40, 180), rot: keys(0, 90) }, px: 25, py: 10 },
  ...Object.keys(VIDEO_MOTIONS).map((move) => ({ move, moveAmt: 40 })),
];

test.each(['V1', 'a layer'])('a picture on %s stands where the monitor shows it', async (lane) => {
  // Each piece lasts 15 frames on either lane, so piece `i` begins at frame 15 * i in both films.
  const pieces = PLACES.map((fx, i) => layer(marked, { at: i / 2, to: 0.5, fx }));
  const frame = await renderFrames(
    lane === 'V1'
      ? { clips: PLACES.map((fx) => clip(marked, { to: 0.5, fx })) }
      : { clips: [clip(blue, { to: 7 })], over: pieces },
  );
  for (const [i, fx] of PLACES.entries())
    for (const k of [0, 7, 14]) {
      const wanted = shownAt(MARK, cutFxNorm(fx), k / 30, 15);
      expectNear(whiteBox(frame(15 * i + k)), wanted, 0.01, `${JSON.stringify(fx)} at ${k}`);
    }
  // Around a small picture is the field, or what lies beneath; a turned one keeps its corners.
  for (const k of [15, 45, 75, 90]) expectNear(frame(k).at(0.97, 0.97), lane === 'V1' ? [0, 0, 0] : BLUE, 6);
  // Turned by 45 degrees, a picture of 320x240 is about 396 pixels wide and high. If it were cut
  // to the frame before it shrinks to 40 percent, its corners would be gone and this box too
  // small.
  const whole = shownAt({ left: 0, top: 0, right: 1, bottom: 1 }, cutFxNorm(PLACES[3]), 0, 15);
  expectNear(edges(frame(45).boxOf((colour) => colour.every((v) => Math.abs(v - 40) < 18))), whole, 0.015);
});

test('colours on V1 are those of the formulas, from a video as from a photo', async () => {
  // The quote, comma, colon and brackets have a meaning in ffmpeg's filter text, so this name
  // works only if it is escaped.
  const lutFile = join(folder, `it's, a: [look].cube`);
  // In a .cube file red changes fastest, so bit 0 of `i` is red, bit 1 green and bit 2 blue. Each
  // row gives blue, red, green, which turns (180, 110, 60) into (60, 180, 110).
  const corners = Array.from({ length: 8 }, (_, i) => `${i >> 2} ${i & 1} ${(i >> 1) & 1}`);
  writeFileSync(lutFile, `LUT_3D_SIZE 2\n${corners.join('\n')}\n`);
  const curve = { s: 30, m: -10, h: -25 };
  const table = gradeCurve(gradeFx({ curve }));
  const times = (share: number) => BROWN.map((v) => v * share);
  // Each clip lasts 0.2 s. Tint 40 takes green from 110 to 92.4. The key `#b46e3c` is `BROWN`
  // itself and must still match with `bright` set, so it has to look at the colour before that
  // change.
  const cases: [fx: object, colour: (t: number) => number[]][] = [
    [{}, () => BROWN],
    [{ opacity: 50 }, () => times(0.5)],
    [
      {
        kf: {
          opacity: [
            [0, 0],
            [0.2, 100],
          ],
        },
      },
      (t) => times(t / 0.2),
    ],
    [{ tint: 40 }, () => [180, 110 * (1 - 40 / 250), 60]],
    [{ warm: 25 }, () => [198, 110, 54]],
    [{ curve }, () => BROWN.map((v) => 255 * (table[v] ?? 0))],
    [{ lut: 'a.cube' }, () => [60, 180, 110]],
    [{ key: { color: '#b46e3c' }, bright: 30 }, () => [0, 0, 0]],
    [{ key: { color: '#00ff00' } }, () => BROWN],
    [{ fadeIn: 5 }, (t) => times(Math.min(1, t / 0.1))],
  ];
  // The photos' names hold `%d`, which ffmpeg can read as a numbered series, and a quote. The JPEG
  // also brings full-range colour.
  const sources = [
    brown,
    photo(flat(BROWN), '100%d.png'),
    photo(`${flat(BROWN)},format=yuvj444p`, "o'k.jpg"),
  ];
  const clips = sources.flatMap((file) =>
    cases.map(([fx]) => clip(file, { to: 0.2, fx, lutFile: 'lut' in fx ? lutFile : undefined })),
  );
  const frame = await renderFrames({ clips });
  for (const [i, { file }] of clips.entries()) {
    // The clips run through all cases for one source before the next, so the remainder finds the
    // case again.
    const [fx, colour] = cases[i % cases.length] ?? [];
    for (const k of [0, 2, 5])
      expectNear(
        frame(6 * i + k).at(0.5, 0.5),
        colour?.(k / 30) ?? [],
        6,
        `${file} ${JSON.stringify(fx)} ${k}`,
      );
  }
});

test('a layer mixes with the picture beneath as the monitor composites it', async () => {
  // The formulas take and give shares from 0 to 1, the picture beneath first.
  const MODES: Record<string, (below: number, above: number) => number> = {
    '': (_, above) => above,
    screen: (below, above) => below + above - below * above,
    multiply: (below, above) => below * above,
    overlay: (below, above) => (below < 0.5 ? 2 * below * above : 1 - 2 * (1 - below) * (1 - above)),
    lighten: Math.max,
    darken: Math.min,
    addition: (below, above) => Math.min(1, below + above),
  };
  // The layer fades out over its six frames, so its share at frame `k` is 1 - k / 6.
  const kf = {
    opacity: [
      [0, 100],
      [0.2, 0],
    ],
  };
  // Layer `i` covers the frames from 3 + 6 * i on. The crop takes the left 30 percent, so at 0.1
  // the blue must stay untouched.
  const over = Object.keys(MODES).map((blend, i) =>
    layer(brown, { at: 0.1 + i * 0.2, to: 0.2, fx: { blend, kf, crop: { l: 30 } } }),
  );
  const frame = await renderFrames({ clips: [clip(blue, { to: 1.6 })], over });
  for (const [i, [name, mode]] of Object.entries(MODES).entries())
    for (const k of [0, 3, 5]) {
      // For multiply at frame 3, red is 60 * 180 / 255 = 42.4 at full strength, and half of the
      // way there from 60 is 51.2.
      const mixed = BLUE.map((v, c) => v + (255 * mode(v / 255, (BROWN[c] ?? 0) / 255) - v) * (1 - k / 6));
      expectNear(frame(3 + 6 * i + k).at(0.6, 0.5), mixed, 6, `${name} at ${k}`);
      expectNear(frame(3 + 6 * i + k).at(0.1, 0.5), BLUE, 6, `beside ${name}`);
    }
  // Frame 2 is the last before the first layer, and frame 45 the first after the last one.
  for (const k of [2, 45]) expectNear(frame(k).at(0.6, 0.5), BLUE, 6, 'outside its time');
});

test('key and crop leave black on V1 and show what is beneath a layer, whatever the colour settings', async () => {
  const actor = video(flat(GREEN, ',drawbox=80:0:240:240:white:fill'));
  // `bw` would take the green away, so the key has to come before the look.
  const fx = { key: { color: '#00ff00' }, crop: { r: 12.5, t: 33 }, contrast: 10, look: 'bw', mirror: true };
  const frame = await renderFrames({
    clips: [clip(actor, { to: 0.2, fx }), clip(blue, { to: 0.2 })],
    over: [layer(actor, { at: 0.2, to: 0.2, fx })],
  });
  for (const k of [0, 6, 11]) {
    // The white fills the source from 0.25 to 1. The crop cuts the source's right side to 0.875,
    // and the mirror then makes that 0.125 to 0.75. At 0.05 the crop shows, at 0.9 the key.
    expectNear(whiteBox(frame(k)), [0.125, 0.33, 0.75, 1], 0.01);
    for (const x of [0.05, 0.9]) expectNear(frame(k).at(x, 0.6), k ? BLUE : [0, 0, 0], 6);
  }
});

test.each([
  ['160x90', 16 / 9],
  ['90x160', 9 / 16],
])(
  'a picture of %s in the corner has its box, and outlives its own end and a hidden V1',
  async (size, ratio) => {
    const pip = { name: 'a', corner: 'bl', size: 50 } as const;
    const short = clip(video(`color=white:s=${size}:r=30`, 0.2));
    const frame = await renderFrames({ clips: [clip(brown, { fx: { pip }, pip: short })], hideV: true });
    const { x, y, w, h } = pipBox(pip, SIZE.w, SIZE.h, ratio);
    // The small video ends after six frames, so at frame 29 its last picture must still stand. The
    // brown clip is hidden and leaves black.
    for (const k of [0, 29]) {
      expectNear(whiteBox(frame(k)), [x / SIZE.w, y / SIZE.h, (x + w) / SIZE.w, (y + h) / SIZE.h], 0.01);
      expectNear(frame(k).at(0.8, 0.2), [0, 0, 0], 2);
    }
  },
);

test('a caption enters and leaves as the monitor shows it, also in a range that begins inside it', async () => {
  const box = { left: 0.2, top: 0.6, right: 0.6, bottom: 0.8 };
  // The box of 128x48 at (64, 144) in 320x240 gives the shares in `box`, with its middle at (0.4,
  // 0.7), as `cx` and `cy` say.
  const drawn = 'color=0xe0e0e0:s=128x48,format=rgba,pad=320:240:64:144:black@0';
  const png = readFileSync(photo(drawn));
  const words = ['', 'fade', 'up', 'left', 'pop'];
  const overlays = words.map((word, i) => ({
    png,
    at: i,
    dur: 0.9,
    anim: word,
    out: word,
    cx: 0.4,
    cy: 0.7,
  }));
  // The clip is switched off, so the captions stand on black and their brightness is 224 times
  // their opacity.
  const clips = [clip(blue, { to: 5, off: true })];
  const frame = await renderFrames({ clips, overlays });
  for (const caption of overlays) {
    // Of a caption's 27 frames these are two while it enters, one at rest and two while it leaves.
    // Frame 27 is the first without it.
    for (const k of [2, 4, 13, 23, 25]) {
      const { a, dx, dy, s } = textFxAt(caption, k / 30);
      const shown = frame(caption.at * 30 + k);
      // Even entries are x and odd ones y. An edge is scaled about the caption's middle and then
      // shifted: at half size, 0.2 becomes 0.3.
      const wanted = edges(box).map((edge, i) =>
        i % 2 ? 0.7 + (edge - 0.7) * s + dy : 0.4 + (edge - 0.4) * s + dx,
      );
      // Half of the expected brightness marks the edge, so a faint caption is measured as well as
      // a full one.
      expectNear(edges(shown.boxOf(([, g]) => g > 112 * a)), wanted, 0.01, `${caption.anim} at ${k}`);
      expectNear(shown.at(0.4, 0.7), [224 * a, 224 * a, 224 * a], 6, `${caption.anim} at ${k}`);
    }
    expect(frame(caption.at * 30 + 27).at(0.4, 0.7)[1]).toBeLessThan(6);
  }
  // The range begins at frame 63, so its frame 1 is frame 64 of the whole film. The caption began
  // at frame 60 and must go on with its entrance there, not start it again.
  const ranged = await renderFrames({ clips, overlays, range: { a: 2.1, b: 2.5 } });
  expectNear(ranged(1).at(0.4, 0.7), frame(64).at(0.4, 0.7), 3);
});
