// Which source frame and which sound the film has at each moment.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { damageSound, ffmpeg, framesOf, makeMedia, soundOf } from '../../../../../test/clips.ts';
import { layOut } from '../../../../shared/montage/layout.ts';
import { CUT_TRANS } from '../../../../shared/montage/limits.ts';
import { speedRate, speedSrc } from '../../../../shared/video/video-speed.ts';
import { info } from '../../media/media-ffmpeg.ts';
import { renderTimeline } from '../media-montage.ts';
import {
  clip,
  counter,
  expectNear,
  flat,
  folder,
  layer,
  numberOf,
  photo,
  render,
  video,
} from '../testing/films.ts';
import { filmOf } from './film.ts';
import type { RenderClip } from './render-spec.ts';
import { stretchesOf } from './stretches.ts';

/**
 * At 30 frames a second a second of film is 30 frames, which the frame numbers below count on.
 */
const TINY = { w: 80, h: 60, fps: 30 };
const counted = counter(30, 'sine=440:r=48000');
/**
 * The wave peaks at 0.2, so a voice at volume 100 is expected at level 0.2 further down, and one
 * at 150 at 0.3.
 */
const tone = (hertz: number, ext = 'wav') =>
  makeMedia(join(folder, `${hertz}.${ext}`), { sound: `aevalsrc=0.2*sin(2*PI*${hertz}*t)`, seconds: 8 });
const piece = (file: string, at: number, to: number, rest = {}) => ({
  file,
  at,
  from: 0,
  to,
  vol: 100,
  fi: 0,
  fo: 0,
  ...rest,
});
/**
 * Time on the film: the source span divided by its rate, then the still at its end. layOut gets
 * this same function in the tests, so the expected places rest on it too.
 */
const secondsOf = (c: RenderClip) => (c.to - c.from) / speedRate(c) + c.fx.hold;

/**
 * The expected source frame at t seconds into a clip, worked out apart from the renderer. Past the
 * moving part t is capped, so a hold repeats the frame that the movement ended on.
 */
function sourceFrameAt(c: RenderClip, t: number): number {
  const moving = (c.to - c.from) / speedRate(c);
  const passed = speedSrc(c, Math.min(t, moving), moving);
  // The cap keeps to the last frame that begins before c.to. A reversed clip that ends at 21 s
  // would start at frame 630, which lies just past its span, and gets 629. The added 0.01 keeps a
  // product that falls a hair short of a whole number from dropping to the frame before.
  return Math.min(
    Math.ceil(c.to * 30) - 1,
    Math.floor((c.fx.rev ? c.to - passed : c.from + passed) * 30 + 0.01),
  );
}

test('every frame is the source frame of the speed formula, also in a range', async () => {
  const clips = [
    clip(counted, { from: 1.01, to: 1.56 }),
    clip(counted, { from: 2, to: 2.2, speed: 0.25 }),
    clip(counted, { from: 3, to: 9, speed: 10, fx: { hold: 1 } }),
    clip(counted, { from: 10, to: 13, speed: 0.5, ramp: 3 }),
    clip(counted, { from: 14, to: 16, speed: 10, ramp: 0.1, fx: { hold: 1 } }),
    clip(counted, { from: 20, to: 21, fx: { rev: true, hold: 1 } }),
    clip(counted, { from: 22, to: 25, speed: 3, ramp: 1, fx: { rev: true } }),
    clip(counted, { from: 29.5, to: 30, fx: { hold: 1 } }),
  ];
  // Both ends are rounded on the film's own clock and then subtracted, so the rounding of one clip
  // does not add up with that of the next. Rounding each length by itself would shift the later
  // clips.
  const wanted = layOut(clips, secondsOf).clips.flatMap(({ c, start, len }) =>
    Array.from({ length: Math.round((start + len) * 30) - Math.round(start * 30) }, (_, k) =>
      sourceFrameAt(c, k / 30),
    ),
  );
  const found = framesOf(await render({ ...TINY, clips })).map(numberOf);
  // The count is exact and the numbers may be one off, except in the opening 17 frames, about the
  // 0.55 s of the first clip, which have to match fully.
  expect(found).toHaveLength(wanted.length);
  expectNear(found, wanted, 1);
  expect(found.slice(0, 17)).toEqual(wanted.slice(0, 17));
  // A range must give the very frames that the whole film has there, with no tolerance: 3.5 to 7 s
  // is frames 105 up to 210, and 8.3 to 9.1 s is 249 up to 273.
  for (const [a, b] of [
    [3.5, 7],
    [8.3, 9.1],
  ] as const)
    expect(framesOf(await render({ ...TINY, clips, range: { a, b } })).map(numberOf)).toEqual(
      found.slice(Math.round(a * 30), Math.round(b * 30)),
    );
});

