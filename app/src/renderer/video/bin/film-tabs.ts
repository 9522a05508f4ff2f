// What holds for the whole film: the Layouts and Project tabs, and the format button of the head.
import { cutAddText } from '../../../shared/montage/edits.ts';
import { cutFrame, cutLayout, isNear } from '../../../shared/montage/layout.ts';
import {
  CUT_FPS,
  CUT_MAX,
  CUT_PRESETS,
  CUT_RATIOS,
  CUT_RES,
  CUT_TEXT_SIZE,
  CUT_TEXT_Y,
} from '../../../shared/montage/limits.ts';
import type { Caption, Cut } from '../../../shared/montage/record.ts';
import { cutSelect } from '../../../shared/montage/selection.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { mediaMenu, mediaMenuItem, mediaMenuSep, soundAlignRight } from '../../media-kit/menu.ts';
import { lengthTime } from '../../media-kit/sound-wav.ts';
import { soundDropBtn, soundPick } from '../../media-kit/widgets.ts';
import { videoPaintTimeline, vtlEdit, vtlShow } from '../../timeline/index.ts';
import { binHint, binLine, binOnOff, changeOf, say } from '../properties/rows.ts';
import { type VideoHost, videoParts } from '../video-state.ts';
import { choiceCard } from './choice-card.ts';

/**
 * Builds the controls for the film as a whole: layout cards, the project form and the format menu
 * behind the head's button. Plain settings go through `setFilm`, which writes the given fields
 * into the cut. Caption cards go through `addTitle`, which opens a matching caption or adds one as
 * a timeline edit. The builders read the film when they are called, so what they show holds for
 * that moment. `FORMAT_FIELDS` feeds both the project form and the format menu, which keeps their
 * choices the same.
 */
const RATIO_LAYOUTS = { wide: '16:9', reel: '9:16', square: '1:1', feed: '4:5' };
const CAPTION_LAYOUTS = ['intro', 'outro', 'lower'] as const;
const OUTRO_SEC = 3;
const TITLE_MAX = 80;

/**
 * Each `field` is a key of the cut and also the end of a text key, `mvideo.proj.` plus the field,
 * so a new row needs both.
 */
const FORMAT_FIELDS = [
  { field: 'ratio', values: CUT_RATIOS, label: String },
  { field: 'res', values: CUT_RES, label: String },
  { field: 'fps', values: CUT_FPS, label: (n: unknown) => t('mexport.fpsShort', { n }) },
] as const;

/** A ratio that was chosen is no longer set by the first clip. */
const setFilm = (host: VideoHost, fields: Partial<Cut>) =>
  changeOf(host)(() => Object.assign(host.film.cut, fields, fields.ratio ? { ratioSet: true } : {}));

/** Adds the caption, or opens the title that stands there already: a second one would lie on it. */
function addTitle(host: VideoHost, layout: (typeof CAPTION_LAYOUTS)[number]): void {
  const { film } = host;
  const large = { y: CUT_TEXT_Y.center, size: CUT_TEXT_SIZE.l, plate: false };
  // With a total of 20 the outro starts at 17. With a total of 2 it would start at -1 and is held
  // at 0, where it has the time and height of the intro, so that the outro card then opens an
  // intro that is already there.
  const fields: Partial<Caption> = {
    intro: { ...large, at: 0 },
    outro: { ...large, at: Math.max(0, cutLayout(film).total - OUTRO_SEC) },
    lower: { y: CUT_TEXT_Y.bottom, size: CUT_TEXT_SIZE.m, plate: true },
  }[layout];
  // Sets the selection, the tab and the playhead but paints nothing itself. The branch for an
  // existing title therefore has to seek and repaint on its own.
  const show = ({ id, at }: Caption) => {
    cutSelect(film, { track: 't', id });
    film.tab = 'text';
    // Whoever types a title wants to see it.
    film.prog.T = at;
  };
  // Time and height must both match, since intro and outro share a height. `lower` has no time
  // here and is compared with -1, so a caption at 0 or later does not count as the same one.
  const title = film.cut.texts.find(({ at, y }) => isNear(at, fields.at ?? -1) && y === fields.y);
  if (title) {
    show(title);
    host.progSeek(title.at);
    videoPaintTimeline(host);
    vtlShow(host, title.at);
    host.videoPaintPanel();
    return;
  }
  // Comes after the search for an existing title: a full film refuses a new caption, but still
  // lets one that is there be opened.
  if (film.cut.texts.length >= CUT_MAX.texts) return void say(host, t('mvideo.lay.full'));
  vtlEdit(host, () => {
    // Only the intro takes the film's own title. Without one it gets the ready-made words, as the
    // other two do.
    const text = (layout === 'intro' && film.cut.title) || t(`mvideo.lay.${layout}Text`);
    const caption = cutAddText(film, text, fields);
    if (caption) show(caption);
    return !!caption;
  });
}

