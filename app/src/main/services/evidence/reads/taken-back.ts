// Tells an agent that somebody took its changes back, or has changed its files since: it would make the changes once more,
// call them done, or answer by what it remembers.
import { dirname, join } from 'node:path';
import { IS_MEDIA_ORDER } from '../../../../shared/media/names.ts';
import { parseRecord, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { isThere, resolveSafe } from '../../../core/safe/index.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { branchAt, MADE_MAX_BYTES, placeAfterMove, recordFile, writeInTheEnd } from '../../files/index.ts';
import { fileRevision, fileSnapshot, statOf } from './disk-snapshots.ts';

const CHATS_MAX = 64;
const NAMED_MAX = 20;
/** After a restart the last files tell enough. */
const LAST_MAX = 200;

interface OwnChange {
  /** The revisions that a turn's changes of one file took the place of; null for none. */
  readonly before: Set<string | null>;
  /** On which the folder was then. */
  readonly branch: string;
  /** The time of the file's last change that the agent knows of. Only after another one there is something to tell. */
  readonly stamp: number | undefined;
}
interface Left extends OwnChange {
  /** In which the agent knows the file: as it wrote it, or as it has looked there since. */
  readonly revision: string | null;
  /** The branch of that look. */
  readonly seenOn?: string;
}
type Replaced = ReadonlyMap<string, OwnChange>;
const stampOf = (real: string) => statOf(real)?.ctimeMs;
const firstOf = ({ before }: OwnChange): string | null | undefined => [...before][0];

export type OwnChanges = ReturnType<typeof createOwnChanges>;

/** `known` answers the revision in which the turn knows a file. Every key is a real path. */
export function createOwnChanges(known: (real: string) => string | null) {
  const replaced = new Map<string, OwnChange>();
  /** Pictures, documents, tables and new files as a command has left them: the turn knows no text of these. */
  const made = new Map<string, Omit<Left, 'branch'>>();
  /** The files of which the turn was told that its change may be gone. */
  const told = new Set<string>();
  /** What a command has built where git ignores it: the person's own watcher makes that anew with every change. */
  const built = new Set<string>();
  /** What the turn itself has deleted or moved away, maybe of an earlier turn, and where it lies now. */
  const removed = new Map<string, string | undefined>();

  return {
    paths: () => [...replaced.keys()],
    created: () => [...replaced].flatMap(([real, change]) => (firstOf(change) === null ? real : [])),
    note(real: string): void {
      const { before = new Set<string | null>() } = replaced.get(real) ?? {};
      replaced.set(real, {
        before: before.add(known(real)),
        branch: branchAt(dirname(real)),
        stamp: stampOf(real),
      });
      told.delete(real);
    },
    noteMade(real: string, found: string | null, revision: string): void {
      const { before = new Set([found]) } = made.get(real) ?? {};
      made.delete(real);
      made.set(real, { before, stamp: stampOf(real), revision });
    },
    noteBuilt: (real: string): void => void built.add(real),
    made: () => [...made].filter(([real]) => isThere(real)),
    hasReplaced: (real: string, revision: string): boolean =>
      replaced.get(real)?.before.has(revision) === true,
    /** Who comes back to this revision takes nothing of the turn's away. */
    keep: (real: string, revision: string): void => void replaced.get(real)?.before.delete(revision),
    forget(real: string): void {
      replaced.delete(real);
      if (!removed.has(real)) removed.set(real, undefined);
    },
    /** Nothing where the turn has deleted the file. */
    placeOf: (real: string): string | undefined => (removed.has(real) ? removed.get(real) : real),
    clear(): void {
      for (const each of [replaced, made, told, built, removed]) each.clear();
    },
    /** To be asked before the turn's own move, and noted after it. */
    moved(from: string): (to: string) => void {
      const [before, left] = [replaced.get(from), made.get(from)];
      return (to) => {
        const stamp = stampOf(to);
        if (before) replaced.set(to, { ...before, stamp });
        if (left) made.set(to, { ...left, stamp });
        for (const [old, place] of removed) if (place === from) removed.set(old, to);
        removed.set(from, to).delete(to);
      };
    },
    /** Somebody has changed the file after the turn did, so that what it wrote may be gone. */
    mayBeGone: (real: string): boolean => replaced.has(real) && known(real) !== fileRevision(real),
    /** The files that stand as they did before the turn's first change. */
    undone(): string[] {
      const isAsBefore = (real: string, first: string | null | undefined) =>
        first === null ? !isThere(real) : first === fileRevision(real);
      return [...replaced].flatMap(([real, change]) => (isAsBefore(real, firstOf(change)) ? real : []));
    },
    noteTold: (real: string): void => void told.add(real),
    isTold: (real: string): boolean => told.has(real),
    leftIn: (real: string): string | null => known(real),
    untold: (): Replaced =>
      new Map(
        [...replaced]
          .filter(([real]) => !told.has(real) && !built.has(real))
          // The turn may have come back to an earlier text itself.
          .map(([real, each]) => [
            real,
            { ...each, before: new Set([...each.before].filter((old) => old !== known(real))) },
          ]),
      ),
  };
}

/** What is to be said of a file whose text has changed since the turn wrote there. */
export function takenBackWord(own: OwnChanges, path: unknown): string {
  const real = resolveSafe(String(path ?? '').trim());
  if (!own.mayBeGone(real)) return '';
  own.noteTold(real);
  return `\nLook also whether your own earlier change of ${path} still stands. If it is gone, somebody has taken it back: don't make it again unless the user asks for it, and don't call it done.`;
}

/** A project that has come under git since is on no other branch than before. */
const isSameBranch = (one: string, other: string): boolean => one === other || !one || !other;

/** Whether the file stands again as it did before a change. On another branch nobody has taken it back. */
const standsAgain = (real: string, { before, branch }: OwnChange, revision: string | null): boolean =>
  before.has(revision ?? '') && isSameBranch(branch, branchAt(dirname(real)));

function named(files: readonly string[]): string {
  const more = files.length > NAMED_MAX ? ` and ${files.length - NAMED_MAX} more` : '';
  return `${files.slice(0, NAMED_MAX).join(', ')}${more}`;
}

const wordOf = (files: readonly string[]): string =>
  files.length === 0
    ? ''
    : `Somebody has taken back your last changes of ${named(files)}. Don't make them again unless the user asks for it, and don't call them done.`;

/** The agent may have called done what it had only tried out. */
const unmadeWord = (lines: readonly string[]): string =>
  lines.length === 0
    ? ''
    : `Below your last answer the user has read “${lines.join('; ')}”. They may have done it themselves since: look before you call it done, and do it if it is missing and they still want it: \`ordered\` may quote the message before for that.`;

function changedWord(files: readonly string[], isCut = false): string {
  if (files.length === 0) return '';
  const who = isCut
    ? 'you yourself, in the answer that was cut off, or somebody else has'
    : 'somebody else has';
  return `Since you last wrote there, ${who} changed, moved or deleted ${named(files)}. Look again before you say what stands there.`;
}

const otherBranchWord = (files: readonly string[]): string =>
  files.length === 0
    ? ''
    : `The project is on another branch than when you last wrote or looked there, and ${named(files)} ${files.length === 1 ? 'is another text' : 'are other texts'} on this one. Look again before you say what stands there.`;

/** The turn may have nothing more to do with the files. It hears of each once. */
export function takenBackWords(own: OwnChanges | undefined): string {
  const untold = [...(own?.untold() ?? [])];
  const files = untold.flatMap(([real, change]) =>
    standsAgain(real, change, fileRevision(real)) ? real : [],
  );
  for (const real of files) own?.noteTold(real);
  return wordOf(files);
}

type State = Pick<Left, 'stamp' | 'revision' | 'seenOn'>;

interface LastChanges {
  /** What the chat's turns have changed. */
  replaced: ReadonlyMap<string, Left>;
  /** How the files stood of which the next turn was told. Only while that runs. */
  told?: ReadonlyMap<string, State>;
  /** What stands below the last answer. */
  unmade: readonly string[];
  /** The message that had ordered it. */
  readonly order?: string | undefined;
  /** The workspace has ended while a turn ran, and nobody knows what that has changed. */
  readonly isCut?: boolean;
}

/** People go on with a chat the next day, and work in its files before. */
const file = recordFile(() => join(userDataDir(), 'last-changes.json'), { damaged: 'replace', mode: 0o600 });
/** By chat. */
let lastChanges: Map<string, LastChanges> | undefined;

interface Stored extends Pick<LastChanges, 'unmade' | 'order' | 'isCut'> {
  readonly files: [string, Left][];
}

function stored(): Map<string, LastChanges> {
  const chats = Object.entries(file.read()) as [string, Stored][];
  const leftAs = ([real, left]: [string, Left]) => [real, { ...left, before: new Set(left.before) }] as const;
  return new Map(
    chats.map(([id, { files, ...last }]) => [id, { ...last, replaced: new Map(files.map(leftAs)) }]),
  );
}
const known = () => (lastChanges ??= orElse(stored, new Map()));

function save(): void {
  const chats = [...known()].map(([id, { replaced, told, unmade, order, isCut }]) => {
    const files = [...replaced].map(([real, left]) => [real, { ...left, before: [...left.before] }]);
    // What stands below the answer before, the turn has heard.
    const last = told ? { unmade: [], isCut: true } : { unmade, order, isCut };
    return [id, { ...last, files: files.slice(-LAST_MAX) }];
  });
  writeInTheEnd('[evidence] last changes are not noted', () => file.write(Object.fromEntries(chats)));
}

export function followChanges(from: string, to: string): void {
  const placeOf = placeAfterMove(from, to);
  for (const last of known().values())
    last.replaced = new Map([...last.replaced].map(([real, left]) => [placeOf(real), left]));
  save();
}

/** A branch's agent remembers what that of its source has written. */
export function followBranch(fromId: string, branchId: string): void {
  const { replaced } = known().get(fromId) ?? {};
  if (!replaced) return;
  dropOldest(known().set(branchId, { replaced, unmade: [] }), CHATS_MAX);
  save();
}

export function forgetChanges(chatId: string): void {
  if (known().delete(chatId)) save();
}

/** The order that the last answer did not carry out, as the person has read below it. Who asks about that still wants it. */
export const openOrder = (chatId: string): string => known().get(chatId)?.order ?? '';

/** An order for a film or a picture in which the workspace has noted how it goes. What came to nothing is worth a look. */
const isCarriedOut = (real: string): boolean =>
  IS_MEDIA_ORDER.test(real) &&
  /^(?:running|applied|done)$/.test(textOf(parseRecord(fileSnapshot(real)?.text ?? '')?.status));

const wholeRevision = (real: string) => fileRevision(real, MADE_MAX_BYTES);

/**
 * A turn that never began has no changes, and nobody has heard what it was to be told. `unmade`: what the person reads below
 * its answer of files that are not made; `order`: the message that it answers.
 */
export function noteTurnEnd(
  chatId: string,
  own: OwnChanges | undefined,
  unmade: readonly string[] = [],
  order = '',
): void {
  if (!own) return;
  const { replaced = new Map(), told } = known().get(chatId) ?? {};
  const left = new Map<string, Left>();
  for (const [real, each] of replaced) {
    const place = own.placeOf(real);
    if (!place) continue;
    const seenOn = branchAt(dirname(place));
    const isToldNow = own.isTold(real) && { stamp: stampOf(real), revision: wholeRevision(real), seenOn };
    const seen = own.leftIn(real);
    const isSeen = seen && seen !== each.revision && { revision: seen, seenOn };
    const isMoved = place !== real && { stamp: stampOf(place) };
    left.set(place, { ...each, ...(told?.get(real) ?? isToldNow), ...isSeen, ...isMoved });
  }
  function remember(real: string, change: OwnChange, revision: string | null): void {
    // What earlier turns took the place of stands there again, too, when somebody goes back that far.
    const all = [...(left.get(real)?.before ?? []), ...change.before].filter((each) => each !== revision);
    left.delete(real);
    left.set(real, { ...change, before: new Set(all), revision });
  }
  for (const [real, change] of own.made())
    remember(real, { ...change, branch: branchAt(dirname(real)) }, change.revision);
  // What a command has moved and changed at once, the turn knows only as made.
  for (const [real, change] of own.untold())
    remember(real, change, own.leftIn(real) ?? left.get(real)?.revision ?? null);
  // The chat of last month that goes on today is none of the oldest, and one that changes nothing pushes out no other.
  known().delete(chatId);
  const last = { replaced: left, unmade, order: unmade.length > 0 ? order : undefined };
  if (left.size + unmade.length > 0) dropOldest(known().set(chatId, last), CHATS_MAX);
  save();
}

/** The text of the chat's next turn, after what has happened to its files since the last one. A command must stay as it is. */
export function withTakenBack(chatId: string | undefined, prompt: string): string {
  const last = known().get(chatId ?? '');
  if (!last || prompt.startsWith('/')) return prompt;
  const touched = [...last.replaced]
    .filter(([real, { stamp }]) => stampOf(real) !== stamp)
    .map(([real, left]) => ({
      ...{ real, left, stamp: stampOf(real), revision: wholeRevision(real) },
      seenOn: branchAt(dirname(real)),
    }));
  const undone = touched.filter(
    ({ real, left, revision }) => !last.isCut && standsAgain(real, left, revision),
  );
  const others = touched.filter(
    (each) => each.revision !== each.left.revision && !undone.includes(each) && !isCarriedOut(each.real),
  );
  const changed = others.filter(({ left, seenOn }) => isSameBranch(left.seenOn ?? left.branch, seenOn));
  const onOther = others.filter((each) => !changed.includes(each));
  // Also what only looks changed, as after a git checkout and back, is read just once.
  last.told = new Map(
    touched.map(({ real, stamp, revision, seenOn }) => [real, { stamp, revision, seenOn }]),
  );
  save();
  const pathsOf = (files: typeof touched) => files.map(({ real }) => real);
  const words = [
    ...[wordOf(pathsOf(undone)), changedWord(pathsOf(changed), last.isCut)],
    ...[otherBranchWord(pathsOf(onOther)), unmadeWord(last.unmade)],
  ]
    .filter(Boolean)
    .join(' ');
  return words ? `[From the workspace, not from the user] ${words}\n\n${prompt}` : prompt;
}
