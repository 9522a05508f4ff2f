/*
 * Runs the queue passes of each chat through a lane of its own, so different chats can run side by
 * side. A request starts the runner at once or through setImmediate, depending on its reason; one
 * that meets a running lane leaves a flag, which becomes a single follow-up pass. Init has to
 * supply the runner first, since a pass without one ends with nothing done. A generation counter
 * voids passes planned before the latest init or reset.
 */
import { messageOf } from '../../../../shared/errors.ts';
import { warn } from '../../../core/log.ts';

export type AdvanceReason =
  | 'submit'
  | 'resend'
  | 'kick'
  | 'advance-retry'
  | 'attach'
  | 'save-unblocked'
  | 'fate-queued'
  | 'turnClosed'
  | 'recovery';

export type Runner = (agent: string, chatId: string) => Promise<void>;

interface Lane {
  readonly agent: string;
  readonly chatId: string;
  scheduled: boolean;
  running: boolean;
  again: boolean;
  /**
   * Set only when a deferred run is planned; it tells whether the scheduled flag still counts
   * under the present wiring.
   */
  gen: number;
}

const AGAIN = 'again';
const IMMEDIATE: ReadonlySet<string> = new Set(['submit', 'resend', 'kick', 'advance-retry']);
const DEFERRED: ReadonlySet<string> = new Set([
  'attach',
  'save-unblocked',
  'fate-queued',
  'turnClosed',
  'recovery',
  AGAIN,
]);

const lanes = new Map<string, Lane>();
let runner: Runner | null = null;
let log = (text: string): void => warn(`[outbox] ${text}`);
let generation = 0;

/** Runs scheduled under earlier wiring do nothing from now on. */
export function init(cfg: { log(text: string): void }, run: Runner): void {
  log = cfg.log;
  runner = run;
  generation++;
}

export function reset(): void {
  lanes.clear();
  generation++;
}

export const laneCount = (): number => lanes.size;

/** Asks for a run of one chat's queue; never two runs of one queue at once. */
export function request(agent: string, chatId: string, why: AdvanceReason | typeof AGAIN): void {
  if (!IMMEDIATE.has(why) && !DEFERRED.has(why)) {
    log(`неизвестная причина продвижения отвергнута: ${why}`);
    return;
  }
  const lane = laneOf(agent, chatId);
  if (lane.running) {
    lane.again = true;
  } else if (IMMEDIATE.has(why)) {
    // The runner is entered before request returns; only what follows its first await comes later.
    void run(lane, generation, why);
  } else if (!lane.scheduled || lane.gen !== generation) {
    lane.scheduled = true;
    lane.gen = generation;
    const gen = generation;
    setImmediate(() => void run(lane, gen, why));
  }
}

async function run(lane: Lane, gen: number, why: string): Promise<void> {
  if (gen !== generation) {
    // A live generation may have scheduled this lane again: then its flags are not ours.
    if (lane.gen !== generation && !lane.running && !lane.again) removeLane(lane);
    return;
  }
  // An immediate run may have overtaken this deferred one, finished and removed the lane, which
  // leaves nothing to do here.
  if (!isCurrent(lane)) return;
  if (lane.running) {
    lane.again = true;
    return;
  }
  lane.scheduled = false;
  lane.running = true;
  try {
    await runner?.(lane.agent, lane.chatId);
  } catch (error) {
    const message = messageOf(error);
    log(`исполнитель продвижения упал (${lane.agent}/${lane.chatId}, причина ${why}): ${message}`);
  }
  lane.running = false;
  if (lane.again) {
    lane.again = false;
    // AGAIN is deferred, so a chat that keeps asking for itself lets the event loop turn between
    // passes.
    request(lane.agent, lane.chatId, AGAIN);
  }
  if (!lane.scheduled && !lane.running && !lane.again) removeLane(lane);
}

const keyOf = (agent: string, chatId: string): string => `${agent}|${chatId}`;

const isCurrent = (lane: Lane): boolean => lanes.get(keyOf(lane.agent, lane.chatId)) === lane;

function removeLane(lane: Lane): void {
  // After a reset a new lane may hold this key, and an old run that ends must not delete it.
  if (isCurrent(lane)) lanes.delete(keyOf(lane.agent, lane.chatId));
}

function laneOf(agent: string, chatId: string): Lane {
  const key = keyOf(agent, chatId);
  let lane = lanes.get(key);
  if (!lane) {
    lane = { agent, chatId, scheduled: false, running: false, again: false, gen: 0 };
    lanes.set(key, lane);
  }
  return lane;
}
