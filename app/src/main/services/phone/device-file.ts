// The registry of phones on disk. What is missing or broken reads as no phones and the remote off.
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { recordOf, textOf } from '../../../shared/values.ts';
import { warn } from '../../core/log.ts';
import { recordFile } from '../files/index.ts';
import { maskedCut, maskedMessage } from './masked.ts';

export interface DeviceRecord {
  readonly deviceId: string;
  readonly label: string;
  readonly keyHex: string;
  readonly pinSaltHex: string;
  readonly pinHashHex: string;
  readonly createdAt: number;
  revokedAt: number | null;
  pinFails: number;
  /** Before this moment every PIN is refused; 0 when no delay runs. */
  nextPinAt: number;
  locked: boolean;
}

interface Pairing {
  readonly codeHashHex: string;
  readonly expiresAt: number;
  fails: number;
}

/**
 * Handed out by reference and changed in place. A change reaches the disk only when persist runs
 * after it, and persist writes whatever the object holds at that moment.
 */
interface RegistryState {
  remoteEnabled: boolean;
  /** Revoked phones stay for good, so that their keys are refused after any restart. */
  readonly devices: Map<string, DeviceRecord>;
  pairing: Pairing | null;
}

/** Until a full disk has room again. */
const AGAIN_MS = 10_000;
const STORE_FILE = 'ovrel-remote-devices.json';
const TAG = '[ovrel-remote-devices]';
const HEX_64 = /^[0-9a-f]{64}$/;
const HEX_32 = /^[0-9a-f]{32}$/;

export function openDeviceFile(getUserDataDir: () => string) {
  const file = recordFile(() => join(getUserDataDir(), STORE_FILE), {
    damaged: 'setAside',
    mode: 0o600,
    // Must stay in step with the schemaVersion that persist writes, or the next start would not
    // recognise its own file.
    isKnownShape: ({ schemaVersion }) => schemaVersion === 1,
    tellDamage: (error) => warn(`${TAG} store unreadable, starting closed:`, maskedMessage(error)),
  });
  const state = stateOf(file.read());
  let again: NodeJS.Timeout | undefined;

  function persist(): boolean {
    // A new save replaces a retry that is still pending, so at most one timer is left. The handle
    // itself is kept, because the catch below reads it as a sign that the last write failed.
    clearTimeout(again);
    const { remoteEnabled, devices, pairing } = state;
    const stored = {
      schemaVersion: 1,
      switches: { remoteEnabled },
      devices: Object.fromEntries(devices),
      pairing,
    };
    try {
      mkdirSync(getUserDataDir(), { recursive: true });
      file.write(stored);
      again = undefined;
      return true;
    } catch (error) {
      // Three failures in a row warn once: the first finds no handle, the next two find the old
      // one. A success resets it, so a later failure warns again.
      if (!again) warn(`${TAG} store write failed:`, maskedMessage(error));
      // A revoked phone has left the list: nobody could revoke it a second time.
      again = setTimeout(persist, AGAIN_MS).unref();
      // The change stays in memory although it is not on disk yet; the retry writes the state as
      // it is by then, not as it was now. The timer is unref'd, so a process that exits first
      // loses the change.
      return false;
    }
  }

  return { state, persist };
}

function stateOf(stored: Readonly<Record<string, unknown>>): RegistryState {
  const devices = new Map<string, DeviceRecord>();
  for (const [id, device] of Object.entries(recordOf(stored.devices))) {
    // The map key and the record's own id must agree, since lookups go by the key. One bad record
    // is dropped alone and the others still load.
    if (validDevice(device) && device.deviceId === id) devices.set(id, device);
    else warn(`${TAG} broken device record dropped:`, maskedCut(id, 32));
  }
  const pairing = validPairing(stored.pairing) ? stored.pairing : null;
  // Only a literal true turns the remote on; 1 or 'true' reads as off.
  return { remoteEnabled: recordOf(stored.switches).remoteEnabled === true, devices, pairing };
}

/**
 * Number.isFinite does not convert, so a time stored as '5' or null fails the whole record. Only
 * revokedAt may be null, which means not revoked.
 */
function validDevice(value: unknown): value is DeviceRecord {
  const device = recordOf(value);
  return (
    textOf(device.deviceId).startsWith('dev-') &&
    [device.keyHex, device.pinHashHex].every((hex) => HEX_64.test(textOf(hex))) &&
    HEX_32.test(textOf(device.pinSaltHex)) &&
    typeof device.label === 'string' &&
    [device.createdAt, device.pinFails, device.nextPinAt].every(Number.isFinite) &&
    (device.revokedAt === null || Number.isFinite(device.revokedAt)) &&
    typeof device.locked === 'boolean'
  );
}

/**
 * Checks the shape and not the clock: a pairing whose expiresAt has passed still loads, and
 * whoever uses it must compare the time.
 */
function validPairing(value: unknown): value is Pairing {
  const { codeHashHex, expiresAt, fails } = recordOf(value);
  return (
    HEX_64.test(textOf(codeHashHex)) && [expiresAt, fails].every((n) => Number.isFinite(n) && Number(n) >= 0)
  );
}
