// The feedback form. It holds only the ids and thumbnails of screenshots: the pictures stay with the main process.
import './account.css';
import { FEEDBACK_KINDS, type FeedbackKind, type StagedShot } from '../../shared/channels/feedback.ts';
import { capitalized } from '../../shared/utils-text.ts';
import { button, firstPress, iconButton } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { buildLookPick } from '../base/look-picks.ts';
import { answerOf, lineIcon, messageLine, setHint, textArea, workButton } from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { keepOverReload } from '../settings/keep-over-reload.ts';
import type { SettingsPlace } from '../state/settings.ts';

/**
 * Functions, not elements: an element can stand in only one place, so each picker needs icons of
 * its own.
 */
const KIND_ICONS: Readonly<Record<FeedbackKind, () => Element>> = {
  wish: () => lineIcon('M12 3.5l2.6 5.4 5.9.8-4.3 4.1 1.1 5.9-5.3-2.8-5.3 2.8 1.1-5.9-4.3-4.1 5.9-.8z'),
  idea: () => icon('ideas'),
  bug: () =>
    lineIcon(
      'M7.5 9h9v6a4.5 4.5 0 0 1-9 0zM9 9V7.5a3 3 0 0 1 6 0V9M12 13v6.5M4 8l3.5 2.5M20 8l-3.5 2.5M3.5 14h4M16.5 14h4M4.5 20l3.7-2.7M19.5 20l-3.7-2.7',
    ),
  liked: () => icon('thumb-up'),
  disliked: () => icon('thumb-down'),
};

/**
 * The dictionary key is built from the kind: `idea` becomes `appset.feedback.kindIdea`, so a new
 * kind needs such a text.
 */
export const feedbackKindLabel = (kind: FeedbackKind): string =>
  t(`appset.feedback.kind${capitalized(kind)}`);

function kindPicker(onPick: (kind: FeedbackKind) => void): HTMLElement {
  const kinds = FEEDBACK_KINDS.map((value) => ({ value, name: feedbackKindLabel(value) }));
  const picker = buildLookPick(kinds, 'wish', onPick);
  // Matches icons to choices by position, so the picker's children must keep the order of
  // `FEEDBACK_KINDS`.
  for (const [at, kind] of FEEDBACK_KINDS.entries()) picker.children[at]?.prepend(KIND_ICONS[kind]());
  return picker;
}

/** The attached screenshots. What is still among them when the settings close is given back. */
function shotsRow({ onClose }: Pick<SettingsPlace, 'onClose'>) {
  const row = Object.assign(el('div', 'fb-shots'), { hidden: true });
  const cells = new Map<string, HTMLElement>();

  // Takes the picture off the form only; the main process is not told. Sent pictures go this way.
  function forget(id: string): void {
    cells.get(id)?.remove();
    cells.delete(id);
    row.hidden = cells.size === 0;
  }

  // Also tells the main process to drop the picture. An id that is no longer here is ignored, so
  // the listener that `add` leaves for the close does nothing after a removal or a successful
  // sending.
  function remove(id: string): void {
    if (!cells.has(id)) return;
    forget(id);
    void answerOf(() => sundrel().feedbackRemoveShot(id));
  }

  function add({ id, name, dataUrl }: StagedShot): void {
    // With an empty `dataUrl` the spread-in value adds nothing, so the image gets no `src` and
    // shows its name.
    const picture = Object.assign(el('img', ''), { alt: name }, dataUrl && { src: dataUrl });
    const cross = iconButton(
      'close',
      t('appset.feedback.removeShot'),
      firstPress(() => remove(id)),
    );
    cells.set(id, row.appendChild(el('div', 'fb-shot', picture, cross)));
    row.hidden = false;
    onClose(() => remove(id));
  }

  return { row, add, forget, ids: () => [...cells.keys()] };
}

export function buildSettingsFeedbackTab(place: Pick<SettingsPlace, 'onClose' | 'overlay'>): HTMLElement {
  // Has to match the choice that `kindPicker` marks at the start, since `onPick` reports only
  // later choices.
  let kind: FeedbackKind = 'wish';
  const { field, input } = textArea(t('appset.tab.feedback'), t('appset.feedback.placeholder'), 5);
  keepOverReload('feedback', input, place);
  const shots = shotsRow(place);
  const outcome = messageLine();

  async function pick(): Promise<void> {
    for (const shot of (await answerOf(() => sundrel().feedbackPickShots()))?.shots ?? []) shots.add(shot);
  }

  // Only a paste with an image among its files is taken over; pasted text goes its usual way. The
  // picture itself is asked of the main process, not read from the event.
  async function paste(event: ClipboardEvent): Promise<void> {
    const items = [...(event.clipboardData?.items ?? [])];
    if (!items.some((item) => item.kind === 'file' && item.type.startsWith('image/'))) return;
    // Must come before the first `await`: once the event has been dispatched, the browser's own
    // paste can't be stopped.
    event.preventDefault();
    const answer = await answerOf(() => sundrel().feedbackPasteShot());
    if (answer?.ok && answer.shot) shots.add(answer.shot);
  }

  async function send(): Promise<void> {
    // The form is fixed at the press: a picture attached while the answer is awaited is not in
    // `form.shots`, and so survives the clearing below.
    const form = { kind, text: input.value.trim(), shots: shots.ids() };
    if (!form.text) return flashStatus(t('appset.feedback.empty'));
    const answer = await answerOf(() => sundrel().submitFeedback(form));
    // A skipped feedback counts as a failure, even with `ok`. Words and pictures are left alone
    // for another try.
    if (!answer?.ok || answer.skipped) {
      const error = (answer?.ok === false && answer.error) || t('appset.feedback.failed');
      outcome.fail(error);
      return flashStatus(error);
    }
    // The answer may have waited for the service: what was written or attached meanwhile stays.
    if (input.value.trim() === form.text) input.value = '';
    // `forget` and not `remove`: pictures that were sent must not be given back as if they had
    // been discarded.
    for (const id of form.shots) shots.forget(id);
    outcome.say(t('appset.feedback.savedAt', { path: answer.path }));
    // Saved and sent are two things: without `sent` the thanks are worded differently.
    flashStatus(t(answer.sent ? 'appset.feedback.thanksSent' : 'appset.feedback.thanks'));
  }

  const tab = el(
    'div',
    'fb-form',
    setHint(t('appset.feedback.hint')),
    kindPicker((picked) => {
      kind = picked;
    }),
    field,
    shots.row,
    el(
      'div',
      'set-acts',
      button('btn small', () => void pick(), icon('image'), t('appset.feedback.attach')),
      workButton(t('appset.feedback.send'), send, 'primary'),
    ),
    outcome.line,
  );
  // Wherever the focus is in the settings: a screenshot is often pasted before anything here is pressed.
  place.overlay.addEventListener('paste', (event) => void (tab.closest('[hidden]') || paste(event)));
  return tab;
}
