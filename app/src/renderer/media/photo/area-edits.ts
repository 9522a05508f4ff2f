// Changing one area of the chosen picture: the row of areas, and the field in which the change is described.
import type { PhotoItem } from '../../../shared/media/photo.ts';
import { button, iconButton } from '../../base/buttons.ts';
import { el, icon } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { buildLookPick } from '../../base/look-picks.ts';
import { flashStatus } from '../../base/toast.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { mediaMenu, mediaMenuClose, mediaMenuItem, mediaMenuSep } from '../../media-kit/menu.ts';
import { soundSwitch } from '../../media-kit/widgets.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { mediaState } from '../media-state.ts';
import { mediaPaint } from '../media-view.ts';
import { mediaBrushClear, mediaBrushMask, mediaBrushToggle } from './brush.ts';
import {
  AREAS,
  areaPrompt,
  mediaSkinPrompt,
  SKIN_ACTIONS,
  SKIN_STRENGTHS,
  type Skin,
} from './edit-prompts.ts';
import { mediaPrice, mediaRun } from './photo-runs.ts';
import {
  keepsFace,
  mediaBrushOn,
  mediaBusy,
  type PhotoOrder,
  type PhotoState,
  photoState,
  shownAsk,
} from './photo-state.ts';

const BRUSH = ['M19.5 4.5l-8.5 9', 'M11 13.5c1.5 3-1.5 6-6.5 5.5 2-1 1-5.5 4.5-5.5z'];

/** What was painted is one more picture for the model, and some charge for each. */
const ANY_MASK = 'data:image/jpeg;base64,AA==';

/** `title`: what changes, as the person knows it. */
function mediaEditJob(
  studio: StudioState,
  { name, meta }: PhotoItem,
  prompt: string,
  title: string,
): PhotoOrder {
  // The picture's own proportions and quality win over the current settings, but the model is the
  // one chosen now. `||` also passes over an empty ratio, while `??` replaces only a missing
  // quality.
  const media = mediaState(studio);
  const ratio = meta?.ratio || media.ratio;
  const quality = meta?.quality ?? media.quality;
  return {
    kind: 'create',
    model: media.model,
    prompt,
    title,
    source: name,
    count: 1,
    ratio,
    quality,
    face: keepsFace(studio),
  };
}

/**
 * Fills the menu with one row per ready action, each of which starts a run at once, and then with
 * the two settings that go into the wording of those runs.
 */
function mediaSkinMenu(studio: StudioState, item: PhotoItem, menu: HTMLElement): void {
  const { skin } = photoState(studio);
  for (const action of Object.keys(SKIN_ACTIONS)) {
    const name = t(`mstudio.skin.${action}`);
    // A function, not a finished order: the settings below can change while the menu is open, and
    // the press must use them as they are then.
    const job = () => mediaEditJob(studio, item, mediaSkinPrompt(skin, action), name);
    const sub = action === 'tone' ? t('mstudio.skin.toneSub') : '';
    const row = mediaMenuItem(name, sub, false, () => void mediaRun(studio, job()));
    row.append(mediaPrice(studio, job()));
    menu.append(row);
  }
  mediaMenuSep(menu);
  // The switch and the strength pick write into the same `skin` object that `job` reads, so no
  // repaint is needed for the next press to see the change.
  const moles = soundSwitch(skin.moles, (on) => Object.assign(skin, { moles: on }), false, true);
  const words = Object.keys(SKIN_STRENGTHS) as Skin['strength'][];
  const strengths = words.map((value) => ({ value, name: t(`mstudio.skin.${value}`) }));
  const pick = buildLookPick(strengths, skin.strength, (strength) => Object.assign(skin, { strength }));
  pick.classList.add('small');
  menu.classList.add('photo-skin');
  menu.append(el('label', 'prop', el('span', '', t('mstudio.skin.moles')), moles));
  menu.append(el('div', 'prop', el('span', '', t('mstudio.skin.strength')), pick));
}

/**
 * Opens the request for one part, or closes it with null. Either way the brush goes off and its
 * layer is let go, since a request for an area and a painted one can't be open together. The state
 * is set before the paint that reads it.
 */
function setAsk(studio: StudioState, ask: PhotoState['ask']): void {
  mediaMenuClose(studio);
  Object.assign(photoState(studio), { ask, brush: null, wantsFocus: ask !== null });
  mediaPaint(studio);
}

/**
 * The skin has no parts in `AREAS`, so the loop adds nothing there and the menu holds only the
 * actions and settings. For other areas, picking a part starts with an empty text, even if that
 * part was already open.
 */
