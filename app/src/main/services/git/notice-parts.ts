// What a notice about versions says beside its first sentence.
import { t } from '../../core/i18n.ts';

/** The keys of a project's tests may be dozens, and a notice shows three lines. */
const NAMES_MAX = 3;

export function firstNames(names: readonly string[]): string {
  const n = names.length - NAMES_MAX;
  return names.slice(0, NAMES_MAX).join(', ') + (n > 0 ? ` ${t('main.control.afterRunMore', { n })}` : '');
}

export function besides(...sentences: readonly (string | undefined)[]): { besides?: string } {
  const said = sentences.filter(Boolean).join('\n');
  return said ? { besides: said } : {};
}
