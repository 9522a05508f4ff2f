// Where a new picture is described.
import { button } from '../../base/buttons.ts';
import { el, icon } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { isShortcut } from '../../base/shortcuts.ts';
import { docOf } from '../../base/size-watch.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { soundArea } from '../../media-kit/widgets.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { isWriting } from '../../windows/lookups.ts';
import { mediaState } from '../media-state.ts';
import { mediaPaint } from '../media-view.ts';
import { mediaPrice, mediaRun } from './photo-runs.ts';
import { keepsFace, type PhotoOrder, photoState, setDraft } from './photo-state.ts';

/**
 * The draft is stored before the paint, which builds the field from it. The focus is claimed only
 * if the person isn't writing somewhere in the window.
 */
function showDraft(studio: StudioState, draft: string): void {
  setDraft(studio, draft);
  photoState(studio).wantsFocus = !isWriting(docOf(studio.sheet));
  mediaPaint(studio);
}

async function mediaImprovePrompt(studio: StudioState): Promise<void> {
  const photo = photoState(studio);
  // Kept to tell after the wait whether the answer still fits the field.
  const before = photo.draft;
  if (!before.trim()) return showDraft(studio, before);
  photo.improved = 'busy';
  mediaPaint(studio);
  const answer = await sundrel()
    .cleanText(before.trim(), 'media')
    .catch(() => undefined);
  const after = answer?.ok ? answer.text.trim() : '';
  const error = answer?.ok === false ? answer.error : '';
  // Cleared before the branches, so that no way out leaves the field locked as busy.
  photo.improved = null;
  // Ordering during the wait, for one, empties the draft; the improved text would then bring
  // ordered words back, so it is dropped.
  if (photo.draft !== before) return mediaPaint(studio);
  if (after) photo.improved = { before, after };
  else flashStatus(t('improve.failed') + (error ? `: ${error}` : '.'), studio.sheet);
  showDraft(studio, after || before);
}

export function mediaStart(studio: StudioState): HTMLElement {
  const photo = photoState(studio);
  const { model, ratio, quality, count } = mediaState(studio);
  // Carries no prompt yet: the price is asked without it, and a press adds the words as they are
  // then.
  const job: PhotoOrder = { kind: 'create', model, ratio, quality, count, face: keepsFace(studio) };
  // The type of null is "object" too, so null stays null, and only the word "busy" is turned into
  // it.
  const improved = typeof photo.improved === 'object' ? photo.improved : null;
  const create = () =>
    photo.draft.trim() ? void mediaRun(studio, { ...job, prompt: photo.draft.trim() }) : field.focus();
  const go = button('btn primary', create, t('mstudio.create'));
  const revert = button(
    'linkbtn',
    () => showDraft(studio, improved?.before ?? photo.draft),
    t('voice.revertChip'),
  );
  // Typing doesn't repaint, so the buttons are kept in step by hand. Undoing the improvement is
  // offered only while the field holds exactly the improved text; once hidden, the link stays so
  // until the next paint.
  const follow = () => {
    go.disabled = !photo.draft.trim();
    if (improved?.after !== photo.draft) revert.hidden = true;
  };
  // Composing is set with the first change, so that a reload or a finished picture doesn't take
  // the field's place.
  const field = soundArea(photo.draft, 3, t('mstudio.start.ph'), (draft) => {
    setDraft(studio, draft);
    photo.composing = true;
    follow();
  });
  field.addEventListener('keydown', (event) => {
    if (!isShortcut(event, 'makePicture')) return;
    event.preventDefault();
    create();
  });
  const improve = button(
    'btn quiet',
    () => void mediaImprovePrompt(studio),
    icon('improve'),
    t('improve.prompt.name'),
  );
  improve.title = t('mstudio.improveHint');
  field.disabled = improve.disabled = photo.improved === 'busy';
  follow();
  // Before the first listing the keys are null, and the usual hint shows rather than the one about
  // a missing key.
  const hasNoKey = photo.keys && !photo.keys.wavespeed && !photo.keys.fal && !photo.keys.apimart;
  return el(
    'div',
    'photo-start',
    el('h2', '', t('mstudio.start.title')),
    el('p', '', t(hasNoKey ? 'mstudio.start.noKey' : 'mstudio.start.hint')),
    focusKey(field, 'request'),
    el(
      'div',
      'photo-start-foot',
      improve,
      revert,
      el('span', 'spacer'),
      mediaPrice(studio, job),
      focusKey(go, 'create'),
    ),
  );
}
