// A transcript is kept twice: as a subtitle file beside its video, and as phrases in the video's entry.
import { basename } from 'node:path';
import type { RunFailure } from '../../../../shared/media/runs.ts';
import type { SubtitleLine } from '../../../../shared/video/video-jobs.ts';
import { chatsAwaiting } from '../../../../shared/video/video-library.ts';
import { saveFile } from '../../media/media-files.ts';
import { failure, STOPPED } from '../../media/media-net.ts';
import { subsOf } from '../../media/media-video-models.ts';
import type { Run } from '../../media/paid-runs.ts';
import { readEntries, setMeta, srtOf } from '../video-index.ts';
import type { VideoMade } from './video-finish.ts';
import type { VideoPlan } from './video-plan.ts';

const DAY_MS = 86_400_000;

/**
 * Reads the time as a UTC moment of the first day and cuts out its clock part: 0.8 becomes 800 ms
 * and then 00:00:00,800. The cap at 23:59:59,999 keeps longer times from starting again at zero.
 */
const cueTime = (seconds: number) =>
  new Date(Math.min(DAY_MS - 1, Math.round(seconds * 1000))).toISOString().slice(11, 23).replace('.', ',');

const cuesOf = (lines: readonly SubtitleLine[]) =>
  lines
    .map(({ start, end, text }, i) => `${i + 1}\n${cueTime(start)} --> ${cueTime(end)}\n${text}\n`)
    .join('\n');

/** The film may be closed by now: its window takes the phrases from the entry. */
const joinsOf = ({ d, chat, src }: VideoPlan): string =>
  [...new Set([...chatsAwaiting(readEntries(d).get(basename(src))), chat])].join('/');

/**
 * Hands out phrases that are already there, at no cost. Only the chats waiting for them are
 * written anew.
 */
export async function giveAgain(
  { plan, keep }: Run<VideoPlan>,
  subs: readonly SubtitleLine[],
): Promise<VideoMade | RunFailure> {
  const { d, src } = plan;
  if (!(await keep(() => setMeta(d, { [basename(src)]: { joins: joinsOf(plan) } })))) return STOPPED;
  const text = subs.map((line) => line.text).join(' ');
  return { ok: true, file: src, srt: srtOf(d, src), subs, text, paid: 0 };
}

export async function saveSubs(
  { plan, keep }: Run<VideoPlan>,
  output: unknown,
  paid: number,
): Promise<VideoMade | RunFailure> {
  const { d, src } = plan;
  const { lines, srt: ready, text } = subsOf(output);
  // Without speech nothing is written, so an earlier transcript stays as it was.
  if (!lines.length) return failure('main.mvideo.noSpeech');
  const srt = srtOf(d, src);
  // A subtitle file that came ready is kept as it is, and cues are built only when there is none.
  const cues = ready || cuesOf(lines);
  const entry = { subs: lines, joins: joinsOf(plan) };
  const paidFile = () => ({
    ...{ file: srt, bytes: cues, index: d.index },
    ...{ entry, entryName: basename(src) },
  });
  // The entry is written only after the file is saved, so the index never gets phrases whose
  // subtitle file failed.
  const write = () => saveFile(srt, cues) && setMeta(d, { [basename(src)]: entry });
  if (!(await keep(write, paidFile))) return STOPPED;
  return { ok: true, file: src, srt, subs: lines, text, paid };
}
