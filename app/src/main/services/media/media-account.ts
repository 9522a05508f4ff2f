// What the media services ask of the person's account, and whose key pays. One pasted key is enough without an account.
import { AsyncLocalStorage } from 'node:async_hooks';
import { createHash } from 'node:crypto';
import type { ProviderSwitches } from '../../../shared/media/price-lists.ts';
import type { BySection } from '../../../shared/media/runs.ts';
import { recordOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { loadOwnMediaKey, type RelayCredential, viaAccount } from '../providers/provider-keys.ts';
import { lookedUp } from './one-look.ts';

/** The person's own key, the account's relay, or the empty text. */
export type MediaProviderKey = string | RelayCredential;

export interface MediaAccount {
  /** Whose account it is; the empty text when signed out. */
  email(): string;
  isOwner(): boolean;
  /** A page of the account service; the empty text while it has no address. */
  address(path: string): string;
  /** The markup, the providers' switches and the list `served`, as the service last handed them out. */
  mediaMarkup(): unknown;
  saveMediaMarkup(markup: BySection<number>): Promise<unknown>;
  /** The empty text, or the service's refusal code. */
  saveProviders(switches: ProviderSwitches): Promise<string>;
  /** The balances of the service's own keys, by provider. */
  ownerProviders(): Promise<unknown>;
}

const SIGNED_OUT: MediaAccount = {
  email: () => '',
  isOwner: () => false,
  address: () => '',
  mediaMarkup: () => ({}),
  saveMediaMarkup: async () => false,
  saveProviders: async () => 'out',
  ownerProviders: async () => ({}),
};

let current = SIGNED_OUT;

export function configureMediaAccount(given: Partial<MediaAccount>): void {
  current = { ...SIGNED_OUT, ...given };
}

export const account = (): MediaAccount => current;

export const isOwner = (): boolean => orElse(() => current.isOwner(), false);

export const mediaSettings = (): Readonly<Record<string, unknown>> =>
  lookedUp('settings', () => recordOf(orElse(() => current.mediaMarkup(), {})));

export const ownKey = (provider: string): string =>
  lookedUp(`key ${provider}`, () => loadOwnMediaKey(provider));

const payer = new AsyncLocalStorage<RelayCredential | ''>();
const paidWork = new Set<Promise<unknown>>();

/** What was ordered stays with the account that pays for it, to its last step: the person may sign out meanwhile. */
export async function paidByAccount<Result>(work: () => Promise<Result>): Promise<Result> {
  const running = payer.run(viaAccount(''), work);
  paidWork.add(running);
  return running.finally(() => paidWork.delete(running));
}

/** The service gives out results only while the session lasts, so it hears of a sign-out after this. */
export const paidWorkEnds = (): Promise<unknown> => Promise.allSettled(paidWork);

export function relayKey(section = ''): MediaProviderKey {
  const relay = payer.getStore() || lookedUp('relay', () => viaAccount(''));
  return relay && { ...relay, section };
}

export const viaUs = (key: MediaProviderKey): key is RelayCredential => typeof key !== 'string';
/** Tells one payer from another, but not who it is. A service gives out a result only to who has paid for it. */
export const payerOf = (key: MediaProviderKey): string =>
  createHash('sha256')
    .update(viaUs(key) ? account().email() : key)
    .digest('hex')
    .slice(0, 12);

export const secretOf = (key: MediaProviderKey): string => (viaUs(key) ? key.token : key);
