// What each guard does and why it decided so. Long, and only the owner reads it: it stands apart from the dictionary.
import texts from '../../../../data/guard-texts.json' with { type: 'json' };
import { pickString } from '../../../shared/strings-dict.ts';
import { uiLang } from '../../base/i18n.ts';

/** Every check can fail in the same few ways. */
const FAILURES = [
  [/-CHECK-INCOMPLETE$/, 'CHECK-INCOMPLETE'],
  [/-CHECK-UNKNOWN$/, 'CHECK-UNKNOWN'],
  [/-FOREIGN(?:-ACTION)?$/, 'FOREIGN'],
] as const;

export const guardText = (guardId: string, field: string): string =>
  pickString(texts, `guard.${guardId}.${field}`, uiLang());

/** The code itself where there is no sentence for it. */
export function reasonText(code: string): string {
  const keys = [code, FAILURES.find(([ending]) => ending.test(code))?.[1]].map(
    (name) => `guard.reason.${name}`,
  );
  const key = keys.find((candidate) => Object.hasOwn(texts, candidate));
  return key ? pickString(texts, key, uiLang()) : code;
}
