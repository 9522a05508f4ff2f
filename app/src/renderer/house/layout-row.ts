// The layouts of a house, in the sheet's head: choose, rename, remove, add.
import { archBox, archInPoly, cornersOf, middleOf } from '../../shared/house/geometry.ts';
import { archLayoutAdd, archLayoutDrop, archLayoutName, archLayoutPick } from '../../shared/house/layouts.ts';
import { ARCH_MAX } from '../../shared/house/model.ts';
import { named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t, uiLocale } from '../base/i18n.ts';
import { archButton, askInPlace, type Choice, choiceList } from './controls.ts';
import { numbered } from './names.ts';
import { type ArchSheetState, archLevel, archOpenLevel, archSave, archSaveTold } from './sheet-state.ts';

/**
 * The key of the open layout. The waiting layouts have their index as key, from 0 up, so -1 meets
 * none of them.
 */
const OPEN = '-1';
const openName = (sheet: ArchSheetState) => archLayoutName(sheet.m, numbered);

/** `change` answers the words for it. To open another layout needs none: that is looking, not drawing. */
function archLayoutChange(sheet: ArchSheetState, change: () => string | undefined): void {
  // Measured before `change` runs, because afterwards `archLevel` answers with a level of the
  // layout that has been opened.
  const before = archBox(archLevel(sheet));
  const toast = change();
  archOpenLevel(sheet, 0);
  // The view stays when the middle of the new box lies within the old box, or when the new level
  // has no box. It goes when only the new level has one.
  const now = archBox(archLevel(sheet));
  // The other house may stand elsewhere on the plot.
  if (now && !(before && archInPoly(cornersOf(before), middleOf(now)))) sheet.view = undefined;
  // The name is read after the change, so the message names the layout that is open now. 'added',
  // for one, picks the words under arch.layout.added.
  if (toast) archSaveTold(sheet, t(`arch.layout.${toast}`, { name: openName(sheet) }));
  else archSave(sheet, true);
}

/** `index` is its place among the layouts that wait. */
export const archLayoutOpen = (sheet: ArchSheetState, index: number): void =>
  archLayoutChange(sheet, () => void archLayoutPick(sheet.m, index, numbered));

/**
 * The list is found through the button's parent, so the button has to stand beside the `.select`
 * field, as `archLayoutRow` places them. An empty or unchanged name saves nothing and only redraws
 * the row.
 */
function archLayoutRename(sheet: ArchSheetState, opener: HTMLElement): void {
  const list = opener.parentElement?.querySelector('.select');
  if (!list) return;
  askInPlace(list, { value: openName(sheet), maxLength: 40 }, (text) => {
    const name = text.trim();
    if (!name || name === openName(sheet)) return sheet.redraw();
    sheet.m.layoutName = name;
    archSave(sheet);
  });
}

export function archLayoutRow(sheet: ArchSheetState): HTMLElement[] {
  // A waiting layout without a name is numbered from 2: index 0 shows as 2, index 1 as 3.
  const waiting = (sheet.m.alts ?? []).map(
    ({ name }, index): Choice => [String(index), name || numbered(index + 2)],
  );
  const layouts = [[OPEN, openName(sheet)] as const, ...waiting];
  // Sorted by the shown names, with 2 before 10. Each key moves with its name and still holds the
  // index from before the sort, which `archLayoutOpen` needs.
  layouts.sort((one, other) => one[1].localeCompare(other[1], uiLocale(), { numeric: true }));
  const list = choiceList(layouts, OPEN, (index) => archLayoutOpen(sheet, Number(index)));
  const removeHint = t(waiting.length > 0 ? 'arch.layout.del' : 'arch.layout.clear');
  const addLook = {
    sign: 'plus',
    text: t('arch.layout.add'),
    hint: t('arch.layout.addHint'),
  } as const;
  const add = archButton('add', 'btn small quiet', addLook, () => {
    archLayoutChange(sheet, () => {
      archLayoutAdd(sheet.m, numbered);
      return 'added';
    });
  });
  return [
    el('span', 'field select small', named(list, t('arch.layout.hint'))),
    archButton('rename', 'iconbtn', { sign: 'rename', hint: t('arch.layout.rename') }, (made) =>
      archLayoutRename(sheet, made),
    ),
    archButton('remove', 'iconbtn', { sign: 'del', hint: removeHint }, () =>
      archLayoutChange(sheet, () => archLayoutDrop(sheet.m)),
    ),
    ...(waiting.length < ARCH_MAX.alts ? [add] : []),
  ];
}
