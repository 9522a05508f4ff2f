// Everything the desktop knows of paired phones. What narrows access holds in memory even when the disk refuses;
// what widens it exists only once it is written.
import { randomBytes, randomInt, scryptSync, timingSafeEqual } from 'node:crypto';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import type { DeviceSummary, PairingCode, RemoteChange } from '../../../shared/channels/phone.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { type DeviceRecord, openDeviceFile } from './device-file.ts';
import { hmacSign, LIMITS, type Refusal, refuse } from './ovrel-remote-protocol.ts';

/** Without I, L, O, 0 and 1, which are read for one another. */
const CODE_ALPHABET = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789';
const DEVICE_ID = /^dev-[0-9a-f]{12}$/;
const PIN = new RegExp(`^[0-9]{${LIMITS.PIN_MIN_LEN},${LIMITS.PIN_MAX_LEN}}$`);
const SCRYPT_KEYLEN = 32;
const LABEL_MAX = 64;
const OK = { ok: true } as const;
const NOT_WRITTEN = refuse('store-write-failed');

/**
 * `retryAfterMs` comes with the reason 'delay' alone.
 */
export type PinVerdict = typeof OK | (Refusal & { readonly retryAfterMs?: number });

const randomHex = (bytes: number): string => randomBytes(bytes).toString('hex');
const codeGroup = (): string =>
  Array.from({ length: 4 }, () => CODE_ALPHABET[randomInt(CODE_ALPHABET.length)]).join('');
/**
 * The cost settings are not stored beside the hash, so changing one makes the PIN of every paired
 * phone fail.
 */
const hashPin = (pin: string, saltHex: string): string =>
  scryptSync(pin, Buffer.from(saltHex, 'hex'), SCRYPT_KEYLEN, { N: 16_384, r: 8, p: 1 }).toString('hex');

/**
 * Compares the characters, not the bytes that the hex stands for, so upper and lower case differ.
 * The length goes first because timingSafeEqual throws on buffers of unequal length.
 */
function timingEqualHex(one: string, other: string): boolean {
  const [a, b] = [Buffer.from(one), Buffer.from(other)];
  return a.length === b.length && timingSafeEqual(a, b);
}

/**
 * The methods share one `state`. A change is made there first and then handed to persist(), whose
 * result decides whether a widening change is taken back.
 */
