// The helpers of a turn, one digit each, with their states in words beside them. The track outlives its turn.
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { codexPending, isCompaction, pending } from '../state/turns.ts';
import { colOfInstance } from '../windows/lookups.ts';

const SUBAGENT_STALL_MS = 90_000;
const SUBAGENT_STALL_TICK_MS = 5000;
const DOT_CLASSES: Readonly<Record<string, string>> = { running: 'run', done: 'fin', stopped: 'stop' };

interface DotEvent {
  readonly id: string;
  readonly instanceId: string;
  readonly agentId: string;
  readonly status: string;
  readonly label: string;
}

/**
 * One interval for each track, however many helpers it has. The entry goes when the interval ends,
 * so a later pulse can start a new one.
 */
const timers = new WeakMap<HTMLElement, number>();

/**
 * A status without an entry, `failed` among them, gets the class `fail`.
 */
export const subAgentDotClass = (status: string): string => `sadot ${DOT_CLASSES[status] ?? 'fail'}`;

const digitsOf = (track: HTMLElement, selector = '.sadot') => [
  ...track.querySelectorAll<HTMLElement>(selector),
];

export function updateSubAgentDots(data: DotEvent): void {
  const track = data.agentId ? trackOf(data) : undefined;
  if (!track) return;
  const digits = digitsOf(track);
  // A helper keeps the number of its first appearance, since digits are only added, never removed
  // or sorted.
  const digit =
    digits.find(({ dataset }) => dataset.agentId === data.agentId) ?? el('span', '', `${digits.length + 1}`);
  // The summary has to stay the last child: `refreshSummary` writes into whatever stands there.
  if (!digit.parentNode) track.lastElementChild?.before(digit);
  digit.dataset.agentId = data.agentId;
  // Setting the whole class also removes `stall`, so a new pulse ends the silence at once, without
  // waiting for the next tick.
  digit.className = subAgentDotClass(data.status);
  digit.title = data.label || t('subagent.label');
  if (data.status === 'running') {
    digit.dataset.lastBeat = String(performance.now());
    if (!timers.has(track))
      timers.set(
        track,
        window.setInterval(() => stallTick(track), SUBAGENT_STALL_TICK_MS),
      );
  }
  refreshSummary(track);
}

/** A track is made only while its turn runs. */
function trackOf({ id, instanceId }: DotEvent): HTMLElement | undefined {
  // While the turn runs, its own dock is searched, which works even if the bubble is off the page.
  // Afterwards only the window is left to search, and a track not found there is not made again.
  const turn = pending.get(id) ?? codexPending.get(id);
  const dock = turn && !isCompaction(turn) ? turn.liveDockEl : undefined;
  const tracks = (dock ?? colOfInstance(instanceId))?.querySelectorAll<HTMLElement>('.subagent-dots') ?? [];
  const known = [...tracks].find(({ dataset }) => dataset.askId === id);
  if (known || !dock) return known;
  const track = el('div', 'subagent-dots', el('span', 'subagent-summary'));
  track.dataset.askId = id;
  dock.insertBefore(track, dock.querySelector('.live-step'));
  return track;
}

/** Each helper is judged by its own pulses: a busy one never hides the silence of another. */
function stallTick(track: HTMLElement): void {
  const running = digitsOf(track, '.sadot.run');
  // The interval ends by itself when the track has left the page or no helper runs. The next
  // `running` event sets it again.
  if (!track.isConnected || running.length === 0) {
    window.clearInterval(timers.get(track));
    timers.delete(track);
    return;
  }
  for (const digit of running)
    digit.classList.toggle('stall', performance.now() - Number(digit.dataset.lastBeat) > SUBAGENT_STALL_MS);
  refreshSummary(track);
}

/**
 * The order here is the order of the words. `run` leaves out the stalled digits, which keep their
 * class `run`, so the parts add up to the total: 2 started, 1 working, 1 silent.
 */
const COUNTED = {
  total: '',
  run: '.run:not(.stall)',
  stall: '.stall',
  fin: '.fin',
  fail: '.fail',
  stop: '.stop',
};

function refreshSummary(track: HTMLElement): void {
  const parts = Object.entries(COUNTED).flatMap(([name, selector]) => {
    const n = digitsOf(track, `.sadot${selector}`).length;
    return n > 0 ? [t(`subagent.sum.${name}`, { n })] : [];
  });
  track.lastElementChild?.replaceChildren(parts.join(' · '));
}
