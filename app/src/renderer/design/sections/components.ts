// Every component in every state of its kind, its passport, and the catalogue of ready ones.
import { dsCmpContrast } from '../../../shared/design/component-look.ts';
import { dsTokens, type Named, recordsOf } from '../../../shared/design/document.ts';
import { dsDropToken, dsRenameItem, ensureRecord } from '../../../shared/design/edits.ts';
import { dsCatalogAdd } from '../../../shared/design/new-components.ts';
import { dsKindOf, dsStatesOf } from '../../../shared/design/states.ts';
import { DS_PASS_STATUS, DS_PASSPORT } from '../../../shared/design/words.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { type Adding, dsAddBtn, dsAddGroups } from '../controls/add.ts';
import { dsProse, dsSelect, wordOptions } from '../controls/fields.ts';
import { labelled, note, pressed } from '../controls/parts.ts';
import { dsRow } from '../controls/row.ts';
import { dsCmpEl, dsContrastBadge, onPage } from '../draw/component.ts';
import { dsLoadCatalog } from '../library.ts';
import { following, type PageContext, saving } from '../page-context.ts';
import { dsSection, dsTable } from './section.ts';

/** The names of the components whose description is unfolded, for the life of the window. */
const openPassports = new Set<string>();

/**
 * The fields of a component's description. One without a status shows 'beta', but that is only
 * displayed: nothing is stored until a choice is made.
 */
function dsPassport(ctx: PageContext, component: Named): HTMLElement {
  const passport = recordOf(component.passport);
  // Makes the setter for one key. The record is created on the first change, not when the passport
  // is shown, and an emptied field removes its key, so no blank entries are stored.
  const set = (key: string) =>
    saving(ctx, (value: string) => {
      const own = ensureRecord(component, 'passport');
      if (value) own[key] = value;
      else delete own[key];
    });
  const statuses = wordOptions('ds.pass.status', DS_PASS_STATUS);
  return el(
    'div',
    'ds-passport',
    labelled(t('ds.pass.status'), dsSelect(statuses, textOf(passport.status) || 'beta', set('status'))),
    ...DS_PASSPORT.map((key) =>
      labelled(t(`ds.pass.${key}`), dsProse(passport[key], set(key), t(`ds.pass.ph.${key}`))),
    ),
  );
}

/**
 * The button folds and unfolds the passport in box without a rebuild. What is open is kept by name
 * in openPassports, so it is still open after the page is drawn anew.
 */
function passportButton(ctx: PageContext, component: Named, box: HTMLElement): HTMLElement {
  const paint = () => {
    const isOpen = openPassports.has(component.name);
    // The fields are made from the component at each unfolding, so they show its present values;
    // folding empties the box.
    box.replaceChildren(...(isOpen ? [dsPassport(ctx, component)] : []));
    return pressed(made, isOpen);
  };
  const toggle = () => {
    // delete tells whether the name was there: if so it is now gone and the passport folds,
    // otherwise it is added.
    if (!openPassports.delete(component.name)) openPassports.add(component.name);
    paint();
  };
  const made: HTMLElement = button('btn small quiet ds-pass-btn', toggle, t('ds.passport'));
  // The first paint has to wait until made exists, since it marks that button and returns it.
  return paint();
}

/**
 * Only notes the choice on ctx; the panel changes when the caller rebuilds.
 */
const tryOn = (ctx: PageContext, { name }: Named) => Object.assign(ctx, { trySel: name, tryOpen: true });

function componentRow(ctx: PageContext, component: Named): HTMLElement {
  // Reading the theme once is enough, as a switch of theme rebuilds the page and with it this row.
  const { ds, theme } = ctx;
  const cellOf = (state: string) =>
    el('div', 'ds-state', el('div', '', dsCmpEl(ds, component, state, theme)), note(t(`ds.state.${state}`)));
  // The states and the contrast badge are followers: they are redrawn after an edit without a
  // rebuild. The passport stays outside them, because a redraw would take the focus from a field
  // being typed in.
  const strip = following(ctx, el('div', ''), () => [
    onPage(el('div', 'ds-strip', ...dsStatesOf(dsKindOf(component)).map(cellOf)), ds, theme),
  ]);
  // The contrast is measured in the 'normal' state only, in the theme on show.
  const badge = following(ctx, el('span', ''), () => [
    dsContrastBadge(dsCmpContrast(ds, component, 'normal', theme)),
  ]);
  const tryButton = button(
    'btn small quiet ds-try-btn',
    () => tryOn(ctx, component).rebuild(),
    t('ds.tryThis'),
  );
  const passport = el('div', 'ds-pass-box');
  const tools = el('div', 'ds-cmp-tools', badge, tryButton, passportButton(ctx, component, passport));
  return dsRow(ctx, component, [tools, el('div', '', strip, passport)], {
    drop: () => dsDropToken(ds, 'components', component),
    rename(to) {
      // Compared before the rename, while component.name is still the old one. The try-on panel
      // then moves to the new name, but only if the rename went through; otherwise it keeps the
      // old.
      const isTried = ctx.trySel === component.name;
      const isDone = dsRenameItem(ds, 'components', component, to);
      if (isDone && isTried) ctx.trySel = to;
      return isDone;
    },
  });
}

/** A component from the catalogue opens in the try-on panel at once. */
async function catalogue(ctx: PageContext, add: Adding): Promise<Node[]> {
  // The catalogue is loaded once and shared. After a failed load it is an empty object, so groups
  // and items are both undefined here.
  const { groups, items } = (await dsLoadCatalog()).catalog;
  // Items are matched to a group by its exact value, so one whose group isn't in groups is not
  // offered.
  const itemsOf = (group: unknown) =>
    recordsOf(items)
      .filter((item) => item.group === group)
      .map((item) => ({
        label: textOf(item.title),
        words: textOf(item.id),
        hint: t(`ds.kind.${dsKindOf(item)}`),
        pick: add(() => tryOn(ctx, dsCatalogAdd(ctx.ds, item))),
      }));
  return dsAddGroups(listOf(groups).map((group) => [textOf(group), itemsOf(group)]));
}

export function dsComponents(ctx: PageContext): HTMLElement | '' {
  const rows = dsTokens(ctx.ds, 'components').map((component) => componentRow(ctx, component));
  // An editable page keeps the section when it is empty, as the button for adding the first
  // component is in it.
  if (rows.length === 0 && !ctx.save) return '';
  return dsSection(ctx, 'components', [
    dsTable(['name', 'states'], rows),
    dsAddBtn(ctx, (add) => catalogue(ctx, add)),
  ]);
}
