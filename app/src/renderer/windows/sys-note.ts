import { el } from '../base/el.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';

/** A quiet line of the workspace itself, above the last answer. */
export function addSysNote(history: HTMLElement, text: string): HTMLElement {
  const note = el('div', 'sys-note', text);
  feedAppend(history, note);
  scrollDown(history);
  return note;
}

/** A late line never pushes the answer that the person reads. */
function feedAppend(history: HTMLElement, line: HTMLElement): void {
  const last = history.lastElementChild;
  const answer = last?.matches('.bubble-row.bot') ? last.querySelector('.bubble > .answer') : null;
  if (answer) answer.before(line);
  else history.append(line);
}
