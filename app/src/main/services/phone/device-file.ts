// The registry of phones on disk. What is missing or broken reads as no phones and the remote off.
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isMissing } from '../../../shared/errors.ts';
import { parseRecord, recordOf, textOf } from '../../../shared/values.ts';
import { warn } from '../../core/log.ts';
import { writeFileAtomic } from '../files/index.ts';
import { setAside } from '../files/set-aside.ts';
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

export interface Pairing {
  readonly codeHashHex: string;
  readonly expiresAt: number;
  fails: number;
}

export interface RegistryState {
  remoteEnabled: boolean;
  /** Revoked phones stay for good, so that their keys are refused after any restart. */
  readonly devices: Map<string, DeviceRecord>;
  pairing: Pairing | null;
}

const STORE_FILE = 'ovrel-remote-devices.json';
const TAG = '[ovrel-remote-devices]';
const HEX_64 = /^[0-9a-f]{64}$/;
const HEX_32 = /^[0-9a-f]{32}$/;

export function openDeviceFile(getUserDataDir: () => string) {
  const path = () => join(getUserDataDir(), STORE_FILE);
  let isUnreadable = false;

  function read(): Readonly<Record<string, unknown>> {
    try {
      // The parser's own message would quote the file, which holds keys.
      const stored = parseRecord(readFileSync(path(), 'utf8'));
      if (stored?.schemaVersion !== 1) throw new Error('unknown store shape');
      return stored;
    } catch (error) {
      isUnreadable = !isMissing(error);
      if (isUnreadable) warn(`${TAG} store unreadable, starting closed:`, maskedMessage(error));
      return {};
    }
  }

  const state = stateOf(read());

  function persist(): boolean {
    const { remoteEnabled, devices, pairing } = state;
    const stored = {
      schemaVersion: 1,
      switches: { remoteEnabled },
      devices: Object.fromEntries(devices),
      pairing,
    };
    try {
      mkdirSync(getUserDataDir(), { recursive: true });
      if (isUnreadable) setAside(path());
      isUnreadable = false;
      writeFileAtomic(path(), JSON.stringify(stored), { mode: 0o600 });
      return true;
    } catch (error) {
      warn(`${TAG} store write failed:`, maskedMessage(error));
      return false;
    }
  }

  return { state, persist };
}

function stateOf(stored: Readonly<Record<string, unknown>>): RegistryState {
  const devices = new Map<string, DeviceRecord>();
  for (const [id, device] of Object.entries(recordOf(stored.devices))) {
    if (validDevice(device) && device.deviceId === id) devices.set(id, device);
    else warn(`${TAG} broken device record dropped:`, maskedCut(id, 32));
  }
  const pairing = validPairing(stored.pairing) ? stored.pairing : null;
  return { remoteEnabled: recordOf(stored.switches).remoteEnabled === true, devices, pairing };
}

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

function validPairing(value: unknown): value is Pairing {
  const { codeHashHex, expiresAt, fails } = recordOf(value);
  return (
    HEX_64.test(textOf(codeHashHex)) && [expiresAt, fails].every((n) => Number.isFinite(n) && Number(n) >= 0)
  );
}
