/*
 * Runs the video library end to end on real files: most tests open a studio of their own with
 * openVideoStudio, put clips made by ffmpeg into its folders, call the service's methods as a page
 * would, and then check the answer, the index file and what lies on disk. The clip Holiday.mov and
 * the folder `outside` are shared by the tests, so a test may link to them or copy from them but
 * must not change that clip. A restart is played by s.quit() and a second registerVideo on the
 * same registry and data folder. File times matter in many places, which is why they are set by
 * hand.
 */
import {
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { ffmpeg, framesOf, makeClip, makeMedia, soundOf } from '../../../../test/clips.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { timelineRules } from '../../../shared/montage/agent-rules.ts';
import { FIX_MODES } from '../../../shared/video/video-library.ts';
import { t } from '../../core/i18n.ts';
import type { Registry } from '../../core/serve.ts';
import { info } from '../media/media-ffmpeg.ts';
import { jsonAt, okOf, put, useMediaService } from '../media/testing/studio.ts';
import { registerVideo } from './media-video.ts';
import { pausesIn } from './media-video-fix.ts';
import type { RecorderEvent } from './media-video-rec.ts';
import { expectNear } from './testing/films.ts';
import { openVideoStudio } from './testing/video-studio.ts';
import { soundIndexOf } from './video-listing.ts';

const service = useMediaService();
const outside = tempFolder();
const CLIP = readFileSync(makeClip(join(outside, 'Holiday.mov')));
/**
 * The bare refusal. toEqual ignores keys that are undefined but fails on an error text, so
 * comparing with NO also checks that no message is given.
 */
const NO = { ok: false };

/**
 * Sets both times to 1000 seconds after 1970, so the file looks long finished to code that waits
 * for fresh files or counts their age. It returns the path so that it can wrap put().
 */
function aged(file: string): string {
  utimesSync(file, 1000, 1000);
  return file;
}

test('the listing measures its videos, waits for a file being copied in, and trusts no field of the index', async () => {
  const s = openVideoStudio(service);
  expect(await okOf(s.videoList(s.dir))).toMatchObject({ items: [], music: [], key: false, ffmpeg: true });
  expect(existsSync(s.d.video)).toBe(false);

  // Its old time makes this clip count as complete. The same bytes under copying.mp4 below keep
  // the present time, and that alone makes the listing pending.
  aged(put(join(s.d.video, 'b.mp4'), CLIP));
  // With frag_keyframe and empty_moov the header at the front describes no samples, so the length
  // has to come from the fragments. The check below therefore allows half a second of difference.
  ffmpeg(
    '-i',
    join(outside, 'Holiday.mov'),
    '-c',
    'copy',
    '-movflags',
    'frag_keyframe+empty_moov',
    join(s.d.video, 'a.mp4'),
  );
  // Of these four fields just `kind` has a usable type. The title is an object, the duration a
  // string and `subs` a number, and none of them may reach the page: the duration is measured
  // instead.
  put(s.d.index, { items: { 'a.mp4': { title: { a: 1 }, kind: 'video', duration: 'x', subs: 7 } } });
  makeMedia(join(s.d.sound, 'song.wav'), { sound: 'sine', seconds: 2 });
  // The sound index gets the same treatment: the text in voiceName passes through, while an `own`
  // that isn't a boolean comes out as false.
  put(soundIndexOf(s.d), { items: { 'song.wav': { voiceName: 'Deep', own: 'x' } } });
  put(join(s.d.video, 'copying.mp4'), CLIP);
  const { items, pending, music } = await okOf(s.videoList(s.dir));
  const measured = expect.any(String);
  // The shape is width divided by height to three decimals, here 16 / 9 = 1.778. toEqual also
  // proves that the broken title and subs are gone, which toMatchObject would let pass.
  expect(items.map(({ name, meta }) => [name, meta])).toEqual([
    ['b.mp4', { duration: 1, shape: 1.778, measured }],
    ['a.mp4', { kind: 'video', duration: expect.closeTo(1, 0), shape: 1.778, measured }],
  ]);
  // What was measured is also written to the index on disk. The file that still counts as being
  // copied gets no item in the listing, but sets pending.
  expect([pending, jsonAt(s.d.index).items['b.mp4']]).toEqual([
    true,
    { duration: 1, shape: 1.778, measured },
  ]);
  expect(music).toMatchObject([
    { name: 'song.wav', title: 'song', duration: 2, voiceName: 'Deep', own: false },
  ]);
  // It would count as complete after some seconds.
  rmSync(join(s.d.video, 'copying.mp4'));
  // The same name now holds 3 seconds in place of 1. A stored measurement must not outlive the
  // file it was taken from, or the old length would be shown.
  makeMedia(join(s.d.video, 'b.mp4'), { picture: 'color=s=16x16:r=5', seconds: 3 });
  const savedAnew = (await okOf(s.videoList(s.dir))).items.find(({ name }) => name === 'b.mp4');
  expect(savedAnew?.meta.duration).toBe(3);
  // Git writes a file anew with each switch of the branch, and an index that changed by that would bar the next one.
  const index = readFileSync(s.d.index, 'utf8');
  // Here the time changes and the bytes don't, so the index must stay the same to the last
  // character.
  aged(join(s.d.video, 'b.mp4'));
  await okOf(s.videoList(s.dir));
  expect(readFileSync(s.d.index, 'utf8')).toBe(index);
  expect(await s.videoList(join(outside, 'Студия', 'Чат'))).toEqual({
    ok: false,
    error: t('studio.projectOff'),
  });
});

test('what was made of a video goes once that has been gone for a week, and what a crash cut short at once', async () => {
  const s = openVideoStudio(service);
  // A cache file carries the full name of its video in front: here.mp4.play.mp4 belongs to
  // here.mp4. That prefix is how the sweep can tell whose video is gone.
  const cache = join(s.d.video, '.posters');
  put(join(s.d.video, 'here.mp4'), CLIP);
  // These are aged far beyond a week. The first stays because its video exists, the next two go
  // because gone.mp4 doesn't, and notes.txt stays because it isn't named like something made from
  // a video.
  for (const name of ['here.mp4.play.mp4', 'gone.mp4.play.mp4', 'gone.mp4.strip.jpg', 'notes.txt'])
    aged(put(join(cache, name), 'x'));
  // No process ever has this number.
  for (const name of ['moved.mov.play.mp4', '.vnt-part-999999999-ab.jpg']) put(join(cache, name), 'x');
  // One listing is enough to sweep, and the folder is read right after its answer, so the sweep
  // has to be finished by then.
  await okOf(s.videoList(s.dir));
  // moved.mov has no video either, but its file is new and so gets its week. The part file is just
  // as new and goes nevertheless, since the process named in it doesn't run.
  expect(readdirSync(cache).sort()).toEqual(['here.mp4.play.mp4', 'moved.mov.play.mp4', 'notes.txt']);
});

test('only real videos are imported, however many, and trashed only from their own folder', async () => {
  const s = openVideoStudio(service);
  const real = join(outside, 'Holiday.mov');
  const fake = put(join(outside, 'fake.mp4'), 'no video, only some text');
  // Three refusals with a reason each: text under a video's name, a folder, and a path that isn't
  // absolute.
  for (const [file, why] of [
    [fake, 'badFile'],
    [outside, 'folder'],
    ['Holiday.mov', 'badFile'],
  ] as const)
    expect(await s.videoImport(s.dir, [file])).toEqual({ ok: false, error: t(`main.mvideo.${why}`) });
  // Four bytes are enough to be refused as a video. With two bad files the message lists both
  // names; alone, the AVI gets advice of its own.
  const tape = put(join(outside, 'Lake 1998.avi'), 'RIFF');
  expect(await s.videoImport(s.dir, [fake, tape])).toMatchObject({
    error: expect.stringContaining('fake.mp4, Lake 1998.avi'),
  });
  // It isn't damaged, and the person can do something about it.
  expect(await s.videoImport(s.dir, [tape])).toMatchObject({ error: expect.stringContaining('как MP4') });
  // After a restart nobody hears of them again.
  expect(readdirSync(join(s.data, 'cut-off-films'))).toEqual([]);
  expect(await s.videoChoose()).toEqual([]);
  // The given name becomes the title without its leading space and its extension: ' My trip.mov'
  // is shown as 'My trip'.
  const [named = ''] = (await okOf(s.videoImport(s.dir, [real], ' My trip.mov'))).files;
  // Each clip lies in a temporary folder of its own. The name passed with the 25 applies to a
  // single file only, so these keep titles from their file names, as the filter on 'Holiday'
  // further down confirms.
  const card = Array.from({ length: 25 }, (_, n) => put(join(tempFolder(), `Holiday ${n}.mov`), CLIP));
  const { files } = await okOf(s.videoImport(s.dir, card, 'ignored'));
  // Chosen again, they are there.
  expect(await okOf(s.videoImport(s.dir, [real, ...card]))).toEqual({ ok: true, files: [named, ...files] });
  const { items } = await okOf(s.videoList(s.dir));
  // 25 clips and the one imported before make 26. The repeated import of them all has added no
  // file, though it answered with their paths.
  expect([files.length, s.videoFiles().length, readFileSync(named).equals(CLIP)]).toEqual([25, 26, true]);
  expect(items.find(({ path }) => path === named)?.meta).toMatchObject({
    kind: 'import',
    title: 'My trip',
    duration: 1,
  });
  expect(items.filter(({ meta }) => meta.title?.startsWith('Holiday'))).toHaveLength(25);

  // This path has the form of a library video but belongs to another project, so trashing it
  // through s.dir must fail.
  const elsewhere = put(join(s.project, 'other', 'Студия', 'x', 'Видео', 'a.mp4'), CLIP);
  expect([await s.videoTrash(s.dir, elsewhere), await s.videoTrash(s.dir, named)]).toEqual([
    NO,
    { ok: true },
  ]);
  // The refusal has to come before the system's trash is called: the mock saw one call, for the
  // imported clip.
  expect(s.person.trashItem.mock.calls).toEqual([[named]]);
});

test('videos whose copying a restart cut off come in after it, and those of a phone that has gone are named', async () => {
  const s = openVideoStudio(service);
  const phone = [1, 2, 3].map((n) => put(join(tempFolder(), `IMG_${n}.MOV`), CLIP));
  // The last argument marks the clips as chosen for the film of this chat, which is what
  // videoJoining reports at the end. The import isn't awaited, so that quitting falls into the
  // middle of it.
  const begun = s.videoImport(s.dir, phone, '', true);
  s.quit();
  // The import cut off by quitting answers with a refusal and leaves no half copy in the video
  // folder. What is still to come is remembered outside it.
  expect([await begun, s.videoFiles()]).toEqual([{ ok: false }, []]);

  registerVideo(s.registry as unknown as Registry<RecorderEvent>, s);
  rmSync(phone[1] ?? '');
  expect((await okOf(s.videoList(s.dir))).rest).toBe(true);
  // The order in this array matters: the first call takes the remaining work, and the other two
  // arrive while it runs. A second request for the rest is refused silently, a new import with a
  // message that one is under way.
  const [rest, twice, again] = await Promise.all([
    okOf(s.videoImportRest(s.dir)),
    s.videoImportRest(s.dir),
    s.videoImport(s.dir, phone),
  ]);
  expect([rest.notTaken, twice]).toEqual([expect.stringContaining('IMG_2.MOV'), NO]);
  expect(again).toEqual({ ok: false, error: t('main.mvideo.underWay') });
  const listing = await okOf(s.videoList(s.dir));
  expect([listing.items.map(({ meta }) => meta.title), listing.rest]).toEqual([['IMG_1', 'IMG_3'], false]);
  // They were chosen for the film of this chat, whose window puts them there.
  const names = rest.files.map((file) => basename(file));
  const joining = names.map((name) => ({ name }));
  // The names are handed out once. A second reader gets an empty list, so a clip can't be put into
  // the film twice.
  expect([await s.videoJoining(s.dir), await s.videoJoining(s.dir)]).toEqual([joining, []]);
});

test('who stops the copying of many videos keeps those that have come, also after a restart', async () => {
  const s = openVideoStudio(service);
  const phone = [1, 2, 3].map((n) => put(join(tempFolder(), `IMG_${n}.MOV`), CLIP));
  const begun = s.videoImport(s.dir, phone);
  // Stopping goes by an id, and for an import that is the path of its video folder.
  expect(await s.videoStop(s.d.video)).toBe(true);
  const { files, notTaken } = await okOf(begun);
  // How many clips had arrived depends on timing, so the test fixes just that fewer than 3 did.
  // Those left out by a stop are no failures, hence no notTaken.
  expect([files.length < 3, notTaken]).toEqual([true, undefined]);
  s.quit();
  registerVideo(s.registry as unknown as Registry<RecorderEvent>, s);
  // After the restart `rest` is false: a stop by the person also ends the stored order, unlike the
  // quit in the test before.
  const { items, rest } = await okOf(s.videoList(s.dir));
  expect([items.length, rest]).toEqual([files.length, false]);
});

test('clips that had just been copied in for a film at a restart join it once, without a complaint', async () => {
  const s = openVideoStudio(service);
  for (const name of ['a.mp4', 'b.mp4']) put(join(s.d.video, name), CLIP);
  put(s.d.index, { items: { 'a.mp4': { kind: 'import' } } });
  const source = join(outside, 'Holiday.mov');
  // The state is written by hand because the moment is too short to hit: a.mp4 is noted as
  // arrived, while b.mp4 is complete on disk but still noted as being copied, with its source
  // still in the list.
  const order = { dir: s.d.video, title: '', joins: basename(s.dir), arrived: ['a.mp4'], sources: [source] };
  put(join(s.data, 'cut-off-films', 'order.json'), { ...order, copying: { source, name: 'b.mp4' } });
  // The existing b.mp4 is recognised and returned under its name, with no second copy beside it.
  // The answer has no notTaken, and both clips then join in the order of their arrival.
  expect(await s.videoImportRest(s.dir)).toEqual({ ok: true, files: [join(s.d.video, 'b.mp4')] });
  expect(await s.videoJoining(s.dir)).toEqual([{ name: 'a.mp4' }, { name: 'b.mp4' }]);
});

test("a camcorder's recording comes in whole, what doesn't is named, and no film shows its half pictures", async () => {
  const s = openVideoStudio(service);
  const camcorder = join(outside, '00001.MTS');
  // The halves of each stored picture are black and white, and change places.
  const picture =
    "color=s=64x36:r=50,format=gray,geq=lum='255*mod(N+floor(N/2),2)',interlace=lowpass=0,format=yuv420p";
  // x264 is told to encode interlaced with the top field first, and m2ts mode gives the transport
  // stream the longer packets that camcorders write.
  const codecs = '-c:v libx264 -flags +ildct+ilme -x264opts tff=1 -c:a ac3 -f mpegts -mpegts_m2ts_mode 1';
  ffmpeg(
    ...['-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', 'sine=440:r=48000', '-t', '1'],
    ...codecs.split(' '),
    camcorder,
  );
  const cutOff = put(join(outside, 'cut off.mov'), CLIP.subarray(0, 2000));
  // The missing file is passed 300 times but counts as one: the message ends in 2, for it and the
  // clip cut off after 2000 bytes.
  const { files, notTaken } = await okOf(
    s.videoImport(s.dir, [camcorder, cutOff, ...Array(300).fill(join(outside, 'gone.mov'))]),
  );
  expect([files.length, notTaken]).toEqual([1, expect.stringMatching(/cut off\.mov.* 2\D*$/)]);

  // A download that broke off has its index at its front, and so claims its full length.
  const whole = makeMedia(join(outside, 'whole.mp4'), {
    picture: 'testsrc2=s=160x90',
    seconds: 4,
    more: ['-movflags', '+faststart'],
  });
  const bytes = readFileSync(whole);
  const half = put(join(outside, 'half.mp4'), bytes.subarray(0, bytes.length / 2));
  const headOnly = put(join(outside, 'head.mp4'), bytes.subarray(0, 400));
  const begun = await okOf(s.videoImport(s.dir, [half, headOnly, whole]));
  // Both damaged files are named, yet the half one comes in too: two files arrive, and its length
  // is what it really holds, about 2 seconds.
  expect(begun.notTaken).toMatch(/head\.mp4.*half\.mp4/);
  const lengths = await Promise.all(begun.files.map(async (path) => (await info(path))?.duration));
  expect(lengths).toEqual([expect.closeTo(2, 0), 4]);

  const [file = ''] = files;
  const name = basename(file);
  const made = await okOf(s.videoMontage('film', s.dir, { res: '720p', clips: [{ name, from: 0, to: 1 }] }));
  const film = 'file' in made ? made.file : made.path;
  const [frame] = framesOf(film, "select='eq(n,15)'");
  // Samples 72 neighbouring rows of the 720, from row 288 on. One row of the 36 in the source
  // covers 20 of them, so rows of both fields are included. Fields shown together would alternate
  // between black and white; the spread below 40 shows that they were separated.
  const lines = Array.from({ length: 72 }, (_, y) => frame?.at(0.5, 0.4 + y / 720)[0] ?? 0);
  expect(Math.max(...lines) - Math.min(...lines)).toBeLessThan(40);
  expect(soundOf(film).level(440, 0.2, 0.8)).toBeGreaterThan(0.05);
  // A film that needs it names it as the person does.
  rmSync(file);
  expect((await okOf(s.videoList(s.dir))).awayTitles).toEqual({ [name]: '00001' });
});

test('a video is streamed by ranges under a key, and no link leads a player elsewhere', async () => {
  const s = openVideoStudio(service);
  // Each byte holds its own offset, so the first byte of an answer tells where the range really
  // began.
  const file = put(
    join(s.d.video, 'a.mp4'),
    Uint8Array.from({ length: 250 }, (_, i) => i),
  );
  const { url } = await okOf(s.videoUrl(file));
  expect(await s.videoUrl(file)).toEqual({ ok: true, url });
  // An end past the file is cut: 200-999 gives the 50 bytes from 200 to 249. A suffix longer than
  // the file gives the whole of it as 206. An empty suffix and a start at 250 can't be satisfied,
  // and several ranges at once are answered with the plain file and status 200.
  for (const [range, status, told, first, length] of [
    ['bytes=7-7', 206, 'bytes 7-7/250', 7, 1],
    ['bytes=200-999', 206, 'bytes 200-249/250', 200, 50],
    ['bytes=-500', 206, 'bytes 0-249/250', 0, 250],
    ['bytes=-0', 416, 'bytes */250', undefined, 0],
    ['bytes=250-', 416, 'bytes */250', undefined, 0],
    ['bytes=0-1,5-6', 200, null, 0, 250],
  ] as const) {
    const answer = await s.stream(url, range);
    const body = new Uint8Array(await answer.arrayBuffer());
    expect([answer.status, answer.headers.get('content-range'), body[0], body.length]).toEqual([
      status,
      told,
      first,
      length,
    ]);
  }
  expect((await s.stream('made-up')).status).toBe(404);
  // Under the same address the browser would mix a video that was saved anew with the old one.
  expect((await okOf(s.videoUrl(aged(file)))).url).not.toBe(url);
  // The video's name is turned into a link, once to a real video and once to a text file of the
  // project. The address given out earlier must fail as well, so the path is checked with each
  // request and not just when the key is made. rmSync removes the link, not its target.
  for (const target of [join(outside, 'Holiday.mov'), put(join(s.project, '.env'), 'KEY=1')]) {
    rmSync(file);
    symlinkSync(target, file);
    expect([(await s.stream(url)).status, await s.videoUrl(file), await s.videoPoster(file)]).toEqual([
      404,
      NO,
      null,
    ]);
  }
});

test('poster, strip and waveform are made once for each version of a video', async () => {
  const s = openVideoStudio(service);
  // The tone has a strength of 0.2 in its first half second and 0.8 after it, which the waveform
  // has to reflect.
  const sound = `aevalsrc='if(lt(t,0.5),0.2,0.8)*sin(2*PI*400*t)'`;
  // The name starts like an option, holds a number pattern and both kinds of quotes, and so breaks
  // a command that passes it to ffmpeg carelessly.
  const file = aged(
    makeMedia(join(s.d.video, `-50%d "it's".mp4`), { picture: 'testsrc2=s=160x90', sound, seconds: 2 }),
  );
  const [poster, again, strip, peaks] = await Promise.all([
    s.videoPoster(file),
    s.videoPoster(file),
    s.videoStrip(file),
    s.videoPeaks(file),
  ]);
  expect([poster, strip]).toEqual([
    again,
    { url: expect.stringMatching(/^data:image\/jpeg/), n: 24, w: 160, h: 90 },
  ]);
  // Agents are told where to find the frames.
  const [, told = 'nowhere'] = /`(\.posters\/[^`]+)`/.exec(timelineRules('').join()) ?? [];
  expect(existsSync(join(s.d.video, told.replace('NAME', basename(file))))).toBe(true);
  // The waveform has 200 bytes a second, so 2 seconds give about 400. Byte 50 lies at 0.25 s in
  // the quiet part and byte 250 at 1.25 s in the loud one: 0.2 / 0.8 = 0.25.
  const bytes = Buffer.from(peaks?.data ?? '', 'base64');
  expect([bytes.length / 200, (bytes[50] ?? 0) / (bytes[250] ?? 0)]).toEqual([
    expect.closeTo(2, 1),
    expect.closeTo(0.25, 1),
  ]);
  // Second 45 lies far behind the end and must yield an empty piece. A null would count as -1 here
  // and fail the comparison with 0.
  const chunks = await Promise.all([1.7, 45].map((second) => s.videoScrubPcm(file, second)));
  expect(chunks.map((chunk) => (chunk?.data.length ?? -1) / 64_000)).toEqual([expect.closeTo(1, 1), 0]);

  const pieces = await Promise.all([0, 1, 1].map((second) => s.videoPoster(file, second)));
  // Four different values: the frame at second 0, the one at second 1 asked for twice, the poster,
  // and null. A failed frame would merge with that null and leave fewer.
  expect(new Set([...pieces, poster, null]).size).toBe(4);

  const cover = join(s.d.video, '.posters', `${basename(file)}.cover2.jpg`);
  // The cover gets a time of its own, so that writing it anew would show in mtimeMs.
  utimesSync(cover, 2000, 2000);
  expect([await s.videoPoster(file), statSync(cover).mtimeMs]).toEqual([poster, 2_000_000]);
  // Git gives a video a new time with each switch of the branch.
  const { ino } = statSync(cover);
  utimesSync(file, 3000, 3000);
  // Now the video is newer than its cover, but its content is the same. An unchanged inode proves
  // that the cover wasn't replaced by a new file.
  expect([await s.videoPoster(file), statSync(cover).ino]).toEqual([poster, ino]);
  // This time the content differs, and the time is set 9 seconds ahead so that it surely differs
  // from the earlier ones. The new clip has no sound, which gives an empty waveform and not an
  // error.
  utimesSync(
    makeMedia(file, { picture: 'color=red:s=160x90' }),
    Date.now() / 1000 + 9,
    Date.now() / 1000 + 9,
  );
  expect(await s.videoPoster(file)).not.toBe(poster);
  expect([(await s.videoPeaks(file))?.data, (await s.videoScrubPcm(file, 0))?.data.length]).toEqual(['', 0]);
});

test('poster and strip have the colours of their video, also where its picture ends long before its sound', async () => {
  const s = openVideoStudio(service);
  // At 30 pictures a second, 0.03 seconds hold a single frame, while the sound lasts 4. Nearly the
  // whole strip thus falls where no picture exists.
  const file = makeMedia(join(s.d.video, 'stalled.mp4'), {
    picture: 'color=0x20c040:s=160x90:r=30:d=0.03',
    sound: 'sine=440',
    seconds: 4,
  });
  await Promise.all([s.videoPoster(file), s.videoStrip(file)]);
  for (const ending of ['cover2', 'strip']) {
    const [picture] = framesOf(join(s.d.video, '.posters', `stalled.mp4.${ending}.jpg`));
    // The left and right edges stand for the first and last pictures of the strip; the last would
    // be missing or black if frames were sought past the end of the picture.
    for (const x of [0.01, 0.99]) expectNear(picture?.at(x, 0.5) ?? [], [0x20, 0xc0, 0x40], 6, ending);
  }
});

test('the montage keeps its previous save, and a damaged file never replaces that', async () => {
  const s = openVideoStudio(service);
  const folder = join(s.d.cut, 'Шкала');
  expect(await s.videoLoadCut(s.dir)).toEqual({ ok: true, text: '' });
  // The third save repeats the second. If it counted as a new one, '{"v":2}' would also become the
  // previous save, and the fallback to '{"v":1}' below would be lost.
  for (const text of ['{"v":1}', '{"v":2}', '{"v":2}']) await okOf(s.videoSaveCut(s.dir, text));
  expect(await s.videoLoadCut(s.dir)).toEqual({ ok: true, text: '{"v":2}' });
  // Three bytes leave '{"v', which is no JSON, so loading has to fall back to the previous save.
  truncateSync(join(folder, 'montage.json'), 3);
  expect(await s.videoLoadCut(s.dir)).toEqual({ ok: true, text: '{"v":1}' });
  await okOf(s.videoSaveCut(s.dir, '{"v":3}'));
  await okOf(s.videoSaveTimeline(s.dir, '{"v":4}'));
  // The five files are the list for git, the damaged text set aside, the previous save, the new
  // one and the timeline. The damaged text didn't take the place of '{"v":1}'.
  expect(
    readdirSync(folder)
      .map((name) => readFileSync(join(folder, name), 'utf8'))
      .sort(),
  ).toEqual(['timeline.json\n.gitignore\n', '{"v', '{"v":1}', '{"v":3}', '{"v":4}']);
  // One character more than 8 MiB is refused.
  expect(await s.videoSaveCut(s.dir, ' '.repeat(8 * 2 ** 20 + 1))).toEqual(NO);
  expect(await s.videoSaveTimeline(outside, '{}')).toEqual(NO);
});

test('a film that is open does not make the folder of its project anew once that was moved away', async () => {
  const s = openVideoStudio(service);
  await okOf(s.videoSaveCut(s.dir, '{"v":1}'));
  const project = dirname(dirname(s.dir));
  const away = join(tempFolder(), 'away');
  // Renaming takes the whole project away while the studio still holds its path. A save that
  // created missing folders would leave a second, nearly empty project in the old place.
  renameSync(project, away);
  expect(await s.videoSaveTimeline(s.dir, '{"v":2}')).toEqual(NO);
  expect(await s.videoSaveCut(s.dir, '{"v":2}')).toEqual(NO);
  // Read as an empty film, it would be written over the real one once that is back.
  expect(await s.videoLoadCut(s.dir)).toEqual(NO);
  expect(existsSync(project)).toBe(false);
  renameSync(away, project);
  await okOf(s.videoSaveCut(s.dir, '{"v":2}'));
});

test('LUT files come in under safe names, and only they are read', async () => {
  const s = openVideoStudio(service);
  // Each file contains its own original name, so a text read later tells which file it came from.
  // Brackets become underscores, leading dots go, a long name is cut to 120 characters before its
  // extension, and notes.txt is left out.
  const filePaths = ['my look (final).cube', '..тень.CUBE', 'notes.txt', `${'x'.repeat(130)}.cube`].map(
    (name) => put(join(outside, name), name),
  );
  s.person.showOpenDialog.mockResolvedValueOnce({ canceled: false, filePaths });
  const items = ['my look _final_.cube', 'тень.CUBE', `${'x'.repeat(120)}.cube`];
  expect(await s.videoLutImport(s.dir)).toEqual({ ok: true, items });
  expect((await okOf(s.videoLuts(s.dir))).items.toSorted()).toEqual(items.toSorted());
  // Only the last part of the requested name counts, so the climbing path ends at the imported
  // file in the LUT folder.
  expect(await s.videoLutText(s.dir, '../../тень.CUBE')).toEqual({ ok: true, text: '..тень.CUBE' });
  // A link with the right extension is still refused, because it leads out of the folder. The
  // dialog was given one answer, so the second import finds it canceled.
  symlinkSync(join(outside, 'notes.txt'), join(s.d.video, 'LUT', 'link.cube'));
  expect([await s.videoLutText(s.dir, 'link.cube'), await s.videoLutImport(s.dir)]).toEqual([
    NO,
    { ok: false, canceled: true },
  ]);
});

test('a recording is written piece by piece and becomes a clip as long as its counter; else it is kept', async () => {
  const s = openVideoStudio(service);
  async function record(bytes: Uint8Array, seconds: number, copy: boolean) {
    const { token } = await okOf(s.videoRecOpen(s.dir));
    const pieces = [bytes.subarray(0, 500), bytes.subarray(500)];
    // The pieces are sent without waiting for one another, and still have to land in the file in
    // this order, or the recording couldn't be decoded.
    expect(await Promise.all(pieces.map((piece) => s.videoRecChunk(token, piece)))).toEqual([true, true]);
    const saved = await s.videoSaveRecord(s.dir, token, 'Take', seconds, 'rec', copy);
    // Saving uses up the token, whatever came of it: a late piece and a second save are both
    // refused.
    expect([
      await s.videoRecChunk(token, bytes),
      await s.videoSaveRecord(s.dir, token, '', 1, '', false),
    ]).toEqual([false, NO]);
    return saved;
  }
  // Odd sizes, and a codec that no MP4 takes: the move fails and the picture is encoded anew.
  const screen = ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=81x61:r=5:d=1', '-c:v', 'libvpx', '-f', 'webm', '-');
  // One second of picture with the counter at 2.2 becomes a clip of 3 seconds, so the counter sets
  // the length and not the stream. The odd 81x61 shrinks to 80x60.
  const { file } = await okOf(record(screen, 2.2, true));
  expect(await info(file)).toMatchObject({ width: 80, height: 60, duration: 3 });
  expect(jsonAt(s.d.index).items[basename(file)]).toMatchObject({
    kind: 'shoot',
    title: 'Take',
    duration: 3,
    price: 0,
  });
  expect(s.events.at(-1)).toMatchObject({ id: 'rec', type: 'pct' });

  expect(await record(new Uint8Array(), 1, false)).toEqual(NO);
  // 900 bytes that are no video can't become a clip, but the person's take isn't thrown away: the
  // answer names the file that keeps them. The empty recording before it leaves no file.
  const broken = await record(Buffer.alloc(900, 'x'), 1, true);
  const kept = (!broken.ok && broken.kept) || '';
  expect([s.videoFiles(), statSync(kept).size]).toEqual([[basename(file), basename(kept)].sort(), 900]);

  // The one frame of a camera that stalled, or was stopped at once, stands for the whole take. Sound alone is no clip,
  // and is kept.
  const voice = ['-f', 'lavfi', '-i', 'sine=440:d=1', '-c:a', 'libopus', '-f', 'matroska', '-'];
  const frame = ['-f', 'lavfi', '-i', 'color=red:s=64x36:r=5000:d=0.0001'];
  // The first take has sound and a picture that starts 0.02 seconds late, the second a picture
  // alone. The single frame must be held for the counted second, which gives more than 25 frames.
  for (const take of [
    ['-itsoffset', '0.02', ...frame, ...voice],
    [...frame, '-f', 'matroska', '-'],
  ]) {
    const stalled = await okOf(record(ffmpeg(...take), 1, true));
    expect(framesOf(stalled.file).length).toBeGreaterThan(25);
  }
  expect(await record(ffmpeg(...voice), 1, true)).toMatchObject({ ok: false, kept: expect.any(String) });

  const { token } = await okOf(s.videoRecOpen(s.dir));
  // The raw file of the recording just opened is the one that is still empty.
  const raw = join(s.d.video, s.videoFiles().find((name) => !statSync(join(s.d.video, name)).size) ?? '');
  rmSync(raw);
  // Writing to /dev/full fails as on a full disk. The failed piece answers false, and a later one
  // neither succeeds nor creates the file again.
  symlinkSync('/dev/full', raw);
  expect(await s.videoRecChunk(token, screen)).toBe(false);
  rmSync(raw);
  expect([await s.videoRecChunk(token, screen), existsSync(raw)]).toEqual([false, false]);
});

test('a recording that a crash cut off becomes a clip; one under way and a WebM of the person stay', async () => {
  const s = openVideoStudio(service);
  const take = ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=80x60:r=5:d=4', '-c:v', 'libvpx', '-f', 'webm', '-');
  // This recording is still open in the studio, so its raw file must be left alone however old it
  // looks. holiday.webm stays because it isn't named like a recording.
  await s.videoRecChunk((await okOf(s.videoRecOpen(s.dir))).token, take);
  put(join(s.d.video, 'holiday.webm'), take);
  const staying = s.videoFiles();
  // One leftover lacks its last 300 bytes, as after a crash, and the other is empty. Both bear the
  // kind of name that marks them as recordings.
  put(join(s.d.video, '20260101-120000-ab12.webm'), take.subarray(0, -300));
  put(join(s.d.video, '20260101-120100-ab13.webm'), '');
  const touch = (at: number) => s.videoFiles().map((name) => utimesSync(join(s.d.video, name), at, at));
  // With times a few seconds ahead the leftovers may still be growing, so the listing just says
  // pending and touches nothing.
  touch(Date.now() / 1000 + 4);
  expect(await s.videoList(s.dir)).toMatchObject({ items: [], pending: true });

  touch(1000);
  // Two listings at once must not turn the same leftover into two clips. The work goes on after
  // they have answered, hence the polling.
  await Promise.all([s.videoList(s.dir), s.videoList(s.dir)]);
  await expect.poll(() => s.videoFiles().filter((name) => name.endsWith('.webm'))).toEqual(staying);
  const { items } = await okOf(s.videoList(s.dir));
  // Exactly one item: the cut recording. The empty one has gone without a clip, and the WebM of
  // the person isn't listed.
  expect(items).toMatchObject([{ meta: { kind: 'shoot', title: t('main.mvideo.recFound') } }]);
  expect(items[0]?.meta.duration).toBeGreaterThan(2);
});

test('a repair is made once, and is as long as its source', async () => {
  const s = openVideoStudio(service);
  // The quote, comma and brackets have a meaning in ffmpeg's filter syntax, and the name has to
  // survive that.
  const name = `Bob's, [1].mp4`;
  makeMedia(join(s.d.video, name), { picture: 'testsrc2=s=160x90:r=10', sound: 'sine=30' });
  for (const mode of FIX_MODES) {
    const [first, second] = await Promise.all([
      okOf(s.videoFix(s.dir, name, mode, 'f')),
      s.videoFix(s.dir, name, mode, 'f'),
    ]);
    // The second request comes while the first runs and is told busy. The later one finds the
    // finished copy, and its '../' is dropped, so it means the same video.
    expect([second, await s.videoFix(s.dir, `../${name}`, mode, 'f')]).toEqual([
      { ok: false, busy: true },
      { ...first, again: true },
    ]);
    const copy = join(s.d.video, first.name);
    // One second at 10 pictures a second gives 10 frames in each mode. The 30 Hz tone is a low
    // rumble, and only the mode for voices may remove it.
    expect([framesOf(copy).length, soundOf(copy).level(30, 0.2, 0.8) < 0.04]).toEqual([10, mode === 'voice']);
    expect(jsonAt(s.d.index).items[first.name]).toMatchObject({
      kind: 'fix',
      fix: mode,
      fixOf: name,
      title: "Bob's, [1]",
    });
  }
  // The stream starts at 1 second and has a pixel format with transparency. Its 10 frames last one
  // second, and with the offset the copy is about 2 seconds long, as its source is.
  const raw = ['-pix_fmt', 'argb', '-c:v', 'qtrle', '-output_ts_offset', '1'];
  makeMedia(join(s.d.video, 'raw.mov'), { picture: 'testsrc2=s=64x64:r=10', sound: 'sine', more: raw });
  for (const mode of ['stab', 'voice'] as const) {
    const copy = join(s.d.video, (await okOf(s.videoFix(s.dir, 'raw.mov', mode, 'f'))).name);
    expect([framesOf(copy).length, (await info(copy))?.duration]).toEqual([10, expect.closeTo(2, 1)]);
  }
  makeMedia(join(s.d.video, 'mute.mp4'), { picture: 'color=s=16x16' });
  expect(await s.videoFix(s.dir, 'mute.mp4', 'voice', 'f')).toEqual({
    ok: false,
    error: t('main.mvideo.fixNoAudio'),
  });
  // 8 files are the three sources, two copies of raw.mov and one copy for each mode, so a new
  // entry in FIX_MODES changes this number.
  expect([await s.videoFix(s.dir, name, 'x' as never, 'f'), s.videoFiles().length]).toEqual([NO, 8]);
});

