// The Text tab: the form of the selected caption, or of the next one.
import { cutAddText, cutRemove } from '../../../shared/montage/edits.ts';
import { cutCommit, cutLetGo, cutText, cutTrimHistory } from '../../../shared/montage/history.ts';
import { cutLocked } from '../../../shared/montage/lanes.ts';
import { CUT_TEXT_PX } from '../../../shared/montage/limits.ts';
import { cutSelect } from '../../../shared/montage/selection.ts';
import { clamp } from '../../../shared/video/numbers.ts';
import { TEXT_ANIMS } from '../../../shared/video/video-textfx.ts';
import { button, named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { soundArea, soundPick } from '../../media-kit/widgets.ts';
import { settle, videoAiSync, videoPaintTimeline, vtlEdit } from '../../timeline/index.ts';
import {
  binActs,
  binButton,
  binColorField,
  binLine,
  binNumber,
  binSec,
  binSlider,
  binSwitch,
  changeOf,
  percent,
  refuseLocked,
  seconds,
} from '../properties/rows.ts';
import type { VideoHost, VideoState } from '../video-state.ts';

/**
 * Builds one form over either of two objects: the selected caption of the film, or `textDraft`,
 * which holds the next one. `binText` picks the object, and its `set` hides the difference from
 * the controls: a caption is changed through `changeOf`, a draft in place with a repaint. Typing
 * takes a path of its own, because a rebuild would replace the field. `addCaption` turns the draft
 * into a caption and selects it, so the next build shows the form for that caption.
 */
const BIN_COLORS = ['#ffffff', '#111111', '#ffd23f', '#ff5a5f', '#4cc9f0', '#80ed99'];
const BIN_TEXT_DURS = [1, 2, 3, 4, 5, 8, 10, 15];
const BIN_PLACES = [0, 0.5, 1];
const PLACE_NAMES = { x: ['left', 'centre', 'right'], y: ['top', 'middle', 'bottom'] };
const TEXT_MAX = 300;

type Form = VideoState['textDraft'];
type SetFields = (fields: Partial<Form>) => void;

/** Halfway between two places counts for the lower one. */
const nearestPlace = (share: number) => (share <= 0.25 ? 0 : share <= 0.75 ? 0.5 : 1);

function binPlaces(form: Form, set: SetFields): HTMLElement {
  // The row gives `y` and the column gives `x`: the third button of the first row sets x 1 and y 0
  // and is named top, then right.
  const places = BIN_PLACES.flatMap((y, row) =>
    BIN_PLACES.map((x, column) => {
      const words = [PLACE_NAMES.y[row], PLACE_NAMES.x[column]].map((name) => t(`mvideo.text.at.${name}`));
      const place = named(
        button('', () => set({ x, y })),
        words.join(', '),
      );
      // A dragged caption can lie anywhere, so it is rounded to the nearest place: x 0.3 and y 0.8
      // mark the bottom centre. Exactly one button is pressed.
      place.ariaPressed = String(x === nearestPlace(form.x) && y === nearestPlace(form.y));
      return place;
    }),
  );
  return el('div', 'pick small grid bin-places', ...places);
}

function binSize(host: VideoHost, form: Form, set: SetFields): HTMLElement {
  const range = { ...CUT_TEXT_PX, step: 0.5, lane: 't' };
  // Writes into the form without going through `set`, which would repaint the panel and replace
  // the slider under the pointer.
  const slide = (size: number) => Object.assign(form, { size });
  const row = binSlider(host, t('mvideo.text.size'), range, form.size, percent, slide);
  // The field itself allows numbers from 0, and the clamp brings them into the range. An entry of
  // 0, or one that is no number, keeps the present size.
  const field = binNumber(form.size, { ...range, min: 0 }, '%', (size) =>
    set({ size: clamp(size || form.size, range.min, range.max) }),
  );
  const [slider, typed] = [row.querySelector('input'), field.querySelector('input')];
  if (typed) typed.ariaLabel = t('mvideo.text.size');
  // Setting `value` from code fires no event, so the two inputs do not set each other off.
  slider?.addEventListener('input', () => Object.assign(typed ?? {}, { value: slider.value }));
  row.querySelector('output')?.replaceWith(field);
  row.classList.add('bin-size');
  return row;
}

function binColors(on: string, pick: (color: string) => void): HTMLElement {
  const swatches = BIN_COLORS.map((color) => {
    const swatch = named(
      button('swatch', () => pick(color)),
      color,
    );
    swatch.style.setProperty('--colour', color);
    // Compared letter by letter: a colour of the person's own, or the same one in capitals,
    // presses no swatch.
    swatch.ariaPressed = String(color === on);
    return swatch;
  });
  return el('div', 'swatches', ...swatches, binColorField(t('mvideo.text.ownColor'), on, pick));
}

/** All typing until the form is rebuilt is one undo step, and rebuilds nothing: the field keeps the focus. */
function typeInto(host: VideoHost, caption: Form): (text: string) => void {
  const { film } = host;
  // The state from before the first key of this run. It lives as long as this form, so a rebuilt
  // form starts a new undo step.
  let step: string | undefined;
  return (text) => {
    // The repaint builds the field anew from the caption, which still has its old words.
    if (refuseLocked(host, 't')) return host.videoPaintPanel();
    host.videoLeaveSource();
    cutLetGo(film);
    // Must be taken before the text changes. Typing "abc" saves the state at "a"; at "b" and "c"
    // that state is still last in the history, so nothing is added. Once something else is last,
    // the next key starts a new step.
    const before = step !== undefined && film.hist.at(-1) === step ? null : cutText(film);
    caption.text = text;
    if (before !== null && cutCommit(film, before)) step = before;
    cutTrimHistory(film);
    host.videoSavePrefs();
    for (const each of host.windows()) {
      each.progTexts();
      videoPaintTimeline(each);
    }
    videoAiSync(host);
  };
}

function addCaption(host: VideoHost, field: HTMLElement): void {
  const { film } = host;
  const text = film.textDraft.text.trim();
  if (!text) {
    // Whoever presses first is about to write. Anywhere else a letter is a key that cuts the film.
    field.focus();
    return;
  }
  vtlEdit(host, () => {
    const caption = cutAddText(film, text, film.textDraft);
    if (!caption) return false;
    cutSelect(film, { track: 't', id: caption.id });
    // Emptied only after the caption was made, so a refused one leaves the words in the field.
    // Place, size, colour and the rest stay for the next caption.
    film.textDraft.text = '';
    return true;
  });
}

function captionButtons(host: VideoHost, id: string): HTMLElement[] {
  // Clears the selection, which brings back the form of the draft. The cut does not change, so it
  // paints directly and makes no undo step.
  const done = () => {
    cutSelect(host.film);
    host.videoPaintPanel();
    videoPaintTimeline(host);
  };
  const remove = () => {
    const isRemoved = cutRemove(host.film, { track: 't', id });
    // A caption that could not be removed stays selected.
    if (isRemoved) cutSelect(host.film);
    settle(host, isRemoved);
  };
  const buttons = [binButton('mvideo.text.done', done), binButton('mvideo.tl.remove', remove)];
  buttons[1]?.classList.add('danger');
  return buttons;
}

export function binText(host: VideoHost): Node[] {
  const { studio, film } = host;
  // A selected id that is no longer among the texts finds nothing, and the form falls back to the
  // draft.
  const caption = film.sel?.track === 't' ? film.cut.texts.find(({ id }) => id === film.sel?.id) : undefined;
  const form = caption ?? film.textDraft;
  const set: SetFields = (fields) => {
    if (caption) return changeOf(host)(() => Object.assign(caption, fields));
    Object.assign(form, fields);
    host.videoPaintPanel();
  };
  const typeNew = (text: string) => {
    form.text = text;
    host.videoSavePrefs();
  };
  const onInput = caption ? typeInto(host, caption) : typeNew;
  const area = soundArea(form.text, 3, t('mvideo.text.ph'), onInput);
  // The lock matters only for a caption in the film. The draft is not on the track yet and can be
  // written all the same.
  Object.assign(area, { maxLength: TEXT_MAX, readOnly: !!caption && cutLocked(film.cut, 't') });
  const animation = (field: 'anim' | 'out') =>
    soundPick(
      studio,
      TEXT_ANIMS,
      form[field],
      (anim) => t(`mvideo.text.anim.${anim || 'none'}`),
      (anim) => set({ [field]: anim }),
    );
  // The form's own length joins the list, so that 2.7 shows between 2 and 3, and the set keeps a
  // listed one from showing twice. The sort needs the comparison: by default 10 would come before
  // 2.
  const durations = [...new Set([...BIN_TEXT_DURS, form.dur])].sort((a, b) => a - b);
  const add = binButton('mvideo.text.add', () => addCaption(host, area), 'mvideo.text.addHint');
  add.classList.add('primary');
  return [
    binSec(caption ? 'mvideo.text.edit' : 'mvideo.text.new'),
    area,
    // Here it is in sight on a small screen, too, where the settings need scrolling.
    binActs(...(caption ? captionButtons(host, caption.id) : [add])),
    binLine('mvideo.text.pos', binPlaces(form, set), 'mvideo.text.dragHint'),
    binSize(host, form, set),
    binLine(
      'mvideo.text.color',
      binColors(form.color, (color) => set({ color })),
    ),
    binSwitch('mvideo.text.plate', form.plate, (plate) => set({ plate })),
    binSwitch('mvideo.text.bold', form.bold, (bold) => set({ bold })),
    binLine('mvideo.text.anim', animation('anim'), 'mvideo.text.animHint'),
    binLine('mvideo.text.out', animation('out')),
    binLine(
      'mvideo.text.dur',
      soundPick(studio, durations, form.dur, seconds, (dur) => set({ dur })),
    ),
  ];
}
