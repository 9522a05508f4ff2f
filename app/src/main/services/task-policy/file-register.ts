// A part of a plan with one entry for each file: the agreed debt, the measures of length.
import { isAbsolute, sep } from 'node:path';
import { deepFreezeExactJson } from '../../../control-core/records/inert-record.ts';
import { asOnDisk } from '../../core/disk-names.ts';
import { pathResolved, resolveSafe } from '../../core/safe/index.ts';
import { described, exactCopy, refusePart, SMALL_PART, textShape } from './plan-part.ts';

interface Register<Entry> {
  readonly items: readonly Entry[];
}
interface Targeted {
  readonly target: string;
}

export const TARGET_SHAPE = described(
  textShape(4096),
  'The file, by its full path or relative to the project root — the same form as impact targets.',
);

/** `code` is the prefix of the refusals; `checkItem` throws its own. */
export function readRegister<Value extends Register<Targeted>>(
  input: unknown,
  validate: (value: unknown) => value is Value,
  code: string,
  checkItem?: (item: Value['items'][number]) => void,
): Value {
  const register = exactCopy(input, SMALL_PART);
  if (!validate(register)) return refusePart(`${code}_SHAPE`);
  const targets = new Set<string>();
  for (const item of register.items) {
    if (targets.has(item.target)) refusePart(`${code}_TARGET`);
    targets.add(item.target);
    checkItem?.(item);
  }
  return deepFreezeExactJson(register, `${code}_SHAPE`);
}

/** The real path of a name in a plan. ".." is left to the system, which follows links first. */
export function realPlanPath(root: string, name: string): string | null {
  const real = resolveSafe(asOnDisk(isAbsolute(name) ? name : `${root}${sep}${name}`));
  return pathResolved(real) ? real : null;
}

/** The first entry that names the target, by real paths. */
export function registerEntryFor<Entry extends Targeted>(
  register: Register<Entry> | null | undefined,
  root: unknown,
  target: unknown,
): Entry | null {
  if (!register || typeof root !== 'string' || !isAbsolute(root) || typeof target !== 'string') return null;
  const real = resolveSafe(target);
  return register.items.find((item) => realPlanPath(root, item.target) === real) ?? null;
}
