// What the Video section shows: its videos, and the sounds that the timeline is offered.
import { join } from 'node:path';
import { AUDIO_RE } from '../../../shared/media/names.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import {
  type MusicItem,
  VIDEO_RE,
  type VideoEntry,
  type VideoListItem,
} from '../../../shared/video/video-library.ts';
import { has, mp4Seconds, mp4Shape, sweepLeftovers, withDurations } from '../media/media-ffmpeg.ts';
import { listFiles } from '../media/media-files.ts';
import { readIndex } from '../media/media-index.ts';
import { num } from '../media/media-util.ts';
import { sweepCache } from './video-cache.ts';
import { stemOf, type VideoDirs } from './video-folders.ts';
import { readEntries, setMeta } from './video-index.ts';

/** A file without an entry that changed this recently is still being copied in. */
const SETTLE_MS = 5000;

/** When each file was changed last. On disk that would change the index with every switch of a git branch. */
const timeOf = new Map<string, number>();

export const soundIndexOf = (d: VideoDirs): string => join(d.sound, '.sound.json');

export async function listVideos(d: VideoDirs): Promise<{ items: VideoListItem[]; pending: boolean }> {
  sweepLeftovers(d.video);
  sweepCache(d.video);
  const entries = readEntries(d);
  const files = listFiles(d.video, VIDEO_RE);
  const items = files
    .filter(({ name, mtimeMs }) => entries.has(name) || Math.abs(Date.now() - mtimeMs) >= SETTLE_MS)
    .map((file) => ({ ...file, meta: entries.get(file.name) ?? {} }));

  const isMeasured = ({ path, size, mtimeMs, meta }: VideoListItem) =>
    meta.duration && meta.measured === String(size) && (timeOf.get(path) ?? mtimeMs) === mtimeMs;
  const unmeasured = items
    .filter((item) => !isMeasured(item))
    .map((item) => ({ ...item, duration: mp4Seconds(item.path) }));
  for (const { path, mtimeMs } of items) timeOf.set(path, mtimeMs);
  // The header of a fragmented file tells no length.
  if (has()) await withDurations(unmeasured);
  const measured: Record<string, VideoEntry> = {};
  for (const { name, path, size, duration, meta } of unmeasured) {
    const isNews = duration !== meta.duration || meta.measured !== String(size);
    if (duration && isNews) measured[name] = { duration, shape: mp4Shape(path), measured: String(size) };
    Object.assign(meta, measured[name]);
  }
  if (Object.keys(measured).length) setMeta(d, measured);
  return { items, pending: items.length < files.length };
}

/** A film may have files in it that are away just now, and must name them as the person knows them. */
export function titlesOfAway(
  d: VideoDirs,
  there: readonly { readonly name: string }[],
): Record<string, string> {
  const names = new Set(there.map(({ name }) => name));
  const entries = [d.index, soundIndexOf(d)].flatMap((index) => Object.entries(readIndex(index).items));
  return Object.fromEntries(
    entries
      .map(([name, entry]) => [name, textOf(recordOf(entry).title)] as const)
      .filter(([name, title]) => title && !names.has(name)),
  );
}

export async function listMusic(d: VideoDirs): Promise<MusicItem[]> {
  const { items } = readIndex(soundIndexOf(d));
  const music = listFiles(d.sound, AUDIO_RE).map(({ name, path }) => {
    const { title, duration, kind, own, voice, voiceName } = recordOf(items[name]);
    return {
      name,
      path,
      title: textOf(title) || stemOf(name),
      duration: Math.max(0, num(duration)),
      kind: textOf(kind),
      own: own === true,
      voice: textOf(voice),
      voiceName: textOf(voiceName),
    };
  });
  return has() ? withDurations(music) : music;
}
