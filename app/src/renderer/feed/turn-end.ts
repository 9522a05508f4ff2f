import { isContentNote, liftNote } from '../turns/work-notes.ts';
import type { FeedTurn } from './feed-turn.ts';
import { finishStepMark } from './step-row.ts';
import { showTurnReport } from './turn-report.ts';
import { collectWorkLog, type WorkLog } from './work-log.ts';
import { foldWorks } from './works-block.ts';
import { makeWorksPart, type WorksPart } from './works-part.ts';

/**
 * The one end of a turn's feed. The log reads the last marks and the unfolded order, so it stands between the two.
 * A turn that goes on in the next bubble (`steer`) is only written down: it must not look finished.
 */
export function finishTurnFeed(
  turn: FeedTurn,
  { interrupted = false, failed = false, steer = false } = {},
): WorkLog | null {
  const rows = new Set(turn.steps.values());
  if (!steer) for (const row of rows) finishStepMark(row, { interrupted });
  // Else one of its first remarks, which answered a message, would stand there as the last.
  if (interrupted && !steer && turn.lastNote && !turn.finalRaw.trim()) liftNote(turn.lastNote);
  const log = collectWorkLog(turn);
  if (!steer && (turn.hadTool || hasWorkFeed(turn))) finalizeWorks(turn, failed);
  if (!steer) void showTurnReport(turn);
  // An open list of the turn's files reads itself anew.
  if (!steer && turn.hadTool) window.dispatchEvent(new CustomEvent('turn-files'));
  return log;
}

const hasWorkFeed = (turn: FeedTurn): boolean =>
  !!turn.preambleEl.textContent?.trim() || turn.timelineEl.childElementCount > 0;

function finalizeWorks(turn: FeedTurn, failed: boolean): void {
  const first: WorksPart = { works: turn.worksEl, summary: turn.worksSummaryEl, timeline: turn.timelineEl };
  const parts = [first, ...splitWorksByInlineMsgs(turn)];
  for (const part of parts) liftContentNotes(turn, part);
  for (const part of parts) {
    // A message before the first action, or words that stand outside, may leave nothing to fold.
    if (part === first ? hasWorkFeed(turn) : part.timeline.hasChildNodes())
      foldWorks(part, failed && part === parts.at(-1) ? 'failed' : undefined);
    else part.works.hidden = true;
  }
}

const isMessage = (row: Element) => row.matches('.bubble-row.user, .own-words');

/** What the person has said in the turn, by a message or on a card, stays in sight between the work before and after it. */
function splitWorksByInlineMsgs(turn: FeedTurn): WorksPart[] {
  const parts: WorksPart[] = [];
  let timeline = turn.timelineEl;
  for (;;) {
    const rows = [...timeline.children];
    const first = rows.findIndex(isMessage);
    if (first === -1) return parts;
    const next = rows.findIndex((row, at) => at > first && !isMessage(row));
    turn.answerEl.before(...rows.slice(first, next === -1 ? rows.length : next));
    if (next === -1) return parts;
    const part = makeWorksPart();
    part.timeline.append(...rows.slice(next));
    turn.answerEl.before(part.works);
    parts.push(part);
    timeline = part.timeline;
  }
}

/** What the person most likely asked for comes out of the fold, to right behind its piece of work. */
function liftContentNotes(turn: Pick<FeedTurn, 'answerEl'>, { works, timeline }: WorksPart): void {
  let target: Element | null = works.nextElementSibling;
  while (target && target !== turn.answerEl && !isMessage(target)) target = target.nextElementSibling;
  for (const note of timeline.querySelectorAll(':scope > .work-note')) {
    if (!note.classList.contains('lifted') && !isContentNote(note)) continue;
    note.classList.add('lifted');
    (target ?? turn.answerEl).before(note);
  }
}