export function createDeviceRegistry(deps: { getUserDataDir(): string; now?: () => number }) {
  const { now = Date.now } = deps;
  const { state, persist } = openDeviceFile(deps.getUserDataDir);
  const getSwitches = () => ({ remoteEnabled: state.remoteEnabled });
  const deviceOf = (id: unknown) => (DEVICE_ID.test(textOf(id)) ? state.devices.get(textOf(id)) : undefined);

  // Callers tell the two results apart by `'reason' in device`, so a device record must never gain
  // a field of that name. Revoked is reported before locked.
  function inForce(id: unknown): DeviceRecord | Refusal {
    const device = deviceOf(id);
    if (!device) return refuse('unknown-device');
    if (device.revokedAt !== null) return refuse('revoked');
    return device.locked ? refuse('locked') : device;
  }

  function clearMisses(device: DeviceRecord): RemoteChange {
    // A copy, because Object.assign below changes the record in place and a failed write has to
    // restore all three fields.
    const before = { ...device };
    Object.assign(device, { locked: false, pinFails: 0, nextPinAt: 0 });
    if (persist()) return OK;
    Object.assign(device, before);
    return NOT_WRITTEN;
  }

  // Waits run 1000, 2000, 4000 ms and so on: the sixth miss gives 32,000, the seventh 64,000 cut
  // to 60,000, and the eighth locks instead. The result of persist() is not looked at, since a
  // miss counts in memory even when it cannot be written.
  function countMiss(device: DeviceRecord): Refusal {
    device.pinFails += 1;
    if (device.pinFails >= LIMITS.PIN_MAX_FAILS) device.locked = true;
    else
      device.nextPinAt =
        now() + Math.min(LIMITS.PIN_DELAY_BASE_MS * 2 ** (device.pinFails - 1), LIMITS.PIN_DELAY_MAX_MS);
    persist();
    return refuse(device.locked ? 'locked' : 'wrong-pin');
  }

  // Undefined means that the code matches; it is not spent here but by completePairing. An expired
  // code is reported as such whatever was typed, and is dropped at once.
  function codeRefusal(code: string): Refusal | undefined {
    const { pairing } = state;
    if (!pairing) return refuse('bad-code');
    const isExpired = now() > pairing.expiresAt;
    if (!isExpired && timingEqualHex(sha256Hex(code), pairing.codeHashHex)) return undefined;
    if (isExpired || ++pairing.fails >= LIMITS.PAIRING_MAX_FAILS) state.pairing = null;
    persist();
    return refuse(isExpired ? 'code-expired' : 'bad-code');
  }

  return {
    beginPairing(): PairingCode {
      const code = `${codeGroup()}-${codeGroup()}`;
      const expiresAt = now() + LIMITS.PAIRING_CODE_TTL_MS;
      // Only the hash is kept, so the code cannot be shown again. A new code replaces the earlier
      // one and starts with no misses.
      state.pairing = { codeHashHex: sha256Hex(code), expiresAt, fails: 0 };
      if (persist()) return { ok: true, code, expiresAt };
      state.pairing = null;
      return NOT_WRITTEN;
    },

    /** The one time that a device's key leaves the registry. */
    completePairing(input: unknown): { ok: true; deviceId: string; deviceKey: string } | Refusal {
      const { code, pin, label } = recordOf(input);
      // The code is judged before the PIN, so a mistyped PIN costs neither the code nor one of its
      // five tries.
      const refusal = codeRefusal(textOf(code));
      if (refusal) return refusal;
      if (!PIN.test(textOf(pin))) return refuse('bad-pin');
      // Six bytes give the twelve hex digits that DEVICE_ID demands; change both together.
      const deviceId = `dev-${randomHex(6)}`;
      const keyHex = randomHex(32);
      const pinSaltHex = randomHex(16);
      state.devices.set(deviceId, {
        deviceId,
        label: textOf(label).slice(0, LABEL_MAX),
        keyHex,
        pinSaltHex,
        pinHashHex: hashPin(textOf(pin), pinSaltHex),
        createdAt: now(),
        revokedAt: null,
        pinFails: 0,
        nextPinAt: 0,
        locked: false,
      });
      // The spent code and the new device go into the same write. If it fails, the device is
      // removed but the code stays spent, so the phone needs a new one.
      state.pairing = null;
      if (persist()) return { ok: true, deviceId, deviceKey: keyHex };
      state.devices.delete(deviceId);
      return NOT_WRITTEN;
    },

    verifyPin(deviceId: unknown, pin: unknown): PinVerdict {
      const device = inForce(deviceId);
      if ('reason' in device) return device;
      // Checked before any hashing, so a try during the wait costs no scrypt run and adds no miss.
      // With no wait set, nextPinAt is 0 and the difference is negative.
      const retryAfterMs = device.nextPinAt - now();
      // A longer one comes of a clock that was set back.
      if (retryAfterMs > 0 && retryAfterMs <= LIMITS.PIN_DELAY_MAX_MS)
        return { ...refuse('delay'), retryAfterMs };
      const typed = textOf(pin);
      // A malformed PIN is a miss like a wrong one, but skips the hashing.
      if (!PIN.test(typed) || !timingEqualHex(hashPin(typed, device.pinSaltHex), device.pinHashHex))
        return countMiss(device);
      // With nothing to clear there is no write, so a right PIN passes even on a full disk. After
      // misses the cleared count must be written first, or the answer is store-write-failed.
      return device.pinFails === 0 && device.nextPinAt === 0 ? OK : clearMisses(device);
    },

    unlockDevice(deviceId: unknown): RemoteChange {
      const device = deviceOf(deviceId);
      return device ? clearMisses(device) : refuse('unknown-device');
    },

    // The HMAC is taken over the exact string, so the caller must pass the same text that the
    // phone signed. A running PIN delay does not matter here, but a lock does.
    verifySignature(deviceId: unknown, payloadStr: string, signatureHex: unknown): typeof OK | Refusal {
      const device = inForce(deviceId);
      if ('reason' in device) return device;
      return timingEqualHex(hmacSign(device.keyHex, payloadStr), textOf(signatureHex))
        ? OK
        : refuse('bad-signature');
    },

    revokeDevice(deviceId: unknown): RemoteChange {
      const device = deviceOf(deviceId);
      if (!device) return refuse('unknown-device');
      // A repeated call keeps the first time of revocation and writes nothing.
      if (device.revokedAt !== null) return OK;
      device.revokedAt = now();
      return persist() ? OK : { ...NOT_WRITTEN, changed: true };
    },

    // The fields are picked by name, which keeps the key, the salt and the PIN hash out of the
    // list. Revoked phones stay in it.
    listDevices: (): DeviceSummary[] =>
      [...state.devices.values()].map(({ deviceId, label, createdAt, revokedAt, locked, pinFails }) => ({
        deviceId,
        label,
        createdAt,
        revokedAt,
        locked,
        pinFails,
      })),

    /** Whether a phone can still pair with the code on the screen. */
    hasCode: (): boolean => state.pairing !== null,

    getSwitches,

    setSwitches(patch: unknown): RemoteChange {
      const { remoteEnabled, ...others } = recordOf(patch);
      // One unknown field refuses the whole patch, before anything is changed.
      if (typeof remoteEnabled !== 'boolean' || Object.keys(others).length > 0) return refuse('bad-switches');
      const wasOn = state.remoteEnabled;
      state.remoteEnabled = remoteEnabled;
      if (persist()) return { ok: true, switches: getSwitches() };
      // After a failed write, on to off stays off with `changed` true; off to on falls back to off
      // with `changed` false.
      state.remoteEnabled = wasOn && remoteEnabled;
      return { ...NOT_WRITTEN, switches: getSwitches(), changed: wasOn && !remoteEnabled };
    },
  };
}
