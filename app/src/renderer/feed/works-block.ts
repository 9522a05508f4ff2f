import type { ChatMessage } from '../../shared/chat-records.ts';
import { el } from '../base/el.ts';
import { t, tp } from '../base/i18n.ts';
import { type StepRow, stepsWeight, worksSummaryMark } from './step-row.ts';
import type { WorksPart } from './works-part.ts';

const SIGNS: Readonly<Record<string, string>> = {
  '✓': 'check',
  '✕': 'failed',
  '·': 'unconfirmed',
  '⏹': 'aborted',
};

/** Above an answer that so ended stands no tick, and a cross only for steps that failed. */
const CUT_OFF: readonly ChatMessage['cut'][] = ['failed', 'died', 'reloaded'];

/** A step that was refused, failed or stopped is not told as done. `failed` is 0 where nobody knows how many did. */
function worksSummaryLabel(weight: number, mark = '✓', failed = 1): string {
  if (!(weight > 0)) return t('works.summaryBare');
  const count = { n: weight, word: tp('works.stepN', weight) };
  if (mark === '⏹') return t('works.summaryStopped', count);
  if (mark === '·') return `${count.n} ${count.word}`;
  if (mark !== '✕') return t('works.summary', count);
  if (weight === 1) return t('works.summaryUndone');
  return t(failed ? 'works.summaryPartly' : 'works.summarySome', { ...count, failed });
}

/** Folds the piece under its head, which tells the number of its steps and the worst of their ends. */
export function foldWorks({ works, summary, timeline }: WorksPart, cut: ChatMessage['cut']): void {
  const worst = worksSummaryMark(timeline);
  const mark = worst === '✓' && CUT_OFF.includes(cut) ? '⏹' : worst;
  const weight = stepsWeight(timeline.querySelectorAll<StepRow>('.step'));
  const failed = [...timeline.querySelectorAll<StepRow>('.step.failed:not(.made-good)')];
  // One row may stand for several steps, of which some failed. One that was refused has not failed, but did nothing.
  const isDoubtful = timeline.querySelector('.step.unconfirmed:not(.made-good)');
  const isCounted = !isDoubtful && stepsWeight(failed) === failed.length;
  const shown = el('span', `sign ${SIGNS[mark]}`, mark);
  // A search without a hit on the way to a good answer is no alarm.
  shown.classList.toggle('is-partly', mark === '✕' && weight > 1);
  summary.replaceChildren(
    shown,
    el('span', '', worksSummaryLabel(weight, mark, isCounted ? failed.length : 0)),
  );
  works.classList.add('done', 'collapsed');
}
