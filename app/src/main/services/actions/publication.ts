// What a command changed in its copy reaches the project only here: each target is judged and consented to like an
// edit, and then all are written as one batch. The command's own start in the journal covers them.
import { dirname } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { listOf } from '../../../shared/values.ts';
import { breathe } from '../../core/breathe.ts';
import { t } from '../../core/i18n.ts';
import { isFolder } from '../../core/look-up.ts';
import { isWithin, resolveSafe } from '../../core/safe/index.ts';
import { lstatSync } from '../../core/safe/patient-fs.ts';
import { fail, hash } from '../../core/task-values.ts';
import { actionRefFor } from '../control/control-delivery-runtime.ts';
import { routeIdFor } from '../doors/control-action-throat.ts';
import { newestCopies } from '../edits/kept-copies.ts';
import type { CanWrite } from '../edits/provider-edit-batch.ts';
import * as edits from '../edits/provider-edits.ts';
import { noteWritten, walked } from '../evidence/project/project-snapshot.ts';
import { inShort, isData, isDatabase, isOfficeKind } from '../files/index.ts';
import { replacedInWords } from '../permissions/change-in-words.ts';
import type { TextChange } from '../permissions/permissions.ts';
import { leftAs } from './agents-left.ts';
import { isShorter, noteAnew, noteCells, noteLost, startOf } from './below-answer.ts';
import { wordForOthers } from './changed-since-look.ts';
import type { ActionIdentity } from './controlled-executor.ts';
import { noteMoves } from './cut-move.ts';
import { type FileChange, followFileChange, KIND_OF, type Staging } from './file-change.ts';
import { type FileTurn, forMove, isOpen, mayWrite } from './file-turn.ts';
import { keepStates, withWorkRead } from './hand-work.ts';
import { withLettersRead } from './letters-read.ts';
import { lengthInWords } from './made-in-words.ts';
import { type CopyChange, checkedManifest } from './manifest.ts';
import { IMPACT_CHANGED, readMoved, retireMoved } from './moved-sources.ts';
import {
  deletesByOwnProgram,
  isAgreed,
  isBuild,
  isOwnWriting,
  isTheirs,
  isWorkedIn,
  keepsOldOf,
  noteOwnOutput,
  replacesPicture,
} from './own-output.ts';
import {
  declinedWord,
  filesInWords,
  refusedWord,
  sizeWord,
  wordForForms,
  wordForHolds,
} from './publication-words.ts';
import { isJointMove, isOneCard, isOpenPlace, isSweep, oneCardTurn, renamedIn } from './sweep.ts';
import { isCopiedBack, withTablesRead } from './tables-read.ts';

export interface Publication {
  /** The command's. */
  readonly identity: ActionIdentity;
  readonly line?: string;
  /** In which the line ran. */
  readonly folder?: string;
  /** The person decides on each change, and no card has shown them this line. */
  readonly isUnseen?: boolean | undefined;
  /** Throws when the command may no longer go on. */
  assertAlive(): void;
  /** Which changes the plan does not admit, in words for the agent; the empty text when it admits all. */
  outsidePlan?(): Promise<string>;
  readonly canRecover?: CanWrite | undefined;
  /** No plan is about this file, which a program of the person wrote where git ignores it. */
  isBeside?(path: string): boolean;
}

/** True: written, and no proof of impact was needed. False: not a manifest. */
type PublishResult =
  | boolean
  | { readonly ok: true; readonly impact: object }
  | {
      readonly ok: false;
      readonly text?: string | null;
      readonly code: string | null;
      readonly recoveryRef?: string;
      /** The files that the code is about. */
      readonly files?: readonly string[];
    };

const refusal = (text: string | null = null, code: string | null = null) =>
  ({ ok: false, text, code }) as const;

