/*
 * Runs the media code with the real ffmpeg on small clips made on the spot, and judges it by what
 * comes out: sizes, sound levels, grey values and folder listings. Many tests share one folder and
 * the two-second clip in it, so the names of their files must not clash; a test that compares a
 * whole listing makes a folder of its own. Named pipes, /dev/full and /dev/zero stand in for files
 * that block, fill up or never end, so these tests need a Unix system.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { damageSound, ffmpeg, framesOf, makeClip, makeMedia, soundOf } from '../../../../../test/clips.ts';
import { canKillDisks, dyingShare } from '../../../../../test/dead-disk.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { t } from '../../../core/i18n.ts';
import { configurePlaces } from '../../files/index.ts';
import * as ff from '../media-ffmpeg.ts';
import { pictureJpeg, pictureSize } from '../media-picture.ts';

const folder = tempFolder();
/**
 * The quote, comma, brackets and "%d" can mean something to ffmpeg's filters or file patterns, so
 * each test that uses the clip also tests the handling of names.
 */
const clip = makeClip(join(folder, `-Bob's, 50%d [a].mp4`), 2);
/**
 * A tone without end, made at playing speed by `-re`: a run on it ends only when something stops
 * it, and writes little until then.
 */
const endless = ['-re', '-f', 'lavfi', '-i', 'sine'];

test('a probe tells what a file holds, as it is shown', async () => {
  expect(await ff.info(clip)).toEqual({
    lead: 0,
    duration: 2,
    width: 160,
    height: 90,
    matrix: 'bt709',
    video: true,
    audio: true,
  });
  const phone = join(folder, 'phone.mov');
  // The offset applies only to the input right after it. The picture comes from that one and the
  // sound from the second, so the picture starts 0.5 s late.
  const late = ['-itsoffset', '0.5', '-i', clip, '-i', clip, '-map', '0:v', '-map', '1:a', '-c', 'copy'];
  ffmpeg(...late, '-metadata:s:v', 'rotate=90', phone);
  expect(await ff.probe(phone)).toMatchObject({ width: 90, height: 160, lead: expect.closeTo(0.5, 1) });
  // Width by height as shown: 160/90 is 1.778, and the turned 90/160 is 0.563. A missing file
  // gives 0.
  expect([clip, phone, '/gone'].map(ff.mp4Shape)).toEqual([1.778, 0.563, 0]);
  const song = makeMedia(join(folder, 'song.mp3'), { sound: 'sine' });
  expect(await ff.probe(song)).toBeNull();
  // The clip lasts 2 s but comes with 7, and the 7 must survive: a known duration isn't measured
  // again.
  const list = await ff.withDurations([{ path: song }, { path: clip, duration: 7 }, { path: '/gone' }]);
  expect(list.map((item) => item.duration)).toEqual([expect.closeTo(1, 0), 7, undefined]);
});

test('a playlist named like a video is not followed', async () => {
  makeClip(join(folder, 'other.mp4'));
  // By its contents this is a list for ffmpeg's concat reader, which would open the other file if
  // it were let.
  writeFileSync(join(folder, 'list.mp4'), 'ffconcat version 1.0\nfile other.mp4\n');
  expect(await ff.info(join(folder, 'list.mp4'))).toBeNull();
});