// The file has 60 frames, 0 to 59, yet the clips ask for up to second 4. Their lengths still hold:
// 90 + 30 + 30 + 15 = 165 frames. Film frame 15 is source second 1.5, so 45. From film frame 30
// the file has run out, and 59 stands for 120 frames, in the reversed clip as well. The voice
// starts at second 4, outside the span measured for silence.
test('a clip keeps its time when its file was saved anew, shorter: the last frame stands, in silence', async () => {
  const short = counter(2, 'sine=440:r=48000');
  const film = await render({
    ...TINY,
    clips: [
      clip(short, { from: 1, to: 4, audio: true }),
      clip(short, { from: 3, to: 4 }),
      clip(short, { from: 3, to: 4, fx: { rev: true } }),
      clip(counted, { from: 6, to: 6.5 }),
    ],
    voice: [piece(short, 4, 3)],
  });
  const found = framesOf(film).map(numberOf);
  expect(found).toHaveLength(165);
  expect(found[15]).toBe(45);
  expect(found.slice(30, 150)).toEqual(Array(120).fill(59));
  expect(found.slice(150)).toEqual(Array.from({ length: 15 }, (_, n) => 180 + n));
  const sound = soundOf(film);
  expect([sound.level(440, 0.2, 0.8) > 0.05, sound.level(440, 1.5, 3.5) > 0.01]).toEqual([true, false]);
});

// At 60 frames a second 0.2 s is 12 frames, so white must begin at index 12 and the film must end
// after 24.
test('a fast film of photos alone changes its picture in time, and ends in time', async () => {
  const clips = ['black', 'white'].map((colour) => clip(photo(`color=${colour}:s=80x60`), { to: 0.2 }));
  const greens = framesOf(await render({ ...TINY, fps: 60, clips })).map((frame) => frame.at(0.5, 0.5)[1]);
  expect([greens.findIndex((green) => green > 128), greens.length]).toEqual([12, 24]);
});

// The source draws 50 pictures a second, each 4 levels brighter, and weaves them in pairs into 25
// interlaced frames. Shown whole, these could give about 25 different greens. More than 40 is
// possible only if the two halves are shown one after the other.
test('a fast film shows each half picture of a camcorder by itself', async () => {
  const file = join(folder, 'halves.mp4');
  const picture = "color=s=80x60:r=50,format=gray,geq=lum='20+4*N',interlace=lowpass=0,format=yuv420p";
  const halves = '-t 1 -c:v libx264 -qp 0 -flags +ildct+ilme -x264opts tff=1'.split(' ');
  ffmpeg('-f', 'lavfi', '-i', picture, ...halves, file);
  const frames = framesOf(await render({ ...TINY, fps: 60, clips: [clip(file, { to: 1 })] }));
  const greens = frames.map((frame) => frame.at(0.5, 0.5)[1]);
  expect([greens.length, new Set(greens).size > 40]).toEqual([60, true]);
});

// Half a second of a half-transparent photo and half a second of video make 15 + 15 frames. A
// photo that ended early under the contrast filter would leave the film short.
test('a photo stands for its whole length, whatever is done to its colours', async () => {
  const clear = photo('color=white@0.5:s=80x60,format=rgba');
  const clips = [clip(clear, { to: 0.5, fx: { contrast: 10 } }), clip(counted, { to: 0.5 })];
  expect(framesOf(await render({ ...TINY, clips }))).toHaveLength(30);
});

