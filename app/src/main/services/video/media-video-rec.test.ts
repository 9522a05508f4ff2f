/*
 * Tests how recordings and imports fare when the disk is full, when a crash cut them off, or when
 * a network share dies. The tests drive a studio through the same calls the window makes, with
 * small clips that ffmpeg generates. A full disk is played by one shared flag, which makes the
 * mocked `write` refuse; fake timers then skip the wait before the next attempt. Tests that need a
 * special device or a share that can be killed run only where the system has them.
 */
import { cpSync, existsSync, readdirSync, readFileSync, rmSync, symlinkSync, utimesSync } from 'node:fs';
import { join, relative } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ffmpeg } from '../../../../test/clips.ts';
import { canKillDisks, dyingShare } from '../../../../test/dead-disk.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { lookAtFolder } from '../../core/folder-looks.ts';
import { t } from '../../core/i18n.ts';
import '../../core/patient-looks.ts';
import type { Registry } from '../../core/serve.ts';
import { okOf, put, useMediaService } from '../media/testing/studio.ts';
import { registerVideo } from './media-video.ts';
import type { RecorderEvent } from './media-video-rec.ts';
import { openVideoStudio } from './testing/video-studio.ts';

const service = useMediaService();
/**
 * Vitest lifts `vi.mock` above the other statements, so the flag its factory uses must be hoisted
 * as well.
 */
const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock(import('../media/media-ffmpeg.ts'), async (load) => {
  const real = await load();
  // The flag is read at every call, so a test can fill the disk and free it again while a save is
  // under way. Everything else in the module stays real.
  const write: typeof real.write = async (...call) =>
    disk.isFull ? { ok: false, unwritten: true, error: t('main.files.diskFull') } : real.write(...call);
  return { ...real, write };
});

test('a recording that filled the disk waits for room and then becomes a clip', async () => {
  const s = openVideoStudio(service);
  const { token } = await okOf(s.videoRecOpen(s.dir));
  const take = ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=80x60:r=5:d=1', '-c:v', 'libvpx', '-f', 'webm', '-');
  await s.videoRecChunk(token, take);
  disk.isFull = true;
  // Only the timeouts are faked; dates and other timers go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const saved = s.videoSaveRecord(s.dir, token, 'Take', 1, 'rec', false);
  await vi.waitUntil(() => s.events.some((event) => (event as { type?: string }).type === 'waits'));
  // The window must be told why nothing moves, under the id it gave for the save.
  expect(s.events.at(-1)).toEqual({ id: 'rec', type: 'waits', for: 'disk' });
  // Room has to come before the time is moved on, or the next attempt would meet a full disk
  // again.
  disk.isFull = false;
  vi.advanceTimersByTime(10_000);
  // The real clock returns before the save is awaited, since the remaining work may need timeouts
  // that nobody would move on.
  vi.useRealTimers();
  expect(await saved).toMatchObject({ ok: true });
  expect((await okOf(s.videoList(s.dir))).items).toMatchObject([{ meta: { kind: 'shoot', title: 'Take' } }]);
});

// Every write to this device fails as on a full disk, so here the real writing code meets the
// error, not the mock.
test.runIf(existsSync('/dev/full'))(
  'a recording that finds no room at all says that the disk is full',
  async () => {
    const s = openVideoStudio(service);
    const { token } = await okOf(s.videoRecOpen(s.dir));
    const raw = join(s.d.video, readdirSync(s.d.video).find((name) => name.endsWith('.webm')) ?? '');
    // The recording's own file gives way to a link to the device, so the next piece can't be
    // stored.
    rmSync(raw);
    symlinkSync('/dev/full', raw);
    expect(await s.videoRecChunk(token, Buffer.from('take'))).toBe(false);
    const error = t('main.files.diskFull');
    // Saving must still name the full disk as the reason, though it was the earlier piece that
    // failed.
    expect(await s.videoSaveRecord(s.dir, token, 'Take', 1, 'rec', false)).toEqual({ ok: false, error });
  },
);

