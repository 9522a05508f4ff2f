// Left of the plan: the stage menu, the levels, and the open section's help, tools and settings.
import { ARCH_FURN } from '../../../shared/house/furniture.ts';
import { archStackLevel, archUnstackLevel } from '../../../shared/house/layouts.ts';
import { ARCH_MAX } from '../../../shared/house/model.ts';
import { archFields } from '../../../shared/house/setup.ts';
import { archThicken } from '../../../shared/house/thicken.ts';
import { button, named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { menuRow, openMenuPop } from '../../base/menu-pop.ts';
import { readStoredList, writeStored } from '../../base/stored.ts';
import { archButton, type Sign, sign } from '../controls.ts';
import { archSetupFields } from '../panels/setup-field.ts';
import { keyed } from '../refill.ts';
import {
  type ArchSheetState,
  archLevel,
  archOpenLevel,
  archSave,
  archSaveTold,
  archSelected,
  archSet,
  type Tool,
} from '../sheet-state.ts';
import { archLevelN, archLevelName } from '../show.ts';
import { ARCH_SECTIONS, type PlanSection } from './sections.ts';
import { archRadiatorsAuto, archThickness, archToolPick, type ToolOptions } from './tools.ts';
import { archOpenStage } from './viewport.ts';

const ARCH_HELP_KEY = 'varnolt.arch.helpOff';
const ARCH_THICK = [100, 120, 150, 200, 250, 300, 400, 500];

function archStageMenu(sheet: ArchSheetState, open: PlanSection): HTMLElement {
  // A function, so that the rows are built at each opening and the check mark stands at the stage
  // of that moment.
  const rows = () =>
    ARCH_SECTIONS.map(({ key }, index) => {
      // The stage has to change first: picking the tool is what redraws the sheet, and it also
      // drops an outline that is half drawn.
      const pick = () => {
        archOpenStage(sheet, key);
        archToolPick(sheet, 'select');
      };
      return menuRow(sign(key), `${index + 1}. ${t(`arch.sec.${key}`)}`, pick, {
        checked: key === sheet.stage,
      });
    });
  const look = { sign: open.key, text: t(`arch.sec.${open.key}`), hint: t('arch.stage.pick') };
  return archButton('stage', 'field select', look, (made) => openMenuPop(made, rows()));
}

function archAddLevel(sheet: ArchSheetState): void {
  archStackLevel(sheet.m, archLevelN);
  archOpenLevel(sheet, sheet.m.levels.length - 1);
  archSave(sheet);
}

/**
 * Whether a stair went with the level is known only from the answer of the unstacking, which picks
 * the message. The index is also taken after it, from the shortened list: the last level that
 * remains is opened.
 */
function archDropLevel(sheet: ArchSheetState): void {
  const words = archUnstackLevel(sheet.m) ? 'arch.level.droppedStair' : 'arch.level.dropped';
  archOpenLevel(sheet, sheet.m.levels.length - 1);
  archSaveTold(sheet, t(words));
}

function archLevelBar(sheet: ArchSheetState): HTMLElement {
  const { levels } = sheet.m;
  const picks = levels.map((level, lv) =>
    archButton(`level ${lv}`, '', { text: archLevelName(level, lv), on: level === archLevel(sheet) }, () => {
      archOpenLevel(sheet, lv);
      sheet.redraw();
    }),
  );
  const addLook = { sign: 'plus', text: t('arch.level.add'), hint: t('arch.level.addHint') } as const;
  const add = archButton('add level', 'btn small quiet', addLook, () => archAddLevel(sheet));
  const drop = archButton('drop level', 'iconbtn', { sign: 'del', hint: t('arch.level.del') }, () =>
    archDropLevel(sheet),
  );
  // Only the last level can be dropped, while it is open, and never the sole one. With three
  // levels the button shows at index 2 alone.
  const isOnTop = levels.length > 1 && sheet.lv === levels.length - 1;
  return el(
    'div',
    'arch-levels',
    el('div', 'pick small', ...picks),
    levels.length < ARCH_MAX.levels ? add : '',
    isOnTop ? drop : '',
  );
}

/**
 * Gives an empty list for a card that was closed before, so callers can spread the result either
 * way.
 */
function archHelpCard(key: string): HTMLElement[] {
  if (readStoredList(ARCH_HELP_KEY).includes(key)) return [];
  const close = () => {
    // The list is read anew at the click, because another card may have been closed since this one
    // was made. The card then removes itself, without a redraw of the panel.
    writeStored(ARCH_HELP_KEY, JSON.stringify([...readStoredList(ARCH_HELP_KEY), key]));
    card.remove();
  };
  const cross = named(button('modal-x', close, '✕'), t('arch.help.close'));
  const card = keyed(el('div', 'notice arch-help', cross, t(`arch.sec.${key}.help`)), `help ${key}`);
  return [card];
}

function toolButton(
  sheet: ArchSheetState,
  picture: Sign,
  name: string,
  tool: Tool,
  options: ToolOptions = {},
): HTMLElement {
  // An option that the button doesn't name takes the sheet's own value and so always matches
  // below. A button for one item kind lights up only while that kind is in hand; the select
  // button, without options, depends on the tool alone.
  const { wallExt = sheet.wallExt, stairKind = sheet.stairKind, itemKind = sheet.itemKind } = options;
  const on =
    sheet.tool === tool &&
    wallExt === sheet.wallExt &&
    stairKind === sheet.stairKind &&
    itemKind === sheet.itemKind;
  // The options go on as they were given, without the values filled in above, so a pick changes
  // nothing on the sheet that the button doesn't name.
  return archButton(name, 'tool wide', { sign: picture, text: t(name), on }, () =>
    archToolPick(sheet, tool, options),
  );
}

/**
 * One row serves two purposes: it shows and changes the thickness of the selected wall, or without
 * one that of the walls drawn next.
 */
function archThickRow(sheet: ArchSheetState): HTMLElement {
  const selected = () => archSelected(sheet, 'wall', archLevel(sheet).walls);
  const picks = ARCH_THICK.map((thickness) =>
    archButton(
      String(thickness),
      '',
      { text: String(thickness), on: thickness === (selected()?.t ?? sheet.wallT) },
      () => {
        // Looked up at the click, not when the row was built. The sheet's thickness is set in both
        // cases, but only without a selected wall does the choice go through `archThickness`,
        // which also remembers it for the kind of wall or for the next one.
        const wall = selected();
        sheet.wallT = thickness;
        if (wall) archSet(sheet, () => archThicken(archLevel(sheet), wall, thickness));
        else archThickness(sheet, thickness);
      },
    ),
  );
  const name = el('span', '', `${t('arch.prop.thick')}, ${t('arch.unit.mm')}`);
  return el('div', 'prop stacked', name, el('div', 'pick small grid', ...picks));
}

function sectionBody(sheet: ArchSheetState, { key, tools = [], fields = [] }: PlanSection): HTMLElement[] {
  // The dots at the ends make whole parts of a path match: `a.b` takes in `a.b` and `a.b.c`, but
  // not `a.bc`. The settings follow the order of the section's paths.
  const settings = fields.flatMap((path) => archFields().filter(({ p }) => `${p}.`.startsWith(`${path}.`)));
  const rows = archSetupFields(sheet, settings);
  for (const row of rows) row.classList.add('stacked');
  const radiatorsLook = { text: t('arch.tool.radAuto'), hint: t('arch.tool.radAuto.hint') };
  // A section offers the furniture whose group bears the section's own key; for other sections
  // this stays empty.
  const items = Object.keys(ARCH_FURN).filter((kind) => ARCH_FURN[kind]?.group === key);
  return [
    ...archHelpCard(key),
    ...tools.map(([name, tool, options]) => toolButton(sheet, key, `arch.tool.${name}`, tool, options)),
    ...(key === 'walls' ? [archThickRow(sheet)] : []),
    ...(key === 'heat'
      ? [archButton('radiators', 'btn small', radiatorsLook, () => archRadiatorsAuto(sheet))]
      : []),
    ...rows,
    ...items.map((itemKind) => toolButton(sheet, key, `arch.item.f.${itemKind}`, 'item', { itemKind })),
  ];
}

export function archSectionsFill(sheet: ArchSheetState): HTMLElement[] {
  // A stage that matches no section opens the first one.
  const open = ARCH_SECTIONS.find(({ key }) => key === sheet.stage) ?? ARCH_SECTIONS[0];
  const select = toolButton(sheet, 'select', 'arch.tool.select', 'select');
  select.append(el('kbd', 'shortcut', 'Esc'));
  // Without a label of its own the button is named by its content, which now includes the
  // shortcut.
  select.ariaLabel = null;
  return [
    archStageMenu(sheet, open),
    archLevelBar(sheet),
    select,
    ...archHelpCard('start'),
    ...sectionBody(sheet, open),
  ];
}
