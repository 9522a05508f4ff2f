// May an agent make this change with its own hands? A card is only ever shown for a change that is already green.
import { basename } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { resolveSafe } from '../../core/safe/index.ts';
import { noteStep } from '../control/control-step-notes.ts';
import { doorText } from '../control/words/sentences.ts';
import { targetFacts } from '../edits/provider-edits.ts';
import type { AgentChange, MovePair } from '../evidence/changes/agent-change-facts.ts';
import { holdPatchMoves } from '../evidence/changes/document-move-facts.ts';
import { contextFactsFor } from '../evidence/project/proposal-context-facts.ts';
import { noteVerdict } from '../evidence/project/read-map-upkeep.ts';
import type { ReadMap } from '../evidence/reads/agent-read-map.ts';
import {
  type AttemptFields,
  cardOfChangeLoop,
  changeAttemptFacts,
} from '../evidence/steps/step-permission-need.ts';
import { callFingerprint } from '../evidence/turn/call-fingerprint.ts';
import { isAllowedPath, isWritablePath } from '../files/index.ts';
import type { PermissionContinuation } from '../permissions/step-card-answer.ts';
import { isProtectedTarget } from '../task-policy/protected-target.ts';
import { rememberHold } from '../task-policy/task-intent.ts';
import {
  currentChangePermission,
  holdPatchBounds,
  taskStateFactsOf,
} from '../task-policy/task-intent-facts.ts';
import { holdChangePastCeiling } from '../task-policy/task-scope-policy.ts';
import { judgeAndObserve, judgeProposal, nextProposalId, PHASES, wordForVerdict } from './judge-proposal.ts';
import { outsideChangeWord, textOfChange } from './outside-change-check.ts';
import type { ChangePermission, DoorFields, ProposalRequest } from './proposal-types.ts';
import { holdTaskIntent, taskGuardIsOn } from './task-holds.ts';

/**
 * A request comes either as one `change` or as a patch in `changes`. An undefined `changes` means
 * a single change, so null and an empty list must not be swapped for it.
 */
interface ChangeFields extends DoorFields, AttemptFields {
  readonly change?: AgentChange | null | undefined;
  /** Of a patch. Empty when it only moves or deletes, null when it can't be read in full. */
  readonly changes?: readonly AgentChange[] | null | undefined;
  /**
   * A pair without `to` is a deletion. A pair without `from` is dropped before the task's policies
   * see the list.
   */
  readonly documentMoves?: readonly MovePair[] | null | undefined;
  /** Where the moves land; null when a place can't be read. */
  readonly moveTargets?: readonly string[] | null | undefined;
  readonly readMap: ReadMap;
  readonly taskFactsForMutation?: ProposalRequest['taskFactsForMutation'];
  noteTry?(deed: 'created' | 'changed' | 'moved' | 'deleted', path: string): void;
  /** Set only by the continuation, after the person's yes. */
  readonly changePermission?: ChangePermission | undefined;
  readonly turnWindow?: string | undefined;
}

const WORDS = {
  patch:
    'The application could not verify the complete patch. No part was approved. Request a supported change with exact absolute targets; a deletion or a move goes as its own patch without text changes — edit a file in place first, then move it.',
  move: 'A move by patch may not land outside the enabled folders, on a secret name or in a protected zone, and the card does not show where it lands. Nothing was approved. Move it inside the enabled folders, or ask the user.',
  unidentified: 'The application could not identify the changes. Request a complete change.',
  changed: 'The change or its file access changed while permission was open. Request it again.',
  recheck: 'The application could not recheck the change after permission. Request it again.',
  ownTool:
    'Nothing was changed: your own tools cannot write in a project. Use varnolt_file_edit, varnolt_file_create, varnolt_file_mkdir or varnolt_file_move, with absolute paths. Deleting a file is left to the user: tell them which one.',
};

/**
 * Answers null when the change may go on, otherwise the word for the agent. The task and its
 * ceiling are asked first; only then does a writable target get a full verdict, and any other goes
 * to outsideChangeWord.
 */
