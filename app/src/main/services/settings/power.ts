import { attempt } from '../../core/attempt.ts';

interface PowerDeps {
  readonly powerSaveBlocker?: {
    start(type: 'prevent-app-suspension'): number;
    stop(id: number): unknown;
  };
  readonly powerMonitor?: { on(event: 'resume', listener: () => void): unknown };
}

const WAKE_WINDOW_MS = 180_000;
/** A shell doesn't tell whether a command runs in it: it keeps the machine awake, but it is no agent. */
const NO_AGENT = 'terminal';

let deps: PowerDeps = {};
const counts = new Map<string, number>();
const names = new Map<string, readonly string[]>();
const onWake = new Set<() => void>();
let blocker: number | undefined;
let wokeAt = 0;

export function configure(given: PowerDeps): void {
  deps = given;
}

/** A source tells its whole number of running turns at each change; while there are any, the machine stays awake. */
export function setBusy(source: string, count: number, agents?: readonly string[]): void {
  const running = Math.max(0, Math.floor(Number(count)) || 0);
  const working = Array.isArray(agents)
    ? [...new Set(agents.map((agent) => String(agent ?? '')))].filter(Boolean)
    : [];
  if (running > 0) counts.set(source, running);
  else counts.delete(source);
  if (running > 0 && working.length > 0) names.set(source, working);
  else names.delete(source);
  keepAwake(busyTotal() > 0);
}

export function busyTotal(): number {
  return [...counts.values()].reduce((total, count) => total + count, 0);
}

export function agentBusy(): boolean {
  return [...counts.keys()].some((source) => source !== NO_AGENT);
}

/** Whether this source has work running. */
export const isBusy = (source: string): boolean => counts.has(source);

/** Empty means that nobody is working. */
export function busyAgentNames(): string[] {
  return [...new Set([...names.values()].flat())];
}

export function onResume(listener: () => void): void {
  if (typeof listener === 'function') onWake.add(listener);
}

/** To be called once the shell is ready. */
export function watchResume(): void {
  deps.powerMonitor?.on('resume', () => {
    wokeAt = Date.now();
    for (const listener of onWake) attempt('[power] перевзвод сторожа после пробуждения', listener);
  });
}

/** Tells a turn that died from sleep from one that failed by itself. */
export function wokeRecently(windowMs = WAKE_WINDOW_MS): boolean {
  return wokeAt > 0 && Date.now() - wokeAt < windowMs;
}

function keepAwake(wanted: boolean): void {
  if (wanted && blocker === undefined) {
    attempt('[power] не удалось включить блокировку сна', () => {
      const id = deps.powerSaveBlocker?.start('prevent-app-suspension');
      // Any other answer counts as not started: the next change tries again.
      if (typeof id === 'number') blocker = id;
    });
  } else if (!wanted && blocker !== undefined) {
    const id = blocker;
    blocker = undefined;
    attempt('[power] не удалось снять блокировку сна', () => deps.powerSaveBlocker?.stop(id));
  }
}
