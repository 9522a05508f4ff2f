// The guide to the editor: every control as it looks on screen, with what it does. A new control gets a row here.
import '../look/studio-kit.css';
import './guide.css';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { headedLine, showSheetCard } from '../media-kit/sheet-card.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { commandKey, VTL_ICON } from '../timeline/index.ts';
import { PROG_ICON } from './monitor/bar.ts';
import { VIDEO_RAIL_ICON } from './rail-icons.ts';

/** Without a picture the key itself is drawn in its place. */
type Row = readonly [name: string, picture: Element | null, key?: string];

const ic = (name: keyof typeof VTL_ICON) => svgIcon(VTL_ICON[name]);
const rail = (name: keyof typeof VIDEO_RAIL_ICON) => svgIcon(VIDEO_RAIL_ICON[name]);
const btn = (key: string) => el('span', 'btn small', t(`mvideo.${key}`));
const mark = (shape: 'dot' | 'line') => el('i', `guide-${shape}`);
const cap = (key: string) => el('kbd', 'shortcut', key);

const sections = (): Readonly<Record<string, readonly Row[]>> => ({
  start: [
    ['media', rail('media')],
    ['add', btn('ownVideo')],
    ['rec', btn('tl.rec')],
    ['create', rail('create')],
    ['track', btn('tl.track')],
  ],
  line: [
    ['select', ic('select'), 'V'],
    ['play', svgIcon(PROG_ICON.play), 'Space'],
    ['shuttle', null, 'J K L'],
    ['step', null, '← →'],
    ['jump', null, '↑ ↓'],
    ['fit', btn('tl.fit')],
    ['laneH', mark('line')],
    ['zoom', null, `${commandKey('+')} ${commandKey('−')}`],
    ['flag', btn('tl.mark'), 'M'],
  ],
  cut: [
    ['blade', ic('blade'), 'B'],
    ['split', ic('cut'), 'S'],
    ['range', ic('range'), 'R'],
    ['trashRed', el('span', 'guide-warning', ic('trash')), 'Delete'],
    ['trash', ic('trash'), 'Delete'],
    ['insert', btn('io.insert')],
    ['replace', btn('io.replace')],
    ['pauses', btn('sil.btn')],
    ['trimL', ic('trimL'), 'Q'],
    ['trimR', ic('trimR'), 'W'],
    ['trim', ic('trim'), 'T'],
    ['twoUp', ic('trim')],
    ['fwd', ic('fwd'), 'A'],
    ['group', null, commandKey('G')],
    ['undo', ic('undo'), commandKey('Z')],
    ['redo', ic('redo'), commandKey('Z', true)],
  ],
  source: [
    ['in', btn('io.in'), 'I'],
    ['out', btn('io.out'), 'O'],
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
    ['unlink', null, commandKey('L')],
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
  const rows = Object.entries(sections()).flatMap(([name, list]) => [
    el('h3', 'set-title', t(`mvideo.g.sec.${name}`)),
    ...list.map(guideRow),
  ]);
  const body = [el('p', '', t('mvideo.g.lead')), ...rows];
  showSheetCard(sheet, { look: 'vid-guide', title: t('mvideo.g.title'), body });
}
