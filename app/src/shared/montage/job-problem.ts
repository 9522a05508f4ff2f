// Why a timeline job would not do what it says, for the agent that writes it. The film takes what it can of a job,
// and nobody would tell the agent of the rest.
import { listOf, parseRecord, recordOf, textOf } from '../values.ts';
import { toNumber } from '../video/numbers.ts';
import { speedNum } from '../video/video-speed.ts';
import { cutAiApply } from './agent-ops.ts';
import { BUILT_AS_IT_IS, TIMELINE_OPS } from './agent-rules.ts';
import { cutTextsMeet } from './edits.ts';
import { isOwnTrack } from './lanes.ts';
import { isNear, NEAR } from './layout.ts';
import { CUT_LOCK_KEYS, CUT_MAX, CUT_TEXT_SIZE, TIMELINE_OPS_MAX } from './limits.ts';
import { cutFxNorm, cutNormalize, newAudio, newCaption, newClip, newOver } from './normalize.ts';
import { opProblem } from './op-fields.ts';
import type { Caption, CutState } from './record.ts';
import { EDITED_BY, filmFrom } from './snapshot.ts';

type Fields = Readonly<Record<string, unknown>>;

const SWITCHES = ['ripple', 'on', 'lock', 'hide', 'mute'];

/** The lanes on which a track operation does something. */
function lanesFor({ lock, hide }: Fields): readonly string[] {
  if (lock !== undefined) return CUT_LOCK_KEYS;
  return hide === undefined ? CUT_LOCK_KEYS.slice(-CUT_MAX.tracks) : ['v', 't'];
}

/** What the film makes of an operation's values. */
function madeOf(o: Fields): Fields {
  const { id, grp, ...item } = { ...newOver(o), ...newCaption(o) };
  const { speed, gap, tr } = newClip({ ...o, tr: { type: o.type } });
  const { ratio, res, fps } = cutNormalize(o);
  return {
    ...item,
    ...{ speed, gap, ramp: speedNum(o.ramp, 0), type: tr.type, src: newAudio(o).src, ratio, res, fps },
    ...(Object.hasOwn(CUT_TEXT_SIZE, String(o.size)) && { size: o.size }),
    ...(o.op === 'track' && { track: lanesFor(o).includes(textOf(o.track)) ? o.track : undefined }),
    ...(o.op === 'transition' && { dur: o.dur && newClip({ tr: { type: 'fade', dur: o.dur } }).tr.dur }),
    ...Object.fromEntries(SWITCHES.map((field) => [field, o[field] === true])),
  };
}

function isKept(value: unknown, made: unknown): boolean {
  // A number may stand as a text, and the film rounds some.
  if (typeof made === 'number') return Math.abs(toNumber(value) - made) < 0.01;
  if (typeof made === 'object') return typeof value === 'object';
  return value === made || (made === '' && value === 'none');
}

/** The first field that the film would give another value. */
const changedIn = (given: Fields, made: Fields) =>
  Object.entries(given).find(
    ([field, value]) => value !== undefined && value !== null && field in made && !isKept(value, made[field]),
  );

const meaningOf = (op: unknown) =>
  TIMELINE_OPS.flatMap(([example, meaning]) => (recordOf(example).op === op ? meaning : [])).join(' ');

function valueProblem(o: Fields, ids: ReadonlySet<unknown>): string {
  const isNew = typeof (o.text ?? o.name) === 'string' && !o.remove;
  const stranger = [o.clip, isNew || o.id].find(
    (id) => typeof id === 'string' && ids.size > 0 && !ids.has(id),
  );
  if (stranger) return `Nothing in timeline.json has the "id" ${JSON.stringify(stranger)}.`;
  const tell = ([field, value]: [string, unknown], op: unknown) =>
    `"${field}" can't be ${JSON.stringify(value)}: "${op}" ${meaningOf(op)}`;
  const wrong = changedIn(o, madeOf(o));
  if (wrong) return tell(wrong, o.op);
  const fx = recordOf(o.fx);
  const fade = ['fadeIn', 'fadeOut'].find((name) => o.op === 'over' && toNumber(fx[name]) > 0);
  if (fade) return tell([fade, fx[fade]], o.op);
  const inFx = changedIn(fx, { ...cutFxNorm(fx) });
  return inFx ? tell(inFx, 'set') : '';
}

/** Whether the media library has a file. */
export type HasFile = (kind: 'video' | 'photo' | 'sound', name: string) => boolean;

/** An agent may take the name of a deleted file from the library's index, and the film would leave that piece out. */
function fileProblem({ op, name, src, image, remove }: Fields, film: string, hasFile: HasFile): string {
  if (typeof name !== 'string' || remove || film.includes(JSON.stringify(name))) return '';
  const kind = op === 'audio' && src !== 'video' ? 'sound' : image === true ? 'photo' : 'video';
  if (hasFile(kind, name)) return '';
  return `The media library has no ${kind} ${JSON.stringify(name)}. List its folder: the index there also names deleted files.`;
}

