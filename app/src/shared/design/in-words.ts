// What a change does to a design system, in words: a line of its file doesn't say to which colour it belongs.
import { type Thing, toldDifferences } from '../change-words.ts';
import { STRINGS } from '../strings-dict.ts';
import { t } from '../t.ts';
import { isRecord, listOf, recordOf, textOf } from '../values.ts';
import { dsThemes, type Fields, parseDesignSystem } from './document.ts';
import { plain } from './form.ts';

type Word = (key: string) => string;

/** Where the page calls a section otherwise than the file. */
const TITLES: Fields = { color: 'palette', sections: 'schemes', meta: 'versions' };

/** The themes by their names, and the fixed words of the file by their titles. */
function wordsOf(ds: Fields): Word {
  const themes = new Map(dsThemes(ds).map(({ id, name }): [string, string] => [id, name]));
  return (key) => {
    const title = ['ds', 'ds.prop', 'ds.state', 'ds.glass', 'ds.pass', 'ds.ver']
      .map((part) => `${part}.${key}`)
      .find((known) => known in STRINGS);
    return themes.get(key) || (title ? t(title) : key);
  };
}

/** Every value by its path. The word "value" says nothing beside a name. */
function factsOf(content: unknown, word: Word, path = ''): Record<string, string> {
  const named = listOf(content).map((entry, index) => [
    textOf(recordOf(entry).name) || `${index + 1}`,
    entry,
  ]);
  const parts = isRecord(content) ? Object.entries(content) : (named as [string, unknown][]);
  if (parts.length === 0) return { [path]: plain(content) || JSON.stringify(content) };
  const inner = parts.map(([key, value]) =>
    factsOf(value, word, [path, key === 'value' ? '' : word(key)].filter(Boolean).join(' › ')),
  );
  return Object.assign({}, ...inner);
}

function thingsOf(ds: Fields, word: Word): Thing[] {
  return Object.entries(ds).flatMap(([section, content]) => {
    const title = word(textOf(TITLES[section]) || section);
    const { tokens, groups, ...rest } = recordOf(content);
    const named = listOf(tokens ?? groups).map(recordOf);
    const things = named.map(
      ({ name, ...fields }): Thing => ({
        id: `${section} ${textOf(name)}`,
        what: textOf(name),
        placed: (what) => `${title} › ${what}`,
        facts: factsOf(fields, word),
      }),
    );
    const own = isRecord(content) ? rest : content;
    return [...things, { id: section, what: title, facts: factsOf(own, word) }];
  });
}

/** One line for each token, component or section that changes. */
export function designInWords(before: string | undefined, after: string): string[] {
  const [was, now] = [parseDesignSystem(before), parseDesignSystem(after)];
  if (!now || (before !== undefined && !was)) return [];
  const word = wordsOf(now);
  // Of a new one the names say enough.
  const things = thingsOf(now, word).filter(({ placed }) => was || placed);
  return toldDifferences(was ? thingsOf(was, word) : [], things);
}
