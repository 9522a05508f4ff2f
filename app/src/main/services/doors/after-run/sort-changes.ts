// Each change that a run made is judged as if the agent had proposed it with its own hands.
import { basename } from 'node:path';
import { agent } from '../../../core/i18n.ts';
import { afterRunWordFor } from '../../control/control-door-word.ts';
import { appliedTargetFacts } from '../../edits/target-facts.ts';
import { runDeletionWord } from '../../evidence/changes/document-move-facts.ts';
import { contextFactsFor } from '../../evidence/project/proposal-context-facts.ts';
import { type ChangeTexts, type RunChange, textsOf } from '../../evidence/runs/run-snapshot.ts';
import { runBoundsReason } from '../../task-policy/task-intent-facts.ts';
import { judgeProposal, proposalText, rememberObserved, wordForVerdict } from '../judge-proposal.ts';
import type { WatchedRun } from './watched-run.ts';

export type HeldChange = RunChange & { readonly word: string };

export function createSorting(run: WatchedRun) {
  const { fields, context } = run;
  const counts = { judged: 0, held: 0, deleted: 0 };
  const accepted: string[] = [];
  const unchecked: string[] = [];
  const held: HeldChange[] = [];

  function sortDeletion(change: RunChange): void {
    const reason = runBoundsReason(fields, change.real);
    if (reason || change.before?.clone) {
      const word = reason
        ? afterRunWordFor(change.real, [reason], true)
        : runDeletionWord(change.real, fields, context, { judgeProposal, wordForVerdict, rememberObserved });
      counts.deleted += 1;
      held.push({ ...change, word });
    } else unchecked.push(change.relative);
  }

  function sortWrite(change: RunChange): void {
    const texts = textsOf(change);
    if (texts === 'SAME') return;
    // The plan's bounds go by the path, so they hold for a file that is no text too.
    const reason = runBoundsReason(fields, change.real);
    if (reason || texts) {
      counts.judged += 1;
      const word = reason
        ? afterRunWordFor(change.real, [reason])
        : texts && judgeChange(run, change, texts, counts.judged);
      if (word) {
        counts.held += 1;
        held.push({ ...change, word });
      } else accepted.push(change.relative);
    } else unchecked.push(change.relative);
  }

  const sort = (change: RunChange): void => (change.after ? sortWrite(change) : sortDeletion(change));
  return { sort, counts, accepted, held, unchecked };
}

/** The word about a held change; null for one that the guards pass. */
function judgeChange(
  { fields, context }: WatchedRun,
  { real, before }: RunChange,
  texts: ChangeTexts,
  ordinal: number,
): string | null {
  const kind = before ? 'EDIT' : 'CREATE';
  const target = appliedTargetFacts(real, kind, texts.before, texts.after, texts.beforeHash);
  const whole = { format: 'WHOLE_FILE', newText: texts.after } as const;
  const facts = contextFactsFor(kind, context.readMap.readStateOf(real), target, basename(real), whole);
  const verdict = judgeProposal({
    providerId: fields.providerId,
    kind,
    requestId: `${fields.requestId}-AFTER`,
    proposalId: `RUN-${ordinal}`,
    text: proposalText(before ? 'edit' : 'create', target.oldFragment, target.newFragment),
    // The change is on disk already: an unread brief must not make the person decide a revert.
    contextFacts: { ...facts, areaBriefServed: null },
    taskFactsForMutation: fields.taskFactsForMutation,
    mutationTarget: real,
    turnWindow: context.card.instanceId,
    turnBefore: texts.before,
  });
  if (verdict.outcome === 'DELIVERED') {
    rememberObserved(verdict);
    return null;
  }
  if (verdict.outcome === 'HELD')
    return afterRunWordFor(real, verdict.judged.checkReasonCodes ?? [], false, verdict.held.quality);
  // Asking for the word of a door that failed is what writes the failure into the journal.
  wordForVerdict(verdict);
  return `${afterRunWordFor(real, [])} ${agent('main.control.afterRunUnjudged')}`;
}