// 13 s at a fifth of the speed last 65 s, or 1560 frames at 24 a second. Frames this small come
// nowhere near the byte limit for a reversal, so the cap of one minute, 1440 frames, decides: a
// part of 1440 and one of 120, hence two stretches.
test('a long reversed piece is made in stretches, and runs on across their joints', async () => {
  const spec = { ...TINY, fps: 24, clips: [clip(counted, { to: 13, speed: 0.2, fx: { rev: true } })] };
  expect(stretchesOf(filmOf(spec))).toHaveLength(2);
  const found = framesOf(await render(spec)).map(numberOf);
  expect(found).toHaveLength(65 * 24);
  // A film frame moves 30 × 0.2 / 24 = 0.25 source frames back, starting from the end at 390. A
  // repeat or a skip where the stretches meet would break this straight line.
  expectNear(
    found,
    found.map((_, k) => 389.5 - k / 4),
    1,
  );
});

// The film is small, so a stretch may weigh 20. A plain piece weighs 1, and all 16 fit together. A
// 4K one weighs 4, so five fit and 16 need four stretches. With bt2020 it weighs 8, so two fit and
// eight stretches are needed.
test('a stretch has fewer pieces of a 4K video, and of one in HDR, which take more memory', () => {
  const piece = clip(counted, { to: 1 });
  const large = piece.video && { ...piece.video, width: 3840, height: 2160 };
  const hdr = large && { ...large, matrix: 'bt2020' as const };
  const stretches = [piece.video, large, hdr].map((video) =>
    stretchesOf(filmOf({ ...TINY, clips: Array(16).fill({ ...piece, video }) })),
  );
  expect(stretches.map(({ length }) => length)).toEqual([1, 4, 8]);
});

// A cut of 0.217 s is 6.51 frames, so 125 of them would show any rounding that piles up. The flash
// is frame 15 of a last clip of one second, which puts it half a second before the end.
test('behind many cuts and all transitions a flash and its beep stand at their place', async () => {
  const flash = video(
    `${flat([0, 0, 0])},scale=80:60,drawbox=c=white:t=fill:enable='eq(n,15)'`,
    1,
    `aevalsrc='between(t,0.5,0.533)*sin(2*PI*1000*t)':s=48000`,
  );
  const quiet = video('color=0x404040:s=80x60:r=25', 1, 'anullsrc');
  const clips = [
    ...Array.from({ length: 125 }, () => clip(quiet, { to: 0.217, audio: true })),
    clip(quiet, { to: 0.3, gap: 0.31, off: true }),
    ...CUT_TRANS.slice(1).map((type) => clip(quiet, { to: 0.55, tr: { type, dur: 0.5 } })),
    clip(flash, { audio: true }),
  ];
  const { total } = layOut(clips, secondsOf);
  const shares: number[] = [];
  const film = join(folder, 'many.mp4');
  const result = await renderTimeline({ ...TINY, clips }, film, undefined, (share) => shares.push(share));
  // The shares must equal themselves in sorted order: the progress told may stand still but not go
  // back.
  expect([result.error, shares]).toEqual([undefined, shares.toSorted((a, b) => a - b)]);
  const frames = framesOf(film);
  expect(frames).toHaveLength(Math.round(total * 30));
  // Taking the last bright frame keeps a bright moment in an earlier transition from passing for
  // the flash.
  const flashAt = frames.findLastIndex((frame) => frame.at(0.5, 0.5)[1] > 240) / 30;
  expectNear([flashAt], [total - 0.5], 1 / 60);
  expectNear([soundOf(film).firstAbove(0.3), (await info(film))?.duration ?? 0], [flashAt, total], 0.025);
});