test('the length of an mp4 comes from its header', () => {
  // MP4 stores its numbers with the high byte first; swap32 turns the words of a little-endian
  // machine round.
  const words = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer).swap32();
  const box = (size: number, type: string, ...body: Buffer[]) =>
    Buffer.concat([words(size), Buffer.from(type), ...body]);
  // Size 0 means that the box reaches to the end of the file. The 40 of the inner box are 8 bytes
  // of head and eight words.
  const moov = (...header: number[]) => box(0, 'moov', box(40, 'mvhd', words(...header)));
  const seconds = (...boxes: Buffer[]) => {
    writeFileSync(join(folder, 'boxes.mp4'), Buffer.concat(boxes));
    return ff.mp4Seconds(join(folder, 'boxes.mp4'));
  };
  // Size 1 announces a 64-bit size, here 20, which leads past mdat to moov. Version 1 of the
  // header has a 64-bit duration: 2^32 units at 2^30 a second make 4 s.
  expect(seconds(box(1, 'mdat', words(0, 20, 7)), moov(1 << 24, 0, 0, 0, 0, 2 ** 30, 1, 0))).toBe(4);
  // A box can't be smaller than its own 8-byte head. The header behind it would give 50/10 = 5 s,
  // so the 0 shows that the search ended at the bad box.
  expect(seconds(box(4, 'free'), moov(0, 0, 0, 10, 50))).toBe(0);
  // A timescale of zero must give 0, not a division into Infinity.
  expect(seconds(moov(0, 0, 0, 0, 50))).toBe(0);
  // Opening a pipe that nobody writes to can block for good, so a reader that simply opened it
  // would hang the test.
  execFileSync('mkfifo', [join(folder, 'pipe.mp4')]);
  expect([clip, '/gone', join(folder, 'pipe.mp4')].map(ff.mp4Seconds)).toEqual([2, 0, 0]);
});

test.each([
  ['no silence that fills up its last packet of sound', 1.06, 1],
  ['sound that goes on', 1.5, 1.5],
])('the length of a video counts %s: %s s make %s s', (_, sound, seconds) => {
  const sources = { picture: 'testsrc2=s=160x90:r=30:d=1', sound: `sine=r=48000:d=${sound}` };
  const file = makeMedia(join(folder, `${sound}.mp4`), { ...sources, seconds: 9 });
  expect(ff.mp4Seconds(file)).toBe(seconds);
});

// The profile differs within each pair, so the answer has to follow the interlacing and not the
// profile.
test.each([
  ['a camcorder', true, '-flags +ildct+ilme -x264opts tff=1'],
  ['an older camcorder', true, '-profile:v main -flags +ildct+ilme -x264opts tff=1'],
  ['a phone', false, ''],
  ['an old phone', false, '-profile:v baseline'],
])('a browser shows combs in the video of %s: %s', (device, hasCombs, options) => {
  // Splitting '' gives one empty string, which would reach ffmpeg as an argument of its own.
  const more = options.split(' ').filter(Boolean);
  const file = makeMedia(join(folder, `${device}.mp4`), { picture: 'testsrc2=s=320x180:r=25', more });
  expect(ff.isPlayedBadly(file)).toBe(hasCombs);
});

test('a stop ends the run and leaves no file, and the result has no name while it is written', async () => {
  const into = tempFolder();
  const stop = new AbortController();
  let seen: string[] = [];
  const onTime = () => {
    // Listed before the stop, as the unfinished file is gone afterwards. It must be the only
    // entry, under a hidden name.
    seen = readdirSync(into);
    stop.abort();
  };
  const result = await ff.write(endless, join(into, 'tone.wav'), { stop: stop.signal, onTime });
  expect(result).toMatchObject({ ok: false, stopped: true });
  expect([seen, readdirSync(into)]).toEqual([[expect.stringMatching(/^\./)], []]);
});

test('a run fails when it falls silent, passes its time, meets a full disk, or the workspace quits', async () => {
  execFileSync('mkfifo', [join(folder, 'stuck')]);
  const tone = [...endless, '-f', 'null', '-'];
  // Each run is awaited before the next begins, so the `endAll` of the last can't end the others.
  // In order: a blocked input, an endless tone with 100 ms to live, a disk that is always full,
  // and a quit at the first sign of progress.
  const runs = [
    await ff.run('ffmpeg', ['-i', join(folder, 'stuck')], undefined, 100, () => {}),
    await ff.run('ffmpeg', tone, undefined, 100),
    await ff.run('ffmpeg', ['-y', '-v', 'error', '-i', clip, '-t', '0.1', '-f', 'wav', '/dev/full']),
    await ff.run('ffmpeg', tone, undefined, ff.RUN_MS, ff.endAll),
  ];
  // `stopped` stays false for all four: it is kept for a stop that the caller asked for.
  expect(runs).toMatchObject(Array(4).fill({ ok: false, stopped: false }));
  expect(runs[2]?.error).toBe(t('main.files.diskFull'));
});

