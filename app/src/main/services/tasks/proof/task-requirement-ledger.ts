// What a task's record doesn't hold: the plan confirmed last, blocked requirements, attachments given in part.
import { randomUUID } from 'node:crypto';
import { t } from '../../../core/i18n.ts';
import {
  type AskHuman,
  askHuman,
  assertPresentable,
  createSharedRequests,
  isLive,
} from '../cards/ask-human.ts';
import { blockCardText, type LedgerView } from '../cards/task-card-text.ts';
import { holdsSecret, ownWords } from '../contract/exact-text.ts';
import {
  CARD_RECEIPT,
  confirmedProposal,
  copy,
  eventOf,
  fail,
  hash,
  LONG_TEXT,
  record,
  recordWith,
  shaped,
  strings,
  type TaskAggregate,
  type TaskEvent,
  type TaskPlan,
  type TaskPort,
  type TaskPresentation,
  text,
  type UserSource,
} from '../contract/task-contract.ts';
import { isAutonomyPlan } from '../session/task-autonomy.ts';

const INSTRUCTIONS = {
  BLOCKED:
    'The user accepted the block: this requirement is closed by the reason you named, not by a result. A claim of completion must name it as blocked, with that reason; a new version of the plan needs the block again.',
  DECLINED:
    'The user declined the block: the requirement stays open. Do the work, or ask the user what to do instead.',
  NOT_RECORDED:
    'No block was recorded: the card is closed or the request is no longer current. Do not claim the requirement is blocked.',
};
const ANSWERED_IN_WORDS =
  'The user answered with words instead of a decision; no block was recorded. Read the words and act on them.';

interface BlockRequest {
  readonly requirementId: string;
  readonly reason: string;
}

/**
 * The contractHash ties the decision to one version of the plan; blockedRequirements compares it
 * with the version confirmed now.
 */
interface Block extends BlockRequest {
  readonly blockRef: string;
  readonly contractHash: string;
  readonly decision: 'ACCEPTED' | 'DECLINED';
}

interface SourceParts {
  readonly sourceId: string;
  readonly partialAttachmentRefs: readonly string[];
  readonly quoteRefs?: readonly string[];
}

interface TaskLedger {
  /**
   * confirmedPlan is the last confirmed plan that isn't an autonomy plan. cardPlan follows the
   * confirmation's receipt instead: it is the last plan whose receipt reference starts with
   * CARD_RECEIPT. The two can differ.
   */
  confirmedPlan: TaskPlan | null;
  cardPlan: TaskPlan | null;
  /** The latest decision on each requirement. */
  readonly blocks: Map<string, Block>;
  /** Of each source: the attachments that came in part, and those that are quotations. */
  readonly parts: Map<string, { readonly partial: Set<string>; readonly quotes: Set<string> }>;
}

function replyOf(task: TaskAggregate, outcome: keyof typeof INSTRUCTIONS, words?: string) {
  // Without words this is false, and spreading false adds nothing. With words, the spread comes
  // last in blockResult, so its instruction replaces the one for the outcome while the outcome
  // itself stays NOT_RECORDED.
  const inWords = words !== undefined && { instruction: ANSWERED_IN_WORDS, userWords: ownWords(words) };
  return Object.freeze({ ...task, blockResult: { outcome, instruction: INSTRUCTIONS[outcome], ...inWords } });
}

/**
 * Shared by request and reduce, so a request that passes here can't be refused later for its
 * lengths.
 */
function checkRequest({ requirementId, reason }: BlockRequest): void {
  text(requirementId, 128);
  text(reason, LONG_TEXT);
}

/**
 * Finds the requirement in the confirmed plan. With no confirmed plan, or with an unknown id, it
 * fails, so a block can't be recorded for something the person hasn't confirmed.
 */
const blockable = (task: TaskAggregate, id: string) =>
  confirmedProposal(task)?.plan.requirements.find((one) => one.id === id) ?? fail('TASK_BLOCK_UNAVAILABLE');

