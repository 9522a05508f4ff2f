import { type ChildProcess, spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { warn } from '../../core/log.ts';

/** Short, or a turn that the sleep has killed would fail before the wake is known. */
const TICK_MS = 1_000;
const JUMP_MS = 10_000;

/** The system's lock may be missing for a while: its service starts anew, or its program is only being installed. */
const RETRY_MS = 60_000;

/** Keeps the machine from falling asleep; the screen may go dark. */
export function createPowerSaveBlocker(program = 'systemd-inhibit', retryMs = RETRY_MS) {
  const blockers = new Map<number, ChildProcess>();
  const retries = new Map<number, NodeJS.Timeout>();
  let lastId = 0;

  function hold(id: number): void {
    const lock = ['--what=idle:sleep', '--mode=block', '--who=VARNOLT', '--why=An agent is working'];
    // `cat` ends with our pipe, so that the lock can't outlive us however we end.
    const child = spawn(program, [...lock, 'cat'], { stdio: ['pipe', 'ignore', 'ignore'] });
    blockers.set(id, child);
    const lose = (why: string) => {
      if (blockers.get(id) !== child) return;
      blockers.delete(id);
      // Told once for each time of work.
      if (!retries.has(id)) warn('[power] this machine may fall asleep while an agent works:', why);
      retries.set(id, setTimeout(hold, retryMs, id).unref());
    };
    child.once('error', ({ message }) => lose(message));
    child.once('exit', (code) => lose(`${program} ended with ${code}`));
    child.stdin.on('error', () => {});
  }

  return {
    start(_type: 'prevent-app-suspension'): number {
      lastId += 1;
      hold(lastId);
      return lastId;
    },
    stop(id: number): void {
      const child = blockers.get(id);
      blockers.delete(id);
      child?.stdin?.end();
      clearTimeout(retries.get(id));
      retries.delete(id);
    },
    isStarted: (id: number): boolean => blockers.has(id),
  };
}

interface Clocks {
  /** Goes on while the machine sleeps. */
  readonly wall: () => number;
  /** Stands still meanwhile. */
  readonly awake: () => number;
}

/** Tells a wake by the two clocks: no system service needs to be there. */
export function createPowerMonitor(clocks: Clocks = { wall: Date.now, awake: () => performance.now() }) {
  const events = new EventEmitter();
  let timer: NodeJS.Timeout | undefined;
  const slept = () => clocks.wall() - clocks.awake();
  return {
    on(event: 'resume', listener: () => void): void {
      events.on(event, listener);
      if (timer) return;
      let before = slept();
      timer = setInterval(() => {
        const now = slept();
        if (now - before > JUMP_MS) events.emit('resume');
        before = now;
      }, TICK_MS);
      timer.unref();
    },
  };
}
