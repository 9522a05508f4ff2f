/*
 * Builds one foldable piece: a summary as its head and a timeline in its body. Click and
 * `keyActivate` share one toggle of `collapsed` on the outer element, and the piece starts
 * unfolded for its caller to fill.
 */
import { firstPress } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { keyActivate } from '../base/elements.ts';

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
  summary.addEventListener('click', firstPress(toggle));
  keyActivate(summary, toggle);
  return { works, summary, timeline };
}