export function holdWordForChange(fields: ChangeFields): string | null {
  const { change, readMap } = fields;
  const isJudged = Boolean(change && isWritablePath(change.path));
  const phase = PHASES[change?.kind ?? 'EDIT'];
  // Tells holdTaskIntent whether a verdict with the user's text follows below. It takes a writable
  // target, a userText that is a string and a task guard that is on.
  const doorJudges = isJudged && typeof fields.userText === 'string' && taskGuardIsOn();
  const word = holdTaskIntent(fields, phase, doorJudges) ?? holdChangePastCeiling(asStep(fields), phase);
  if (word) return word;
  if (!change || !isJudged) return outsideChangeWord(fields, change);

  const { kind } = change;
  // The read state, the facts and the permission all go by the resolved path. The path as the
  // agent wrote it is kept only for the wording, as wordTarget.
  const real = resolveSafe(change.path);
  const facts = targetFacts(real, kind, change.oldTexts, change.oldLineEnd, change);
  // The permission is the first that exists of three: the yes that the continuation passes in, one
  // already current for this path and kind, and CARD_AHEAD, which stands for an answer still to
  // come.
  const verdict = judgeAndObserve({
    providerId: fields.providerId,
    requestId: fields.requestId,
    kind,
    proposalId: nextProposalId('CH'),
    text: textOfChange(change),
    contextFacts: contextFactsFor(kind, readMap.readStateOf(real), facts, basename(real), change),
    taskFactsForMutation: fields.taskFactsForMutation,
    mutationTarget: real,
    wordTarget: change.path,
    changePermission:
      fields.changePermission ?? currentChangePermission(asStep(fields), real, kind) ?? 'CARD_AHEAD',
    userText: fields.userText,
    taskStateFacts: taskStateFactsOf({ ...asStep(fields), stepTargets: [real] }),
    attemptFacts: changeAttemptFacts(fields),
    turnWindow: fields.turnWindow,
  });
  // The read map hears of each verdict that gets here, whether it passes or holds.
  noteVerdict(readMap, real, change, verdict);
  return wordForVerdict(verdict);
}

/** The task's policies know a move only by the place that it starts from. */
const asStep = (fields: ChangeFields) => ({
  ...fields,
  documentMoves: fields.documentMoves?.flatMap(({ from, to }) => (from ? [{ from, to }] : [])),
});

/** Each file is an action of its own. A word that holds several is said once. */
export function holdWordForPatch(fields: ChangeFields): string | null {
  const { changes, moveTargets } = fields;
  // A patch that can't be read in full is refused whole, before any of its parts is judged.
  if (!Array.isArray(changes)) return WORDS.patch;
  // Judging doesn't stop at the first hold, so the agent hears all the reasons at once. Passing
  // changes give null and are filtered out; if nothing is left, the empty join becomes null and
  // the patch passes.
  if (changes.length > 0)
    return (
      [...new Set(changes.map((change) => holdWordForChange({ ...fields, change })))]
        .filter(Boolean)
        .join('\n') || null
    );
  // From here on the patch has no text changes. Null targets are refused, but undefined ones get
  // past this check, and a single bad place refuses the whole patch.
  if (
    moveTargets === null ||
    moveTargets?.some((place) => !isWritablePath(place) || isProtectedTarget(place))
  )
    return WORDS.move;
  // The first hold wins and the checks after it don't run. The task's intent is asked about only
  // when the fields can read one.
  return (
    (fields.readTaskIntent ? holdTaskIntent(fields, PHASES.EDIT) : null) ??
    holdPatchBounds(asStep(fields)) ??
    holdChangePastCeiling(asStep(fields), PHASES.EDIT) ??
    holdPatchMoves(fields, { judgeProposal, wordForVerdict })
  );
}

/**
 * Null goes to the patch road too, where it is refused.
 */
const judge = (fields: ChangeFields) =>
  fields.changes === undefined ? holdWordForChange(fields) : holdWordForPatch(fields);
const changesOf = ({ changes, change }: ChangeFields) => changes ?? (change ? [change] : []);

/**
 * The cage lets no agent program write in a project, or anywhere else among the person's files, so a yes would be for
 * nothing: the agent only hears what can be done instead. Null for a change outside the projects that the person may be
 * asked about (`mayAsk`), as in the program's own work folder.
 */
