// Schemes of a site's sections, and scenarios as tables of transitions. The library offers ready ones of both.
import {
  dsPatternList,
  dsTokens,
  type Fields,
  type Named,
  recordsOf,
  withTextName,
} from '../../../shared/design/document.ts';
import {
  dsAppend,
  dsDrop,
  dsDropToken,
  dsRenameItem,
  ensureList,
  isFreeIn,
} from '../../../shared/design/edits.ts';
import { DS_PAT_COLS } from '../../../shared/design/words.ts';
import { textOf } from '../../../shared/values.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { dsAddBtn, dsAddList } from '../controls/add.ts';
import { dsProse, dsSelect, wordOptions } from '../controls/fields.ts';
import { crossButton, labelled, note, plusButton } from '../controls/parts.ts';
import { dsRow } from '../controls/row.ts';
import { DS_WIRE_KINDS, dsWire, wireKindOf } from '../draw/wire.ts';
import { dsLoadCatalog } from '../library.ts';
import { type PageContext, rebuilding, saving } from '../page-context.ts';
import { dsSection, dsTable } from './section.ts';

/**
 * Each name is both a kind of token in the document and a key of the catalogue's library, so one
 * string picks the ready items and the list that they are added to.
 */
type Section = 'sections' | 'patterns';

const actionsOf = ({ ds }: PageContext, section: Section, item: Named) => ({
  drop: () => dsDropToken(ds, section, item),
  rename: (to: string) => dsRenameItem(ds, section, item, to),
});

/** What the library has and the system hasn't, then an empty one of the person's own. */
const addButton = (ctx: PageContext, section: Section, ownKey: string, own: Named) =>
  dsAddBtn(ctx, async (add) => {
    // A ready item is labelled by its name and usage, while the empty one passes a label of its
    // own.
    const offer = (item: Named, label = `${item.name} · ${textOf(item.usage)}`) => ({
      label,
      pick: add(() => dsAppend(ctx.ds, section, item)),
    });
    // Ready items whose name is already taken in the system are left out. The person's own item
    // skips this filter and stands last in the list.
    const ready = withTextName((await dsLoadCatalog()).library[section]).filter(({ name }) =>
      isFreeIn(ctx.ds, section, name),
    );
    return dsAddList([...ready.map((item) => offer(item)), offer(own, t(ownKey))]);
  });

function schemeRow(ctx: PageContext, scheme: Named): HTMLElement {
  // Draws the wide version first and the phone version second. The kind is read from the scheme on
  // each call, so calling it again after an edit shows the new one.
  const wires = () => [false, true].map((isPhone) => dsWire(ctx.ds, ctx.theme, scheme.scheme, isPhone));
  const pair = el('div', 'ds-wires', ...wires());
  const set = (key: string) =>
    saving(ctx, (value: string) => {
      // The value must be stored before the redraw, because `wires` reads it back from the same
      // object.
      scheme[key] = value;
      pair.replaceChildren(...wires());
    });
  const settings = el(
    'div',
    'ds-settings',
    labelled(
      t('ds.wire.scheme'),
      dsSelect(wordOptions('ds.wire', DS_WIRE_KINDS), wireKindOf(scheme.scheme), set('scheme')),
    ),
    labelled(t('ds.wire.mobile'), dsProse(scheme.mobile, set('mobile'), t('ds.wire.mobilePh'))),
  );
  return dsRow(ctx, scheme, [pair, settings], actionsOf(ctx, 'sections', scheme));
}

export function dsSchemes(ctx: PageContext): HTMLElement | '' {
  const rows = dsTokens(ctx.ds, 'sections').map((scheme) => schemeRow(ctx, scheme));
  // An empty list still gets its section when the page can save, since the add button is the way
  // to the first scheme.
  if (rows.length === 0 && !ctx.save) return '';
  const own = { name: 'S-new', scheme: 'center', usage: '', mobile: '' };
  return dsSection(ctx, 'schemes', [
    dsTable(['name', 'preview', 'glass.settings'], rows),
    addButton(ctx, 'sections', 'ds.wire.own', own),
  ]);
}

/**
 * `from` comes after the blank columns; put before them, it would be wiped by a blank column of
 * the same name.
 */
const emptyStep = (from = ''): Fields => ({
  ...Object.fromEntries(DS_PAT_COLS.map((column) => [column, ''])),
  from,
});

/**
 * Steps are laid out as a flat run of cells, one for each column and one for the cross, so each
 * step must give as many cells as there are heads.
 */
function dsPatternTable(ctx: PageContext, scenario: Named): HTMLElement {
  // A function, so that adding a step looks at the list as it is at the press.
  const steps = () => recordsOf(scenario.steps);
  const cells = steps().flatMap((step) => [
    ...DS_PAT_COLS.map((column) => {
      const cell = dsProse(
        step[column],
        saving(ctx, (text: string) => Object.assign(step, { [column]: text })),
      );
      // The visible column names stand only in the head, so each field carries its own for screen
      // readers.
      cell.firstElementChild?.setAttribute('aria-label', t(`ds.pat.${column}`));
      return cell;
    }),
    crossButton(
      'ds.pat.delStep',
      rebuilding(ctx, () => dsDrop(scenario.steps, step)),
    ),
  ]);
  // The blank head stands over the crosses and keeps the columns aligned.
  const heads = [...DS_PAT_COLS.map((column) => note(t(`ds.pat.${column}`))), note('')];
  // A new step starts where the last one ends: after a step from `idle` to `open`, its `from` is
  // `open`. With no steps yet, there is no state to carry over.
  const addStep = rebuilding(ctx, () =>
    ensureList(scenario, 'steps').push(emptyStep(textOf(steps().at(-1)?.to))),
  );
  return el(
    'div',
    '',
    el('div', 'ds-transitions', ...heads, ...cells),
    addStep ? plusButton('ds.pat.addStep', addStep) : '',
  );
}

export function dsPatterns(ctx: PageContext): HTMLElement | '' {
  const rows = dsPatternList(ctx.ds).map((scenario) =>
    dsRow(ctx, scenario, [dsPatternTable(ctx, scenario)], actionsOf(ctx, 'patterns', scenario)),
  );
  if (rows.length === 0 && !ctx.save) return '';
  // A new scenario comes with one blank step, so its table has a row to fill in at once.
  const own = { name: 'scenario', usage: '', steps: [emptyStep()] };
  return dsSection(ctx, 'patterns', [
    dsTable(['name', 'pat.steps'], rows),
    addButton(ctx, 'patterns', 'ds.pat.own', own),
  ]);
}
