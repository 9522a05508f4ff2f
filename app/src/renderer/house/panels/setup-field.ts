// A construction setting as a row, for the Construction tab, the stage panel and the panel beside 3D and facades.
import {
  archGet,
  archPut,
  type ChoiceField,
  type NumberField,
  type SetupField,
} from '../../../shared/house/setup.ts';
import { archFollowFence } from '../../../shared/house/site.ts';
import { ARCH_CUSTOM_MAX, archChoose, archCustomText, archVariant } from '../../../shared/house/variants.ts';
import { archDrawnBathrooms } from '../../../shared/house/water.ts';
import { t } from '../../base/i18n.ts';
import { askInPlace, choiceList } from '../controls.ts';
import { archChoiceOptions, archCustomAdd } from '../names.ts';
import { type ArchSheetState, archSet, archTell } from '../sheet-state.ts';
import { archField, numberField } from './field.ts';

/** No own variant can have this value: one holds no control character. */
const OWN = '\nown';

/** There are no others than those named. */
const DIRECTIONS = ['site.fallDir', 'roof.ridge'];

/** Who tries another roof in one layout would else meet it in the one that was chosen, and only on paper. */
export function archTellLayouts(sheet: ArchSheetState, path: string): void {
  if (sheet.m.alts && !path.startsWith('site.')) archTell(sheet, t('arch.setup.allLayouts'));
}

function choose(sheet: ArchSheetState, path: string, value: string): void {
  archSet(sheet, () => {
    archChoose(sheet.m, path, value);
    archTellLayouts(sheet, path);
  });
}

function archOwnInput(sheet: ArchSheetState, list: Element, path: string): void {
  const accept = (typed: string) => {
    const text = archCustomText(typed);
    if (!text) return sheet.redraw();
    archCustomAdd(path, text);
    choose(sheet, path, text);
  };
  askInPlace(list, { placeholder: t('arch.custom.ph'), maxLength: ARCH_CUSTOM_MAX }, accept, true);
}

function choiceRow(sheet: ArchSheetState, { p }: ChoiceField): HTMLElement {
  const own = DIRECTIONS.includes(p) ? [] : [[OWN, t('arch.custom.add')] as const];
  const choices = [...archChoiceOptions(sheet.m, p), ...own];
  const list: HTMLElement = choiceList(choices, archVariant(sheet.m, p), (value) => {
    if (value === OWN) archOwnInput(sheet, list.parentElement ?? list, p);
    else choose(sheet, p, value);
  });
  return archField(`arch.f.${p}`, 'select', list);
}

function numberRow(sheet: ArchSheetState, field: NumberField): HTMLElement {
  const put = (value: number) => {
    const { w, h } = sheet.m.site;
    archPut(sheet.m, field.p, value);
    archFollowFence(sheet.m, { w, h });
    archTellLayouts(sheet, field.p);
  };
  const [least, most] = field.num;
  // The plan's bathrooms are counted in any case. As a setting they would count in every layout.
  const drawn = field.p === 'build.util.baths' ? archDrawnBathrooms(sheet.m) : least;
  const value = Math.max(drawn, Number(archGet(sheet.m, field.p)));
  return numberField(sheet, `arch.f.${field.p}`, value, [drawn, Math.max(drawn, most)], put, field);
}

/** The rows of those fields whose condition holds. */
export const archSetupFields = (sheet: ArchSheetState, fields: readonly SetupField[]): HTMLElement[] =>
  fields
    .filter(({ when }) => when?.(sheet.m) ?? true)
    .map((field) => ('opt' in field ? choiceRow(sheet, field) : numberRow(sheet, field)));