export async function publish(
  turn: FileTurn,
  given: unknown,
  publication: Publication,
): Promise<PublishResult> {
  if (typeof publication?.assertAlive !== 'function' || publication.identity?.kind !== 'COMMAND')
    return false;
  const tooMuch = sizeWord(listOf(given));
  if (tooMuch) return refusal(tooMuch);
  const manifest = checkedManifest(given);
  if (!manifest) return false;
  const { identity, line = '', folder } = publication;
  const worked = await withWorkRead(turn, manifest, line, folder);
  const changes = await withTablesRead(turn, await withLettersRead(turn, worked, line));
  const assertOpen = () => {
    if (!isOpen(turn)) fail('TASK_TURN_CLOSED');
  };
  /** Looks at the disk, so it is asked before the first file and before the write, not for each file. */
  const assertCurrent = async () => {
    const rule = await publication.outsidePlan?.();
    assertOpen();
    publication.assertAlive();
    if (rule) fail('TASK_FILE_OUTSIDE_CONFIRMED_SCOPE', { at: 'plan.scope', rule });
  };
  const operations = new Map(changes.map(({ path, operation }) => [path, operation]));
  const isListed: CanWrite = (target, operation) => operations.get(target) === operation;
  const canRecover: CanWrite = (target, operation) =>
    isOpen(turn) && mayWrite(turn) && (publication.canRecover ?? isListed)(target, operation);
  const paths = changes.map(({ path }) => path);
  assertOpen();
  publication.assertAlive();
  await edits.recoverBatch(identity, paths, canRecover);
  const stages: FileChange[] = [];
  const texts = new Map<string, TextChange>();
  const folders: string[] = [];
  const impactChanges = changes.flatMap(({ path, beforeRevision, content }) =>
    content === null ? [] : [{ path, beforeRevision, content }],
  );
  const renamed = renamedIn(changes);
  const open = new Set(changes.filter((change) => change.outputKind === 'IGNORED' && isOpenPlace(change)));
  const isFolder = ({ content }: CopyChange) => content === null;
  // Of a folder the command's own card has said all, or the card for what comes in it does.
  const isUnasked = (change: CopyChange) =>
    isFolder(change) ? isOpenPlace(change) : open.has(change) && isAgreed(change, publication);
  const asked = changes.filter((change) => !isUnasked(change));
  const askedFiles = asked.filter(({ content }) => content !== null);
  const isOne = isOneCard(askedFiles) || isJointMove(asked);
  // A log that only gets longer needs no card of its own, but it is one of the many files that the command changes.
  const isLonger = (change: CopyChange) => change.operation === 'edit_file' && !isBuild(change);
  const isWide = isSweep([...askedFiles, ...changes.filter((each) => isUnasked(each) && isLonger(each))]);
  const acting = isOne ? oneCardTurn(turn, asked, texts, isWide) : turn;
  const unasked: FileTurn = { ...turn, authorize: async () => true };
  try {
    const moved = await readMoved(turn, changes);
    if ('refusal' in moved) return refusal(moved.refusal);
    for (const change of changes) {
      // Each file is examined in full: the windows have their turn in between.
      await walked(change.path);
      assertOpen();
      const registered = propose(turn, change);
      if (!registered.ok)
        return refusal(refusedWord(change.path, registered.text), 'TASK_FILE_PREFLIGHT_FAILED');
      const { kind } = registered.proposal;
      // A folder moves with its files.
      const { movedFrom } =
        (kind === 'directory' &&
          changes.find((each) => each.movedFrom && isWithin(each.path, change.path))) ||
        change;
      const asking = isUnasked(change) ? unasked : acting;
      const own = movedFrom ? forMove(asking, movedFrom) : asking;
      const isBeside = change.content === null || publication.isBeside?.(change.path) === true;
      const isUnjudged = open.has(change) && (isBuild(change) || isBeside);
      const { made, isSame, work } = change;
      const holdsTyped = made !== undefined && !isSame && work?.isThere === true && work.isByHand !== false;
      const isTyped = isWorkedIn(change) || holdsTyped;
      // What the answer itself has left there nobody has changed since.
      const isOfAnswer = turn.written.get(change.path) === change.beforeRevision;
      const isWorked = isTyped && !isOfAnswer && leftAs(change.path, change.beforeRevision) !== undefined;
      const { outputKind = (await isCopiedBack(line, change)) ? 'PLAIN' : undefined, movedText } = change;
      const isRenamed = renamed.has(change.path);
      const staging = { impactChanges, outputKind, isUnjudged, isRenamed, isWorkedIn: isWorked, movedText };
      const stage = stageOf(own, registered, identity, staging, [...folders]);
      stages.push(stage);
      stage.check('PREFLIGHT');
      if (kind === 'directory') folders.push(change.path);
      else if (movedFrom && movedText === undefined)
        texts.set(change.path, { oldText: movedFrom, newText: change.path });
      else texts.set(change.path, stage.textChange);
    }
    // Before the first card, so that the person isn't asked in vain, and the agent hears of all files at once.
    const holds = stages.flatMap((stage) => stage.hold() ?? []);
    const word = wordForHolds(holds, (await publication.outsidePlan?.()) ?? '');
    if (word) return refusal(word);
    const othersWord = await wordForOthers(turn.looks, changes, line);
    if (othersWord) return refusal(othersWord);
    const formsWord = wordForForms(turn, changes);
    if (formsWord && !turn.toldForms.has(line)) {
      turn.toldForms.add(line);
      return refusal(formsWord);
    }
    for (const [index, stage] of stages.entries()) {
      const change = changes[index] as CopyChange;
      // There may be thousands.
      if (stage.isUnjudged && isUnasked(change)) continue;
      const { operation, path, movedFrom } = change;
      let said: string | null = null;
      const onRefusal = (word: string | null) => {
        said = word;
      };
      const request = {
        ...{ operation, identity, signal: turn.signal, onRefusal, movedFrom },
        deletes: change.made?.isGone,
        inEveryMode: deletesByOwnProgram(turn, change),
        replacesPicture: replacesPicture(turn.instanceId, change),
      };
      if (!(await stage.authorize(request)))
        return refusal(
          declinedWord(acting === turn ? path : filesInWords(askedFiles), said),
          'TASK_EXECUTION_DECLINED',
        );
    }
    const tell = isSweep(impactChanges) ? turn.tellWritten : () => {};
    const moves = changes.flatMap(({ path, movedFrom, made }) => {
      if (made?.isGone) return { from: path, to: '' };
      return movedFrom ? { from: movedFrom, to: path } : [];
    });
    return await noteMoves(moves, async () => {
      const written = await writeAll(stages, identity, { assertOpen, assertCurrent, canRecover, tell });
      // What is there under its new names has to move to its end, whatever else has changed meanwhile.
      const isWritten = written === true || (written !== false && (written.ok || written === IMPACT_CHANGED));
      if (isWritten) {
        noteReplaced(turn, changes, stages);
        noteOwnOutput(turn, changes);
        await keepStates(turn, changes);
        for (const stage of stages) stage.noteWritten();
        for (const note of moved.notes) note();
      }
      return (isWritten && (await retireMoved(turn, changes))) || written;
    });
  } finally {
    for (const { proposalId } of stages) edits.decide(proposalId, false);
    for (const path of paths) noteWritten(path);
    // The next question would hold everybody up until all these files are indexed again.
    await walked(...paths.slice(0, 1));
  }
}

