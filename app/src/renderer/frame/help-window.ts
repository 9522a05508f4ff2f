/*
 * Builds the help dialog, whose cards and main button each close it before they open feedback,
 * setup, connections or the slides.
 */
import { button } from '../base/buttons.ts';
import { openDialog } from '../base/dialog.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { calls } from '../state/calls/index.ts';

export function openHelpWindow(trigger: HTMLElement): void {
  // Returns the press handler instead of acting at once, so `dialog`, declared further down, is
  // set by the time it is read.
  const leaveFor = (open: () => void) => () => {
    dialog.close();
    open();
  };
  const card = (sign: string, title: string, line: string, open: () => void) =>
    button('help-card', leaveFor(open), icon(sign), el('span', '', el('b', '', t(title)), t(line)));
  // Hands on the trigger of the help window, because the pressed button goes away with the dialog.
  const slides = leaveFor(() => calls.openOnboarding({ trigger }));
  const dialog = openDialog({
    title: t('help.title'),
    className: 'help',
    body: [
      el('div', '', t('help.sub')),
      card('reply', 'help.feedback.title', 'help.feedback.sub', () =>
        calls.openAppSettings(null, { tab: 'feedback' }),
      ),
      card('wrench', 'setup.title', 'help.setup.sub', () => calls.openFirstSetup({ trigger })),
      card('team', 'appset.tab.connections', 'help.connections.sub', () =>
        calls.openAppSettings(null, { tab: 'connections' }),
      ),
      button('btn primary', slides, icon('film'), t('appset.onb.name')),
    ],
    trigger,
  });
}
