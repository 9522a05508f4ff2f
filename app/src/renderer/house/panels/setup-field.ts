// A construction setting as a row, for the Construction tab, the stage panel and the panel beside 3D and facades.
import { archGet, archPut, type ChoiceField, type SetupField } from '../../../shared/house/setup.ts';
import { ARCH_CUSTOM_MAX, archChoose, archCustomText, archVariant } from '../../../shared/house/variants.ts';
import { t } from '../../base/i18n.ts';
import { askInPlace, choiceList } from '../controls.ts';
import { archChoiceOptions, archCustomAdd } from '../names.ts';
import { type ArchSheetState, archSet } from '../sheet-state.ts';
import { archField, numberField } from './field.ts';

/** No own variant can have this value: one holds no control character. */
const OWN = '\nown';

function archOwnInput(A: ArchSheetState, list: Element, path: string): void {
  const accept = (typed: string) => {
    const text = archCustomText(typed);
    if (!text) return A.redraw();
    archCustomAdd(path, text);
    archSet(A, () => archChoose(A.m, path, text));
  };
  askInPlace(list, { placeholder: t('arch.custom.ph'), maxLength: ARCH_CUSTOM_MAX }, accept, true);
}

function choiceRow(A: ArchSheetState, { p }: ChoiceField): HTMLElement {
  const choices = [...archChoiceOptions(A.m, p), [OWN, t('arch.custom.add')] as const];
  const list: HTMLElement = choiceList(choices, archVariant(A.m, p), (value) => {
    if (value === OWN) archOwnInput(A, list.parentElement ?? list, p);
    else archSet(A, () => archChoose(A.m, p, value));
  });
  return archField(`arch.f.${p}`, 'select', list);
}

/** The rows of those fields whose condition holds. */
export const archSetupFields = (A: ArchSheetState, fields: readonly SetupField[]): HTMLElement[] =>
  fields
    .filter(({ when }) => when?.(A.m) ?? true)
    .map((field) => {
      if ('opt' in field) return choiceRow(A, field);
      const put = (value: number) => archPut(A.m, field.p, value);
      return numberField(A, `arch.f.${field.p}`, Number(archGet(A.m, field.p)), field.num, put, field);
    });
