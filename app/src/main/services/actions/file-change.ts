// One registered proposal on its way through the door: judged before the card, and once more right before the write.
import { basename, dirname, extname, join } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { foldName, MOST_NAMED } from '../../../control-core/words/names.ts';
import { orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { disk, isWithin, resolveSafe } from '../../core/safe/index.ts';
import { readFileSync, statSync } from '../../core/safe/patient-fs.ts';
import { fail, hash } from '../../core/task-values.ts';
import { doorText } from '../control/words/sentences.ts';
import * as throat from '../doors/control-action-throat.ts';
import { filmEditRemark } from '../edits/film-edit.ts';
import * as edits from '../edits/provider-edits.ts';
import { lineCountOf } from '../evidence/changes/agent-change.ts';
import type { ChangeForm } from '../evidence/changes/agent-change-facts.ts';
import { callersWord } from '../evidence/changes/area-brief.ts';
import { NOTHING_NEW, withoutUsers } from '../evidence/changes/code-quality-facts.ts';
import { isPageOf } from '../evidence/changes/document-home-facts.ts';
import { isFormatted } from '../evidence/changes/formatted.ts';
import { relOfPath, walked } from '../evidence/project/project-snapshot.ts';
import { isCode } from '../evidence/project/project-snapshot-facts.ts';
import type { ContextFacts } from '../evidence/project/proposal-context-facts.ts';
import { knownAfterCommand, noteVerdict } from '../evidence/project/read-map-upkeep.ts';
import { otherLayoutWord } from '../evidence/reads/other-layout.ts';
import { takenBackWord } from '../evidence/reads/taken-back.ts';
import {
  documentChange,
  documentLines,
  isBinaryName,
  isData,
  isMail,
  isOfficeKind,
  isOpenElsewhere,
  isTypedKind,
  isWritablePath,
  mailAsRead,
  movesWhole,
  shortPictures,
  textMaxBytes,
} from '../files/index.ts';
import { changeInWords } from '../permissions/change-in-words.ts';
import { inWholeLines, type TextChange } from '../permissions/change-preview.ts';
import { currentChangePermission, taskStateFactsOf } from '../task-policy/task-intent-facts.ts';
import { assertCeilingOpen } from '../task-policy/task-scope-policy.ts';
import { unreadAlike } from './alike-files.ts';
import type { CheckPhase } from './controlled-executor.ts';
import type { FileConsentRequest } from './file-access.ts';
import { type FileTurn, mayWrite } from './file-turn.ts';
import { type Length, lengthOf, madeInWords } from './made-in-words.ts';
import type { CopyChange } from './manifest.ts';
import { isOwnOutput } from './own-output.ts';
import { asRead, asSeen, isAppended, isLeftToPrograms, isRedrawn, isRenamed, isSweep } from './sweep.ts';

export const KIND_OF = { edit: 'EDIT', create: 'CREATE', directory: 'CREATE_DIRECTORY' } as const;
export const OPERATION_OF = {
  edit: 'edit_file',
  create: 'create_file',
  directory: 'create_directory',
} as const;
const PREVIEW_KEY_DIGITS = 20;

/** What differs for a change that a command made in its copy. */
export interface Staging {
  /** All of the command's changes, so that its impact is weighed as a whole. */
  readonly impactChanges: readonly edits.ProposedChange[];
  /** A program that was there before wrote the file: nobody can have read what it changes. */
  readonly outputKind?: CopyChange['outputKind'];
  /** For the card of a document or a picture: the person has worked in what an agent had left. */
  readonly isWorkedIn?: boolean;
  /** What a program of the person put out where git ignores it: the command was judged, and no plan is about it. */
  readonly isUnjudged?: boolean;
  /** The command has only put other words in the place of the same few in several files. */
  readonly isRenamed?: boolean;
  /** Of a file that moves and is changed: what stood in it. */
  readonly movedText?: string | undefined;
  /** Whether an earlier folder of the same publication will be the target's parent. */
  preparedParent(target: string): boolean;
}

/** Why the door did not let the change pass. */
export interface Hold {
  readonly verdict: throat.ThroatVerdict;
  readonly word: string;
  /** What the agent has not seen, such as that its own change may be gone. */
  readonly unseen: string;
}

export type FileChange = ReturnType<typeof followFileChange>;

/**
 * As the card shows it: of a house the words, however much else its text holds that the person may be changing.
 * Those in a picture don't tell it from another one.
 */
function cardOf(path: string, change: TextChange): unknown {
  const { lines } = changeInWords(path, [change]);
  return lines.length > 0 && !/\.svg$/i.test(path) ? lines : change;
}

/** What moves as it is has an empty proposal: it is judged by the text that it has, as far as one is read. */
function judgedText(path: string, newText: string, movedFrom: string | undefined): string | null {
  if (newText || !movedFrom || isBinaryName(path) || !movesWhole(movedFrom)) return newText;
  return statSync(movedFrom).size > textMaxBytes(path) ? null : readFileSync(movedFrom, 'utf8');
}

export function followFileChange(
  turn: FileTurn,
  { proposal, context }: edits.Registered,
  actionRef: string,
  staging?: Staging,
) {
  const { providerId, readMap, readTaskIntent } = turn;
  const { path, proposalId, newText } = proposal;
  const kind = KIND_OF[proposal.kind];
  const oldTexts = kind === 'EDIT' && !staging && proposal.oldText ? [proposal.oldText] : null;
  const change: ChangeForm = {
    format: oldTexts ? 'REPLACEMENTS' : 'WHOLE_FILE',
    oldTexts,
    newText: kind === 'CREATE_DIRECTORY' ? null : judgedText(path, newText, turn.movedFrom),
  };
  const oldText = kind === 'EDIT' ? proposal.oldText : staging?.movedText;
  const { made } = proposal;
  const marks = [
    staging?.isWorkedIn ? t('main.perm.workedIn') : '',
    made && isOpenElsewhere(path) ? t('main.perm.openElsewhere') : '',
  ];
  const isUnread = isOfficeKind(path) && !made?.rows && !made?.isGone;
  const textChange: TextChange = made
    ? {
        newText: madeInWords(made, marks),
        ...(isUnread && {
          whenOpened: async () => {
            const rows =
              kind === 'EDIT' ? (await documentChange(path, made.at))?.rows : documentLines(made.at);
            return madeInWords(made, marks, await rows);
          },
        }),
      }
    : {
        newText: change.newText ?? newText,
        ...(oldText !== undefined && { oldText }),
        ...(isMail(path) && !oldTexts && { asRead: mailAsRead }),
      };
  const taskGrant = () =>
    currentChangePermission({ providerId, readTaskIntent }, path, staging ? 'command' : kind);

  /** A build, in whose code nobody works: it has no measure, and may say what other builds say. */
  const isBuilt = staging?.outputKind === 'IGNORED';
  /** A program puts it out, so nothing beside it could do its job. */
  const isOutput = !!proposal.made || (!!staging?.outputKind && isData(path)) || isBuilt;
  /** A file that only moves is what it was, and nothing in it is new: also `cart.js` as `cart.ts`, but no note as code. */
  const isAsBefore =
    kind === 'CREATE' &&
    !!turn.movedFrom &&
    (foldName(extname(turn.movedFrom)) === foldName(extname(path)) || [turn.movedFrom, path].every(isCode));
  const added = isAsBefore || isBuilt ? { ...change, newText: '' } : change;

  let permission: throat.ChangePermission = 'NONE';
  /** What the person is asked to allow. */
  let editKey: string | undefined;
  /** The digest of the task's facts at the first judgement. */
  let impactIdentity: string | undefined;
  /** Set when the door judged an impact, which then has to be proven after the write. */
  let expectedImpact: throat.MutationFacts | undefined;
  let hold: Hold | undefined;
  /** What was known around the target when it was last judged; around something new, when it was first. */
  let known: ContextFacts | undefined;
  /** Told with the answer to the change. */
  let remark = '';
  /** The agent knew an older state of the file. */
  let isNews = false;
  /** A program has worked out the new text, whatever the agent knows of the old one. */
  const isWorkedOut =
    staging !== undefined &&
    !isAppended(path, proposal.oldText, newText) &&
    (staging.outputKind !== undefined || isLeftToPrograms(path, proposal.oldText));

  const losesRows = () => lineCountOf(newText) < lineCountOf(proposal.oldText);

  /** True when the parent is still to be made by the same publication. */
  function assertPlace(phase: CheckPhase): boolean {
    if (!mayWrite(turn)) fail('TASK_FILE_MODE_DENIED');
    if (phase === 'DISPATCH' && permission === 'CURRENT_TASK' && !taskGrant())
      fail('TASK_FILE_PERMISSION_STALE');
    if (phase === 'PREFLIGHT' && !staging) assertCeilingOpen(readTaskIntent?.()?.budgetState, false);
    if (!isWritablePath(path) || resolveSafe(path) !== path) fail('TASK_FILE_ACCESS_CHANGED');
    if (kind === 'EDIT') return false;
    if (staging?.preparedParent(path)) return true;
    if (!disk().stat(dirname(path))?.isDirectory()) fail('TASK_FILE_PARENT_REQUIRED');
    if (disk().lstat(path)) fail('TASK_FILE_ALREADY_EXISTS');
    return false;
  }

  function lookAtTarget(isParentPrepared: boolean): edits.TargetFacts {
    const facts =
      staging && kind === 'EDIT'
        ? edits.replacementFacts(path, newText, !!proposal.made)
        : edits.targetFacts(path, kind, oldTexts, null, added);
    if (kind === 'EDIT' && facts.hash !== context.hash) {
      if (editKey && permission === 'EXACT_ACTION') turn.unspent.add(editKey);
      fail('TASK_FILE_REVISION_CHANGED');
    }
    if (!isParentPrepared) return facts;
    if (facts.siblings?.state !== 'PARENT_MISSING') fail('TASK_FILE_PARENT_CHANGED');
    return { ...facts, siblings: { state: 'PARENT_PREPARED', names: [] } };
  }

  function proposedChanges(): readonly edits.ProposedChange[] | null {
    if (kind === 'CREATE_DIRECTORY') return [];
    const own = staging ? null : edits.proposedChange(proposalId);
    return staging?.impactChanges ?? (own && [own]);
  }

  /**
   * What moves was there before, so nothing of it is new, and of a made file no text is here to be judged: as an empty one,
   * a JSON file would be broken. Only a name that is taken in other letters is in their way.
   */
  function asWithoutText(facts: edits.TargetFacts): edits.TargetFacts {
    const { movedFrom } = turn;
    if (!movedFrom && !isOutput) return facts;
    const { siblings, namesakes, document, duplicates, quality } = facts;
    const isTaken = (name: string) =>
      foldName(name) === foldName(basename(path)) && join(dirname(path), name) !== movedFrom;
    return {
      ...facts,
      siblings: siblings && { ...siblings, names: siblings.names.filter(isTaken) },
      namesakes: namesakes && { ...namesakes, paths: [] },
      document: document && { ...document, links: 0, brokenPaths: [], twins: [] },
      duplicates: duplicates && { ...duplicates, symbols: [], secondDefinitions: [], overlaps: [] },
      quality: quality && (isAsBefore || isBuilt || proposal.made) ? NOTHING_NEW : quality,
    };
  }

  /** A link to what the same command makes or moves leads there once all of it is written. */
  function asWhole(facts: edits.TargetFacts): edits.TargetFacts {
    const { document, quality } = facts;
    const coming = staging?.impactChanges.map((each) => each.path) ?? [];
    const isLost = (place: string) =>
      !coming.some(
        (each) => isWithin(each, place) || each === place + extname(path) || isPageOf(place, each),
      );
    return {
      ...facts,
      document: document?.brokenPaths
        ? { ...document, brokenPaths: document.brokenPaths.filter(isLost) }
        : document,
      quality: quality?.state === 'SCANNED' ? withoutUsers(quality, coming) : quality,
    };
  }

  /** What stood there when the change was proposed still does, and so does the permission. */
  function assertUntouched(): true {
    assertPlace('DISPATCH');
    const now = kind === 'EDIT' ? edits.readCurrent(path, !!proposal.made) : null;
    return !now || (now.ok && now.hash === context.hash) || fail('TASK_FILE_REVISION_CHANGED');
  }

  /** What the agent need not have read counts as read, and what a program puts out is as long as its data. */
  function factsToJudge(given: ContextFacts): ContextFacts {
    const isMeasured = staging?.outputKind === undefined || !given.document;
    const document = { ...given.document, wordsBefore: null, wordsAfter: null };
    const facts = isMeasured ? given : { ...given, document };
    const isNothingNew =
      staging &&
      (isBuilt ||
        isSweep(staging.impactChanges) ||
        staging.isRenamed ||
        isRedrawn(path, proposal.oldText, newText) ||
        isAppended(path, proposal.oldText, newText) ||
        isFormatted(path, proposal.oldText, newText) ||
        (!isCode(path) && isRenamed(proposal.oldText, newText)) ||
        proposal.made);
    if (isNothingNew) return asSeen(facts);
    if (isWorkedOut) return { ...asSeen(facts), lineDelta: facts.lineDelta };
    // As its own commands have made it in this answer, too.
    // And what a program has just left out there it is told to put back.
    const isTold = turn.anew.has(path) && turn.written.get(path) === context.hash;
    const isOwn =
      isTold || isOwnOutput(turn.instanceId, path, context.hash) || turn.made.get(path) === context.hash;
    return isOwn ? asRead(facts) : facts;
  }

  function check(phase: CheckPhase): boolean {
    const isFinal = phase === 'DISPATCH';
    if (staging?.isUnjudged) return assertUntouched();
    // Judged already: to examine each file of a command in full again would hold up the whole workspace.
    if (!isFinal && impactIdentity) return assertUntouched();
    const facts = asWithoutText(asWhole(lookAtTarget(assertPlace(phase))));
    const isNewText = staging !== undefined && kind === 'CREATE' && (isData(path) || isTypedKind(path));
    const isPutOut = !!proposal.made || staging?.outputKind !== undefined || isNewText;
    const taskFacts = turn.taskFactsForMutation?.(path, proposedChanges(), isPutOut) ?? null;
    if (isFinal && hash(taskFacts) !== impactIdentity) fail('TASK_IMPACT_APPROVAL_STALE');
    impactIdentity = hash(taskFacts);

    readMap.followPerson(path);
    if (staging) readMap.followOthers(path);
    if (oldTexts && facts.fragmentRanges) isNews ||= readMap.noteQuote(path, facts.fragmentRanges);
    const readState = readMap.readStateOf(path);
    // Other agents work there, too. What they add while the card waits doesn't void the person's yes.
    if (!known || !isFinal || kind === 'EDIT')
      known = throat.contextFactsFor(kind, readState, facts, proposal.name, added);
    const contextFacts = factsToJudge(known);
    const verdict = throat.judgeAndObserve({
      providerId,
      kind,
      requestId: isFinal ? actionRef : `PV-${sha256Hex(actionRef).slice(0, PREVIEW_KEY_DIGITS)}`,
      executionActionRef: isFinal ? actionRef : undefined,
      proposalId,
      mutationTarget: path,
      wordTarget: path,
      taskFactsForMutation: () => taskFacts,
      // The guards judge the words of a page, and take no text as long as its photos.
      text: throat.proposalText(kind.toLowerCase(), oldTexts?.[0] ?? '', shortPictures(newText).shown),
      // A command was allowed by an exact word of its own, and nobody asks it to know its surroundings.
      contextFacts: staging ? { ...contextFacts, areaBriefServed: null } : contextFacts,
      userText: staging ? null : turn.userText,
      changePermission: isFinal ? permission : (taskGrant() ?? 'CARD_AHEAD'),
      turnWindow: turn.instanceId,
      ...(turn.movedFrom && { turnBefore: newText }),
      taskStateFacts: taskStateFactsOf({ readTaskIntent, stepTargets: [path] }),
    });
    noteVerdict(readMap, path, staging || turn.movedFrom ? null : { ...change, kind }, verdict);
    if (verdict.outcome !== 'DELIVERED') {
      hold = {
        verdict,
        word: throat.wordForVerdict(verdict) ?? '',
        unseen: otherLayoutWord(path, readMap.knownText(path)) + takenBackWord(readMap.ownChanges(), path),
      };
      return false;
    }
    if (isFinal) throat.rememberAllowed(verdict, 'HANDED_TO_EXECUTOR');
    if (isFinal && !staging) {
      const ofEdit = kind === 'EDIT' ? [isNews && doorText('changedSince'), callersWord(readMap, path)] : [];
      remark = [...ofEdit, filmEditRemark(path, newText)].filter(Boolean).join(' ');
    }
    if (isFinal && verdict.result.impactOutcome) expectedImpact = taskFacts ?? undefined;
    return true;
  }

  /** A task's grant counts only when it is the same before and after the wait. */
  async function authorize(request: Omit<FileConsentRequest, 'input'>): Promise<boolean> {
    const granted = taskGrant();
    const { order } = changeInWords(path, [textChange]);
    const isTold = order || staging?.movedText || !(request.movedFrom || kind === 'CREATE_DIRECTORY');
    const current = oldTexts && edits.readCurrent(path);
    const shown = current?.ok ? inWholeLines(textChange, current.content) : textChange;
    const asked = { changes: isTold ? [shown] : [], isPaidAtOnce: order?.isPaidAtOnce };
    if (oldTexts) editKey = hash([path, cardOf(path, textChange)]);
    const isAllowed = editKey !== undefined && turn.unspent.delete(editKey);
    if (!isAllowed && (await turn.authorize({ ...request, ...asked, input: { path } })) !== true)
      return false;
    await walked(path);
    if (granted && taskGrant() !== granted) return false;
    permission = granted ?? 'EXACT_ACTION';
    return true;
  }

  return {
    kind,
    path,
    isUnjudged: staging?.isUnjudged === true,
    proposalId,
    actionRef,
    textChange,
    oldText: proposal.oldText,
    check,
    authorize,
    word: () => (hold ? hold.word + hold.unseen : null),
    hold: () => hold,
    remark: () => remark,
    /** Once it is written: what the agent hears with the answer. */
    noteWritten(): void {
      const place = turn.movedFrom ?? path;
      if (kind !== 'CREATE_DIRECTORY' && isOpenElsewhere(place)) turn.openElsewhere.add(path);
      if (!known || isWorkedOut || turn.alike.size >= MOST_NAMED) return;
      const { hasRead } = readMap.readStateOf(path);
      for (const file of unreadAlike(path, known, hasRead)) turn.alike.add(relOfPath(file));
    },
    isWorkedOut,
    /** Of data that got shorter, and of a long table: how much there was, and is. `isTold`: also where it got longer. */
    length(isTold: boolean): Length | undefined {
      const { made } = proposal;
      if (made) return made.lines === undefined ? undefined : made;
      return isTold || losesRows() ? { ...lengthOf(newText), before: lengthOf(proposal.oldText) } : undefined;
    },
    /** The agent's own words took rows out of data that it need not have read. */
    takesRows: () => !staging?.outputKind && isLeftToPrograms(path, proposal.oldText) && losesRows(),
    knownAfter: () => knownAfterCommand(readMap, path, kind, newText, isWorkedOut),
    needsImpactProof: () => expectedImpact !== undefined,
    verifyImpactResult: () =>
      orElse(() => !expectedImpact || turn.taskResultForMutation?.(expectedImpact) === true, false),
    impactReceipt(verified: boolean) {
      if (!expectedImpact?.impactEvidence) return null;
      const { profileHash, snapshotHash, resultHash } = expectedImpact.impactEvidence;
      return { verified, profileHash, snapshotHash, resultHash };
    },
  };
}
