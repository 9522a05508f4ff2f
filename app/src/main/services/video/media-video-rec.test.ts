import { readdirSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ffmpeg } from '../../../../test/clips.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { t } from '../../core/i18n.ts';
import { okOf, put, useMediaService } from '../media/testing/studio.ts';
import { openVideoStudio } from './testing/video-studio.ts';

const service = useMediaService();
const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock(import('../media/media-ffmpeg.ts'), async (load) => {
  const real = await load();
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
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const saved = s.videoSaveRecord(s.dir, token, 'Take', 1, 'rec', false);
  await vi.waitUntil(() => s.events.some((event) => (event as { type?: string }).type === 'waits'));
  expect(s.events.at(-1)).toEqual({ id: 'rec', type: 'waits', for: 'disk' });
  disk.isFull = false;
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  expect(await saved).toMatchObject({ ok: true });
  expect((await okOf(s.videoList(s.dir))).items).toMatchObject([{ meta: { kind: 'shoot', title: 'Take' } }]);
});

test('a voice recording that a crash cut off is among the sounds after the next start', async () => {
  const s = openVideoStudio(service);
  const spoken = ffmpeg('-f', 'lavfi', '-i', 'sine=d=2', '-c:a', 'libopus', '-f', 'webm', '-');
  put(join(s.d.video, '20261231-003412-ab12.webm'), spoken.subarray(0, spoken.length - 500));
  utimesSync(join(s.d.video, '20261231-003412-ab12.webm'), 1, 1);
  const sounds = async () => (await okOf(s.videoList(s.dir))).music;
  await vi.waitFor(async () =>
    expect(await sounds()).toMatchObject([{ title: t('main.mvideo.recFound'), kind: 'record' }]),
  );
  await vi.waitFor(() => expect(readdirSync(s.d.video).filter((name) => name.endsWith('.webm'))).toEqual([]));
});

test('a video that finds no room is refused for the disk, and not as a bad one', async () => {
  const s = openVideoStudio(service);
  const camcorder = put(join(tempFolder(), '00001.MTS'), 'G'.repeat(200));
  disk.isFull = true;
  onTestFinished(() => {
    disk.isFull = false;
  });
  expect(await s.videoImport(s.dir, [camcorder])).toEqual({ ok: false, error: t('main.files.diskFull') });
});
