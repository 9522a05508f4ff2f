import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { applicationFolder } from '../../../control-core/trust/application-folder.ts';
import type { Fields } from '../../../shared/design/document.ts';
import { isRecord } from '../../../shared/values.ts';

/** The workspace's own system: the owner's look, and the template of a person's own system. */
export const BUILT_IN = 'VARNOLT.design.json';

export const shippedFile = (name: string): string => join(applicationFolder(), 'data', 'design', name);

/** Throws when the file can't be read or holds no record. */
export function readFields(path: string): Fields {
  const value: unknown = JSON.parse(readFileSync(path, 'utf8'));
  if (!isRecord(value)) throw new Error(`Not a record: ${path}`);
  return value;
}
