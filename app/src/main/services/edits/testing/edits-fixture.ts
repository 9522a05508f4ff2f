/*
 * Opens a real edit service on the folder that the caller names and reduces its registrations to
 * plain proposal ids, which can then be decided as one batch under `IDENTITY`.
 */
import { join } from 'node:path';
import { configurePlaces } from '../../files/index.ts';
import { createProviderEdits, type Registration } from '../provider-edits.ts';

export const IDENTITY = {
  taskId: 'task',
  actionRef: 'action',
  contractHash: 'contract',
  sourceId: 'source',
  engineId: 'claude',
  kind: 'FILE_CHANGE',
  inputHash: 'input',
};

/**
 * Throws on a refusal, so a setup that fails stops with the refusal's own text.
 */
export function idOf(registration: Registration): string {
  if (!registration.ok) throw new Error(`Refused: ${registration.text}`);
  return registration.proposal.proposalId;
}

/** The edit service over `home/project`, with its backups in `home/backups`. */
export function openEdits(home: string) {
  const at = (name: string) => join(home, 'project', name);
  const backups = join(home, 'backups');
  // `at('')` is the project folder itself, so `home/backups` lies outside the only enabled root.
  configurePlaces({ getEnabledRoots: () => [at('')] });
  const edits = createProviderEdits();
  edits.init({ getBackupDir: () => backups });
  const edit = (name: string, old_text: string, new_text: string) =>
    edits.proposeEdit({ path: at(name), old_text, new_text });
  /** An edit, a new file and a second edit. */
  const threeChanges = () =>
    [
      edit('a.md', 'one', 'ONE'),
      edits.proposeCreate({ path: at('new.md'), content: 'new' }),
      edit('b.md', 'two', 'TWO'),
    ].map(idOf);
  // The ids keep the order a.md, new.md, b.md, so a caller can replace the first by position.
  return { edits, at, backups, edit, threeChanges };
}
