import type { ProviderCaps } from '../../shared/channels/providers.ts';
import { sundrel } from '../base/sundrel.ts';

type CapsById = Readonly<Record<string, ProviderCaps | undefined>>;

let caps: Promise<CapsById> | undefined;

/** What each provider can do, asked for once; nothing when it can't be had. */
export function getProviderCaps(): Promise<CapsById> {
  caps ??= (async () => sundrel().providerCaps())().catch(() => ({}));
  return caps;
}
