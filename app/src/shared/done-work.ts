import type { Params } from './strings/entry.ts';

export interface DoneStep {
  readonly act: string;
  readonly label: string;
  /** So many files were changed by a command. */
  readonly changed?: number;
}

/** A step that worked, as a report names it; nothing for one that changed nothing. */
export function doneWork(
  { act, label, changed: n = 0 }: DoneStep,
  t: (key: string, params?: Params) => string,
): string {
  if (n > 0) return t('turnReport.changed', { label, n });
  return ['edit', 'write', 'folder'].includes(act) ? label : '';
}