test('a repair says how far it is, and its Stop leaves nothing behind', async () => {
  const s = openVideoStudio(service);
  // A minute of video keeps the repair busy long enough to be stopped in the middle.
  makeMedia(join(s.d.video, 'long.mp4'), { picture: 'testsrc2=s=640x360:r=30', seconds: 60 });
  const fixed = s.videoFix(s.dir, 'long.mp4', 'stab', 'f1');
  // Waits for progress strictly between 0 and a half, so that the stop meets a repair that has
  // begun and is far from done.
  await expect
    .poll(() => s.events.some(({ id, pct }) => id === 'f1' && Number(pct) > 0 && Number(pct) < 0.5))
    .toBe(true);
  expect(await s.videoStop('f1')).toBe(true);
  expect([await fixed, s.videoFiles()]).toEqual([{ ok: false, stopped: true }, ['long.mp4']]);
});

test("a camcorder's video with surround sound can be repaired", async () => {
  const s = openVideoStudio(service);
  const camcorder = join(outside, '00012.MTS');
  // One expression fills the six channels of 5.1 with the same tone of 0.2, and the repaired copy
  // has to keep about that level.
  const sound = 'aevalsrc=0.2*sin(2*PI*440*t):c=5.1:s=48000';
  const sources = ['testsrc2=s=64x36', sound].flatMap((source) => ['-f', 'lavfi', '-i', source]);
  ffmpeg(...sources, '-t', '1', '-c:a', 'ac3', '-f', 'mpegts', camcorder);
  const { files } = await okOf(s.videoImport(s.dir, [camcorder]));
  const { name } = await okOf(s.videoFix(s.dir, basename(files[0] ?? ''), 'denoise', 'f'));
  expect(soundOf(join(s.d.video, name)).level(440, 0.2, 0.8)).toBeCloseTo(0.2, 1);
});

