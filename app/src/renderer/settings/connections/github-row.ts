/*
 * Builds the GitHub row, whose action signs in or out by the login that refresh stored last. Both
 * ways get refresh as a callback, through which the label, the dot and the journal button can
 * follow the new state.
 */
import { button } from '../../base/buttons.ts';
import { icon } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { answerOf } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { calls } from '../../state/calls/index.ts';
import { connRow } from './conn-kit.ts';

/** Only shows the state: signing in and out belongs to the GitHub window, and no token passes here. */
export function buildGithubRow(): HTMLElement {
  const { row, name, show } = connRow('github', 'GitHub', t('settings.checking'));
  let login: string | undefined;
  const act = () =>
    login === undefined ? calls.openGithubLoginModal(action, refresh) : calls.githubSignOut(login, refresh);
  const action: HTMLElement = button('btn small', () => void act(), t('appset.conn.signin'));
  const journal = button(
    'btn small quiet',
    () => calls.openGithubJournalModal(journal),
    t('github.journal.menu'),
  );

  async function refresh(): Promise<void> {
    const status = await answerOf(() => sundrel().githubStatus());
    // Undefined stands for signed out and for a failed request alike. An account without a name
    // still gets a string, which is why the checks compare with undefined: a plain truth test
    // could take it for signed out.
    login = status?.ok ? (status.login ?? '') : undefined;
    if (login === undefined) show('off', t('github.cabinetOff'));
    else show('on', t('conn.connected', { v: login }));
    action.textContent = t(login === undefined ? 'appset.conn.signin' : 'github.cabinetSignOut');
    journal.hidden = login === undefined;
  }

  journal.hidden = true;
  name.prepend(icon('branch'));
  row.append(journal, action);
  void refresh();
  return row;
}
