import { ControlCoreError } from '../records/control-core-error.ts';
import { deepFreezeExactJson } from '../records/inert-record.ts';

/** The coded error with which the work is refused. Anything else fails the test. */
export function refusalOf(work: () => unknown): ControlCoreError {
  try {
    work();
  } catch (error) {
    if (error instanceof ControlCoreError) return error;
    throw error;
  }
  throw new Error('Nothing was refused');
}

export const refusedCode = (work: () => unknown): string => refusalOf(work).code;

/** A sealed copy of a value in which the member at each dotted path is replaced, or removed by `undefined`. */
export function altered<T>(value: T, changes: Readonly<Record<string, unknown>>): T {
  const copy = JSON.parse(JSON.stringify(value));
  for (const [path, member] of Object.entries(changes)) {
    const names = path.split('.');
    const parent = names.slice(0, -1).reduce((record, name) => record[name], copy);
    parent[names.at(-1) ?? ''] = member;
  }
  return deepFreezeExactJson(JSON.parse(JSON.stringify(copy)));
}