/** Which files of the person the batch has replaced or deleted, and where their old states lie. */
function noteReplaced(turn: FileTurn, changes: readonly CopyChange[], stages: readonly FileChange[]): void {
  const copies = newestCopies();
  const isOfRun = (change: CopyChange) => Number(change.isOfRun === true);
  // Of very many the person reads only the first.
  const ordered = [...changes.entries()].sort(([, one], [, other]) => isOfRun(one) - isOfRun(other));
  for (const [index, change] of ordered) {
    const { path, beforeRevision, made } = change;
    if (made?.isGone) {
      if (!isBuild(change)) turn.removed.add(path);
      continue;
    }
    const stage = stages[index];
    const isPersons = isTheirs(change);
    noteLost(turn, change);
    noteCells(turn, change);
    noteAnew(turn, change, copies.get(path));
    const others = isOwnWriting(turn, change) ? change.cells : change.forms;
    if (others?.length) turn.newForms.add(`${path} (${others.join('; ')})`);
    if (change.isUnchanged) turn.unchanged.add(path);
    if (change.stale) turn.staleFormulas.add(`${path} (${change.stale.join('; ')})`);
    // What the agent has tried within this answer it knows itself.
    const isOfAnswer = turn.written.get(path) === beforeRevision;
    const start = startOf(turn, change, copies.get(path));
    // A table or a chart may well be what their own script made the day before.
    const isUnknown = change.outputKind !== undefined && leftAs(path, beforeRevision) === undefined;
    // A program has written its own file again.
    const isOwnRun = change.work?.isRun && change.work.isKept;
    // Of such a table only rows that are gone would be missed. A text may only be in another encoding than UTF-8.
    const isUnread = (made && made.lines === undefined) || stage?.isWorkedOut;
    const isMissed = isUnknown && isData(path) ? !made && stage?.length(false) : isUnread;
    const isReplaced =
      (change.forms && !turn.cells.has(path)) ||
      (!turn.anew.has(path) &&
        !isOwnRun &&
        // What has changed in the rows of a table is told by its columns.
        !change.cells &&
        (isShorter(change, start) || stage?.takesRows() || (isPersons && !isOfAnswer && isMissed)));
    // People say "Bring back the long one" of a letter, but hardly of a chart that a script draws every day.
    const isAskedFor = isOfficeKind(path) ? !isPersons : change.cells?.length && !isReplaced;
    if (isAskedFor && keepsOldOf(turn, change)) turn.earlier.add(copies.get(path) ?? path);
    const told = turn.replacedWords.get(path);
    // Of several runs the person reads what there was before the first, and is after the last.
    const former = told && turn.replaced.delete(told.words) ? told : undefined;
    if (!former && (change.isLonger || !isReplaced)) continue;
    const length = stage?.length(former?.before !== undefined);
    const before = former?.before ?? start?.before ?? length?.before;
    const isOfScript = change.isOfRun || isDatabase(path) || isUnknown;
    const isYours = former?.isPersons || (isPersons && !isOfScript);
    const old = former?.old ?? stage?.oldText;
    const inWords = replacedInWords(path, old, change.content ?? '');
    const size = length ? lengthInWords({ ...length, ...(before && { before }) }) : [];
    const marks = [
      ...(isYours ? [t('main.perm.isYours')] : []),
      ...(change.forms ?? []),
      ...(inWords.length > 0 ? [inShort(inWords)] : size),
    ];
    const words = marks.length > 0 ? `${path} (${marks.join(', ')})` : path;
    turn.replaced.add(words);
    turn.replacedWords.set(path, { words, isPersons: isYours, before, ...(inWords.length > 0 && { old }) });
    const copy = turn.copies.get(path) ?? start?.copy ?? copies.get(path);
    if (copy) turn.copies.set(path, copy);
  }
}

