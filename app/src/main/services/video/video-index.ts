// `.video.json` says of each video what made it, at what price, and how long it is.
import { basename, dirname, join } from 'node:path';
import { listOf, recordOf } from '../../../shared/values.ts';
import type { SubtitleLine } from '../../../shared/video/video-jobs.ts';
import { chatsAwaiting, type Joining, type VideoEntry } from '../../../shared/video/video-library.ts';
import { orElse } from '../../core/attempt.ts';
import { isThere } from '../../core/safe/index.ts';
import { statSync } from '../../core/safe/patient-fs.ts';
import { mp4Seconds } from '../media/media-ffmpeg.ts';
import { changeIndex, entryOf, readIndex } from '../media/media-index.ts';
import { subsOf } from '../media/media-video-models.ts';
import { indexIn, stemOf, type VideoDirs } from './video-folders.ts';

const FIELDS = {
  string: [
    'kind',
    'title',
    'model',
    'prompt',
    'ratio',
    'resolution',
    'source',
    'fix',
    'fixOf',
    'measured',
    'origin',
    'joins',
  ],
  number: ['price', 'at', 'duration', 'shape', 'clips', 'fps'],
  boolean: ['audio', 'captions'],
};

/** Agents can write the index, so a field of another type is left out. */
function cleaned(stored: unknown): VideoEntry {
  const raw = recordOf(stored);
  const fields = Object.entries(FIELDS).flatMap(([type, names]) =>
    names.filter((name) => typeof raw[name] === type).map((name) => [name, raw[name]]),
  );
  const subs = listOf(raw.subs).length ? { subs: subsOf({ text_details: raw.subs }).lines } : {};
  return { ...Object.fromEntries(fields), ...subs };
}

/** The library's videos by their file names. */
export const readEntries = (d: Pick<VideoDirs, 'index'>): Map<string, VideoEntry> =>
  new Map(Object.entries(readIndex(d.index).items).map(([name, entry]) => [name, cleaned(entry)]));

/** Lays fields over the entries of these file names, in one write. */
export const setMeta = (d: VideoDirs, changes: Readonly<Record<string, VideoEntry>>): boolean =>
  changeIndex<VideoEntry>(d.index, (index) => {
    for (const [name, fields] of Object.entries(changes))
      index.items[name] = { ...entryOf(index, name), ...fields };
  });

export const srtOf = (d: VideoDirs, src: string): string => join(d.video, `${stemOf(src)}.srt`);
const changedAt = (file: string): number => orElse(() => statSync(file).mtimeMs, 0);

/** What was paid for before. Without its subtitle file, or once the video is another, the text is ordered anew. */
export function knownSubs(d: VideoDirs, src: string): readonly SubtitleLine[] | undefined {
  const subs = readEntries(d).get(basename(src))?.subs;
  return subs?.length && changedAt(srtOf(d, src)) >= changedAt(src) ? subs : undefined;
}

/** The entry of a finished video; without a model it was made on this computer, for nothing. */
export function enter(d: VideoDirs, file: string, fields: VideoEntry): boolean {
  const duration = mp4Seconds(file) || fields.duration || 0;
  return setMeta(d, { [basename(file)]: { model: '', price: 0, ...fields, at: Date.now(), duration } });
}

/** What waits for its place in this chat's film. Each is told once; what lies in the trash waits on. */
export function takeJoining(d: VideoDirs, chat: string): Joining[] {
  const waiting = [...readEntries(d)].filter(
    ([name, entry]) => chatsAwaiting(entry).includes(chat) && isThere(join(d.video, name)),
  );
  const others = (entry: VideoEntry) => chatsAwaiting(entry).filter((other) => other !== chat);
  if (waiting.length > 0)
    setMeta(
      d,
      Object.fromEntries(
        waiting.map(([name, entry]) => [name, { joins: others(entry).join('/') || undefined }]),
      ),
    );
  return waiting.map(([name, { subs }]) => ({ name, subs }));
}

export const titleOf = (file: string): string =>
  readEntries({ index: indexIn(dirname(file)) }).get(basename(file))?.title || stemOf(file);

/** The title, with a number where another video has it already: films that are built twice must be told apart. */
export function freeTitle(d: VideoDirs, title: string): string {
  const taken = new Set(Array.from(readEntries(d).values(), (entry) => entry.title));
  let free = title;
  for (let n = 2; taken.has(free); n++) free = `${title} ${n}`;
  return free;
}