test('a quit ends the copying of a file however long it is, and leaves the one that had its name', async () => {
  const into = tempFolder();
  const film = join(into, 'film.mp4');
  writeFileSync(film, 'of last week');
  const copying = ff.copyWhole('/dev/zero', film);
  // The unfinished file may vanish between the listing and this call; then the size is undefined
  // instead of an error.
  const sizeOf = (name: string) => statSync(join(into, name), { throwIfNoEntry: false })?.size;
  const hasBegun = () => readdirSync(into).some((name) => name !== 'film.mp4' && sizeOf(name));
  // Waits for the first bytes, so that the quit meets a copy truly under way.
  await vi.waitUntil(hasBegun, { interval: 1, timeout: 60_000 });
  ff.endAll();
  expect([(await copying).ok, readdirSync(into), readFileSync(film, 'utf8')]).toEqual([
    false,
    ['film.mp4'],
    'of last week',
  ]);
});

test.runIf(canKillDisks())('another process copies what lies on a network share', async () => {
  const [share, into] = [tempFolder(), tempFolder()];
  const { askers } = await dyingShare(share, folder);
  const film = join(into, 'film.mp4');
  expect(await ff.copyWhole(join(share, basename(clip)), film)).toMatchObject({ ok: true });
  expect(readFileSync(film)).toEqual(readFileSync(clip));
  expect([...askers]).not.toContain(process.pid);
});

test('what a crashed workspace left unfinished is removed, a running one keeps its work', () => {
  const into = tempFolder();
  // spawnSync returns after its process has ended, so the second name carries the number of a dead
  // process and the first that of this living one. Only the second may go.
  const names = [`.vnt-part-${process.pid}-a.mp4`, `.vnt-part-${spawnSync('true').pid}-b.mp4`, 'film.mp4'];
  for (const name of names) writeFileSync(join(into, name), '');
  ff.sweepLeftovers(into);
  expect(readdirSync(into).sort()).toEqual([names[0], 'film.mp4']);
});

test('the ready-made commands work on any name', async () => {
  const into = join(folder, '100%d');
  mkdirSync(into);
  const matrix = 'bt709';
  // The poster would start at max(0.5, 0.3 × 0.15) = 0.5 s, past the end of this clip, so the
  // picture has to come from the second try without a start.
  await ff.poster(makeClip(join(folder, 'short.mp4'), 0.3), join(into, 'poster.jpg'), {
    duration: 0.3,
    matrix,
  });
  await ff.strip(clip, join(into, 'strip.jpg'), { duration: 2, matrix }, 4);
  expect(await pictureSize(join(into, 'poster.jpg'))).toEqual({ width: 480, height: 270 });
  // Four frames of 160 × 90 side by side make 640 × 90.
  expect(await pictureSize(join(into, 'strip.jpg'))).toEqual({ width: 640, height: 90 });
  const song = makeMedia(join(folder, 'high.wav'), { sound: 'sine=1000', seconds: 3 });
  await ff.cutAudio(song, 1, 1.5, join(into, 'part.mp3'));
  const [whole, part] = [song, join(into, 'part.mp3')].map((file) => soundOf(file).level(1000, 0.2, 1));
  // The mono tone must keep its level when it becomes stereo; a loss of 3 dB would leave about
  // 0.71 of it.
  expect(part).toBeCloseTo(whole ?? 0, 2);
  await ff.mux(clip, join(into, 'part.mp3'), join(into, 'dubbed.mp4'));
  const sound = soundOf(join(into, 'dubbed.mp4'));
  // The new sound is at 1000 Hz and the clip's own at 440, so this shows that one replaced the
  // other instead of being mixed with it.
  expect([sound.level(1000, 0.2, 1) > 0.05, sound.level(440, 0.2, 1) < 0.01]).toEqual([true, true]);
  expect(sound.seconds).toBeCloseTo(1.5, 0);
  expect([await ff.hasFilter('scale'), await ff.hasFilter('sca')]).toEqual([true, false]);
});

