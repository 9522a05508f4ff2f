import type { Params } from './strings/entry.ts';
import { tellingName } from './telling-name.ts';

export interface DoneStep {
  readonly act: string;
  /** What the agent is doing: "Writes a.md". */
  readonly label: string;
  /** The file that it is about. */
  readonly name?: string | undefined;
  /** How many files a command has changed. */
  readonly changed?: number;
  /** Their paths in the project, of very many only the first. */
  readonly changedNames?: readonly string[];
}

/** A step that worked, as a report names it: by its files. Nothing for one that changed nothing. */
export function doneWork(
  { act, label, name, changed: n = 0, changedNames = [] }: DoneStep,
  t: (key: string, params?: Params) => string,
): readonly string[] {
  if (n > 0)
    return changedNames.length > 0 ? changedNames.map(tellingName) : [t('turnReport.changed', { label, n })];
  if (!['edit', 'write', 'folder'].includes(act)) return [];
  // "Moves a.md → b.md" tells more.
  return [name && label.endsWith(name) ? name : label];
}
