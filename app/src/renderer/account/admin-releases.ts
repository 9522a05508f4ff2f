// The owner's Updates pane: the installed build, what changed in each one, and publishing it for everybody.
import type { Release, Releases } from '../../shared/channels/admin.ts';
import { listOf } from '../../shared/values.ts';
import { button } from '../base/buttons.ts';
import { uiDate } from '../base/dates.ts';
import { el } from '../base/el.ts';
import { t, uiLocale } from '../base/i18n.ts';
import { answerOf, makeSetRow, messageLine, setCard, setHint, setSection } from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';

/** Nothing for whoever is not the owner. */
export async function buildReleasesPane(): Promise<HTMLElement | null> {
  // The same channel also answers a publishing, and that answer has no list. Checking for `list`
  // tells the two apart; a failed call or a refusal ends in null, so there is no pane.
  const answer = await answerOf(() => sundrel().adminReleases());
  if (!answer?.ok || !('list' in answer)) return null;
  const releases = answer.list.length > 0 ? answer.list.map(releaseSection) : [setHint(t('admin.rel.empty'))];
  return el(
    'div',
    '',
    setHint(headLine(answer)),
    releasePublishRow(answer.version, answer.served),
    ...releases,
  );
}

/**
 * A build without a time gives the version alone; with a time but no hash, the hash is left empty.
 */
function headLine({ version, build }: Releases): string {
  const current = t('admin.rel.current', { version });
  if (!build?.builtAt) return current;
  const date = new Date(build.builtAt).toLocaleString(uiLocale());
  return `${current} · ${t('admin.rel.built', { date, hash: build.hash ?? '' })}`;
}

function releaseSection({ version, date, items }: Release): HTMLElement {
  const rows = listOf(items).map((item) => el('div', 'set-row', String(item)));
  const title = t('admin.rel.version', { version, date: releaseDate(date) });
  return setSection(title, rows.length > 0 ? setCard(...rows) : '');
}

/** Read as local noon, so that no time zone moves it to a neighbouring day. */
export function releaseDate(date: string): string {
  // A date without a time would be read as midnight UTC, and west of Greenwich 2026-03-01 would
  // show as February 28. Text that makes no date, such as "soon", is returned unchanged.
  const noon = new Date(`${date}T12:00:00`);
  if (Number.isNaN(noon.getTime())) return date;
  return uiDate(noon, { day: 'numeric', month: 'long', year: 'numeric' });
}

function releasePublishRow(version: string, served: string): HTMLElement {
  let isArmed = false;
  const note = messageLine();
  const publish = button('btn small', () => void press());

  // Every attempt ends here, and this disarms the button. With version 2.0 installed and 1.0
  // served it can be pressed; with 2.0 served it is disabled.
  function showServed(shown: string): void {
    isArmed = false;
    publish.disabled = shown === version;
    publish.textContent = t(publish.disabled ? 'admin.rel.done' : 'admin.rel.publish', { version });
    note.say(shown ? t('admin.rel.served', { version: shown }) : t('admin.rel.servedUnknown'));
  }

  async function press(): Promise<void> {
    // The first press only arms the button and changes its label; nothing is sent until the
    // second.
    if (!isArmed) {
      isArmed = true;
      publish.textContent = t('admin.rel.publishSure', { version });
      return;
    }
    // Disabled while the answer is awaited, so that no further press can publish again.
    // `showServed` decides afterwards whether it opens.
    publish.disabled = true;
    note.say(t('admin.rel.publishing'));
    const answer = await answerOf(() => sundrel().adminReleases('publish'));
    // After a failure the old served version still holds, which enables the button for another
    // try. This has to come before the outcome is told, because `showServed` writes to the same
    // line.
    showServed(answer?.ok ? version : served);
    if (answer?.ok) note.say(t('admin.rel.published', { version: answer.version }));
    else note.fail(t(`admin.rel.publishErr.${answer?.error || 'send'}`));
  }

  showServed(served);
  const row = makeSetRow(t('admin.rel.publishTitle'), t('admin.rel.publishSub'), publish);
  row.append(note.line);
  return setCard(row);
}