test.runIf(canKillDisks())(
  'another process records to a network share, reads it for the players, and may hang alone',
  async () => {
    const s = openVideoStudio(service);
    const server = tempFolder();
    cpSync(s.project, server, { recursive: true });
    // The project is now served from the copy in `server`, and `askers` collects the processes
    // that reach for it.
    const { askers, die } = await dyingShare(s.project, server);
    await lookAtFolder(s.project);
    const { token } = await okOf(s.videoRecOpen(s.dir));
    const take = ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=80x60:r=5:d=1', '-c:v', 'libvpx', '-f', 'webm', '-');
    const pieces = [take.subarray(0, 500), take.subarray(500)];
    // Both pieces are sent without waiting for the first, as a recorder may do.
    expect(await Promise.all(pieces.map((piece) => s.videoRecChunk(token, piece)))).toEqual([true, true]);
    const { file } = await okOf(s.videoSaveRecord(s.dir, token, 'Take', 1, 'rec', false));
    const { url } = await okOf(s.videoUrl(file));
    // Read from the server's own folder, past the share, to compare with what the player got from
    // byte 10 on.
    const whole = readFileSync(join(server, relative(s.project, file)));
    const played = await s.stream(url, 'bytes=10-');
    expect(Buffer.from(await played.arrayBuffer())).toEqual(whole.subarray(10));
    // A dead share can block the process that asks it, so this one must never have asked.
    expect([...askers]).not.toContain(process.pid);

    const again = await okOf(s.videoRecOpen(s.dir));
    // The answer is opened while the share lives and read after its death: its body has to fail,
    // not wait for ever.
    const cut = await s.stream(url);
    die();
    expect(await s.videoRecChunk(again.token, take)).toBe(false);
    await expect(cut.arrayBuffer()).rejects.toThrow();
  },
);

test('a recording that a crash cut off is told while it waits for room on the disk', async () => {
  const s = openVideoStudio(service);
  const take = ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=80x60:r=5:d=1', '-c:v', 'libvpx', '-f', 'webm', '-');
  const raw = put(join(s.d.video, '20261231-003412-ab12.webm'), take);
  // A last change in 1970 makes the file look long abandoned, not like a recording still being
  // written.
  utimesSync(raw, 1, 1);
  disk.isFull = true;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Gives the real timers back even when an expectation fails halfway.
  onTestFinished(() => void vi.useRealTimers());
  const listing = () => okOf(s.videoList(s.dir));
  const waits = expect.stringContaining(t('mstudio.waits.disk'));
  const isWaiting = async () => (await listing()).coming.some((words) => waits.asymmetricMatch(words));
  await vi.waitUntil(isWaiting);
  // While it waits, the recording is no clip yet, but the listing says that something is pending.
  expect(await listing()).toMatchObject({ items: [], pending: true });
  disk.isFull = false;
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  await vi.waitUntil(async () => (await listing()).coming.length === 0);
  expect((await listing()).items).toMatchObject([{ meta: { title: t('main.mvideo.recFound') } }]);
});

test('a voice recording that a crash cut off is among the sounds after the next start', async () => {
  const s = openVideoStudio(service);
  const spoken = ffmpeg('-f', 'lavfi', '-i', 'sine=d=2', '-c:a', 'libopus', '-f', 'webm', '-');
  // Without its last 500 bytes the file ends in the middle, as after a crash.
  put(join(s.d.video, '20261231-003412-ab12.webm'), spoken.subarray(0, spoken.length - 500));
  utimesSync(join(s.d.video, '20261231-003412-ab12.webm'), 1, 1);
  const sounds = async () => (await okOf(s.videoList(s.dir))).music;
  await vi.waitFor(async () =>
    expect(await sounds()).toMatchObject([{ title: t('main.mvideo.recFound'), kind: 'record' }]),
  );
  // The raw file must go once the sound is made, or the next start would find it again.
  await vi.waitFor(() => expect(readdirSync(s.d.video).filter((name) => name.endsWith('.webm'))).toEqual([]));
});

test('a video that finds no room is refused for the disk, and does not come in by itself at the next start', async () => {
  const s = openVideoStudio(service);
  const camcorder = put(join(tempFolder(), '00001.MTS'), 'G'.repeat(200));
  disk.isFull = true;
  // The flag is shared by the whole file, so it is reset even if this test fails.
  onTestFinished(() => {
    disk.isFull = false;
  });
  expect(await s.videoImport(s.dir, [camcorder])).toEqual({ ok: false, error: t('main.files.diskFull') });
  // Quitting and registering again on the same registry plays the next start of the app. The disk
  // is still full then, and `rest` must be false: the refused import left nothing to take up
  // again.
  s.quit();
  registerVideo(s.registry as unknown as Registry<RecorderEvent>, s);
  expect(await s.videoList(s.dir)).toMatchObject({ ok: true, rest: false });
});
