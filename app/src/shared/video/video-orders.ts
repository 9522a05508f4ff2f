// From the create form to the jobs that it orders, and from an agent's job back into the form.
import type { SoundFile } from '../montage/record.ts';
import { clamp } from './numbers.ts';
import { TALK_MAX, TALK_MIN, type VideoDraft, videoModel } from './video-draft.ts';
import type { ClipJob, TalkJob } from './video-jobs.ts';

/** Taken for "to the end" of a song of unknown length, which is never paid for ten minutes blindly. */
export const TALK_DEF = 30;

type Form = Parameters<typeof videoModel>[0];

export const songLength = (music: readonly SoundFile[], name: string): number =>
  music.find((song) => song.name === name)?.duration ?? 0;

/** `dur` is the song's length, or 0 when it isn't measured. */
export function talkJob({ image, song, at, talkLen, talkRes, prompt }: VideoDraft, dur: number) {
  const wanted = talkLen || (dur ? TALK_MAX : TALK_DEF);
  const to = Math.min(at + Math.min(wanted, TALK_MAX), dur || Infinity);
  return { kind: 'talk', image, audio: song, from: at, to, resolution: talkRes, prompt };
}

/** A film longer than the model makes at once is `n` scenes of its longest duration. */
export function videoScenePlan(form: Form): { n: number; each: number } | undefined {
  const each = Math.max(0, ...(videoModel(form)?.durations ?? []));
  const { length, from } = form.draft;
  return each && length > each && from !== 'talk' ? { n: Math.ceil(length / each), each } : undefined;
}

/** The job of one clip, which with a plan is one scene. */
export function videoDraftJob(form: Form & { readonly music: readonly SoundFile[] }) {
  const { draft } = form;
  if (draft.from === 'talk') return talkJob(draft, songLength(form.music, draft.song));
  const { model, prompt, ratio, resolution, audio, negative } = draft;
  const image = draft.from === 'photo' ? draft.image : '';
  const duration = videoScenePlan(form)?.each ?? draft.duration;
  return { kind: 'video', model, prompt, image, ratio, duration, resolution, audio, negative };
}

/** `n` prompts from a model's answer of one scene a line; the idea itself stands in for a missing one. */
export function scenePrompts(answer: string, idea: string, n: number): string[] {
  const lines = answer
    .split('\n')
    .map((line) => line.replace(/^\s*(?:scene|сцена)?\s*\d+\s*[:.)-]/i, '').trim())
    .filter(Boolean);
  return Array.from({ length: n }, (_, at) => lines[at] ?? `${idea} (scene ${at + 1} of ${n})`);
}

export function draftOfJob(draft: VideoDraft, job: ClipJob | TalkJob): VideoDraft {
  const { image, prompt } = job;
  if (job.kind === 'talk') {
    const talkLen = clamp(Math.round(job.to - job.from), TALK_MIN, TALK_MAX);
    const piece = { song: job.audio, at: job.from, talkLen, talkRes: job.resolution };
    return { ...draft, ...piece, from: 'talk', image, prompt: prompt || draft.prompt };
  }
  const { model, duration, resolution, audio, negative } = job;
  const settings = { model, duration, resolution, audio, negative, ratio: job.ratio || draft.ratio };
  return { ...draft, ...settings, from: image ? 'photo' : 'text', image, prompt };
}
