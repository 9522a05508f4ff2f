/*
 * Builds the bar under the plan and the rows of its settings pop-up. The buttons take their state
 * from the sheet at the moment they are built, so a press changes the sheet and then has it
 * redrawn, directly or through the helpers it calls. Display settings go through one function that
 * merges them, apart from the house itself. Deleting, clearing and undoing do act on the house and
 * are left to the shared functions for that. Zooming works on a scale that grows with distance,
 * and the buttons and the slider share one way to set it.
 */
import { archEmptied } from '../../../shared/house/layouts.ts';
import { ARCH_UNITS } from '../../../shared/house/lengths.ts';
import { named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { studioCanRedo, studioCanUndo } from '../../studio/studio-save.ts';
import { archAsk } from '../ask.ts';
import { archButton, type Choice, choiceList, type Sign } from '../controls.ts';
import { choiceField, panelTitle, yesOrNo } from '../panels/field.ts';
import { archDelete } from '../panels/props.ts';
import { type ArchSheetState, archLevel, archOpenLevel, archSaveTold, archScale } from '../sheet-state.ts';
import { ARCH_COLORS, type ArchShow, archShow, tellUnit } from '../show.ts';
import { archUndo } from '../undo.ts';
import { archToolPick } from './tools.ts';
import { ARCH_ZOOM, archFit, archZoomTo, type Plan } from './viewport.ts';

/**
 * A factor, not an amount. A larger `k` is farther away, so minus multiplies by it and plus
 * divides: from 2, minus leads to 2.5 and plus to 1.6.
 */
const ZOOM_STEP = 1.25;
const FARTHEST = ARCH_ZOOM[1];

/**
 * The merge is one level deep, so `colors` has to come whole. That is why `archSettings` spreads
 * the present colours before it replaces one group.
 */
function changeShow(sheet: ArchSheetState, changes: Partial<ArchShow>): void {
  sheet.show = archShow({ ...sheet.show, ...changes });
  sheet.redraw();
}

function archClearLevel(sheet: ArchSheetState): void {
  const level = archLevel(sheet);
  // When these four lists are empty, nothing is changed, saved or told.
  if ([level.walls, level.rooms, level.stairs, level.items].every((list) => list.length === 0)) return;
  // The emptied values are written into the same level object, so the house keeps its level. It is
  // opened again under the same index before the save.
  Object.assign(level, archEmptied(level));
  archOpenLevel(sheet, sheet.lv);
  archSaveTold(sheet, t('arch.bar.cleared'));
}

export function archSettings(sheet: ArchSheetState): HTMLElement[] {
  const colours = Object.keys(ARCH_COLORS).map((name): Choice => [name, t(`arch.color.${name}`)]);
  return [
    panelTitle('arch.bar.set'),
    ...Object.entries(sheet.show.colors).map(([group, name]) =>
      choiceField(`arch.set.color.${group}`, colours, name, (colour) =>
        changeShow(sheet, { colors: { ...sheet.show.colors, [group]: colour } }),
      ),
    ),
    choiceField('arch.set.angles', yesOrNo(), sheet.show.angles ? 'yes' : 'no', (answer) =>
      changeShow(sheet, { angles: answer === 'yes' }),
    ),
  ];
}

function zoomSlider(k: number, zoom: (k: number) => void): HTMLElement {
  // The slider is logarithmic, so equal ways on it are equal ratios of zoom. A `k` of 1 stands at
  // 100 and FARTHEST at 0, and anything farther stays at 0. Were FARTHEST 4, a `k` of 2 would
  // stand at 50, and the listener turns 50 back into 4 ** 0.5, which is 2.
  const value = Math.max(0, Math.round(100 * (1 - Math.log(k) / Math.log(FARTHEST))));
  const slider = Object.assign(el('input', 'slider'), { type: 'range', value: String(value) });
  slider.style.setProperty('--part', String(value / 100));
  slider.addEventListener('input', () => zoom(FARTHEST ** (1 - slider.valueAsNumber / 100)));
  return named(slider, t('arch.bar.zoom'));
}

/** `settings` is the pop-up that the bar opens and closes. */
export function archBottomBar(plan: Plan, settings: HTMLElement): HTMLElement[] {
  const { sheet } = plan;
  // The key is both the sign and the end of the hint's dictionary key. `on` is left out, not set
  // to false, for a button that has no on and off state.
  const act = (key: Sign, press: () => void, on?: boolean, look = 'iconbtn') =>
    archButton(key, look, { sign: key, hint: t(`arch.bar.${key}`), ...(on !== undefined && { on }) }, press);
  const flip = (key: 'dims' | 'items' | 'hints') =>
    act(key, () => changeShow(sheet, { [key]: !sheet.show[key] }), sheet.show[key]);
  const zoom = (k: number) => {
    archZoomTo(plan, k);
    sheet.redraw();
  };
  // The pop-up's own `hidden` is the only record of whether it is open. The redraw lets the button
  // that opens it show the new state.
  const toggleSettings = () => {
    settings.hidden = !settings.hidden;
    sheet.redraw();
  };
  const units = ARCH_UNITS.map((unit): Choice => [unit, t(`arch.unit.${unit}`)]);
  const unitList = choiceList(units, sheet.show.unit, (unit) => {
    changeShow(sheet, { unit: unit as ArchShow['unit'] });
    tellUnit();
  });
  const gap = () => el('i', 'tool-sep');
  const usable = (made: HTMLButtonElement, is: boolean) => Object.assign(made, { disabled: !is });
  // Undo is also usable while `draft` holds something, even if the studio has no step to take
  // back. The delete button needs a selection, because `archDelete` would save without one too.
  return [
    archButton('ask', 'btn small', { sign: 'ask', text: t('arch.bar.ask') }, () => archAsk(sheet, 'help')),
    el('span', 'spacer'),
    el('span', 'field select small quiet', named(unitList, t('arch.bar.unit'))),
    gap(),
    usable(
      act('undo', () => archUndo(sheet, false)),
      sheet.draft.length > 0 || studioCanUndo(sheet.studio),
    ),
    usable(
      act('redo', () => archUndo(sheet, true)),
      studioCanRedo(sheet.studio),
    ),
    usable(
      act('del', () => archDelete(sheet)),
      sheet.sel !== undefined,
    ),
    gap(),
    flip('dims'),
    flip('items'),
    flip('hints'),
    act(
      'measure',
      () => archToolPick(sheet, sheet.tool === 'measure' ? 'select' : 'measure'),
      sheet.tool === 'measure',
      'tool',
    ),
    gap(),
    act('fit', () => Object.assign(sheet, { view: archFit(plan) }).redraw()),
    act('clear', () => archClearLevel(sheet)),
    act('set', toggleSettings, !settings.hidden),
    gap(),
    act('minus', () => zoom(archScale(sheet).k * ZOOM_STEP)),
    zoomSlider(archScale(sheet).k, zoom),
    act('plus', () => zoom(archScale(sheet).k / ZOOM_STEP)),
  ];
}
