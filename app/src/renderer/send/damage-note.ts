import { t } from '../base/i18n.ts';
import { addSysNote } from '../windows/sys-note.ts';

let note: HTMLElement | undefined;

/** The queue keeps messages, but sends none until the next start: said once, and again when its window is drawn anew. */
export function noteDamage(feed: HTMLElement): void {
  if (note?.isConnected) return;
  note = addSysNote(feed, t('queue.journalDamaged'));
}
