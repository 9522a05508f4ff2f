// The GitHub row of the account menu, the sign-in and the sign-out. The window never keeps the token.
import { ask } from '../base/ask.ts';
import { button } from '../base/buttons.ts';
import { confirmDialog, openDialog } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { calls } from '../state/calls/index.ts';

/**
 * The query has GitHub fill in the form beforehand, with the `repo` scope and a description.
 */
const NEW_TOKEN_PAGE = 'https://github.com/settings/tokens/new?scopes=repo&description=VARNOLT';

/**
 * The answer of the last refreshGithubSidebar, and false until the first one. openGithubPanel
 * decides by it without waiting for the main process.
 */
let isSignedIn = false;

export async function refreshGithubSidebar(): Promise<void> {
  const status = await ask(() => sundrel().githubStatus());
  // Set before the row is looked up, so the state is right even when the row isn't on the page.
  isSignedIn = status.ok;
  const row = document.getElementById('github-row');
  if (!row) return;
  row
    .querySelector('span')
    ?.replaceChildren(status.ok ? status.login || t('github.signedIn') : t('files.githubName'));
  row.title = status.ok
    ? t('github.rowTitleIn', { login: status.login || t('github.loggedInWord') })
    : t('files.githubLogin');
  row.querySelector('.dot')?.classList.toggle('is-on', status.ok);
}

/** Opens at once: what is typed right after the press belongs in its field. */
export function openGithubPanel(trigger: HTMLElement): void {
  if (isSignedIn) calls.openAppSettings({ currentTarget: trigger }, { tab: 'connections' });
  else openGithubLoginModal(trigger);
}

/**
 * Enter and the button both end in submit. `onDone` runs only after a successful sign-in, not when
 * the window is just closed.
 */
export function openGithubLoginModal(trigger?: HTMLElement | null, onDone?: () => void): void {
  const placeholder = t('github.tokenPlaceholder');
  const field = Object.assign(el('input', ''), { type: 'password', autocomplete: 'off', placeholder });
  field.setAttribute('aria-label', t('github.conn.tokenTitle'));
  field.addEventListener('keydown', ({ key }) => void (key === 'Enter' && submit()));
  const error = Object.assign(el('div', 'field-error'), { role: 'alert' });
  const save = button('btn primary', submit, t('github.conn.save'));
  const link = Object.assign(el('a', 'linkbtn', t('github.conn.create')), {
    href: NEW_TOKEN_PAGE,
    target: '_blank',
  });
  const card = (title: string, text: string, ...more: Node[]) =>
    el('section', 'github-card', el('h3', '', title), el('p', '', text), ...more);
  const dialog = openDialog({
    title: t('github.conn.title'),
    className: 'github-window',
    body: [
      card(
        t('github.conn.tokenTitle'),
        t('github.conn.tokenText'),
        el('label', 'field', field),
        error,
        el('div', 'github-actions', save, link),
      ),
      card(t('github.conn.safeTitle'), t('github.conn.safeText')),
    ],
    initialFocus: field,
    trigger,
  });

  async function submit(): Promise<void> {
    // Spaces around a pasted token are dropped, so a field with nothing but spaces counts as
    // empty.
    const token = field.value.trim();
    // The disabled button doubles as the busy mark. Enter in the field doesn't pass through the
    // button, so without this check it could send a second request.
    if (save.disabled) return;
    // Clears the message of an earlier try, or says that the field is empty.
    error.textContent = token ? '' : t('github.tokenEmpty');
    field.focus();
    if (!token) return;
    Object.assign(save, { disabled: true, textContent: t('github.checking') });
    const answer = await ask(() => sundrel().githubLogin(token), 'github.loginFailed');
    // Released before the answer is looked at, so a refused token can be corrected and sent again;
    // it is still in the field.
    Object.assign(save, { disabled: false, textContent: t('github.conn.save') });
    if (!answer.ok) return error.replaceChildren(answer.error);
    field.value = '';
    flashStatus(t('github.signedInAs', { login: answer.login }));
    // Not awaited: the window closes and `onDone` runs without waiting for the row.
    void refreshGithubSidebar();
    dialog.close();
    onDone?.();
  }
}

/**
 * Whether or not the sign-out works, the row is read anew and `onDone` follows, so the display
 * rests on what the main process reports. Only a declined question ends it early.
 */
export async function githubSignOut(login: string, onDone?: () => void): Promise<void> {
  const text = t('github.signOutConfirm', { login: login || t('github.loggedInWord') });
  if (!(await confirmDialog({ title: t('files.githubName'), text, yes: t('github.signOut') }))) return;
  const answer = await ask(() => sundrel().githubLogout());
  flashStatus(answer.ok ? t('github.signedOut') : answer.error);
  await refreshGithubSidebar();
  onDone?.();
}
