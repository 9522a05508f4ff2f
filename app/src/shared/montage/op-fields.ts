// The fields of each operation of a timeline job. Whatever else an agent names would silently be left undone.
import { listOf, parseRecord, recordOf } from '../values.ts';
import { cutFxNorm } from './normalize.ts';

const FIELDS = {
  delete: 'from, to, ripple',
  split: 'at',
  remove: 'clip, ripple',
  move: 'clip, at',
  trim: 'clip, from, to',
  set: 'clip, speed, ramp, vol, gap, fx',
  transition: 'clip, type, dur',
  add: 'name, image, at, from, to',
  text: 'id, remove, text, at, dur, x, y, size, color, plate, bold, anim, out',
  audio: 'track, id, remove, name, src, at, from, to, vol, off',
  over: 'id, remove, name, image, at, from, to, vol, off, ln, fx',
  unlink: 'clip',
  relink: 'clip',
  enable: 'clip, on',
  replace: 'clip, name, image',
  track: 'add, track, lock, hide, mute, vol, remove',
  removeText: 'id',
  mark: 'at',
  format: 'ratio, res, fps',
  playhead: 'at',
};

export type OpName = keyof typeof FIELDS;

export const isOpName = (name: unknown): name is OpName =>
  typeof name === 'string' && Object.hasOwn(FIELDS, name);

const strangers = (given: unknown, known: string): string[] =>
  Object.entries(recordOf(given)).flatMap(([field, value]) =>
    value === undefined || value === null || known.split(', ').includes(field) ? [] : field,
  );

/** What is wrong with the names in an operation; nothing when it has them all. */
export function opProblem(raw: unknown): string {
  const { op, ...fields } = recordOf(raw);
  if (!isOpName(op))
    return `There is no operation ${JSON.stringify(op)}, only ${Object.keys(FIELDS).join(', ')}.`;
  const known = FIELDS[op];
  const effects = Object.keys(cutFxNorm({})).join(', ');
  const missing = (of: string, list: string[], has: string) =>
    list.length > 0 ? `${of} has no ${list.map((field) => `"${field}"`).join(', ')}, only ${has}.` : '';
  return (
    missing(`"${op}"`, strangers(fields, known), known) ||
    (known.endsWith('fx') ? missing('"fx"', strangers(fields.fx, effects), effects) : '')
  );
}

/** Why a timeline job would not do what it says, for the agent that writes it. `film` is the text of timeline.json. */
export function timelineJobProblem(text: string, film: string): string {
  const { kind, ops, version } = parseRecord(text) ?? {};
  if (kind !== 'timeline') return '';
  const now = parseRecord(film)?.version;
  if (now !== undefined && version !== now)
    return 'Not written, and the film is unchanged: it was edited after you read it, or the job lacks its "version". Read timeline.json again, find the seconds and clips anew, and write the job with the "version" that stands there.';
  const problems = listOf(ops).map(opProblem).filter(Boolean);
  if (problems.length === 0) return '';
  return [
    'Not written, as part of this film edit would be left undone.',
    ...new Set(problems),
    'Write the job again without it, and tell the person what they can do themselves: the Properties of a chosen piece have what no operation has, such as the fades of a sound.',
  ].join(' ');
}
