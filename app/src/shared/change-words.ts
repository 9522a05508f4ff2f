// What a change does to the things of a file, one line for each, as the person would say it.
import { t } from './t.ts';

export interface Thing {
  readonly id: string;
  readonly what: string;
  /** The size of a new thing. */
  readonly size?: string;
  /** Says where a thing of this name is. */
  readonly placed?: (what: string) => string;
  /** Values, by the names that the person knows them by; the empty one is what the thing is all about. */
  readonly facts: Readonly<Record<string, string>>;
}

const NOTHING = '—';

/** A name in the middle of a line. */
export const lower = (text: string) => text.charAt(0).toLocaleLowerCase() + text.slice(1);
const placed = (thing: Thing | undefined, what: string) => thing?.placed?.(what) ?? what;
const sameAs = <Kind extends Thing>(thing: Thing, list: readonly Kind[]): Kind | undefined =>
  list.find(({ id }) => id === thing.id);

/** "bed, 2 × chair" */
function counted(things: readonly Thing[]): string {
  const names = things.map(({ what, size }) => [what, size].filter(Boolean).join(' '));
  const several = (name: string) => names.filter((other) => other === name).length;
  return [...new Set(names)]
    .map((name) => (several(name) > 1 ? `${several(name)} × ${name}` : name))
    .join(', ');
}

/** All that comes or goes in one place is told in one line. */
function listed(key: string, things: readonly Thing[]): string[] {
  const places = new Map<string, Thing[]>();
  for (const thing of things) {
    const place = placed(thing, '');
    places.set(place, [...(places.get(place) ?? []), thing]);
  }
  return [...places.values()].map((here) => t(key, { what: placed(here[0], counted(here)) }));
}

/** "24 × chair: moves 2 m west" */
function alike(changed: readonly { before: Thing; how: string; line: string }[]): string[] {
  return [...new Set(changed.map(({ line }) => line))].flatMap((line) => {
    const same = changed.filter((other) => other.line === line);
    return same.slice(0, 1).map(({ before, how }) => {
      const what = placed(before, same.length > 1 ? `${same.length} × ${before.what}` : before.what);
      return t('change.differs', { what, how });
    });
  });
}

/** With `more` a kind of file tells what its values don't. */
export function toldDifferences<Kind extends Thing>(
  was: readonly Kind[],
  now: readonly Kind[],
  more: (before: Kind, after: Kind) => string = () => '',
): string[] {
  const changed = was.flatMap((before) => {
    const after = sameAs(before, now);
    if (!after) return [];
    const values = Object.entries(after.facts).flatMap(([name, value]) =>
      before.facts[name] === value
        ? []
        : [lower(name), before.facts[name], before.facts[name] && '→', value || NOTHING]
            .filter(Boolean)
            .join(' '),
    );
    const how = [more(before, after), ...values].filter(Boolean).join(', ');
    return how ? { before, how, line: `${placed(before, before.what)} ${how}` } : [];
  });
  return [
    ...alike(changed),
    ...listed(
      'change.new',
      now.filter((thing) => !sameAs(thing, was)),
    ),
    ...listed(
      'change.gone',
      was.filter((thing) => !sameAs(thing, now)),
    ),
  ];
}