test('surround sound whose channels have no places gets them, however much else ffmpeg says', async () => {
  const files = ['camcorder.mp4', 'placed.mp4', 'centre.wav'].map((name) => join(folder, name));
  const [camcorder = '', placed = '', centre = ''] = files;
  // Only the third of the six channels, the centre, carries the tone. If the channels got wrong
  // places, the centre taken out below would be near silent.
  const voice = 'aevalsrc=0|0|0.2*sin(2*PI*700*t)|0|0|0:c=5.1(side):s=48000';
  ffmpeg('-f', 'lavfi', '-i', voice, '-t', '1', '-c:a', 'aac', camcorder);
  expect(await ff.run('ffmpeg', ['-y', '-v', 'info', '-i', camcorder, placed])).toMatchObject({ ok: true });
  ffmpeg('-i', placed, '-af', 'pan=mono|c0=FC', centre);
  expect(soundOf(centre).level(700, 0.2, 0.8)).toBeCloseTo(0.2, 1);
});

test('of a damaged sound every job takes what comes before the damage, however little that is', async () => {
  const damaged = damageSound(makeClip(join(folder, 'damaged.mp4'), 6));
  const out = join(folder, 'before.mp3');
  // All 6 s are asked for, and the run still has to count as a success with only the part before
  // the damage.
  expect(await ff.cutAudio(damaged, 0, 6, out)).toMatchObject({ ok: true });
  expect(soundOf(out).level(440, 0.1, 0.7)).toBeGreaterThan(0.05);
});

test.each([
  ['renamed', 1],
  ['renamed and found again', 0],
])('a cover does not bring back the folder of a project that is %s while it is made', async (_, open) => {
  const project = join(tempFolder(), 'project');
  const covers = join(project, 'covers');
  mkdirSync(covers, { recursive: true });
  const film = makeClip(join(project, 'film.mp4'), 1);
  // Not awaited, so that the folder is renamed while ffmpeg is at work.
  const making = ff.poster(film, join(covers, 'film.jpg'), { duration: 1, matrix: 'bt709' });
  renameSync(project, `${project} of 2026`);
  // `open` is the number of roots kept: 1 leaves the old path enabled, 0 leaves none.
  configurePlaces({ getEnabledRoots: () => [project].slice(0, open) });
  expect(await making).toMatchObject({ ok: false, error: t('main.files.folderGone') });
  expect(existsSync(project)).toBe(false);
});

test('the strip of a long video has its frames from the whole length', async () => {
  // The grey climbs from 0 to 255 over the 800 s, so the shade of a frame tells its time. The
  // length is over 600 s, which makes `strip` read key frames only.
  const picture = 'color=black:s=16x16:r=1,format=gray,geq=lum=255*T/800';
  const long = makeMedia(join(folder, 'long.mp4'), { picture, seconds: 800, more: ['-g', '20'] });
  await ff.strip(long, join(folder, 'long.jpg'), { duration: 800, matrix: 'bt709' }, 4);
  const [strip] = framesOf(join(folder, 'long.jpg'));
  for (const quarter of [0, 1, 2, 3]) {
    const [grey = 0] = strip?.at((quarter + 0.5) / 4, 0.5) ?? [];
    // The middles of the quarters are 32, 96, 160 and 224. A tolerance of 32 is half a step, so a
    // frame passes only from about its own quarter.
    expect(Math.abs(grey - 64 * (quarter + 0.5))).toBeLessThan(32);
  }
});

test('a picture is read by its bytes, not by its name, and is never enlarged', async () => {
  const photo = join(folder, 'photo%d.png');
  // JPEG bytes under a PNG name, with a "%d" that must not be taken for a number pattern.
  copyFileSync(makeMedia(join(folder, 'red.jpg'), { picture: 'color=red:s=200x100' }), photo);
  const widths = [50, 60, 70, 80, 90, 400];
  const jpegs = await Promise.all(widths.map((width) => pictureJpeg(photo, width, 80)));
  const sizes = jpegs.map((jpeg) => {
    writeFileSync(join(folder, 'small.jpg'), jpeg ?? '');
    return framesOf(join(folder, 'small.jpg'))[0]?.width;
  });
  // The picture is 200 wide, so the request for 400 gives 200. The six run at once and must not
  // mix up their results.
  expect(sizes).toEqual([50, 60, 70, 80, 90, 200]);
  writeFileSync(photo, 'no picture');
  expect([await pictureSize(photo), await pictureJpeg(photo, 50, 80)]).toEqual([null, null]);
});
