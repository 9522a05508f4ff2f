/*
 * Asks a video studio for playable copies while the disk seems to have as much room as the test
 * says. Calls to the file system go through a hook that changes the answer of `statfsSync` alone.
 * Both tests share that hook and its `disk.free`, so each sets the room before it asks.
 */
import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { makeClip } from '../../../../test/clips.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { callHere, callWith } from '../../core/safe/patient-fs.ts';
import { put, useMediaService } from '../media/testing/studio.ts';
import { openVideoStudio } from './testing/video-studio.ts';

const MIB = 2 ** 20;
const disk = { free: 0 };
// With blocks of one byte, `bavail` is the free room in bytes. It is read anew at each call.
callWith((name, given) => {
  const answer = callHere(name, given);
  return name === 'statfsSync' ? Object.assign(answer as object, { bsize: 1, bavail: disk.free }) : answer;
});
const service = useMediaService();

test('a short video has its copy on a nearly full disk, and a fuller one says how much to free', async () => {
  const s = openVideoStudio(service);
  const clip = put(join(s.d.video, 'a.mp4'), readFileSync(makeClip(join(tempFolder(), 'clip.mp4'))));
  // Needed are twice the copy's size and 128 MiB: 28 MiB are lacking, plus a little for the clip,
  // rounded up.
  disk.free = 100 * MIB;
  // The second try knows the video's length.
  for (const _ of [1, 2]) expect(await s.videoCopy(clip)).toEqual({ ok: false, lacking: 30 * MIB });
  disk.free += 30 * MIB;
  expect(await s.videoCopy(clip)).toEqual({ ok: true, url: expect.any(String) });
  // A finished copy has no size on record any more, so nothing counts as lacking.
  disk.free = 0;
  expect((await s.videoCopy(clip)).ok).toBe(true);
});

test('copies made ahead leave the room that the film needs, and on a full disk those of deleted videos go', async () => {
  const s = openVideoStudio(service);
  const bytes = readFileSync(makeClip(join(tempFolder(), 'clip.mp4')));
  const [clip, deleted] = ['a.mp4', 'deleted.mp4'].map((name) => put(join(s.d.video, name), bytes)) as [
    string,
    string,
  ];
  const copies = () => readdirSync(join(s.d.video, '.posters')).filter((name) => name.endsWith('.play.mp4'));
  disk.free = 1024 * MIB;
  expect(await s.videoCopy(clip, true)).toEqual({ ok: false, lacking: expect.any(Number) });
  expect((await s.videoCopy(deleted)).ok).toBe(true);
  rmSync(deleted);
  disk.free = 0;
  // The refused request above left this video's size on record, so the shortage is known
  // beforehand and sweeps the cache.
  for (const _ of [1, 2]) expect((await s.videoCopy(clip)).ok).toBe(false);
  expect(copies()).toEqual([]);
  disk.free = 1024 * MIB;
  expect((await s.videoCopy(clip)).ok).toBe(true);
});
