// What this computer keeps of the account: the session in the secret box, and the service's last answers.
import { randomBytes } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { AccountWho } from '../../../shared/channels/account.ts';
import { headOf } from '../../../shared/utils-text.ts';
import { isRecord, recordOf, textOf } from '../../../shared/values.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { userDataDir } from '../../core/user-data.ts';
import { recordFile, writeFileAtomic } from '../files/index.ts';
import { box } from '../settings/secret-box.ts';
import { accountAddress } from './account-call.ts';

const DEVICE = /^[A-Za-z0-9_-]{16,64}$/;
const AVATAR = /^data:image\/(png|jpeg|webp|gif);base64,/;
const AVATAR_MAX_CHARS = 200_000;
const NAME_MAX_CHARS = 80;
const PRIVATE = { mode: 0o600 };

const deviceFile = recordFile(() => join(userDataDir(), 'varnolt-account.json'), {
  damaged: 'setAside',
  ...PRIVATE,
});
const tokenFile = () => join(userDataDir(), 'varnolt-account-token.enc');

export const randomId = (): string => randomBytes(24).toString('base64url');
export const isUnset = (): boolean => accountAddress('/') === '';

/** The empty text when signed out. A session left from a service that is no longer set opens nothing. */
export function sessionToken(): string {
  const token = orElse(() => box.decryptString(readFileSync(tokenFile())), '');
  return token && !isUnset() ? token : '';
}

export const storeToken = (token: string): void =>
  void writeFileAtomic(tokenFile(), box.encryptString(token), PRIVATE);

/** The profile goes with the session; the media settings stay. */
export function dropSession(): void {
  rmSync(tokenFile(), { force: true });
  remember('', false);
}

export function deviceId(): string {
  const known = textOf(deviceFile.read().device);
  if (DEVICE.test(known)) return known;
  const device = randomId();
  deviceFile.write({ device });
  return device;
}

/** A full disk costs only the memory of this answer. */
export function remember(email: string, owner: boolean, media?: unknown, profile?: object): void {
  attempt('[account] remember', () => {
    const before = deviceFile.read();
    const next = {
      device: deviceId(),
      email,
      owner,
      media: [media, before.media].find(isRecord) ?? null,
      profile: profile ?? ((email !== '' && email === before.email && before.profile) || null),
    };
    if (!isDeepStrictEqual(next, before)) deviceFile.write(next);
  });
}

export function rememberProfile(profile: unknown): void {
  const { email, owner } = deviceFile.read();
  const name = headOf(textOf(recordOf(profile).name), NAME_MAX_CHARS);
  const given = textOf(recordOf(profile).avatar);
  const avatar = AVATAR.test(given) && given.length < AVATAR_MAX_CHARS ? given : '';
  remember(textOf(email), owner === true, undefined, { name, avatar });
}

/** The price multipliers, the providers' switches and the list `served`, as the service last gave them. */
export const mediaMarkup = (): Readonly<Record<string, unknown>> => recordOf(deviceFile.read().media);

export function who(): AccountWho {
  const signed = sessionToken() !== '';
  const { email, owner, profile } = signed ? deviceFile.read() : recordOf(null);
  const { name, avatar } = recordOf(profile);
  return {
    signed,
    email: textOf(email),
    owner: owner === true,
    name: textOf(name),
    avatar: textOf(avatar),
    ...(isUnset() && { unset: true }),
  };
}

export const accountOwner = (): boolean => who().owner;
