// The guide to the editor: every control as it looks on screen, with what it does. A new control gets a row here.
import '../look/studio-kit.css';
import './guide.css';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { headedLine, showSheetCard } from '../media-kit/sheet-card.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { keyOf, type ShortcutName, VTL_ICON } from '../timeline/index.ts';
import { PROG_ICON } from './monitor/bar.ts';
import { VIDEO_RAIL_ICON } from './rail-icons.ts';

/** Without a picture the key itself is drawn in its place. */
type Row = readonly [name: string, picture: Element | null, key?: string];

/**
 * Every call makes a fresh icon element, since a DOM node can stand in only one place: 'trim' and
 * 'trash' are each drawn in two rows.
 */
const ic = (name: keyof typeof VTL_ICON) => svgIcon(VTL_ICON[name]);
const rail = (name: keyof typeof VIDEO_RAIL_ICON) => svgIcon(VIDEO_RAIL_ICON[name]);
/**
 * A likeness of a text button: a span with the button's look and its label, but nothing to press.
 * The label is looked up under `mvideo.`, so 'tl.fit' reads `mvideo.tl.fit`.
 */
const btn = (key: string) => el('span', 'btn small', t(`mvideo.${key}`));
/**
 * For controls that are neither icon nor text button. The shape only picks the class, guide-dot or
 * guide-line, and the element itself stays empty.
 */
const mark = (shape: 'dot' | 'line') => el('i', `guide-${shape}`);
const cap = (key: string) => el('kbd', 'shortcut', key);
/**
 * Several shortcuts become one text with spaces between, and so one key cap in the row.
 */
const keys = (...names: ShortcutName[]) => names.map(keyOf).join(' ');

/**
 * A function and not a constant, so that each opening of the guide gets its own elements and asks
 * for the labels and shortcuts anew. The names are also text keys: a section needs `mvideo.g.sec.`
 * plus its name, a row `mvideo.g.` plus its name. A row's name must therefore be unique across all
 * sections, or two rows would share one text. Sections and rows appear in the order written here.
 */
const sections = (): Readonly<Record<string, readonly Row[]>> => ({
  start: [
    ['media', rail('media')],
    ['add', btn('ownVideo')],
    ['rec', btn('tl.rec')],
    ['create', rail('create')],
    ['track', btn('tl.track')],
  ],
  line: [
    ['select', ic('select'), keyOf('select')],
    ['play', svgIcon(PROG_ICON.play), keyOf('play')],
    ['shuttle', null, keys('shuttleBack', 'shuttleStop', 'shuttleOn')],
    ['step', null, keys('frameBack', 'frameOn')],
    ['jump', null, keys('stopBefore', 'stopAfter')],
    ['fit', btn('tl.fit')],
    ['laneH', mark('line')],
    ['zoom', null, keys('zoomIn', 'zoomOut')],
    ['flag', btn('tl.mark'), keyOf('marker')],
  ],
  cut: [
    ['blade', ic('blade'), keyOf('blade')],
    ['split', ic('cut'), keyOf('split')],
    ['range', ic('range'), keyOf('range')],
    ['trashRed', el('span', 'guide-warning', ic('trash')), keyOf('cutRange')],
    ['trash', ic('trash'), keyOf('remove')],
    ['removeAndClose', null, keyOf('removeAndClose')],
    ['insert', btn('io.insert')],
    ['replace', btn('io.replace')],
    ['pauses', btn('sil.btn')],
    ['trimL', ic('trimL'), keyOf('trimL')],
    ['trimR', ic('trimR'), keyOf('trimR')],
    ['trim', ic('trim'), keyOf('trim')],
    ['twoUp', ic('trim')],
    ['fwd', ic('fwd'), keyOf('fwd')],
    ['group', null, keyOf('group')],
    ['undo', ic('undo'), keyOf('undo')],
    ['redo', ic('redo'), keyOf('redo')],
  ],
  source: [
    ['in', btn('io.in'), keyOf('markIn')],
    ['out', btn('io.out'), keyOf('markOut')],
    ['put', btn('io.putBtn')],
    ['putLine', btn('io.putLine')],
    ['back', btn('prog.toProgram')],
  ],
  sound: [
    ['voice', btn('tl.track')],
    ['mic', btn('tl.rec')],
    ['mute', ic('mute')],
    ['duck', ic('duck')],
    ['fade', mark('dot')],
    ['volLine', mark('line')],
    ['clean', btn('fix.voice')],
    ['loud', btn('proj.loud')],
    ['unlink', null, keyOf('link')],
  ],
  look: [
    ...(['text', 'trans', 'color', 'motion'] as const).map((tab): Row => [tab, rail(tab)]),
    ['layer', btn('tl.layer')],
    ['layers', btn('tl.track')],
    ['overBox', mark('dot')],
    ['magnet', ic('magnet')],
    ['link', ic('link')],
  ],
  out: [
    ['build', btn('cut.go')],
    ['full', svgIcon(PROG_ICON.full)],
    ['fold', btn('side.props')],
    ['bigFrame', mark('line')],
  ],
});

/**
 * Lays a row out in three cells: picture, text, key. The third cell is made even when it has
 * nothing to hold, so that each row has the same number of cells.
 */
function guideRow([name, picture, key = '']: Row): HTMLElement {
  return el(
    'div',
    'guide-row',
    el('span', 'guide-picture', picture ?? cap(key)),
    el('span', '', ...headedLine(t(`mvideo.g.${name}`))),
    el('span', '', picture && key ? cap(key) : ''),
  );
}

export function videoGuideShow({ sheet }: StudioState): void {
  // One flat list, with each section's heading directly before its rows, so the card's body needs
  // no nested blocks.
  const rows = Object.entries(sections()).flatMap(([name, list]) => [
    el('h3', 'set-title', t(`mvideo.g.sec.${name}`)),
    ...list.map(guideRow),
  ]);
  const body = [el('p', '', t('mvideo.g.lead')), ...rows];
  showSheetCard(sheet, { look: 'vid-guide', title: t('mvideo.g.title'), body });
}
