// The fields of each operation of a timeline job. Whatever else an agent names would silently be left undone.
import { recordOf } from '../values.ts';
import { cutFxNorm } from './normalize.ts';

/**
 * The lists are both data and wording: `strangers` splits them at a comma and one space, and
 * `opProblem` prints them as they stand. An operation that takes effects must name `fx` last,
 * since `opProblem` looks for it at the end.
 */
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

/**
 * A field set to null or undefined counts as not given, so it is no stranger.
 */
const strangers = (given: unknown, known: string): string[] =>
  Object.entries(recordOf(given)).flatMap(([field, value]) =>
    value === undefined || value === null || known.split(', ').includes(field) ? [] : field,
  );

/** What is wrong with the names in an operation; nothing when it has them all. */
export function opProblem(raw: unknown): string {
  // `op` is taken out first, or it would be reported as an unknown field itself.
  const { op, ...fields } = recordOf(raw);
  if (!isOpName(op))
    return `There is no operation ${JSON.stringify(op)}, only ${Object.keys(FIELDS).join(', ')}.`;
  const known = FIELDS[op];
  const effects = Object.keys(cutFxNorm({})).join(', ');
  const missing = (of: string, list: string[], has: string) =>
    list.length > 0 ? `${of} has no ${list.map((field) => `"${field}"`).join(', ')}, only ${has}.` : '';
  // Only the first problem is told, the effects after the fields. `{ op: 'split', time: 3 }`
  // gives: "split" has no "time", only at.
  return (
    missing(`"${op}"`, strangers(fields, known), known) ||
    (known.endsWith('fx') ? missing('"fx"', strangers(fields.fx, effects), effects) : '')
  );
}
