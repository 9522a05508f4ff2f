// The whole install runs in the main process; this window only shows it.
import type { UpdateError, UpdateOffer, UpdateProgress } from '../../shared/channels/updates.ts';
import { STRINGS } from '../../shared/strings-dict.ts';
import { button, named } from '../base/buttons.ts';
import { type Dialog, openDialog } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashDismiss } from '../base/toast.ts';

/**
 * A code without an entry in STRINGS reads as 'network'. So does a rejected call, which brings no
 * code at all, as long as the dictionary has no 'update.err.undefined'.
 */
const updateErrorText = (code?: string): string =>
  t(`update.err.${`update.err.${code}` in STRINGS ? code : 'network'}`);

/** It began by itself, and nobody may be there to read this: it stands until it is closed. */
export const tellUpdateFailed = (error: UpdateError): void =>
  void flashDismiss(`${t('update.modalTitle')}: ${updateErrorText(error)}`, 86_400_000, t('common.close'));

/**
 * Null, undefined and blank versions all end as an empty string and show nothing.
 */
export function showUpdateButton(version: unknown): void {
  const v = String(version ?? '').trim();
  const agents = document.getElementById('toggle-agents');
  if (!v || !agents) return;
  const shown: HTMLElement =
    document.querySelector<HTMLElement>('.update-btn') ??
    button('btn small update-btn', () => void openUpdateCheck(shown), el('i', 'dot'), t('update.install'));
  // A button found in the page keeps its place; only a newly made one is inserted.
  if (!shown.isConnected) agents.before(shown);
  // Set on each call, so an offer of 0.2.0 after 0.1.5 renames the same button.
  named(shown, t('update.aria', { v }));
}

export async function openUpdateCheck(trigger?: HTMLElement | null): Promise<void> {
  const dialog = openDialog({
    title: t('update.modalTitle'),
    className: 'update',
    body: [t('update.checking')],
    // The lock in installControls disables every button of the panel, the close button among them.
    // That disabled state is the only sign that closing is forbidden, so it is looked up at each
    // attempt.
    mayClose: (): boolean => !dialog.panel.querySelector('.modal-x:disabled'),
    trigger,
  });
  dialog.body.setAttribute('aria-live', 'polite');
  // A rejected call becomes undefined and falls into the error branch below, so the window doesn't
  // stay at its checking text.
  const answer = await sundrel()
    .updateCheck()
    .catch(() => undefined);
  if (!answer?.ok) dialog.body.replaceChildren(updateErrorText(answer?.error));
  else if (!answer.available) dialog.body.replaceChildren(t('update.latest', { v: answer.current }));
  else showOffer(dialog, answer.current, answer.available);
}

function showOffer(dialog: Dialog, cur: string, { version: v, notes }: UpdateOffer): void {
  // Blank notes are dropped, and with none left the heading above the list goes too.
  const items = notes
    .filter((note) => note.trim())
    .map((note) => el('li', '', el('i', 'sign check', '✓'), el('span', '', note)));
  dialog.panel.querySelector('.modal-title')?.replaceChildren(t('update.kicker'));
  dialog.body.replaceChildren(
    el('div', 'update-title', t('update.availableTitle', { v })),
    t('update.availableBody', { cur, v }),
    ...(items.length > 0
      ? [el('div', 'update-label', t('update.whatsNew')), el('ul', 'update-notes', ...items)]
      : []),
    ...installControls(dialog),
  );
}

function installControls({ panel, close }: Dialog): HTMLElement[] {
  const status = el('div', 'update-status');
  const actions = el('div', 'update-actions');
  const installer = (look: string, key: string, mode?: string) =>
    button(look, () => void doInstall(mode), t(key));
  const lock = (isLocked: boolean) => {
    // The pressed button is about to be disabled and could lose the focus; the panel takes it
    // first, so that keys still reach the dialog.
    if (isLocked) panel.focus();
    for (const each of panel.querySelectorAll('button')) each.disabled = isLocked;
  };
  const showProgress = ({ stage, pct }: UpdateProgress) => {
    status.textContent = t(`update.stage.${stage}`, { pct: pct ?? 0 });
  };

  // One attempt, which may be repeated: an 'agentsBusy' answer swaps the buttons for two that call
  // this again with 'now' or 'idle'.
  async function doInstall(mode?: string): Promise<void> {
    lock(true);
    // Listening starts before the install is asked for, so that its first progress isn't missed.
    const stopListening = sundrel().onUpdateProgress(showProgress);
    const answer = await sundrel()
      .updateInstall(mode)
      .catch(() => undefined);
    // The workspace quits now, and comes back in the new version.
    if (answer?.ok && !answer.queued) return;
    // Reached after a failure or a queued install. One that goes ahead at once returns above, with
    // the window still locked and the progress still shown.
    stopListening();
    lock(false);
    if (answer?.ok) {
      status.textContent = t('update.queued');
      // Nothing is left to press here, but the unlocked close button works again.
      actions.replaceChildren();
    } else if (answer?.error === 'agentsBusy') {
      status.textContent = t('update.agentsBusy');
      actions.replaceChildren(
        installer('btn danger', 'update.now', 'now'),
        installer('btn primary', 'update.whenIdle', 'idle'),
      );
    } else status.textContent = updateErrorText(answer?.error);
  }

  actions.append(button('btn', close, t('common.close')), installer('btn primary', 'update.install'));
  return [status, actions];
}