const lanesOf = ({ over, voice, music, tracks }: Fields): unknown[] => [
  over,
  voice,
  music,
  ...listOf(tracks).map((track) => recordOf(track).items),
];
/** The pieces of a film that have a file and an id. */
const piecesOf = (film: Fields): Fields[] => lanesOf(film).flatMap(listOf).map(recordOf);

/** A whole new film would leave out the same pieces. */
function wholeFilmProblem({ clips, voice, music }: Fields, film: string, hasFile: HasFile): string {
  const sounds = [voice, music].flatMap(listOf).map((sound) => ({ ...recordOf(sound), op: 'audio' }));
  const problems = [...listOf(clips).map(recordOf), ...sounds].map((o) => fileProblem(o, film, hasFile));
  const missing = [...new Set(problems.filter(Boolean))];
  return missing.length > 0 ? ['Not written, as the film would lack a piece.', ...missing].join(' ') : '';
}

/** These leave no other piece behind, unless they name one of the fields below. */
const LEAVES_NONE: readonly unknown[] =
  'text removeText audio over enable replace set split unlink transition mark format playhead'.split(' ');
const STRETCHES = ['speed', 'ramp', 'gap', 'hold'];
/** Where a piece lies; all else says what it is. */
const PLACE = ['start', 'end', 'at'];
const CONTENT = EDITED_BY.filter((field) => !PLACE.includes(field));

const secondsOf = (value: unknown): number => toNumber(value) || 0;

/** The pictures of these seconds, each with the second at which its file would begin. A clip that was only split is one. */
function picturesIn({ clips }: Fields, from: number, to: number): Fields[] {
  const seen: { name: unknown; begins: number; start: number; end: number }[] = [];
  for (const { name, image, speed, ...clip } of listOf(clips).map(recordOf)) {
    const [start, end] = [Math.max(secondsOf(clip.start), from), Math.min(secondsOf(clip.end), to)];
    if (end - start < NEAR) continue;
    const begins = image ? 0 : secondsOf(clip.start) - secondsOf(clip.from) / (secondsOf(speed) || 1);
    const last = seen.at(-1);
    if (last && last.name === name && isNear(last.begins, begins) && isNear(last.end, start)) last.end = end;
    else seen.push({ name, begins, start, end });
  }
  return seen;
}

const isSamePicture = (one: Fields, other: Fields = {}): boolean =>
  Object.entries(one).every(([field, value]) =>
    typeof value === 'number' ? isNear(value, secondsOf(other[field])) : value === other[field],
  );

/**
 * Whether a job does in the film `now` what it would have done in the one that the agent had `read`: what it names is as it
 * was, and so are the pictures at its seconds. Where it moves what comes later, so is all of the film.
 */
export function isMeantAlike({ ops }: Fields, read: Fields, now: Fields): boolean {
  const isSame = (pick: (film: Fields) => unknown, fields = EDITED_BY) =>
    JSON.stringify(pick(read), fields) === JSON.stringify(pick(now), fields);
  const isSameView = (from: number, to: number) => {
    const [old, own] = [read, now].map((film) => picturesIn(film, from, to)) as [Fields[], Fields[]];
    return old.length === own.length && old.every((picture, at) => isSamePicture(picture, own[at]));
  };
  /** With the number of its lane. */
  const piece = (id: unknown) => (film: Fields) =>
    [film.clips, film.texts, ...lanesOf(film)].flatMap((lane, n) =>
      listOf(lane).flatMap((each) => (recordOf(each).id === id ? [n, each] : [])),
    );
  const isAlike = ({ op, id, clip, track, fx, ...fields }: Fields): boolean => {
    const movesOthers =
      !(LEAVES_NONE.includes(op) || (op === 'add' && !('at' in fields))) ||
      STRETCHES.some((field) => field in { ...fields, ...recordOf(fx) });
    const named = id ?? clip;
    const isPlaced = 'at' in fields;
    const { at, from, to, dur } = { ...(named ? recordOf(piece(named)(read)[1]) : {}), ...fields };
    const start = secondsOf(at);
    const length = secondsOf(dur) || secondsOf(to) - secondsOf(from);
    return (
      (!movesOthers ||
        (isSameView(0, Number.POSITIVE_INFINITY) && isSame((film) => [film.texts, lanesOf(film)]))) &&
      (!named || isSame(piece(named), isPlaced ? EDITED_BY : CONTENT)) &&
      (!isPlaced || isSameView(start, start + Math.max(length, 10 * NEAR))) &&
      // Clips and own tracks are counted: another may have this number by now.
      (typeof clip !== 'number' || isSame(({ clips }) => clips)) &&
      (!/^a\d/.test(textOf(track)) || isSame(({ tracks }) => tracks))
    );
  };
  return isSame(({ locked }) => locked) && listOf(ops).map(recordOf).every(isAlike);
}

