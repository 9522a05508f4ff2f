import { sundrel } from '../base/sundrel.ts';
import type { SentEntry } from '../chats/provider-history.ts';
import type { Attachment } from '../state/windows.ts';

/** One message to a model by key. */
export interface ProviderAsk {
  readonly id: string;
  readonly providerId: string;
  readonly prompt: string;
  readonly instanceId: string;
  readonly chatId: string;
  readonly history: readonly SentEntry[];
  readonly attachments: readonly Attachment[];
  readonly opts: Readonly<Record<string, unknown>>;
}

/** The main process's part of the models by key. A workspace without it has none of these methods. */
interface ProviderBridge {
  providerAsk?(request: ProviderAsk): void;
  stopProvider?(id: string): void;
  stopProviderWin?(request: { readonly instanceId: string }): void;
  providerCaps?(): Promise<Readonly<Record<string, { readonly model?: string | null } | undefined>>>;
}

export const providerBridge = (): ProviderBridge => (sundrel() ?? {}) as ProviderBridge;

let caps: ReturnType<NonNullable<ProviderBridge['providerCaps']>> | undefined;

/** What each service can do, asked for once; nothing while it can't be had. */
export function getProviderCaps(): NonNullable<typeof caps> {
  caps ??= Promise.resolve(providerBridge().providerCaps?.() ?? {}).catch(() => ({}));
  return caps;
}
