import { atFirstUse, loadSubIntents } from './loader.ts';
import { matchSignal, tokensOf } from './router.ts';

const subIntents = atFirstUse(() => new Map(loadSubIntents().map((rule) => [rule.id, rule])));

/**
 * Whom of a domain's team the message really needs. The lead and the reviewer always stay,
 * and in doubt everybody does: one specialist too many costs less than a missing one.
 */
export function narrowTeam(
  message: string,
  domain: string,
  profiles: readonly string[],
  lead?: string,
): string[] {
  const rule = subIntents().get(domain);
  const tokens = tokensOf(message);
  const [hit, second] =
    rule?.intents.filter(({ words }) => words.some((word) => matchSignal(word, tokens))) ?? [];
  if (!hit || second) return [...profiles];
  return profiles.filter((id) => id === lead || id === rule?.reviewer || hit.keep.includes(id));
}
