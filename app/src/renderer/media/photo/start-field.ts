// Where a new picture is described.
import { button } from '../../base/buttons.ts';
import { el, icon } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { soundArea } from '../../media-kit/widgets.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { mediaState } from '../media-state.ts';
import { mediaPaint } from '../media-view.ts';
import { mediaPrice, mediaRun } from './photo-runs.ts';
import { keepsFace, type PhotoOrder, photoState, setDraft } from './photo-state.ts';

function showDraft(studio: StudioState, draft: string): void {
  setDraft(studio, draft);
  photoState(studio).wantsFocus = true;
  mediaPaint(studio);
}

async function mediaImprovePrompt(studio: StudioState): Promise<void> {
  const P = photoState(studio);
  const before = P.draft;
  if (!before.trim()) return showDraft(studio, before);
  P.improved = 'busy';
  mediaPaint(studio);
  const answer = await sundrel()
    .cleanText(before.trim(), 'media')
    .catch(() => undefined);
  const after = answer?.ok ? answer.text.trim() : '';
  const error = answer?.ok === false ? answer.error : '';
  P.improved = null;
  if (P.draft !== before) return mediaPaint(studio);
  if (after) P.improved = { before, after };
  else flashStatus(t('improve.failed') + (error ? `: ${error}` : '.'), studio.sheet);
  showDraft(studio, after || before);
}

export function mediaStart(studio: StudioState): HTMLElement {
  const P = photoState(studio);
  const { model, ratio, quality, count } = mediaState(studio);
  const job: PhotoOrder = { kind: 'create', model, ratio, quality, count, face: keepsFace(studio) };
  const improved = typeof P.improved === 'object' ? P.improved : null;
  const create = () =>
    P.draft.trim() ? void mediaRun(studio, { ...job, prompt: P.draft.trim() }) : field.focus();
  const go = button('btn primary', create, t('mstudio.create'));
  const revert = button(
    'linkbtn',
    () => showDraft(studio, improved?.before ?? P.draft),
    t('voice.revertChip'),
  );
  const follow = () => {
    go.disabled = !P.draft.trim();
    if (improved?.after !== P.draft) revert.hidden = true;
  };
  const field = soundArea(P.draft, 3, t('mstudio.start.ph'), (draft) => {
    setDraft(studio, draft);
    P.composing = true;
    follow();
  });
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return;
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
  field.disabled = improve.disabled = P.improved === 'busy';
  follow();
  const hasNoKey = P.keys && !P.keys.wavespeed && !P.keys.fal && !P.keys.apimart;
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
