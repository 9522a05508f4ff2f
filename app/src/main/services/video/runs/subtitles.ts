// A transcript is kept twice: as a subtitle file beside its video, and as phrases in the video's entry.
import { basename, join } from 'node:path';
import type { RunFailure } from '../../../../shared/media/runs.ts';
import type { SubtitleLine } from '../../../../shared/video/video-jobs.ts';
import { chatsAwaiting } from '../../../../shared/video/video-library.ts';
import { saveFile } from '../../media/media-files.ts';
import { failure, STOPPED } from '../../media/media-net.ts';
import { subsOf } from '../../media/media-video-models.ts';
import type { Run } from '../../media/paid-runs.ts';
import { stemOf } from '../video-folders.ts';
import { readEntries, setMeta } from '../video-index.ts';
import type { VideoMade } from './video-finish.ts';
import type { VideoPlan } from './video-plan.ts';

const DAY_MS = 86_400_000;

const cueTime = (seconds: number) =>
  new Date(Math.min(DAY_MS - 1, Math.round(seconds * 1000))).toISOString().slice(11, 23).replace('.', ',');

const cuesOf = (lines: readonly SubtitleLine[]) =>
  lines
    .map(({ start, end, text }, i) => `${i + 1}\n${cueTime(start)} --> ${cueTime(end)}\n${text}\n`)
    .join('\n');

export async function saveSubs(
  { plan: { d, chat, src }, keep }: Run<VideoPlan>,
  output: unknown,
  paid: number,
): Promise<VideoMade | RunFailure> {
  const { lines, srt: ready, text } = subsOf(output);
  if (!lines.length) return failure('main.mvideo.noSpeech');
  const srt = join(d.video, `${stemOf(src)}.srt`);
  const cues = ready || cuesOf(lines);
  // The film may be closed by now: its window takes them from here.
  const awaiting = new Set([...chatsAwaiting(readEntries(d).get(basename(src))), chat]);
  const entry = { subs: lines, joins: [...awaiting].join('/') };
  const paidFile = () => ({
    ...{ file: srt, bytes: cues, index: d.index },
    ...{ entry, entryName: basename(src) },
  });
  const write = () => saveFile(srt, cues) && setMeta(d, { [basename(src)]: entry });
  if (!(await keep(write, paidFile))) return STOPPED;
  return { ok: true, file: src, srt, subs: lines, text, paid };
}
