// The layouts of a house, in the sheet's head: choose, rename, remove, add.
import { archLayoutAdd, archLayoutDrop, archLayoutName, archLayoutPick } from '../../shared/house/layouts.ts';
import { ARCH_MAX } from '../../shared/house/model.ts';
import { named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t, uiLocale } from '../base/i18n.ts';
import { archButton, askInPlace, type Choice, choiceList } from './controls.ts';
import { type ArchSheetState, archOpenLevel, archSave, archTell } from './sheet-state.ts';

const OPEN = '-1';
const numbered = (n: number) => t('arch.layout.n', { n });
const openName = (A: ArchSheetState) => archLayoutName(A.m, numbered);

function archLayoutShown(A: ArchSheetState, toast?: string): void {
  archOpenLevel(A, 0);
  if (archSave(A) && toast) archTell(A, t(`arch.layout.${toast}`, { name: openName(A) }));
}

function archLayoutRename(A: ArchSheetState, opener: HTMLElement): void {
  const list = opener.parentElement?.querySelector('.select');
  if (!list) return;
  askInPlace(list, { value: openName(A), maxLength: 40 }, (text) => {
    const name = text.trim();
    if (!name || name === openName(A)) return A.redraw();
    A.m.layoutName = name;
    archSave(A);
  });
}

export function archLayoutRow(A: ArchSheetState): HTMLElement[] {
  const waiting = (A.m.alts ?? []).map(
    ({ name }, index): Choice => [String(index), name || numbered(index + 2)],
  );
  const layouts = [[OPEN, openName(A)] as const, ...waiting];
  layouts.sort((one, other) => one[1].localeCompare(other[1], uiLocale(), { numeric: true }));
  const list = choiceList(layouts, OPEN, (index) => {
    archLayoutPick(A.m, Number(index), numbered);
    archLayoutShown(A);
  });
  const removeHint = t(waiting.length > 0 ? 'arch.layout.del' : 'arch.layout.clear');
  const addLook = {
    sign: 'plus',
    text: t(`arch.layout.add.${A.tab}`),
    hint: t('arch.layout.addHint'),
  } as const;
  const add = archButton('add', 'btn small quiet', addLook, () => {
    archLayoutAdd(A.m, numbered);
    archLayoutShown(A, 'added');
  });
  return [
    el('span', 'field select small', named(list, t('arch.layout.hint'))),
    archButton('rename', 'iconbtn', { sign: 'rename', hint: t('arch.layout.rename') }, (made) =>
      archLayoutRename(A, made),
    ),
    archButton('remove', 'iconbtn', { sign: 'del', hint: removeHint }, () =>
      archLayoutShown(A, archLayoutDrop(A.m)),
    ),
    ...(waiting.length < ARCH_MAX.alts ? [add] : []),
  ];
}
