/*
 * Gives the service pane two sections: the feedback file, with a button that opens it, and the
 * usage measure, with a switch and the choice of its folder. Both are drawn at once with
 * placeholder text and completed when the main process answers. In the second, the first reading,
 * the choice and the reset of the folder all pass through `apply`, which keeps `path`, the label
 * and the buttons in step.
 */
import type { MeasureState } from '../../../shared/channels/app.ts';
import { button } from '../../base/buttons.ts';
import { makeSwitch } from '../../base/elements.ts';
import { t } from '../../base/i18n.ts';
import { answerOf, makeSetRow, setCard, setSection, setSub, workButton } from '../../base/setting-row.ts';
import { readStored, writeStored } from '../../base/stored.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import type { SettingsPlace } from '../../state/settings.ts';
import { openOverChats } from '../open-over-chats.ts';

const MEASURE = 'usage:measure';

export function feedbackFileSection(place: SettingsPlace): HTMLElement {
  const sub = setSub(t('appset.owner.fbNone'));
  let path = '';
  // Reads `path` at the press, not now. The button stays disabled until an existing file has
  // filled it in.
  const open = button('btn small', () => openOverChats(place, path), t('appset.owner.fbOpen'));
  open.disabled = true;
  void answerOf(() => sundrel().adminFeedbackPath()).then((answer) => {
    if (!answer?.path || !answer.exists) return;
    path = answer.path;
    sub.textContent = path;
    open.disabled = false;
  });
  return setSection(t('appset.owner.fbTitle'), setCard(makeSetRow(t('appset.owner.fbName'), sub, open)));
}

export function usageMeasureSection(): HTMLElement {
  let path = '';
  const folder = setSub(t('conn.usage.folder', { path: '…' }));

  async function apply(ask: () => Promise<MeasureState | { ok: false }>, doneKey?: string): Promise<void> {
    const state = await answerOf(ask);
    // A failed or cancelled request leaves the folder and the buttons as they were.
    if (!state?.ok || state.canceled) return;
    path = state.dir;
    folder.textContent = t('conn.usage.folder', { path });
    // Comes before the disabling: a disabled button cannot keep the focus, and someone on the
    // keyboard would lose their place after a reset.
    if (!state.isCustom && document.activeElement === reset) choose.focus();
    reset.disabled = !state.isCustom;
    if (doneKey) flashStatus(t(doneKey, { path }));
  }

  const choose = workButton(t('conn.usage.pick'), () =>
    apply(() => sundrel().chooseMeasureDir(), 'conn.usage.folderChanged'),
  );
  const reset = button(
    'btn small quiet',
    () => void apply(() => sundrel().resetMeasureDir(), 'conn.usage.folderReset'),
    t('conn.usage.reset'),
  );
  // Only a stored `1` counts as on. Switching off hands `null` to the store, not a second value.
  const measure = makeSwitch(readStored(MEASURE) === '1', (on) => {
    writeStored(MEASURE, on ? '1' : null);
    flashStatus(t(on ? 'conn.usage.on' : 'conn.usage.off', { path }));
  });
  // The first reading passes no `doneKey`, so it fills in the folder without a status message.
  void apply(() => sundrel().measureDir());
  return setSection(
    t('appset.owner.meterTitle'),
    setCard(
      makeSetRow(t('conn.usage.name'), t('conn.usage.sub'), measure),
      makeSetRow(t('conn.usage.folderName'), folder, reset, choose),
    ),
  );
}