function propose(turn: FileTurn, change: CopyChange): edits.Registration {
  const writer = keepsOldOf(turn, change);
  if (change.made) {
    const made = { ...change.made, replacesTheirs: replacesPicture(turn.instanceId, change) };
    return edits.proposeMade(change, made, writer);
  }
  if (change.operation === 'edit_file') return edits.proposeReplacement(change, writer);
  return change.operation === 'create_file'
    ? edits.proposeCreate(change, change.mode, change.isWhole)
    : edits.proposeDirectory(change);
}

function stageOf(
  turn: FileTurn,
  registered: edits.Registered,
  command: ActionIdentity,
  staging: Omit<Staging, 'preparedParent'>,
  folders: readonly string[],
) {
  const { kind, path } = registered.proposal;
  // A key of its own: the command's was spent at the door when it started.
  const { actionRef } = actionRefFor(
    routeIdFor(turn.providerId, KIND_OF[kind]),
    sha256Hex(`${command.actionRef}\n${path}`),
    'PROPOSAL',
  );
  return followFileChange(turn, registered, actionRef, {
    ...staging,
    preparedParent(target) {
      let topmost = target;
      while (folders.includes(dirname(topmost))) {
        topmost = dirname(topmost);
        if (lstatSync(topmost, { throwIfNoEntry: false })) fail('TASK_FILE_PARENT_CHANGED');
      }
      if (topmost === target) return false;
      const ground = dirname(topmost);
      return (resolveSafe(ground) === ground && isFolder(ground)) || fail('TASK_FILE_PARENT_REQUIRED');
    },
  });
}

/** The door judges each file once more. The batch looks at each again right before it writes it. */
async function writeAll(
  stages: readonly FileChange[],
  identity: ActionIdentity,
  {
    assertOpen,
    assertCurrent,
    canRecover,
    tell,
  }: {
    assertOpen: () => void;
    assertCurrent: () => Promise<void>;
    canRecover: CanWrite;
    tell: FileTurn['tellWritten'];
  },
): Promise<PublishResult> {
  // Each file is judged and then written: both take their time.
  const files = stages.filter(({ kind }) => kind !== 'CREATE_DIRECTORY').length;
  let steps = 0;
  const step = () => {
    steps += 1;
    if (steps % 2 === 0) tell(steps / 2, files);
  };
  for (const stage of stages) {
    if (stage.kind !== 'CREATE_DIRECTORY') step();
    await walked(stage.path);
    assertOpen();
    if (!stage.check('DISPATCH')) return refusal(stage.word());
  }
  await assertCurrent();
  const known: (() => void)[] = [];
  for (const stage of stages) {
    await breathe();
    stage.check('PREFLIGHT');
    known.push(stage.knownAfter());
  }

  const effectActionRefs = stages.map(({ actionRef }) => actionRef);
  const written = await edits.decideBatch(
    stages.map(({ proposalId }) => proposalId),
    { ...identity, effectActionRefs },
    assertOpen,
    canRecover,
    step,
  );
  if (!written.ok) return { ...written, text: written.error ?? null };
  for (const note of known) {
    await breathe();
    note();
  }
  if (!stages.every((stage) => stage.verifyImpactResult())) return IMPACT_CHANGED;
  // Each file was judged with the whole manifest: a proof that only some share stands for nothing. A folder has none.
  const [impact = null, ...others] = stages
    .filter(({ kind, isUnjudged }) => kind !== 'CREATE_DIRECTORY' && !isUnjudged)
    .map((stage) => stage.impactReceipt(true));
  if (others.some((other) => hash(other) !== hash(impact))) return IMPACT_CHANGED;
  return impact ? { ok: true, impact } : true;
}
