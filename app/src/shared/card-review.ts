import type { PermissionCard } from './channels/permissions.ts';
import { parseRecord, textOf } from './values.ts';

function actionOf({ command, files }: Readonly<Record<string, unknown>>): string {
  if (typeof command === 'string') return command;
  if (typeof command === 'object' && command !== null) return JSON.stringify(command);
  return Array.isArray(files) ? files.map(String).join('\n') : '';
}

/** What a door's review says to the person: the exact action, and its notes. Nothing for any other text. */
export function readReview({ reviewText = '', typed }: Pick<PermissionCard, 'reviewText' | 'typed'>) {
  const record = parseRecord(reviewText) ?? {};
  const action = typed?.line ?? actionOf(record);
  const notes = [record.attention, record.cost, record.note].map(textOf).filter((note) => note.trim());
  return action ? { record, action, notes } : undefined;
}

/** Which of `perm.what` heads the card of an edit. */
export function editPhrase({ creates, deletes, fileCount }: PermissionCard): string {
  if (fileCount) return deletes ? 'deleteFiles' : creates ? 'createMany' : 'editMany';
  if (deletes) return 'delete';
  return creates ? { file: 'create', folder: 'mkdir', order: 'order' }[creates] : 'edit';
}
