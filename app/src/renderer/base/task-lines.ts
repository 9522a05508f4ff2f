// The task items of a Markdown text, and the changes that the person makes to them.
import { fenceAfter } from '../../shared/code-blocks.ts';
import { named } from './buttons.ts';
import { keyActivate } from './elements.ts';
import { t } from './i18n.ts';

const STUDIO_TASK_RE = /^([ \t]*[-*][ \t]+\[)([xXхХ~ ]?)(\][ \t]+.)/;

/** The numbers of the task lines outside fenced code. */
export function studioTaskLines(lines: readonly string[]): number[] {
  let fence = '';
  return lines.flatMap((line, at) => {
    fence = fenceAfter(line, fence);
    return !fence && STUDIO_TASK_RE.test(line) ? [at] : [];
  });
}

/** `line` is how the item read when it was drawn: a text that has another one there stays as it is. */
function changeTask(text: string, at: number, line: string, change: (now: string) => string[]): string {
  const lines = text.split('\n');
  const words = (item = '') => item.replace(STUDIO_TASK_RE, '$1$3');
  const nearest = lines.findLastIndex((each, place) => place <= at && words(each) === words(line));
  if (nearest >= 0) lines.splice(nearest, 1, ...change(lines[nearest] ?? ''));
  return lines.join('\n');
}

export const tickTask = (text: string, at: number, line: string): string =>
  changeTask(text, at, line, (now) => [
    now.replace(
      STUDIO_TASK_RE,
      (_, before, mark, after) => `${before}${/[xXхХ]/.test(mark) ? ' ' : 'x'}${after}`,
    ),
  ]);

export const dropTask = (text: string, at: number, line: string): string =>
  changeTask(text, at, line, () => []);

/** After the last task, or at the end of a text without any. */
export function addTask(text: string, item: string): string {
  const ending = text.includes('\r\n') ? '\r\n' : '\n';
  const body = text.replace(/[\r\n]+$/, '');
  const lines = body ? body.split(/\r?\n/) : [];
  lines.splice((studioTaskLines(lines).at(-1) ?? lines.length) + 1, 0, `- [ ] ${item}`);
  return lines.join(ending) + ending;
}

interface TaskRow {
  readonly row: HTMLElement;
  readonly at: number;
  readonly line: string;
}

/** Lets the boxes of a text that is drawn in `page` be ticked. */
export function wireTasks(page: HTMLElement, text: string, onTick: (task: TaskRow) => void): TaskRow[] {
  const lines = text.split('\n');
  const tasks = studioTaskLines(lines);
  const rows = [...page.querySelectorAll<HTMLElement>('.md-task')];
  // Where the two differ, a row could stand for another line than its own.
  if (tasks.length !== rows.length) return [];
  return rows.map((row, k) => {
    const at = tasks[k] ?? 0;
    const box = named(row.querySelector('.md-task-box') as HTMLElement, t('chat.planTick'));
    const task = { row, at, line: lines[at] ?? '' };
    keyActivate(box, () => onTick(task), 'checkbox');
    box.ariaChecked = String(box.matches('.done'));
    box.dataset.focus = `task-${at}`;
    box.addEventListener('click', () => onTick(task));
    return task;
  });
}