function mediaAreaMenu(studio: StudioState, item: PhotoItem, area: string, menu: HTMLElement): void {
  if (area === 'skin') mediaSkinMenu(studio, item, menu);
  for (const part of Object.keys(AREAS[area] ?? {})) {
    const label = t(`mstudio.part.${part}`);
    menu.append(
      mediaMenuItem(label, '', photoState(studio).ask?.part === part, () =>
        setAsk(studio, { area, part, label, text: '' }),
      ),
    );
  }
}

/**
 * Each area opens a menu, while the brush is a plain switch. The row is made anew at each call, so
 * what is pressed and what is disabled come from the state at that moment.
 */
export function mediaEditRow(studio: StudioState, item: PhotoItem): HTMLElement {
  const photo = photoState(studio);
  const chip = (area: string, press: (made: HTMLElement) => void, ...content: (Node | string)[]) => {
    const made: HTMLButtonElement = button('tool', () => press(made), ...content);
    // An area stays pressed while a request for one of its parts is open. The brush asks
    // `mediaBrushOn` instead, which also decides whether its layer is shown.
    made.ariaPressed = String(area === 'brush' ? mediaBrushOn(photo) : photo.ask?.area === area);
    made.disabled = mediaBusy(photo);
    return focusKey(made, area);
  };
  const areas = Object.keys(AREAS).map((area) =>
    chip(
      area,
      (made) => mediaMenu(studio, made, (menu) => mediaAreaMenu(studio, item, area, menu)),
      t(`mstudio.area.${area}`),
      icon('down'),
    ),
  );
  for (const made of areas) made.ariaHasPopup = 'menu';
  // Switching the brush on also opens its own request in `photo.ask`, so the field for the words
  // appears with the next paint and should get the focus.
  const toggleBrush = () => {
    mediaBrushToggle(photo);
    photo.wantsFocus = true;
    mediaPaint(studio);
  };
  const brush = chip('brush', toggleBrush, svgIcon(BRUSH), t('mstudio.brush'));
  brush.title = t('mstudio.brushHint');
  return el('div', 'toolbar photo-areas', el('span', 'side-note', t('mstudio.edit')), ...areas, brush);
}

/**
 * Gives nothing while no request is to be shown. The field works on the `ask` object itself, so
 * what is typed is already in the state when the button or Enter starts the run.
 */
export function mediaAskField(studio: StudioState, item: PhotoItem): HTMLElement | undefined {
  const photo = photoState(studio);
  const ask = shownAsk(photo);
  if (!ask) return undefined;
  const isBrush = ask.area === 'brush';
  const input = Object.assign(el('input', ''), {
    value: ask.text,
    placeholder: t(isBrush ? 'mstudio.brushHint' : 'mstudio.askPh'),
  });
  // Two things stop a run before it costs anything: without words the field gets the focus, and
  // with the brush on but nothing painted a message is shown. The words are checked first.
  const run = () => {
    const text = ask.text.trim();
    if (!text) return input.focus();
    const mask = isBrush ? mediaBrushMask(photo) : '';
    if (isBrush && !mask) return flashStatus(t('mstudio.brushEmpty'), studio.sheet);
    // For the part `lips` with the text "darker", the model is sent "Edit only the lips: darker",
    // while the title joins the part's translated label and the same text.
    const job = mediaEditJob(studio, item, areaPrompt(ask.area, ask.part, text), `${ask.label}: ${text}`);
    // The mask is added only here, because `mediaEditJob` is shared with requests that have no
    // painting. For those it is an empty string.
    void mediaRun(studio, { ...job, mask });
  };
  // Wipes the paint but leaves the brush on and the words as they are, so the person can paint
  // again straight away.
  const clear = () => {
    mediaBrushClear(photo);
    input.focus();
  };
  // Each change goes into the state, because a repaint may build a new field and that one starts
  // from `ask.text`. Without this, a repaint would lose the typing.
  input.addEventListener('input', () => Object.assign(ask, { text: input.value }));
  input.addEventListener('keydown', (event) => {
    // While an input method is composing, Enter confirms the characters and must not send a
    // half-written request.
    if (event.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
    event.preventDefault();
    if (event.key === 'Enter') run();
    else setAsk(studio, null);
  });
  // The price is asked with an empty prompt and title, when the field is built. Typing therefore
  // doesn't change it, but the model, the proportions, the quality and the presence of a mask can.
  return el(
    'div',
    'photo-ask',
    el('span', 'att-chip', ask.label),
    focusKey(input, 'request'),
    mediaPrice(studio, { ...mediaEditJob(studio, item, '', ''), mask: isBrush ? ANY_MASK : '' }),
    isBrush ? button('btn small quiet', clear, t('mstudio.brushClear')) : '',
    button('btn small primary', run, t('mstudio.do')),
    iconButton('close', t('common.close'), () => setAsk(studio, null)),
  );
}
