/*
 * Opens the push dialog at once, asks the main process where a push would go, and fills the dialog
 * with the answer. If there is work, a send button starts push, which reports a failure in the
 * window or closes it and starts a new scan. `isBusy` links the two halves: setBusy sets it around
 * the request, and `mayClose` reads it.
 */
import { ask } from '../base/ask.ts';
import { button } from '../base/buttons.ts';
import { openDialog } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { refreshGit, type VersionsTarget } from './git-state.ts';

/** Says what would go where. Nothing is sent but by its button, and the window stays until the result is known. */
export async function openGithubPushModal(
  { dir, name }: VersionsTarget,
  trigger: HTMLElement,
): Promise<void> {
  let isBusy = false;
  const dialog = openDialog({
    title: `${t('github.pushTitle')} — ${name}`,
    className: 'github-window',
    body: [t('github.pushChecking')],
    mayClose: () => !isBusy,
    trigger,
  });
  const info = await ask(() => sundrel().gitPushInfo(dir), 'github.pushInfoFailed');
  if (!info.ok) return dialog.body.replaceChildren(el('p', '', info.error));

  const { remote, branch, firstPush, aheadCount } = info;
  const what = firstPush ? t('github.pushFirst', { branch }) : t('github.pushAhead', { n: aheadCount });
  // A first push counts as work even with an `aheadCount` of 0, as the branch itself is new there.
  // Otherwise 0 means no send button.
  const hasWork = firstPush || Boolean(aheadCount);
  const status = Object.assign(el('p', '', hasWork ? '' : t('github.pushNothing')), { role: 'status' });
  const send = button('btn primary', push, t('github.send'));
  const cancel = button('btn', dialog.close, t('common.cancel'));
  dialog.body.replaceChildren(el('p', '', t('github.pushWhere', { remote, branch, what })), status);
  dialog.panel.append(el('div', 'modal-foot', cancel, ...(hasWork ? [send] : [])));

  function setBusy(wanted: boolean): void {
    isBusy = wanted;
    // The focus moves to the panel first, because the pressed button is about to be disabled and
    // couldn't keep it.
    dialog.panel.focus();
    for (const control of dialog.panel.querySelectorAll('button')) control.disabled = isBusy;
    send.textContent = t(isBusy ? 'github.sending' : 'github.send');
  }

  async function push(): Promise<void> {
    setBusy(true);
    status.textContent = '';
    const answer = await ask(() => sundrel().gitPush(dir));
    setBusy(false);
    // The window stays open with the reason, and the focus returns to the button for another try.
    if (!answer.ok) {
      status.className = 'field-error';
      status.textContent = t('github.pushFailed', { err: answer.error });
      return send.focus();
    }
    flashStatus(t('github.pushed'));
    dialog.close();
    void refreshGit();
  }
}
