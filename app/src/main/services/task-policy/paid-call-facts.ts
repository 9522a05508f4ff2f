// A step is paid when it may reach outside and names the address of a provider that the person's key pays for.
import { recordOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';

export type CostClass = 'PAID' | 'NONE';

let providers: () => readonly unknown[] = () => [];

/** The registry of keyed providers hands in its records. Their addresses are settings and are read when asked. */
export function configurePaidCalls(readProviders: () => readonly unknown[]): void {
  providers = readProviders;
}

export function paidClassOf(text: unknown, mayReachOutside: unknown): CostClass {
  if (mayReachOutside !== true || typeof text !== 'string') return 'NONE';
  const paid = paidHosts();
  const names = paid.size > 0 ? text.toLowerCase().split(/[^a-z0-9.-]+|\.{2,}/) : [];
  return names.some((name) => paid.has(hostIn(name))) ? 'PAID' : 'NONE';
}

export const paidCardNote = (costClass: unknown): string | null =>
  costClass === 'PAID' ? t('main.control.paidCard') : null;

function paidHosts(): Set<string> {
  const addresses = providers()
    .map(recordOf)
    .filter((provider) => provider.local !== true)
    .flatMap((provider) => Object.values(provider))
    .filter(
      (value): value is string =>
        typeof value === 'string' && value.startsWith('https://') && URL.canParse(value),
    );
  return new Set(addresses.map((address) => new URL(address).hostname));
}

/** A host ends with a label of two or more letters, so an address of numbers is none. */
function hostIn(name: string): string {
  const labels = name.split('.').filter(Boolean);
  const last = labels.findLastIndex((label) => /^[a-z]{2}/.test(label));
  return last < 1 ? '' : [...labels.slice(0, last), /^[a-z]+/.exec(labels[last] ?? '')?.[0]].join('.');
}