export function createRequirementLedger({
  read,
  append,
  ask = askHuman,
}: TaskPort & { readonly ask?: AskHuman }) {
  const ledgers = new Map<string, TaskLedger>();
  // One set for all tasks, so a block reference that was used under one task is refused under
  // another as well.
  const knownBlocks = new Set<string>();
  const requests = createSharedRequests<ReturnType<typeof replyOf>>();

  // Creates the ledger on first use, so reading a task that has no entries gives empty collections
  // and null plans instead of a failure.
  function ledgerOf(taskId: string): TaskLedger {
    const known = ledgers.get(taskId);
    if (known) return known;
    const ledger = { confirmedPlan: null, cardPlan: null, blocks: new Map(), parts: new Map() };
    ledgers.set(taskId, ledger);
    return ledger;
  }

  // Checks the data of both kinds of ledger event and returns it as the entry for install. It
  // changes no ledger itself, so a refused event leaves no trace here.
  function reduce(task: TaskAggregate, { type, data }: TaskEvent): Block | SourceParts {
    if (type === 'REQUIREMENT_SOURCE_PARTS') {
      recordWith(data, ['sourceId', 'partialAttachmentRefs'], ['quoteRefs']);
      const parts = data as unknown as SourceParts;
      const { sourceId, partialAttachmentRefs, quoteRefs = [] } = parts;
      text(sourceId, 256);
      for (const refs of [partialAttachmentRefs, quoteRefs]) strings(refs, 32);
      // An event with two empty lists says nothing and is refused. noteSourceParts returns before
      // appending in that case.
      return partialAttachmentRefs.length + quoteRefs.length > 0 ? parts : fail('TASK_SOURCE_PARTS_INVALID');
    }
    const block = shaped<Block>(data, ['blockRef', 'contractHash', 'requirementId', 'reason', 'decision']);
    text(block.blockRef, 256);
    checkRequest(block);
    blockable(task, block.requirementId);
    if (!['ACCEPTED', 'DECLINED'].includes(block.decision) || block.contractHash !== task.proposal?.hash)
      fail('TASK_BLOCK_INVALID');
    // Replaying a block that is already installed would otherwise overwrite a later decision on
    // the same requirement.
    return knownBlocks.has(block.blockRef) ? fail('TASK_BLOCK_STALE') : block;
  }

  async function request(taskId: string, args: unknown, presentation: TaskPresentation) {
    const asked = copy(args) as BlockRequest;
    record(asked, ['requirementId', 'reason']);
    checkRequest(asked);
    if (holdsSecret(asked.reason)) fail('TASK_BLOCK_UNREVIEWABLE');
    // The checks up to here run before any card appears, so the person isn't asked about a
    // requirement that can't be blocked.
    const shown = read(taskId);
    const cardText = blockCardText(blockable(shown, asked.requirementId), asked.reason);
    assertPresentable(shown, presentation);
    const contractHash = shown.proposal?.hash;
    // Task, plan version, requirement and reason together identify a request. Asking again with
    // the same four joins the request under way instead of opening a second card; another reason
    // makes another key.
    const key = hash([taskId, contractHash, asked]);

    async function decide() {
      const answer = await ask(presentation, t('guard.G02_REQUIREMENTS.name'), cardText);
      // The task may have moved while the card was open, so the reply and the event are built on
      // its present state and not on the one shown.
      const task = read(taskId);
      if (!answer || !isLive(presentation)) return replyOf(task, 'NOT_RECORDED');
      if (answer.words !== null) return replyOf(task, 'NOT_RECORDED', answer.words);
      // Only a decision needs the plan that was shown. The closed card and the answer in words
      // return earlier, because they record nothing that could belong to the wrong version.
      if (confirmedProposal(task)?.hash !== contractHash) fail('TASK_BLOCK_STALE');
      // Any outcome other than PASS is taken as a refusal, so a block needs an explicit yes.
      const decision = answer.outcome === 'PASS' ? 'ACCEPTED' : 'DECLINED';
      const block = { blockRef: `block:${randomUUID()}`, contractHash, ...asked, decision };
      // A refusal is recorded too. Once installed, it replaces an earlier acceptance for the same
      // requirement, which then no longer shows in blockedRequirements.
      return replyOf(
        append(eventOf(task, 'REQUIREMENT_BLOCK', block)),
        decision === 'ACCEPTED' ? 'BLOCKED' : 'DECLINED',
      );
    }
    return requests.get(key) ?? requests.start(key, decide);
  }

  return {
    reduce,
    request,

    /** Sees every installed task, with the entry of a ledger event when there is one. */
    install(task: TaskAggregate, entry?: Block | SourceParts): void {
      const ledger = ledgerOf(task.taskId);
      // Undefined while a proposal awaits confirmation. The plans stored below are then left
      // alone, so the ledger still knows the last confirmed one.
      const plan = confirmedProposal(task)?.plan;
      // The person has never seen the plan that the workspace writes from their message.
      if (plan && !isAutonomyPlan(plan)) ledger.confirmedPlan = plan;
      if (plan && task.confirmation?.receiptRef.startsWith(CARD_RECEIPT)) ledger.cardPlan = plan;
      // Only a block has a blockRef, so its presence tells the two kinds of entry apart.
      if (entry && 'blockRef' in entry) {
        knownBlocks.add(entry.blockRef);
        ledger.blocks.set(entry.requirementId, entry);
      } else if (entry) {
        // Parts add up over events: the sets only grow here, and a reference that is given twice
        // is kept once.
        const known = ledger.parts.get(entry.sourceId) ?? { partial: new Set(), quotes: new Set() };
        ledger.parts.set(entry.sourceId, known);
        for (const ref of entry.partialAttachmentRefs) known.partial.add(ref);
        for (const ref of entry.quoteRefs ?? []) known.quotes.add(ref);
      }
    },

    view({ taskId, sources }: TaskAggregate): LedgerView {
      const { confirmedPlan, cardPlan, parts } = ledgerOf(taskId);
      // Starts from the attachments that the task lists now and keeps those marked in the ledger.
      // If a source lists a and b while the ledger marks b and x as partial, the result is b
      // alone.
      const refsOf = (kind: 'partial' | 'quotes') =>
        Object.freeze(
          sources.flatMap(({ sourceId, attachmentRefs }) =>
            attachmentRefs.filter((ref) => parts.get(sourceId)?.[kind].has(ref)),
          ),
        );
      return Object.freeze({
        ...{ confirmedPlan, cardPlan },
        partialAttachmentRefs: refsOf('partial'),
        quoteRefs: refsOf('quotes'),
      });
    },

    /** A block belongs to the version of the plan that it was decided under. */
    blockedRequirements(task: TaskAggregate): Map<string, string> {
      // Confirming a new version changes the hash, so older blocks drop out of the result without
      // being deleted. With no confirmed plan there is no hash to match, and the map is empty.
      const standing = [...ledgerOf(task.taskId).blocks.values()].filter(
        ({ decision, contractHash }) =>
          decision === 'ACCEPTED' && contractHash === confirmedProposal(task)?.hash,
      );
      // Requirement id to reason, the form that coverage in task-evidence.ts takes as its blocked
      // argument.
      return new Map(standing.map(({ requirementId, reason }) => [requirementId, reason]));
    },

    // Records only what the ledger doesn't know yet, so reporting the same source again appends
    // nothing. With a already known as partial, the list a, b, b leaves just b for the event.
    noteSourceParts(
      taskId: string,
      sourceId: string,
      { partialAttachmentRefs = [], quoteRefs = [] }: Pick<UserSource, 'partialAttachmentRefs' | 'quoteRefs'>,
    ): TaskAggregate {
      const task = read(taskId);
      const known = ledgerOf(taskId).parts.get(sourceId);
      const partial = [...new Set(partialAttachmentRefs)].filter((ref) => !known?.partial.has(ref));
      const quotes = [...new Set(quoteRefs)].filter((ref) => !known?.quotes.has(ref));
      if (partial.length + quotes.length === 0) return task;
      // The partial list is present even when empty, because reduce requires that field; quoteRefs
      // is optional there and is left out when there are none.
      const parts = {
        sourceId,
        partialAttachmentRefs: partial,
        ...(quotes.length > 0 && { quoteRefs: quotes }),
      };
      return append(eventOf(task, 'REQUIREMENT_SOURCE_PARTS', parts));
    },

    clear(): void {
      ledgers.clear();
      knownBlocks.clear();
    },
  };
}
