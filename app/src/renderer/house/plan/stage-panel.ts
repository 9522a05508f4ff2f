// Left of the plan: the stage menu, the levels, and the open section's help, tools and settings.
import { ARCH_FURN } from '../../../shared/house/furniture.ts';
import { archStackLevel } from '../../../shared/house/layouts.ts';
import { ARCH_MAX } from '../../../shared/house/model.ts';
import { archFields } from '../../../shared/house/setup.ts';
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
  archSelected,
  archSet,
  archTell,
  type Tool,
} from '../sheet-state.ts';
import { archLevelN, archLevelName } from '../show.ts';
import { ARCH_SECTIONS, type PlanSection } from './sections.ts';
import { archRadiatorsAuto, archToolPick, type ToolOptions } from './tools.ts';

const ARCH_HELP_KEY = 'varnolt.arch.helpOff';
const ARCH_THICK = [100, 120, 150, 200, 250, 300, 400, 500];

function archStageMenu(A: ArchSheetState, open: PlanSection): HTMLElement {
  const rows = () =>
    ARCH_SECTIONS.map(({ key }, index) => {
      const pick = () => archToolPick(Object.assign(A, { stage: key }), 'select');
      return menuRow(sign(key), `${index + 1}. ${t(`arch.sec.${key}`)}`, pick, { checked: key === A.stage });
    });
  const look = { sign: open.key, text: t(`arch.sec.${open.key}`), hint: t('arch.stage.pick') };
  return archButton('stage', 'field select', look, (made) => openMenuPop(made, rows()));
}

function archAddLevel(A: ArchSheetState): void {
  archStackLevel(A.m, archLevelN);
  archOpenLevel(A, A.m.levels.length - 1);
  archSave(A);
}

function archDropLevel(A: ArchSheetState): void {
  A.m.levels.pop();
  archOpenLevel(A, A.m.levels.length - 1);
  if (archSave(A)) archTell(A, t('arch.level.dropped'));
}

function archLevelBar(A: ArchSheetState): HTMLElement {
  const { levels } = A.m;
  const picks = levels.map((level, lv) =>
    archButton(`level ${lv}`, '', { text: archLevelName(level, lv), on: level === archLevel(A) }, () => {
      archOpenLevel(A, lv);
      A.redraw();
    }),
  );
  const addLook = { sign: 'plus', text: t('arch.level.add'), hint: t('arch.level.addHint') } as const;
  const add = archButton('add level', 'btn small quiet', addLook, () => archAddLevel(A));
  const drop = archButton('drop level', 'iconbtn', { sign: 'del', hint: t('arch.level.del') }, () =>
    archDropLevel(A),
  );
  const isOnTop = levels.length > 1 && A.lv === levels.length - 1;
  return el(
    'div',
    'arch-levels',
    el('div', 'pick small', ...picks),
    levels.length < ARCH_MAX.levels ? add : '',
    isOnTop ? drop : '',
  );
}

function archHelpCard(key: string): HTMLElement[] {
  if (readStoredList(ARCH_HELP_KEY).includes(key)) return [];
  const close = () => {
    writeStored(ARCH_HELP_KEY, JSON.stringify([...readStoredList(ARCH_HELP_KEY), key]));
    card.remove();
  };
  const cross = named(button('modal-x', close, '✕'), t('arch.help.close'));
  const card = keyed(el('div', 'notice arch-help', cross, t(`arch.sec.${key}.help`)), `help ${key}`);
  return [card];
}

function toolButton(
  A: ArchSheetState,
  picture: Sign,
  name: string,
  tool: Tool,
  options: ToolOptions = {},
): HTMLElement {
  const { wallExt = A.wallExt, stairKind = A.stairKind, itemKind = A.itemKind } = options;
  const on = A.tool === tool && wallExt === A.wallExt && stairKind === A.stairKind && itemKind === A.itemKind;
  return archButton(name, 'tool wide', { sign: picture, text: t(name), on }, () =>
    archToolPick(A, tool, options),
  );
}

function archThickRow(A: ArchSheetState): HTMLElement {
  const selected = () => archSelected(A, 'wall', archLevel(A).walls);
  const picks = ARCH_THICK.map((thickness) =>
    archButton(
      String(thickness),
      '',
      { text: String(thickness), on: thickness === (selected()?.t ?? A.wallT) },
      () => {
        const wall = selected();
        A.wallT = thickness;
        if (wall) archSet(A, () => Object.assign(wall, { t: thickness }));
        else A.redraw();
      },
    ),
  );
  const name = el('span', '', `${t('arch.prop.thick')}, ${t('arch.unit.mm')}`);
  return el('div', 'prop stacked', name, el('div', 'pick small grid', ...picks));
}

function sectionBody(A: ArchSheetState, { key, tools = [], fields = [] }: PlanSection): HTMLElement[] {
  const settings = fields.flatMap((path) => archFields().filter(({ p }) => `${p}.`.startsWith(`${path}.`)));
  const rows = archSetupFields(A, settings);
  for (const row of rows) row.classList.add('stacked');
  const radiatorsLook = { text: t('arch.tool.radAuto'), hint: t('arch.tool.radAuto.hint') };
  const items = Object.keys(ARCH_FURN).filter((kind) => ARCH_FURN[kind]?.group === key);
  return [
    ...archHelpCard(key),
    ...tools.map(([name, tool, options]) => toolButton(A, key, `arch.tool.${name}`, tool, options)),
    ...(key === 'walls' ? [archThickRow(A)] : []),
    ...(key === 'heat'
      ? [archButton('radiators', 'btn small', radiatorsLook, () => archRadiatorsAuto(A))]
      : []),
    ...rows,
    ...items.map((itemKind) => toolButton(A, key, `arch.item.f.${itemKind}`, 'item', { itemKind })),
  ];
}

export function archSectionsFill(A: ArchSheetState): HTMLElement[] {
  const open = ARCH_SECTIONS.find(({ key }) => key === A.stage) ?? ARCH_SECTIONS[0];
  const select = toolButton(A, 'select', 'arch.tool.select', 'select');
  select.append(el('kbd', 'shortcut', 'Esc'));
  select.ariaLabel = null;
  return [archStageMenu(A, open), archLevelBar(A), select, ...archHelpCard('start'), ...sectionBody(A, open)];
}
