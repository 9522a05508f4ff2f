// The models and their prices, as agents and the owner read them.
import type { BySection } from './runs.ts';

/** English lines for the agents' rules, at the prices that this person pays. */
export interface MediaGuide {
  readonly credits: boolean;
  readonly photo: readonly string[];
  readonly video: readonly string[];
  readonly song: readonly string[];
  readonly voice: readonly string[];
}

/** One purchase price at both providers. It names a `model` (with `name`), or an action by its dictionary key `act`. */
export interface PriceTableRow {
  readonly group: 'models' | 'songs' | 'speech' | 'sfx' | 'edits';
  readonly model?: { readonly id: string; readonly vendor: string; readonly label: string };
  readonly name?: string;
  readonly act?: string;
  /** `sound` null: it doesn't change the price. */
  readonly cond: { readonly res?: string; readonly sound?: boolean | null; readonly len?: number };
  readonly unit: 'img' | 'sec' | 'clip' | 'song' | 'min' | 'k';
  readonly ws: number | null;
  readonly am: number | null;
  readonly via: 'wavespeed' | 'apimart' | '';
}

export interface OwnerPrices {
  readonly markup: BySection<number>;
  readonly muls: readonly number[];
  readonly table: BySection<readonly PriceTableRow[]>;
}

export const PROVIDER_IDS = ['wavespeed', 'apimart', 'fal', 'kie'] as const;
export type MediaProviderId = (typeof PROVIDER_IDS)[number];
export type ProviderSwitches = Readonly<Partial<Record<MediaProviderId, boolean>>>;

export interface ProviderRow {
  readonly id: MediaProviderId;
  readonly on: boolean;
  /** The account service serves it for everybody; null when the service doesn't say. */
  readonly served: boolean | null;
  readonly own: boolean;
  readonly models: number | null;
  /** Of the own key, and of the account service's. */
  readonly balance: number | null;
  readonly ours: number | null;
}

export interface OwnerProviders {
  /** The account service's refusal code, "unknown", or empty. */
  readonly error: string;
  readonly rows: readonly ProviderRow[];
}
