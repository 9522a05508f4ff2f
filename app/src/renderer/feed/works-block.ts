import { el } from '../base/el.ts';
import { keyActivate } from '../base/elements.ts';
import { t, tp } from '../base/i18n.ts';
import { type StepRow, stepsWeight, worksSummaryMark } from './step-row.ts';

/** A piece of a turn's work under its own head. */
export interface WorksPart {
  readonly works: HTMLElement;
  readonly summary: HTMLElement;
  readonly timeline: HTMLElement;
}

export function makeWorksPart(): WorksPart {
  const summary = el('div', 'works-summary');
  const timeline = el('div', 'timeline');
  const works = el('div', 'works', summary, el('div', 'works-body', timeline));
  const toggle = () => void works.classList.toggle('collapsed');
  summary.addEventListener('click', toggle);
  keyActivate(summary, toggle);
  return { works, summary, timeline };
}

const SIGNS: Readonly<Record<string, string>> = {
  '✓': 'check',
  '✕': 'failed',
  '·': 'unconfirmed',
  '⏹': 'aborted',
};

export const worksSummaryLabel = (weight: number): string =>
  weight > 0 ? t('works.summary', { n: weight, word: tp('works.stepN', weight) }) : t('works.summaryBare');

/** Folds the piece under its head, which tells the number of its steps and the worst of their ends. */
export function foldWorks({ works, summary, timeline }: WorksPart): void {
  const mark = worksSummaryMark(timeline);
  const weight = stepsWeight(timeline.querySelectorAll<StepRow>('.step'));
  summary.replaceChildren(el('span', `sign ${SIGNS[mark]}`, mark), el('span', '', worksSummaryLabel(weight)));
  works.classList.add('done', 'collapsed');
}
