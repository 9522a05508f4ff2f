// The Construction tab: a card for each stage of building.
import { archEstimate, type EstimateStage } from '../../../shared/house/estimate/estimate.ts';
import { ARCH_SETUP } from '../../../shared/house/setup.ts';
import { ARCH_LIFT_SEEN, archSiteGap, archUnderHouse } from '../../../shared/house/site.ts';
import { el } from '../../base/el.ts';
import { makeSwitch } from '../../base/elements.ts';
import { t } from '../../base/i18n.ts';
import { sideNote } from '../controls.ts';
import { archRowTexts, archStageTitle, NO_FIGURE } from '../names.ts';
import { archSetupFields, archTellLayouts } from '../panels/setup-field.ts';
import { keyed, refill } from '../refill.ts';
import { type ArchSheetState, type ArchView, archSet } from '../sheet-state.ts';
import { archFmtLen, archMoney, archNumber } from '../show.ts';

function archSiteNote({ m: house, show }: ArchSheetState): HTMLElement {
  // Metres with two decimals, whatever metric unit is chosen: 1250 mm is given as 1.25.
  const length = (mm: number) =>
    show.unit === 'ft' ? archFmtLen(show, mm) : `${archNumber(mm / 1000, 2)} ${t('arch.unit.m')}`;
  // A distance that is not finite gets the sign for no figure, and a negative one is shown as 0.
  const metres = (mm: number) => (Number.isFinite(mm) ? length(Math.max(0, mm)) : NO_FIGURE);
  const gap = archSiteGap(house);
  const { setback } = house.site;
  const { drop, lift } = archUnderHouse(house);
  const lifted = lift < ARCH_LIFT_SEEN ? '' : ` ${t('arch.site.lifted', { by: metres(lift) })}`;
  const text = t('arch.site.info', { drop: metres(drop), gap: metres(gap) }) + lifted;
  // The comparison takes the raw gap and not the shown one, so an infinite gap is never too close.
  return gap < setback
    ? sideNote(`${text} ${t('arch.site.tooClose', { need: metres(setback) })}`, 'is-bad')
    : sideNote(text);
}

function stageCard(
  sheet: ArchSheetState,
  { stage, off, rows, total }: EstimateStage,
  index: number,
): HTMLElement {
  // `isCounted` is the switch's new position, the reverse of being listed in `build.off`.
  const count = (isCounted: boolean) =>
    archSet(sheet, () => {
      // The stage is taken out first in either case, so switching it off cannot list it twice.
      const others = sheet.m.build.off.filter((name) => name !== stage);
      sheet.m.build.off = isCounted ? others : [...others, stage];
      // Told within the same archSet call, after the list has its new value.
      archTellLayouts(sheet, 'build.off');
    });
  const head = el(
    'header',
    '',
    el('h2', 'pane-title cut', archStageTitle(stage, index)),
    el('span', 'job-price', total ? archMoney(total, sheet.m.currency) : ''),
    el('label', 'arch-counted side-note', t('arch.setup.inEstimate'), makeSwitch(!off, count)),
  );
  head.querySelector('input')?.setAttribute('aria-label', t('arch.setup.inEstimate'));
  // Works are left out; the quantities and units are worded by archRowTexts, as in the estimate's
  // table.
  const materials = rows
    .filter(({ work }) => !work)
    .map((row) => archRowTexts(sheet.m, sheet.show, row))
    .map(({ name, qty, unit }) => `${name} — ${qty} ${unit}`);
  // A stage that is off keeps its card and fields and only looks different, whereas the estimate's
  // table drops it. Otherwise there would be no switch to bring it back.
  const card = el(
    'section',
    off ? 'arch-card is-off' : 'arch-card',
    head,
    ...archSetupFields(sheet, ARCH_SETUP[stage]),
  );
  if (stage === 'site') card.append(archSiteNote(sheet));
  if (materials.length > 0) card.append(sideNote(materials.join(' · '), 'arch-materials'));
  return keyed(card, stage);
}

export const archSetupView: ArchView = (sheet) => {
  const cards = el('div', 'arch-cards');
  return {
    root: el('div', 'pane', el('div', 'pane-body arch-page', sideNote(t('arch.setup.lead')), cards)),
    // The cards are made from a new estimate at each redraw, so prices and materials follow a
    // change in any field. All stages are mapped, those that are off too, which keeps the
    // numbering equal to the estimate's.
    redraw: () =>
      refill(
        cards,
        archEstimate(sheet.m).stages.map((stage, index) => stageCard(sheet, stage, index)),
      ),
  };
};
