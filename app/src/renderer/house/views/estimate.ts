// The Estimate tab: quantities by stage, with prices that can be typed.
import {
  ARCH_EST_FT,
  archEstimate,
  type EstimateRow,
  type EstimateStage,
  type HouseEstimate,
} from '../../../shared/house/estimate/estimate.ts';
import { archLeftOut } from '../../../shared/house/estimate/measure.ts';
import { roundTo } from '../../../shared/house/geometry.ts';
import { ARCH_CURRENCY, ARCH_PRICE_MAX } from '../../../shared/house/model.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { archAsk } from '../ask.ts';
import { archButton, sideNote, textInput } from '../controls.ts';
import { archRowTexts, archStageSum, archStageTitle } from '../names.ts';
import { archField, archParse, refuseNumber, withoutThousands } from '../panels/field.ts';
import { keyed, refill } from '../refill.ts';
import { type ArchSheetState, type ArchView, archSet } from '../sheet-state.ts';
import { type ArchShow, archLevelName, archMoney, archNumber } from '../show.ts';

/**
 * The order must match the cells in archEstimateRow. Each key also picks the heading's text, and
 * each value is the heading's class.
 */
const COLUMNS = { item: '', unit: '', qty: 'figure', price: 'figure', sum: 'figure', note: '' };

/**
 * `area` comes in square metres; feet are shown whole, metres with one decimal.
 */
const archEstArea = ({ unit }: ArchShow, area: number): string =>
  unit === 'ft'
    ? `${archNumber(area * ARCH_EST_FT.m2.k, 0)} ${t('arch.unit.ft2')}`
    : `${archNumber(area, 1)} ${t('arch.unit.m2')}`;

/** `k` is shown units in one unit of the file, in which every price is kept. */
function setPrice(sheet: ArchSheetState, code: string, k: number, text: string): void {
  // The limit is converted to the shown unit, as the person types in that. With `k` at 10, a typed
  // 5 is stored as 50, and the most that can be typed is a tenth of the stored maximum.
  const most = ARCH_PRICE_MAX / k;
  const plain = withoutThousands(text.replace(sheet.m.currency, '')).trim();
  const typed = archParse(plain, 0, most);
  // A refused text leaves the model as it was.
  if (typed === undefined) {
    refuseNumber(sheet, 0, most, sheet.m.currency);
    return;
  }
  archSet(sheet, () => {
    // The test is on the text and not on the number, so a typed 0 is not taken for an emptied
    // field. Emptying removes the whole entry, its note included.
    if (plain) sheet.m.prices[code] = { price: roundTo(typed * k, 2), note: t('arch.est.manual') };
    else delete sheet.m.prices[code];
  });
}

/**
 * The price shown and the `k` given to setPrice come from the same archRowTexts call, so what is
 * typed is converted back by the factor that belongs to the shown unit.
 */
function archEstimateRow(sheet: ArchSheetState, row: EstimateRow): HTMLElement {
  const { name, unit, qty, sum, price, k } = archRowTexts(sheet.m, sheet.show, row);
  const input = textInput(String(price ?? ''), (text) => setPrice(sheet, row.key, k, text));
  Object.assign(input, {
    inputMode: 'decimal',
    placeholder: t('arch.est.noPrice'),
    ariaLabel: `${t('arch.est.price')}: ${name}`,
  });
  const cells = [
    el('td', '', name),
    el('td', 'side-note', unit),
    el('td', 'figure', qty),
    el('td', '', el('span', 'field num', input)),
    el('td', 'figure', sum),
    Object.assign(el('td', 'side-note', el('span', 'brief', row.note)), { title: row.note }),
  ];
  // The row's key is also the code under which setPrice stores its price.
  return keyed(el('tr', row.work ? 'is-work' : '', ...cells), row.key);
}

function stageRows(
  sheet: ArchSheetState,
  { stage, off, rows, total, missing }: EstimateStage,
  index: number,
): HTMLElement[] {
  // An empty list lets flatMap in `table` drop the stage, while `index` still counts it: hiding
  // the second stage leaves the third with index 2.
  if (off || rows.length === 0) return [];
  // The title spans item, unit, quantity and price, which puts the subtotal under the sums and the
  // count of missing prices under the notes.
  const head = el(
    'tr',
    'subtotal',
    Object.assign(el('th', '', archStageTitle(stage, index)), { colSpan: 4 }),
    el('td', 'figure', archStageSum(total, sheet.m.currency)),
    el('td', 'missing', missing ? t('arch.est.stageMissing', { n: missing }) : ''),
  );
  return [keyed(el('tbody', '', head, ...rows.map((row) => archEstimateRow(sheet, row))), stage)];
}

