/*
 * Shows the journal of GitHub events in two forms: a dialog with a line per entry, and a strip
 * with the first few. Both read through readEntries, where a refused or failed call counts as an
 * empty list. The dialog then says that it is empty, while the strip takes itself away. Both
 * appear before the entries arrive and are filled afterwards.
 */
import type { GithubJournalEntry } from '../../shared/channels/git.ts';
import { fmtVerDate, fmtVerDateShort } from '../../shared/utils-text.ts';
import { openDialog } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';

const STRIP_ENTRIES = 3;

async function readEntries(): Promise<readonly GithubJournalEntry[]> {
  const answer = await sundrel()
    .githubJournal()
    .catch(() => undefined);
  return answer?.ok ? answer.entries : [];
}

const eventName = (event: string) => t(`github.journal.event.${event}`);

export async function openGithubJournalModal(trigger?: HTMLElement | null): Promise<void> {
  const { body } = openDialog({
    title: t('github.journal.title'),
    className: 'github-window',
    body: [],
    trigger,
  });
  const lines = (await readEntries()).map(({ ts, event, login }) =>
    [fmtVerDate(ts) || ts, eventName(event), login].filter(Boolean).join(' · '),
  );
  if (lines.length === 0) lines.push(t('github.journal.empty'));
  body.replaceChildren(...lines.map((line) => el('p', '', line)));
}

export function buildGithubJournalStrip(): HTMLElement {
  const strip = el('div', 'github-strip', t('github.journal.strip'));
  void readEntries().then((entries) => {
    if (entries.length === 0) return strip.remove();
    // The first three entries are shown in reverse: A, B, C, D become C, B, A, and C carries the
    // word GitHub.
    const parts = entries
      .slice(0, STRIP_ENTRIES)
      .reverse()
      .map(
        ({ ts, event }, at) => `${eventName(event)}${at === 0 ? ' GitHub' : ''} ${fmtVerDateShort(ts) || ts}`,
      );
    strip.append(` · ${parts.join(' · ')}`);
  });
  return strip;
}
