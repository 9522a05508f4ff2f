// The task items of a Markdown text, and the changes that the person makes to them.
import { ticksAfter } from '../base/render-md/fences.ts';

const STUDIO_TASK_RE = /^([ \t]*[-*][ \t]+\[)([xXхХ~ ]?)(\][ \t]+.)/;

/** The numbers of the task lines outside fenced code. */
export function studioTaskLines(lines: readonly string[]): number[] {
  let ticks = 0;
  return lines.flatMap((line, at) => {
    ticks = ticksAfter(line, ticks);
    return ticks === 0 && STUDIO_TASK_RE.test(line) ? [at] : [];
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
