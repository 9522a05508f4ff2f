import { t } from '../base/i18n.ts';
import { addSysNote } from '../windows/sys-note.ts';

let isNoted = false;

/** Once for each life of the page: the queue keeps messages, but sends none until the next start. */
export function noteDamage(feed: HTMLElement): void {
  if (isNoted) return;
  isNoted = true;
  addSysNote(feed, t('queue.journalDamaged'));
}
