// What a notice about versions says beside its first sentence.
import { firstNames } from '../../core/first-names.ts';

/** The keys of a project's tests may be dozens, and a notice shows three lines. */
export const filesInNotice = (names: readonly string[]): string => firstNames(names, 3);

export function besides(...sentences: readonly (string | undefined)[]): { besides?: string } {
  const said = sentences.filter(Boolean).join('\n');
  return said ? { besides: said } : {};
}
