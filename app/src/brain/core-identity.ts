// A core rule is known by its id and by every id it once had: those may still stand in saved selections.
import { listOf } from '../shared/values.ts';

type Rule = { readonly id: string; readonly legacyIds?: readonly string[] };

const identitiesOf = ({ id, legacyIds }: Rule) => [id, ...(Array.isArray(legacyIds) ? legacyIds : [])];

export function assertUniqueIdentities(rules: readonly Rule[], Fault: new (message: string) => Error): void {
  const owners = new Map<string, string>();
  for (const rule of rules) {
    for (const name of identitiesOf(rule)) {
      const owner = owners.get(name);
      if (owner === rule.id) throw new Fault(`core.json: rule "${owner}" repeats identity "${name}".`);
      if (owner)
        throw new Fault(`core.json: identity "${name}" belongs to both "${owner}" and "${rule.id}".`);
      owners.set(name, rule.id);
    }
  }
}

/** An unknown id stays: the choice about a rule that is absent for a while is not lost. */
export function normalizeDisabled(rules: readonly Rule[], ids: unknown): string[] {
  const canonical = new Map(rules.flatMap((rule) => identitiesOf(rule).map((name) => [name, rule.id])));
  const texts = listOf(ids).filter((id) => typeof id === 'string');
  return [...new Set(texts.map((id) => canonical.get(id) ?? id))];
}