// Two seconds are asked for, but a third of the shorter piece is 0.4 s. The fade thus runs from
// frame 24 to 36, and frame 30 is halfway between 200 and 100. The second transition meets a gap
// and is dropped: grey stands up to frame 83, black from 84 to 89, and red starts at once at 90.
test('a transition passes from one piece to the next over a third of the shorter, but not over a gap', async () => {
  const [red, grey] = [
    video(flat([200, 0, 0]), 2, 'sine=500:r=48000'),
    video(flat([100, 100, 100]), 2, 'sine=900:r=48000'),
  ];
  const tr = { type: 'fade', dur: 2 };
  const clips = [
    clip(red, { to: 1.2, tr, audio: true }),
    clip(grey, { to: 2, tr, audio: true }),
    clip(red, { gap: 0.2 }),
  ];
  const film = await render({ ...TINY, clips });
  const reds = framesOf(film).map((frame) => frame.at(0.5, 0.5)[0]);
  expect(reds).toHaveLength(120);
  expectNear(
    [24, 30, 36, 83, 84, 89, 90].map((k) => reds[k] ?? 0),
    [200, 150, 100, 100, 0, 0, 200],
    5,
  );
  // ffmpeg's sine peaks at 0.125. Around the middle of the fade both sounds are at half of that,
  // and the second is whole again afterwards.
  const { level } = soundOf(film);
  expectNear(
    [level(500, 0.95, 1.05), level(900, 0.95, 1.05), level(900, 1.5, 2)],
    [0.0625, 0.0625, 0.125],
    0.005,
  );
  // This range begins in the middle of the fade, so its three frames must be mixed as they are in
  // the whole film, not started afresh.
  const ranged = framesOf(await render({ ...TINY, clips, range: { a: 1, b: 1.1 } }));
  expectNear(
    ranged.map((frame) => frame.at(0.5, 0.5)[0]),
    reds.slice(30, 33),
    3,
  );
});

// Each source has its own pitch, so one level can be measured while the others sound. The second
// voice has volume 0 but still counts as a voice for the music: it runs from 1.5 to 2.5 s, and the
// music stays low until then.
test('each sound keeps its own level, and music under a voice is at 0.3', async () => {
  const song = tone(2000, 'mp3');
  const spec = {
    ...TINY,
    clips: [
      clip(counted, {
        to: 6,
        audio: true,
        fx: {
          kf: {
            vol: [
              [0, 0],
              [2, 200],
            ],
          },
        },
      }),
    ],
    over: [layer(video(flat([9, 9, 9]), 1, 'sine=700:r=48000'), { at: 3, audio: true, vol: 50 })],
    voice: [piece(tone(1000), 1, 1), piece(tone(1000), 1.5, 1, { vol: 0 })],
    // This and the own track are longer than the film, and fade at the film's end. The seconds cut out at second 4 leave no hole.
    music: [piece(song, 0, 4), piece(song, 4, 8, { from: 5 })],
    extra: [piece(tone(3000), 2, 7, { from: 1, vol: 150, fi: 2, fo: 1 })],
    duck: true,
  };
  const sound = soundOf(await render(spec));
  const at = (hertz: number, second: number) => sound.level(hertz, second - 0.05, second + 0.05);
  expectNear([sound.seconds], [6], 0.03);
  // The volume rises from 0 to 200 over two seconds, so second 1 has the plain 0.125, and from
  // second 2 on it is doubled. The layer at 50 has half, and nothing before its start at 3.
  expectNear(
    [at(440, 1), at(440, 4), at(700, 2.9), at(700, 3.5)],
    [0.125, 0.25, 0, 0.0625],
    0.008,
    'pictures',
  );
  expectNear([at(1000, 0.9), at(1000, 1.1), at(1000, 1.9), at(1000, 2.1)], [0, 0.2, 0.2, 0], 0.008, 'voice');
  // Volume 150 makes 0.3 of 0.2. Second 3 is halfway through the fade in of two seconds, and 5.5
  // halfway through the fade out of one, which is counted back from the film's end at 6.
  expectNear([at(3000, 3), at(3000, 4.9), at(3000, 5.5)], [0.15, 0.3, 0.15], 0.01, 'own track');
  // Measured against second 0.5, before any voice. The values at 3.9 and 4.1 lie on both sides of
  // the joint between the two pieces of music.
  const music = [0.9, 1.1, 2.4, 2.6, 3.9, 4.1, 5.25].map((second) => at(2000, second) / at(2000, 0.5));
  expectNear(music, [1, 0.3, 0.3, 1, 1, 1, 0.5], 0.02, 'music');

  // In this part the voice ends half a second in, so the low music comes first and the full one
  // after it.
  const part = soundOf(await render({ ...spec, range: { a: 2, b: 3 } }));
  expectNear([part.level(2000, 0.1, 0.4) / part.level(2000, 0.6, 0.9), part.seconds], [0.3, 1], 0.03);
  // Volume 10 leaves 0.0125 of the sine, so a level above 0.1 shows that loud has raised it. The
  // render after it has pure silence to raise and merely has to get through.
  const faint = { ...TINY, clips: [clip(counted, { to: 4, audio: true, vol: 10 })], loud: true };
  expect(soundOf(await render(faint)).level(440, 1, 3)).toBeGreaterThan(0.1);
  await render({ ...faint, clips: [clip(video(flat([0, 0, 0]), 1, 'anullsrc'), { audio: true })] });
});

