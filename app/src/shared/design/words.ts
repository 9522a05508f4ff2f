// The fixed words of a system's file, and their titles.
import { STRINGS } from '../strings-dict.ts';
import { t } from '../t.ts';
import { recordOf, textOf } from '../values.ts';
import type { Fields } from './document.ts';

export const DS_PASSPORT = ['task', 'when', 'whenNot', 'a11y', 'anti'];
export const DS_PASS_STATUS = ['stable', 'beta', 'deprecated'];
export const DS_META_STATUS = ['draft', 'beta', 'stable'];
export const DS_PAT_COLS = ['from', 'event', 'to', 'visible', 'allowed', 'kept'];

/** The dictionary's text for a word of the file; one that it doesn't know stands as it is. */
export const dsWord = (prefix: string, word: string): string =>
  `${prefix}.${word}` in STRINGS ? t(`${prefix}.${word}`) : word;

/** The rules for accessibility, then those for texts. */
export const dsGuideRules = (guide: Readonly<Fields>) =>
  ['a11y', 'texts'].flatMap((part) =>
    Object.entries(recordOf(guide[part]))
      .filter(([, rule]) => typeof rule === 'string')
      .map(([key, rule]) => ({ part, key, rule: textOf(rule), title: dsWord(`ds.guide.${part}`, key) })),
  );