function table(sheet: ArchSheetState, { stages, total, missing }: HouseEstimate): HTMLElement {
  const heads = Object.entries(COLUMNS).map(([column, look]) => el('th', look, t(`arch.est.${column}`)));
  const unpriced = el('span', 'missing', missing ? ` · ${t('arch.est.missing', { n: missing })}` : '');
  const sum = el('td', 'figure', t('arch.est.total', { sum: archMoney(total, sheet.m.currency) }), unpriced);
  // The total takes the full width, following the number of columns.
  sum.colSpan = heads.length;
  const bodies = stages.flatMap((stage, index) => stageRows(sheet, stage, index));
  return el(
    'table',
    'data-table',
    el('thead', '', el('tr', '', ...heads)),
    ...bodies,
    el('tfoot', '', el('tr', '', sum)),
  );
}

/** What one must know beside the total, also on paper. */
export function archEstimateNotes(
  { m, show }: Pick<ArchSheetState, 'm' | 'show'>,
  { stages, total, works, area }: HouseEstimate,
): string[] {
  // Materials are what remains of the total without the works: of 100000 with 40000 for works,
  // 60000.
  const split = {
    mat: archMoney(total - works, m.currency),
    work: archMoney(works, m.currency),
    area: archEstArea(show, area),
  };
  const off = stages.filter((stage) => stage.off).map(({ stage }) => t(`arch.stage.${stage}`));
  // A level with nothing left out gives an empty list, which flatMap drops, so only levels with
  // such an area are named.
  const inNoRoom = m.levels.flatMap((level, lv) => {
    const area = archLeftOut(level);
    return area ? `${archLevelName(level, lv)} — ${archEstArea(show, area)}` : [];
  });
  const texts = [
    t('arch.est.split', split),
    inNoRoom.length > 0 ? t('arch.est.noRoom', { list: inNoRoom.join(', ') }) : '',
    off.length > 0 ? t('arch.est.off', { list: off.join(', ') }) : '',
    t('arch.est.disclaimer'),
  ];
  // Notes that do not apply are empty strings at this point and go.
  return texts.filter(Boolean);
}

function topRow(sheet: ArchSheetState): HTMLElement[] {
  // The text is trimmed, cut to `most` characters, and replaced by `usual` if nothing is left: a
  // cleared currency returns to ARCH_CURRENCY, while a region may stay empty.
  const field = (key: 'region' | 'currency', most: number, usual: string) => {
    const store = (text: string) =>
      archSet(sheet, () => Object.assign(sheet.m, { [key]: text.trim().slice(0, most) || usual }));
    return archField(`arch.est.${key}`, `arch-${key}`, textInput(sheet.m[key], store));
  };
  const askLook = { text: t('arch.est.ask'), hint: t('mdoc.askHint') };
  return [
    field('region', 80, ''),
    field('currency', 8, ARCH_CURRENCY),
    el('span', 'spacer'),
    archButton('ask', 'btn small primary', askLook, () => archAsk(sheet, 'prices')),
  ];
}

/** As in any table of figures; what is typed next would otherwise be added to the price that was just entered. */
function nextPrice(body: HTMLElement, { key, isComposing, target }: KeyboardEvent): void {
  // While an input method is composing, Enter confirms the characters and must not leave the
  // field.
  if (key !== 'Enter' || isComposing) return;
  // Looked up at each key press, since a redraw may have changed the rows. The order is that of
  // the page, across stages; after the last price there is no next one and the focus stays.
  const prices = [...body.querySelectorAll('input')];
  const next = prices[prices.indexOf(target as HTMLInputElement) + 1];
  next?.focus();
  next?.select();
}

export const archEstimateView: ArchView = (sheet) => {
  const top = el('div', 'pane-head');
  const body = el('div', 'pane-body');
  // On the body, which outlasts the rows that are refilled in it.
  body.addEventListener('keydown', (event) => nextPrice(body, event));
  return {
    root: el('div', 'pane arch-estimate', top, body),
    redraw() {
      // Worked out once per redraw, so that the table and the notes below it speak of the same
      // figures.
      const estimate = archEstimate(sheet.m);
      refill(top, topRow(sheet));
      refill(body, [
        table(sheet, estimate),
        ...archEstimateNotes(sheet, estimate).map((text) => sideNote(text)),
      ]);
    },
  };
};
