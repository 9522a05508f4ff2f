/*
 * Rebuilds the work of an ended turn from its saved log. `appendSavedFeed` walks the items in
 * order and gathers what belongs in a fold, until something the person said closes that piece;
 * `buildSavedWorks` then draws the piece as one folded block. Notes that stay in sight wait beside
 * it and follow their block. Saved steps get the same underscore fields as live ones, so the
 * helpers that read rows, such as `changedFilesIn`, work on both.
 */
import type { ChatMessage } from '../../shared/chat-records.ts';
import { isWholePath, shownName } from '../../shared/done-work.ts';
import { stripMemoryMarkers } from '../../shared/memory-marker.ts';
import { el } from '../base/el.ts';
import { fileLink } from '../base/file-names.ts';
import { t } from '../base/i18n.ts';
import { setMd } from '../base/set-md.ts';
import { keepPlaceFor } from '../send/queue-row.ts';
import { ownWords } from '../turns/work-notes.ts';
import { decorateEarlierAnswer } from './answer-footer.ts';
import { homeOf } from './file-chip-open.ts';
import { withProjects } from './names-apart.ts';
import { setMark, stepRow } from './step-row.ts';
import { isToPerson, type WorkItem, type WorkLog } from './work-log.ts';
import { foldWorks } from './works-block.ts';
import { makeWorksPart } from './works-part.ts';

/**
 * A step without a state reads as '', so it is done. A letter that is not listed here ends as
 * unconfirmed in `savedStep`.
 */
const STATES: ReadonlyMap<string, 'done' | 'aborted' | 'failed'> = new Map([
  ['', 'done'],
  ['a', 'aborted'],
  ['f', 'failed'],
]);

/** Draws a saved feed as it looked when its turn had ended: piece by piece around what the person said into it. */
export function appendSavedFeed(
  bubble: HTMLElement,
  work: WorkLog | null | undefined,
  followups: ReadonlyMap<string, ChatMessage>,
  drawMessage: (msg: ChatMessage) => void,
  reason?: ChatMessage['cut'],
): void {
  let part: WorkItem[] = [];
  let lifted: HTMLElement[] = [];
  const home = homeOf(bubble);
  // Puts the fold first and its lifted notes behind it, then starts both lists anew so that
  // nothing is drawn twice. A piece with nothing to show adds no block, but its notes still
  // appear. Only the last piece is told of the cut and of the reason why the turn ended.
  const closePart = (isLast = false) => {
    const cut = isLast && work?.cut;
    const works = buildSavedWorks({ items: part, ...(cut && { cut }) }, isLast ? reason : undefined, home);
    bubble.append(...(works ? [works] : []), ...lifted);
    part = [];
    lifted = [];
  };
  const items = work?.items ?? [];
  // One past the last item with `e`: if that is item 4, notes 0 to 4 may get a footer. Without
  // such an item the sum is -1 + 1 = 0, and no note gets one.
  const lastAnswer = items.findLastIndex((item) => item?.e) + 1;
  for (const [n, item] of items.entries()) {
    if (item?.k === 'user') {
      const message = followups.get(item.qid ?? '');
      if (!message) {
        // A crash may have come before the agent had heard it: the queue brings it back.
        if (reason === 'died') lifted.push(keepPlaceFor(item.qid ?? ''));
        // The piece is not closed here, so the work before and after a message that is not drawn
        // stays in one fold.
        continue;
      }
      closePart();
      drawMessage(message);
    } else if (item?.p && item.text) {
      closePart();
      bubble.append(ownWords(item.text));
    } else if (item?.l && item.text) {
      const note = savedNote(item, 'work-note lifted');
      if (n < lastAnswer && isToPerson(item)) decorateEarlierAnswer(note, item.text);
      lifted.push(note);
    } else if (item && item.k !== 'aside') part.push(item);
  }
  closePart(true);
}

function savedNote(item: WorkItem, className: string): HTMLElement {
  const note = el('div', className);
  setMd(note, stripMemoryMarkers(item.text));
  return note;
}

const FILES_MAX = 30;

/** What a command was is no help to find the files that it made yesterday. */
function changedFiles(names: readonly string[], home?: string): (Node | string)[] {
  // Of 34 names the first 30 become links and the tail says 4 more. With 30 or fewer this is zero
  // or negative, and there is no tail.
  const more = names.length - FILES_MAX;
  const shown = (name: string) => shownName(names, name, isWholePath(name) ? home : '');
  const links = names.slice(0, FILES_MAX).flatMap((name) => [' ', fileLink(shown(name), name)]);
  return [' →', ...links, ...(more > 0 ? [` ${t('turnReport.more', { n: more })}`] : [])];
}

function savedStep(item: WorkItem, home?: string): HTMLElement {
  const row = stepRow(withProjects(item.text, item.f ?? [], home));
  setMark(row, STATES.get(item.st ?? '') ?? 'unconfirmed');
  // A single action leaves `_n` unset, which `stepWeight` counts as 1.
  if (Number.isFinite(item.n) && (item.n as number) > 1) row._n = item.n as number;
  row.classList.toggle('made-good', item.g === 1);
  if (item.f) row._changedFiles = item.f;
  if (item.c) row._changedNames = item.c;
  if (item.c) row.lastElementChild?.append(...changedFiles(item.c, home));
  if (item.r) row._runs = item.r;
  return row;
}

/** One folded piece of saved work, or null when nothing in it can be shown. */
function buildSavedWorks(work: WorkLog, reason: ChatMessage['cut'], home?: string): HTMLElement | null {
  // Thoughts and items without text are dropped before the check, so a piece made only of them
  // gives null and no empty fold.
  const shown = work.items.filter((item) => item?.text && item.k !== 'think');
  if (shown.length === 0) return null;
  const part = makeWorksPart();
  part.timeline.append(
    ...shown.map((item) =>
      item.k === 'step' ? savedStep(item, home) : savedNote(item, item.s ? 'work-note service' : 'work-note'),
    ),
  );
  if (work.cut) part.timeline.append(el('div', 'work-note service', t('works.cut')));
  foldWorks(part, reason);
  return part.works;
}