test('pauses are found in the seconds of the file, and a cleaned sound takes over its entry', async () => {
  const s = openVideoStudio(service);
  // The tone sounds from 1 to 2 and after 3, which leaves the pauses 0 to 1 and 2 to 3.
  makeMedia(join(s.d.sound, 'take.wav'), {
    sound: `aevalsrc='(between(t,1,2)+gt(t,3))*sin(3000*t)'`,
    seconds: 4,
  });
  const pauses = async (from?: number, to?: number) =>
    (await okOf(s.videoSilences(s.dir, 'sound', 'take.wav', from, to))).list
      .flat()
      .map((second) => Math.round(second * 10) / 10);
  // Searching just 1.5 to 2.8 still gives times counted from the start of the file, and the pause
  // that runs on is cut at 2.8.
  expect([await pauses(), await pauses(1.5, 2.8)]).toEqual([
    [0, 1, 2, 3],
    [2, 2.8],
  ]);
  const report =
    'lavfi.silence_end=1\nlavfi.silence_start=2.5e-05\nlavfi.silence_end=1\nlavfi.silence_start=6';
  // The leading end has no start and is skipped, and 2.5e-05 must be read as a number. The last
  // pause has no end, so it runs to the end of the range: 12 + 6 = 18, up to 20. In a range that
  // ends at 0 it is dropped.
  expect([pausesIn(report, 0, 0), pausesIn(report, 12, 20)[1]]).toEqual([[[0.000025, 1]], [18, 20]]);

  put(join(s.d.sound, '.sound.json'), { items: { 'take.wav': { title: 'Take' } } });
  put(join(s.d.sound, 'broken.mp3'), 'no sound');
  const clean = { ok: true, name: 'take-clean.wav' };
  expect(await s.videoCleanSound(s.dir, 'take.wav', 'c')).toEqual(clean);
  // Asking again for the source, or for the cleaned file itself, leads to the same copy, so
  // nothing is cleaned twice.
  for (const name of ['take.wav', clean.name])
    expect(await s.videoCleanSound(s.dir, name, 'c')).toEqual({ ...clean, again: true });
  expect(jsonAt(join(s.d.sound, '.sound.json')).items[clean.name]).toMatchObject({
    title: 'Take',
    fixOf: 'take.wav',
  });
  // The four files are the take, its cleaned copy, the index and broken.mp3. The failed attempt
  // left nothing of its own.
  expect([(await s.videoCleanSound(s.dir, 'broken.mp3', 'c')).ok, readdirSync(s.d.sound).length]).toEqual([
    false,
    4,
  ]);
});
