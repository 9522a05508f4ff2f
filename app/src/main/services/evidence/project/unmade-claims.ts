// "Corrected: the report says 18,420 now. `report.docx`" This is false where the person has ordered it, the turn has
// changed nothing, and the file is older than the order. So is "Imported: two bookings" after an import that failed.
import { effectKindForTool } from '../../../../control-core/reports/execution-trace.ts';
import type { RecordedStep } from '../../../../control-core/reports/trace-shapes.ts';
import { filesNamed } from '../../../../control-core/truthfulness/created-file-claims.ts';
import { isFar } from '../../../core/mounts.ts';
import type { EngineAnswer } from '../../control/delivery/answer-neighbours.ts';
import { askedAt } from '../../control/delivery/earlier-turns.ts';
import { realRoots, silentRoots } from '../../files/index.ts';
import { admitsFailure, bringsText, tellsOfOrder, wantsNoChange } from './tells-of-order.ts';
import { filesAt, HANDED_BACK, lastChange, SHOWN } from './untouched-files.ts';

const isFailedRun = ({ outcome, callEffect, toolRef }: RecordedStep): boolean =>
  outcome === 'FAILED' && callEffect !== 'READ' && effectKindForTool(toolRef) === 'RUNS_COMMAND';

/** In contrast to a mere look, such as `grep`. */
const hasRun = ({ outcome, runRefs }: RecordedStep): boolean =>
  outcome === 'SUCCEEDED' && runRefs !== undefined && runRefs.length > 0;

/** Of the claims that something was changed, those of a turn that has changed nothing. */
export function unmadeClaims(
  claims: readonly string[],
  { text, userText, readChat, executionTrace }: EngineAnswer,
): string[] {
  if (!userText || wantsNoChange(userText) || bringsText(userText)) return [];
  if (SHOWN.test(text) || HANDED_BACK.test(text)) return [];
  const roots = realRoots();
  const named = filesNamed(text).filter((path) => filesAt(path, roots).length > 0);
  const { steps = [] } = executionTrace ?? {};
  const isFailureOpen = steps.findLastIndex(isFailedRun) > steps.findLastIndex(hasRun);
  const hasFailed = isFailureOpen && !admitsFailure(text);
  if (!(named.length > 0 || hasFailed) || silentRoots().length > 0 || roots.some(isFar)) return [];
  const messages = readChat?.() ?? [];
  const ordered = askedAt(messages) ?? 0;
  if (named.some((path) => lastChange(filesAt(path, roots)) >= ordered)) return [];
  const asked = { userText, messages };
  return claims.filter((sentence) =>
    [...named, ...(hasFailed ? [''] : [])].some((path) =>
      tellsOfOrder({ path, sentence, before: '' }, asked),
    ),
  );
}
