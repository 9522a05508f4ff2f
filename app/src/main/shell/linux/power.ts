import { type ChildProcess, spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';

/** So short that a turn which the sleep has killed doesn't fail before the wake is known. */
const TICK_MS = 1_000;
const JUMP_MS = 10_000;

/** Keeps the machine from falling asleep; the screen may go dark. */
export function createPowerSaveBlocker(program = 'systemd-inhibit') {
  const blockers = new Map<number, ChildProcess>();
  let lastId = 0;
  return {
    start(_type: 'prevent-app-suspension'): number {
      lastId += 1;
      const id = lastId;
      const lock = ['--what=idle:sleep', '--mode=block', '--who=VARNOLT', '--why=An agent is working'];
      // `cat` ends with our pipe, so that the lock can't outlive us however we end.
      const child = spawn(program, [...lock, 'cat'], { stdio: ['pipe', 'ignore', 'ignore'] });
      blockers.set(id, child);
      const forget = () => blockers.delete(id);
      child.once('error', forget).once('exit', forget);
      child.stdin.on('error', () => {});
      return id;
    },
    stop(id: number): void {
      blockers.get(id)?.stdin?.end();
      blockers.delete(id);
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