// The damaged clip fills seconds 1 to 3. Its sound is measured early on, before the damage, and
// the tone of the last clip at 3.2 shows that nothing after it moved up.
test('a clip whose sound is damaged sounds up to there, and the rest of the film is whole', async () => {
  const damaged = damageSound(video(flat([9, 9, 9]), 2, 'sine=700:r=48000'));
  const plain = clip(counted, { audio: true });
  const film = await render({ ...TINY, clips: [plain, clip(damaged, { to: 2, audio: true }), plain] });
  const { seconds, level } = soundOf(film);
  const levels = [level(440, 0.2, 0.8), level(700, 1.1, 1.6), level(440, 3.2, 3.8)];
  expectNear([seconds, ...levels], [4, 0.125, 0.125, 0.125], 0.03);
});

// AC-3 frames stand on their own, so a mono and a six-channel second can be joined byte by byte
// into one track that changes midway.
test('a clip whose sound changes its channels on the way keeps its place in the film', async () => {
  const parts = [1, 6].map((channels) =>
    ffmpeg('-f', 'lavfi', '-i', 'sine=700:r=48000:d=1', '-ac', String(channels), '-f', 'ac3', '-'),
  );
  const sound = join(folder, 'changing.ac3');
  writeFileSync(sound, Buffer.concat(parts));
  const changing = join(folder, 'changing.mp4');
  ffmpeg('-i', video(flat([9, 9, 9]), 2), '-i', sound, '-c', 'copy', changing);
  const plain = clip(counted, { audio: true });
  const film = await render({ ...TINY, clips: [plain, clip(changing, { to: 2, audio: true }), plain] });
  const { seconds, level } = soundOf(film);
  const levels = [level(440, 0.2, 0.8), level(700, 1.2, 1.8), level(440, 3.2, 3.8)];
  expectNear([seconds, ...levels], [4, 0.125, 0.125, 0.125], 0.03);
  // The six-channel second has a looser bound than the mono one, as mixing down may change its
  // level.
  expect(level(700, 2.2, 2.8)).toBeGreaterThan(0.05);
  expect(framesOf(film)).toHaveLength(120);
});

// In this file the picture runs from 0.5 to 1.5 s and the sound from 0 to 3 s. Where a clip
// reaches beyond the picture, its first or last frame must stand in: frame 0 before it, 29 after
// it. The clips last 30, 45, 9 and 15 frames, 99 in all.
test('picture and sound that start or end apart stay together, at any speed and reversed', async () => {
  const beep = makeMedia(join(folder, 'beep.wav'), {
    sound: `aevalsrc='between(t,1,1.1)*sin(6000*t)'`,
    seconds: 3,
  });
  const camera = join(folder, 'camera.mp4');
  ffmpeg('-itsoffset', '0.5', '-i', counter(1), '-i', beep, '-c:v', 'copy', camera);
  const source = { video: await info(camera) };
  const clips = [
    clip(camera, { ...source, to: 2, speed: 2 }),
    clip(camera, { ...source, to: 1.5, fx: { rev: true } }),
    clip(camera, { ...source, to: 0.3 }),
    clip(camera, { ...source, from: 2.5, to: 3 }),
  ];
  const film = await render({ ...TINY, clips });
  const found = framesOf(film).map(numberOf);
  expect(found).toHaveLength(99);
  expectNear(
    [0, 7, 15, 30, 45, 74, 80, 98].map((k) => found[k] ?? -9),
    [0, 0, 15, 29, 15, 0, 0, 29],
    1,
  );
  const sound = soundOf(film);
  // The beep is at 1 to 1.1 s of the file. At double speed it is heard at 0.5. In the reversed
  // clip, which begins at film second 1, its end comes first, 0.4 s in, so at 1.4.
  expectNear([sound.firstAbove(0.3), sound.firstAbove(0.3, 1)], [0.5, 1.4], 1 / 30);
});
