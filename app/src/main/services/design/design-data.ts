import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { applicationFolder } from '../../../control-core/trust/application-folder.ts';
import { type Fields, ownValue } from '../../../shared/design/document.ts';
import { isRecord } from '../../../shared/values.ts';
import { uiLang } from '../../core/i18n.ts';

/** The workspace's own system: the owner's look, and the template of a person's own system. */
export const BUILT_IN = 'VARNOLT.design.json';

export const shippedFile = (name: string): string => join(applicationFolder(), 'data', 'design', name);

/** Throws when the file can't be read or holds no record. */
export function readFields(path: string, revive?: (key: string, value: unknown) => unknown): Fields {
  const value: unknown = JSON.parse(readFileSync(path, 'utf8'), revive);
  if (!isRecord(value)) throw new Error(`Not a record: ${path}`);
  return value;
}

/** The shipped files are written in Russian; a list for each other language gives every text of theirs. */
export function readShipped(name: string): Fields {
  const words = uiLang() === 'ru' ? {} : readFields(shippedFile(`words.${uiLang()}.json`));
  return readFields(shippedFile(name), (_key, value) =>
    typeof value === 'string' ? (ownValue(words, value) ?? value) : value,
  );
}