export function holdWordForOwnTool(
  fields: ChangeFields,
  mayAsk: (path: string) => boolean = () => false,
): string | null {
  // A missing end adds nothing to the list: a deletion of one path gives that path alone, a move
  // gives both.
  const moved = (fields.documentMoves ?? []).flatMap(({ from, to }) => [from ?? [], to ?? []].flat());
  const changes = changesOf(fields);
  const paths = [...changes.map(({ path }) => path), ...moved];
  // One path inside a project makes the whole call count as inside. A call with no known path
  // isn't outside either, so it gets the ownTool word and never reaches mayAsk.
  const isOutside = paths.length > 0 && !paths.some(isAllowedPath);
  // The person may be asked only if that holds for every path. This return comes before the notes
  // below, so such a call is recorded neither as a try nor as a hold.
  if (isOutside && paths.every(mayAsk)) return null;
  for (const { kind, path } of changes) fields.noteTry?.(kind === 'CREATE' ? 'created' : 'changed', path);
  for (const { from, to } of fields.documentMoves ?? [])
    if (from) fields.noteTry?.(to ? 'moved' : 'deleted', from);
  // The first change sets the phase for the whole call; one with only moves or deletions counts as
  // EDIT.
  const phase = PHASES[changes[0]?.kind ?? 'EDIT'];
  const wireErrorCode = isOutside ? 'TASK_FILE_OUTSIDE_CONFIRMED_SCOPE' : 'TASK_OUTSIDE_TOOL_IN_PROJECT';
  rememberHold(asStep(fields), { phase, wireErrorCode });
  return isOutside ? doorText('outsideProjects') : WORDS.ownTool;
}

/** Whatever the wait for the person could change about what they agreed to. */
function fingerprintOf(fields: ChangeFields): string {
  // Besides the change itself, the record holds where its path resolves, whether that is writable,
  // the task's facts about it and the intent. If the path resolves elsewhere while the card is
  // open, the fingerprint differs although the request is the same.
  const records = changesOf(fields).map((change) => {
    const real = resolveSafe(change.path);
    const task = fields.taskFactsForMutation?.(real) ?? null;
    return {
      change,
      real,
      inBelt: isWritablePath(change.path),
      task,
      intent: fields.readTaskIntent?.() ?? null,
    };
  });
  return callFingerprint('change', JSON.stringify(records));
}

/** One yes approves one change once. */
export function prepareChangePermission(fields: ChangeFields): PermissionContinuation {
  const changes = changesOf(fields);
  // Taken when the card is prepared, to be compared after the answer. It stays undefined without
  // changes or when the computation throws, and approveChanges then refuses.
  const shown = changes.length > 0 ? orElse(() => fingerprintOf(fields), undefined) : undefined;
  let isConsumed = false;

  function approveMoves(): string | null {
    // A patch of moves alone has no fingerprint to compare, so all its checks run again after the
    // yes.
    const word = holdWordForPatch(fields);
    if (word || isConsumed) return word;
    isConsumed = true;
    noteStep(fields, 'DESTRUCTION_BY_USER_WORD', PHASES.EDIT);
    return null;
  }

  function approveChanges(): string | null {
    if (isConsumed || !shown) return WORDS.unidentified;
    // Set before the recheck, so the yes is used up even when the change turns out different, is
    // held or the recheck throws.
    isConsumed = true;
    if (fingerprintOf(fields) !== shown) return WORDS.changed;
    fields.steps?.noteFact();
    // Takes the same road as before the card, now with the person's yes in place of CARD_AHEAD.
    // The yes doesn't skip the guards, so a word can still come back.
    const word = judge({ ...fields, changePermission: 'EXACT_ACTION' });
    // Only a change that passed is noted, and only if at least one of its paths isn't writable by
    // the usual rule.
    if (!word && changes.some(({ path }) => !isWritablePath(path)))
      noteStep(fields, 'OUTSIDE_CHANGE_BY_USER_WORD', PHASES.EDIT, { guardId: 'G07_SECURITY_PROTECTED' });
    return word;
  }

  // A protected target needs the card unless a permission for this path and kind is already
  // current.
  const needsPerson = ({ path, kind }: AgentChange) =>
    isProtectedTarget(resolveSafe(path)) && !currentChangePermission(asStep(fields), resolveSafe(path), kind);
  // If the need can't be worked out, the card is required.
  const card = { requiresPermission: orElse(() => changes.some(needsPerson), true) };
  // Exactly an empty `changes` picks the moves; a single change or a null patch goes to
  // approveChanges. A throw in either becomes the recheck word, so an error never counts as
  // approval.
  const approve = Object.assign(
    () => orElse(fields.changes?.length === 0 ? approveMoves : approveChanges, WORDS.recheck),
    card,
  );
  cardOfChangeLoop(approve as Parameters<typeof cardOfChangeLoop>[0], fields, changes, judge);
  return approve;
}
