// Whether the remote is open on a phone, and until when. In memory only: a restart locks every phone.
import type { PinVerdict } from './ovrel-remote-devices.ts';
import { LIMITS, type RemoteReply } from './ovrel-remote-protocol.ts';

interface SessionDeps {
  now(): number;
  /** The registry counts the misses, so that one guess always meets one answer. */
  verifyPin(deviceId: string, pin: unknown): PinVerdict;
  readonly idleMs?: number;
}

export function createSessions({ now, verifyPin, idleMs = LIMITS.SESSION_IDLE_MS }: SessionDeps) {
  const open = new Map<string, number>();
  /** One that ends later than a session can was opened before the clock was set back. */
  const isRunning = (expiresAt: number): boolean => now() <= expiresAt && expiresAt <= now() + idleMs;

  /** No device closes every session. */
  function drop(deviceId: string | null): void {
    if (deviceId === null) open.clear();
    else open.delete(deviceId);
  }

  return {
    unlock(deviceId: string, pin: unknown): RemoteReply {
      const verdict = verifyPin(deviceId, pin);
      if (!verdict.ok) return verdict;
      const expiresAt = now() + idleMs;
      open.set(deviceId, expiresAt);
      return { ok: true, expiresAt };
    },

    use(deviceId: string, extend: boolean): boolean {
      const expiresAt = open.get(deviceId);
      const isOpen = expiresAt !== undefined && isRunning(expiresAt);
      if (!isOpen) open.delete(deviceId);
      else if (extend) open.set(deviceId, now() + idleMs);
      return isOpen;
    },

    lock(deviceId: string): RemoteReply {
      drop(deviceId);
      return { ok: true };
    },

    drop,

    sweep(liveDeviceIds?: ReadonlySet<string>): void {
      for (const [deviceId, expiresAt] of open)
        if (!isRunning(expiresAt) || liveDeviceIds?.has(deviceId) === false) open.delete(deviceId);
    },

    size: (): number => [...open.values()].filter(isRunning).length,
  };
}
