import { closeSync, readdirSync, readFileSync } from 'node:fs';
import { orElse } from './attempt.ts';

const CLOSED_TO_CHILDREN = 0o2000000;
const OWN = '/proc/self/fdinfo';

/**
 * Some terminals leave their other windows open to what is started in them. Handed on to an agent, they would let it
 * type there, outside its cage. Whatever Node opens itself is closed to later programs.
 */
export function closeInheritedFiles(): void {
  const files = orElse(() => readdirSync(OWN), []).map(Number);
  for (const file of files.filter((each) => each > 2)) {
    const [, flags] =
      orElse(() => /^flags:\s*(\d+)/m.exec(readFileSync(`${OWN}/${file}`, 'utf8')), null) ?? [];
    if (flags && !(Number.parseInt(flags, 8) & CLOSED_TO_CHILDREN)) orElse(() => closeSync(file), undefined);
  }
}
