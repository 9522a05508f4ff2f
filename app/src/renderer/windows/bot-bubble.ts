import { el } from '../base/el.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { makeWorksPart } from '../feed/works-part.ts';
import { calls } from '../state/calls/index.ts';
import type { TurnZones } from '../state/turns.ts';

const timers = new WeakMap<Element, number>();

/** The bubble of a new turn. What still moved of earlier turns in this window ends here. */
export function addBotBubble(history: HTMLElement, startedAt = performance.now()): TurnZones {
  for (const dock of (history.closest('.agent-col') ?? history).querySelectorAll<HTMLElement>(
    '.turn-live-dock',
  ))
    endLiveBlock(dock);

  const preambleEl = el('div', 'preamble');
  const { works: worksEl, summary: worksSummaryEl, timeline: timelineEl } = makeWorksPart();
  timelineEl.before(preambleEl);
  const answerEl = el('div', 'answer');
  const thinkingEl = el('div', 'thinking-line');
  const liveDockEl = el('div', 'turn-live-dock', thinkingEl);
  const bubble = el('div', 'bubble', worksEl, answerEl, liveDockEl);

  history.append(el('div', 'bubble-row bot', bubble));

  const live = { lastBeat: performance.now(), openTools: 0 };
  const thinkingTimer = calls.startThinking(thinkingEl, live, startedAt);
  if (thinkingTimer !== undefined) timers.set(liveDockEl, thinkingTimer);
  calls.startLivePhase(liveDockEl);
  // Its words take a second line by themselves, and an answer gets its last look when the next turn has begun: the line that
  // tells who works stays in sight.
  new ResizeObserver(() => history.querySelector('.turn-live-dock') && scrollDown(history)).observe(bubble);
  scrollDown(history, true);
  return {
    bubble,
    worksEl,
    worksSummaryEl,
    preambleEl,
    timelineEl,
    answerEl,
    liveDockEl,
    thinkingEl,
    thinkingTimer,
    live,
    turnStartedAt: startedAt,
  };
}

function endLiveBlock(dock: HTMLElement): void {
  window.clearInterval(timers.get(dock));
  dock.remove();
}
