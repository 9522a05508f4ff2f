import { formatTurnDuration } from '../../shared/strings-dict.ts';
import { el } from '../base/el.ts';
import { t, uiLang } from '../base/i18n.ts';
import { codexPending, isCompaction, type LiveBeat, pending } from '../state/turns.ts';
import { agentLabel } from '../windows/agents.ts';

const TICK_MS = 400;
const SILENCE_NOTE_MS = 9000;
const SILENCE_ALARM_MS = 12 * 60_000;
const SILENCE_ALARM_CMD_MS = 33 * 60_000;

interface Silence {
  readonly stage: 'active' | 'quiet' | 'alarm';
  /** Stands right behind the time. */
  readonly note: string;
  readonly warn: boolean;
}

export function silenceStage(silenceMs: number, commandOpen: boolean): Silence {
  if (silenceMs <= SILENCE_NOTE_MS) return { stage: 'active', note: '', warn: false };
  const label = formatTurnDuration(silenceMs / 1000, uiLang());
  const alarm = silenceMs > (commandOpen ? SILENCE_ALARM_CMD_MS : SILENCE_ALARM_MS);
  const stage = alarm ? 'alarm' : 'quiet';
  return { stage, note: t(`live.silence.${stage}`, { label }), warn: alarm };
}

/** Turns the element into the line that says who works and for how long. Ends by itself once it left the page. */
export function startThinking(line: HTMLElement, live?: LiveBeat, startedAt = performance.now()): number {
  const word = el('span', 'tk-word');
  const meta = el('span', 'tk-meta');
  const dots = el('span', 'tk-dots', ...[1, 2, 3].map(() => document.createElement('i')));
  line.replaceChildren(word, meta, dots);
  line.classList.add('is-live');
  line.classList.toggle('is-alone', !hasContentAbove(line));

  const paint = () => {
    const col = line.closest<HTMLElement>('.agent-col');
    const waits = !!col?.querySelector('.perm-card');
    const a = agentLabel(col?.dataset.agent ?? '');
    const label = t(`live.${waits ? 'waiting' : 'working'}${a ? 'Agent' : 'For'}`, { a });
    if (word.textContent !== label) word.textContent = label;
    if (line.classList.contains('is-alone') && hasContentAbove(line)) line.classList.remove('is-alone');

    const now = performance.now();
    // The time that the person took to answer is no silence of the agent.
    if (live && waits) live.lastBeat = now;
    const silence = live ? now - (live.lastBeat || startedAt) : 0;
    const { note, warn } = silenceStage(silence, !!live?.openTools);
    meta.textContent = formatTurnDuration((now - startedAt) / 1000, uiLang()) + note;
    meta.classList.toggle('warn', warn);
  };
  paint();
  const timer = setInterval(() => {
    if (line.isConnected) paint();
    else if (!isRunning(line)) clearInterval(timer);
  }, TICK_MS);
  return timer;
}

/** A running turn's bubble leaves the page while its window shows another chat. */
const isRunning = (line: HTMLElement) =>
  [...pending.values(), ...codexPending.values()].some(
    (turn) => !isCompaction(turn) && turn.thinkingEl === line,
  );

const isVisible = (element: Element) =>
  !!element.textContent?.trim() || !!element.querySelector('img, canvas, svg, input, button');

function above(element: Element | null): Element[] {
  const found: Element[] = [];
  for (let at = element?.previousElementSibling; at; at = at.previousElementSibling) found.push(at);
  return found;
}

/** Whether something stands above the line in its bubble. Its places are there from the start, and empty. */
function hasContentAbove(line: Element): boolean {
  const dock = line.parentElement?.closest('.turn-live-dock') ?? null;
  return [...above(line), ...above(dock)].some(isVisible);
}