export function binLayouts(host: VideoHost): Node[] {
  // A ratio card passes true or false and so reads as a switch. A caption card passes null and
  // gets no pressed state, because it acts once and holds no setting.
  const card = (id: string, isOn: boolean | null, onPress: () => void) =>
    choiceCard(`lay-${id}`, [t(`mvideo.lay.${id}`), t(`mvideo.lay.${id}Hint`)], isOn, onPress);
  const cards = [
    ...Object.entries(RATIO_LAYOUTS).map(([id, ratio]) =>
      card(id, host.film.cut.ratio === ratio, () => setFilm(host, { ratio })),
    ),
    ...CAPTION_LAYOUTS.map((id) => card(id, null, () => addTitle(host, id))),
  ];
  return [binHint(t('mvideo.lay.hint')), el('div', 'bin-cards', ...cards)];
}

export function binProject(host: VideoHost): Node[] {
  const { cut } = host.film;
  const name = el('input', '');
  Object.assign(name, { value: cut.title, maxLength: TITLE_MAX, placeholder: t('mvideo.proj.namePh') });
  // `change` fires when the field is left or Enter is pressed, not at each key, so a whole name is
  // one change to the film.
  name.addEventListener('change', () => setFilm(host, { title: name.value.trim().slice(0, TITLE_MAX) }));
  const pickers = FORMAT_FIELDS.map(({ field, values, label }) => {
    const pick = (value: unknown) => setFilm(host, { [field]: value });
    return binLine(`mvideo.proj.${field}`, soundPick<unknown>(host.studio, values, cut[field], label, pick));
  });
  const layout = cutLayout(host.film);
  const sum = {
    clips: layout.clips.length,
    texts: cut.texts.length,
    sound: cut.voice.length + cut.music.length,
  };
  return [
    binLine('mvideo.proj.name', el('span', 'field', name)),
    ...pickers,
    binLine(
      'mvideo.proj.duck',
      binOnOff(cut.duck, (duck) => setFilm(host, { duck })),
      'mvideo.tl.duck',
    ),
    binLine(
      'mvideo.proj.loud',
      binOnOff(cut.loud, (loud) => setFilm(host, { loud })),
      'mvideo.proj.loudHint',
    ),
    binHint(t('mvideo.proj.sum', { ...sum, len: lengthTime(layout.total) })),
  ];
}

function fillFormatMenu(host: VideoHost, menu: HTMLElement, close: () => void): void {
  const { cut } = host.film;
  const item = (label: string, sub: string, fields: Partial<Cut>) => {
    // An item is marked only when all its fields match. A preset with ratio, resolution and fps
    // loses its mark as soon as one of the three differs, while a single value looks at its own
    // field alone.
    const isOn = Object.entries(fields).every(([field, value]) => cut[field as keyof Cut] === value);
    return mediaMenuItem(label, sub, isOn, () => {
      close();
      setFilm(host, fields);
    });
  };
  menu.classList.add('vid-formats');
  mediaMenuSep(menu, t('mvideo.preset.title'));
  // `id` is split off because the rest is compared with the cut and then written into it. Left in,
  // it would spoil the match and end up in the film.
  for (const { id, ...format } of CUT_PRESETS)
    menu.append(item(t(`mvideo.preset.${id}`), `${format.ratio} · ${format.res} · ${format.fps}`, format));
  for (const { field, values, label } of FORMAT_FIELDS) {
    mediaMenuSep(menu, t(`mvideo.proj.${field}`));
    menu.append(
      el('div', 'vid-format-values', ...values.map((value) => item(label(value), '', { [field]: value }))),
    );
  }
}

export function videoHeadPick(host: VideoHost): HTMLElement {
  const { studio, film } = host;
  // The button's face shows resolution and fps only. The ratio shows through the frame's width and
  // height, which go into the hint.
  const [w, h] = cutFrame(film.cut);
  const { res, fps } = film.cut;
  const open = (anchor: HTMLElement) =>
    soundAlignRight(
      studio,
      anchor,
      mediaMenu(studio, anchor, (menu, close) => fillFormatMenu(host, menu, close)),
    );
  const hint = t('mvideo.head.sizeHint', { w, h, fps });
  return focusKey(soundDropBtn('quiet vid-format', `${res} · ${fps}`, hint, open), 'format');
}

/** Keeps the button itself: it may have the focus, or an open menu. */
export function videoHeadRefresh(host: VideoHost): void {
  const shown = videoParts(host)?.head.querySelector<HTMLElement>('.vid-format');
  // A whole new button is built just for its title and content. The one on the page keeps its own
  // listener, and since the menu reads `host.film` when it is filled, it does not show old values.
  const fresh = videoHeadPick(host);
  if (shown && shown.title !== fresh.title)
    Object.assign(shown, { title: fresh.title }).replaceChildren(...fresh.childNodes);
}