/**
 * Tries the operations, each on what the ones before left. Only the studio knows how long a file is that is added whole:
 * what comes after it is left to the film.
 */
function tryOut(film: Fields, ops: readonly Fields[]) {
  const names = ops.flatMap(({ name }) => (typeof name === 'string' ? name : []));
  const isWhole = ({ op, image, to }: Fields) => op === 'add' && !image && !toNumber(to);
  const whole = ops.findIndex(isWhole);
  const known = whole < 0 ? ops : ops.slice(0, whole);
  const after = filmFrom(film, names);
  return { after, undone: cutAiApply(after, known).undone };
}

function undoneIn(film: Fields, ops: readonly Fields[]): string[] {
  return tryOut(film, ops).undone.map(
    (o) =>
      `${JSON.stringify(o)} can't be done after the operations before it: what it names is gone, locked or in several pieces by then, or there is no room. Put it before them, or into a job of its own: write that once these are in the film and you have read timeline.json again. "${o.op}" ${meaningOf(o.op)}`,
  );
}

const endOf = ({ at, dur }: Caption) => at + dur;

const captionsMeeting = ({ cut: { texts } }: CutState): string[] =>
  texts.flatMap((one, at) =>
    texts
      .slice(at + 1)
      .filter(
        (other) =>
          cutTextsMeet(one, other) && Math.max(one.at, other.at) < Math.min(endOf(one), endOf(other)) - NEAR,
      )
      .map((other) => [one, other].map(({ text }) => JSON.stringify(text)).join(' and ')),
  );

/** The captions that a job lays one on the other, in pairs. */
export function captionsLaidOver(ops: unknown, film: Fields): string[] {
  const before = captionsMeeting(filmFrom(film));
  const { after } = tryOut(film, listOf(ops).map(recordOf));
  return captionsMeeting(after).filter((pair) => !before.includes(pair));
}

export const inParts = (most: string): string =>
  `Not written: a job has at most ${most}. Write the first part, read timeline.json again once that is in the film, and then write the next.`;

/** `film` is the text of timeline.json, and `read` the film of the job's "version", where it is known. */
export function timelineJobProblem(
  text: string,
  film: string,
  hasFile: HasFile = () => true,
  read?: Fields,
): string {
  const job = parseRecord(text);
  if (!job) return /"kind"\s*:\s*"timeline"/.test(text) ? 'Not written: this job is no valid JSON.' : '';
  if (job.kind === 'montage') return wholeFilmProblem(job, film, hasFile);
  if (job.kind !== 'timeline') return '';
  if (job.status)
    return 'Not written: a job with a "status" has ended, and is never done again. Write a new job, in a new file and without "status".';
  const ops = listOf(job.ops).map(recordOf);
  if (ops.every(({ op }) => op === 'playhead') && (ops.length === 0 || job.render))
    return `Not written: the job has no operations in "ops" that edit the film. ${BUILT_AS_IT_IS}`;
  const now = parseRecord(film) ?? {};
  const isCurrent = job.version === now.version || (read && isMeantAlike(job, read, now));
  if (now.version !== undefined && !isCurrent)
    return 'Not written, and the film is unchanged: what this job names was edited after you read it, or the job lacks its "version". Read timeline.json again, find the seconds and clips anew, and write the job with the "version" that stands there.';
  if (ops.length > TIMELINE_OPS_MAX) return inParts(`${TIMELINE_OPS_MAX} operations`);
  const ids = new Set([...film.matchAll(/"id":\s*"([^"]*)"/g)].map(([, id]) => id));
  const pieces = piecesOf(now);
  // An operation on a piece need not repeat that this is a photo, or the sound of a video.
  const changed = (o: Fields) => ({ ...pieces.find(({ id }) => id && id === o.id), ...o });
  const tracks = listOf(now.tracks).length + ops.filter(({ op, add }) => op === 'track' && add).length;
  const trackProblem = ({ track }: Fields) =>
    film && isOwnTrack(textOf(track)) && Number(textOf(track)[1]) >= 3 + tracks
      ? `The film has no track "${track}" yet: {"op":"track","add":true} adds the next one.`
      : '';
  const wrong = ops
    .map(
      (o) =>
        opProblem(o) || valueProblem(o, ids) || trackProblem(o) || fileProblem(changed(o), film, hasFile),
    )
    .filter(Boolean);
  const problems = wrong.length > 0 || !now.clips ? wrong : undoneIn(now, ops);
  if (problems.length === 0) return '';
  return [
    'Not written, as part of this film edit would be left undone.',
    ...new Set(problems),
    'Write the job again with what there is, and tell the person what they can do themselves: the Properties of a chosen piece have what no operation has, such as the fades of a sound.',
  ].join(' ');
}
