// What the try-on panel holds: the choices in its head, the live sample, and the properties of the chosen kind.
import { dsCmpContrast } from '../../../shared/design/component-look.ts';
import { dsIconList, dsPropCss, dsThemes, dsTokens, type Named } from '../../../shared/design/document.ts';
import { plain, refName, unbraced } from '../../../shared/design/form.ts';
import { dsNewCmp, dsTryFree } from '../../../shared/design/new-components.ts';
import { dsRoleColor, dsThemeName } from '../../../shared/design/roles.ts';
import {
  DS_NEW_KINDS,
  DS_PROPS,
  dsKindOf,
  dsStateGet,
  dsStateOwn,
  dsStateSet,
  dsStatesOf,
  type Prop,
} from '../../../shared/design/states.ts';
import { dsStyleNames } from '../../../shared/design/text-styles.ts';
import { recordOf } from '../../../shared/values.ts';
import { iconButton } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { dsSelect, dsTextField, type Option, refOptions, wordOptions } from '../controls/fields.ts';
import { labelled } from '../controls/parts.ts';
import { dsTokenColor } from '../controls/picker.ts';
import { dsCmpEl, dsContrastBadge, onPage } from '../draw/component.ts';
import { keepFocus } from '../keep-place.ts';
import type { PageContext } from '../page-context.ts';
import { DS_TRY_NUM, dsTryNum } from './try-number.ts';

/**
 * Names of properties with one blank between them; dsTryPanel splits the lists at the blanks, so a
 * doubled blank would make a row without a key.
 */
const TEXT = 'font fontSize fontWeight letterSpacing';
const ALL = `bg text border borderW radius width height padX padY ${TEXT} shadow opacity glass`;

/** The properties of a kind, in their order. Every other kind has a caption and all of them. */
const KIND_PROPS: Readonly<Record<string, string>> = {
  text: `label text ${TEXT} opacity`,
  link: `label text ${TEXT} opacity`,
  icon: 'icon text size stroke bg border borderW radius width height shadow opacity',
  line: 'border borderW size opacity',
  switch: 'bg knob border borderW radius width height shadow opacity',
  checkbox: 'bg text border borderW radius size shadow opacity',
  menu: ALL,
};
/**
 * The size of a line is its length, so it gets a longer slider than the 400 that DS_TRY_NUM gives
 * to any other size.
 */
const LINE_LENGTH = [0, 800, 1, 'px'] as const;

/**
 * What a control needs to act on the chosen component: preview for each step of a movement, set
 * for the value that stays.
 */
interface Fitting {
  readonly ctx: PageContext;
  readonly component: Named;
  /** Draws the sample with a value that isn't written. */
  preview(key: Prop, value: string): void;
  set(key: Prop, value: string): void;
}

/** The caption and the icon stand beside the properties, the same in every state. */
function put(component: Named, state: string, key: Prop, value: string): void {
  // A look belongs to the state that is being tried. An empty caption or icon removes the field
  // instead of storing an empty string.
  if (key !== 'label' && key !== 'icon') dsStateSet(component, state, key, value);
  else if (value) component[key] = value;
  else delete component[key];
}

/**
 * Picks the control by the kind of value: first a number with a range, then a colour, a text
 * style, an icon, a token of the property's section, and at last the free caption. The order
 * matters, as the later cases take what the earlier ones left.
 */
function controlsOf(fitting: Fitting, key: Prop, redraw: () => void): HTMLElement[] {
  const { ctx, component } = fitting;
  const { ds, theme, tryState: state } = ctx;
  // A function and not a value, because set changes the component while the control stays on the
  // page.
  const stored = () => plain(dsStateGet(component, state, key));
  const onLive = (value: string) => fitting.preview(key, value);
  const onSet = (value: string) => fitting.set(key, value);
  // A choice from a list or a colour draws its row anew. Numbers and the caption use onSet alone,
  // so that the field under the cursor isn't replaced.
  const choose = (value: string) => {
    onSet(value);
    redraw();
  };
  // No value means none at all in the normal state, but in another state that it looks as it does
  // in the normal one.
  const none = t(state === 'normal' ? 'ds.none' : 'ds.tryAsNormal');
  const names = (list: readonly string[]) => list.map((name): Option => [name, name]);
  // A stored value that isn't among the options, such as a token since removed, shows as the empty
  // entry.
  const listOf = (options: readonly Option[], current: string) => [
    dsSelect([['', none], ...options], options.some(([value]) => value === current) ? current : '', choose),
  ];
  const range = key === 'size' && dsKindOf(component) === 'line' ? LINE_LENGTH : DS_TRY_NUM[key];
  const section = DS_PROPS[key];
  if (range) {
    const tokens = refOptions(dsTokens(ds, section));
    return dsTryNum({
      range,
      tokens,
      own: stored(),
      shown: () => dsPropCss(ds, stored(), theme),
      onLive,
      onSet,
    });
  }
  if (section === 'color') return dsTokenColor(ctx, stored(), choose, none, onLive);
  if (key === 'font') return listOf(names(dsStyleNames(ds)), unbraced(stored()));
  // The star is only what the list shows while no icon is stored; it isn't written until the
  // person chooses.
  if (key === 'icon')
    return [dsSelect(names(dsIconList(ds).map(({ name }) => name)), plain(component.icon) || 'star', choose)];
  // Braces are taken off and put on again, so that a reference stored with or without them finds
  // its option.
  if (key !== 'label') return listOf(refOptions(dsTokens(ds, section)), `{${unbraced(stored())}}`);
  return [
    dsTextField(plain(component.label) || plain(recordOf(component.props).label), () => true, onSet, onLive),
  ];
}

/**
 * The box with its data-key stays, and fill replaces what is in it. The focus is noted before the
 * old controls go and given back once the new ones stand.
 */
function propRow(fitting: Fitting, key: Prop): HTMLElement {
  const box = el('div', 'ds-try-prop');
  box.dataset.key = key;
  const fill = () => {
    const restoreFocus = keepFocus(box, '.prop');
    box.replaceChildren(labelled(t(`ds.prop.${key}`), ...controlsOf(fitting, key, fill)));
    restoreFocus();
  };
  fill();
  return box;
}

function headOf(ctx: PageContext, component: Named, free: readonly Named[]): HTMLElement {
  const { ds } = ctx;
  // Each choice in the head is written to the page's context first, and the rebuild then draws
  // from there.
  const change = (choice: Partial<PageContext>) => Object.assign(ctx, choice).rebuild();
  // No name has braces, so they mark the kind of a new component.
  const pick = (value: string) => {
    const kind = refName(value);
    // With the new component added and its name taken, the document is saved before the rebuild; a
    // component that exists already is only chosen, and nothing is saved.
    const trySel = kind ? dsNewCmp(ds, kind).name : value;
    if (kind) ctx.save?.();
    change({ trySel });
  };
  const groups = [
    {
      title: t('ds.components'),
      options: dsTokens(ds, 'components').map(({ name }): Option => [name, name]),
    },
    { title: t('ds.tryFree'), options: free.map(({ name, kind }): Option => [name, t(`ds.kind.${kind}`)]) },
    {
      title: t('ds.tryNew'),
      options: (ctx.save ? DS_NEW_KINDS : []).map(
        (kind): Option => [`{${kind}}`, `+ ${t(`ds.kind.${kind}`)}`],
      ),
    },
  ];
  const states = wordOptions('ds.state', dsStatesOf(dsKindOf(component)));
  // The list of themes appears only from two on, as with one there is nothing to choose.
  const themes = dsThemes(ds).map((theme): Option => [theme.id, dsThemeName(theme)]);
  return el(
    'div',
    'ds-try-head',
    el('i', 'ds-grip'),
    dsSelect(groups, component.name, pick, t('ds.tryWhat')),
    dsSelect(states, ctx.tryState, (tryState) => change({ tryState }), t('ds.tryState')),
    themes.length > 1 ? dsSelect(themes, ctx.theme, (theme) => change({ theme }), t('ds.theme')) : '',
    el('span', 'spacer'),
    iconButton('close', t('ds.tryClose'), () => change({ tryOpen: false })),
  );
}

/** When the chosen component is gone, the first one takes its place. */
export function dsTryPanel(ctx: PageContext): HTMLElement {
  const { ds, theme } = ctx;
  // Made once and kept in the context. A new list at each rebuild would lose what the person has
  // tried on the free components, which aren't saved.
  ctx.tryFree ??= dsTryFree(ds);
  const free = ctx.tryFree;
  const choices = [...dsTokens(ds, 'components'), ...free];
  const component = (choices.find(({ name }) => name === ctx.trySel) ?? choices[0]) as Named;
  const kind = dsKindOf(component);
  // The state chosen before may not exist for this kind, and then the normal one is shown.
  const state = dsStatesOf(kind).includes(ctx.tryState) ? ctx.tryState : 'normal';
  // Written back before the rows and the head are built, because both read the state from the
  // context and not from here.
  Object.assign(ctx, { trySel: component.name, tryState: state });
  const stage = el('div', 'ds-try-stage');
  const draw = (shown = component) => {
    const ratio =
      kind === 'icon' ? undefined : dsCmpContrast(ds, shown, state, theme, dsRoleColor(ds, 'text', theme));
    const sample = dsCmpEl(ds, shown, state, theme);
    sample.classList.add('ds-try-sample');
    onPage(stage, ds, theme).replaceChildren(sample, dsContrastBadge(ratio));
  };
  // Compared as an object and not by name, so this works only with the very list kept in the
  // context.
  const isFree = free.includes(component);
  const fitting: Fitting = {
    ctx,
    component,
    preview(key, value) {
      // The copies reach as deep as put writes: the component, its props and the values of this
      // state. A trial therefore changes the copy alone, and the next plain draw shows the stored
      // look again.
      const tried = {
        ...component,
        props: { ...recordOf(component.props) },
        states: { [state]: { ...dsStateOwn(component, state) } },
      };
      put(tried, state, key, value);
      draw(tried);
    },
    set(key, value) {
      put(component, state, key, value);
      // A free component changes only in memory, a component of the system is saved with every
      // set.
      if (!isFree) ctx.save?.();
      draw();
    },
  };
  // A line gets four rows. A kind without an entry gets the caption and all the rest; the menu has
  // its own entry just to leave the caption out.
  const keys = (KIND_PROPS[kind] ?? `label ${ALL}`).split(' ') as Prop[];
  const props = el('fieldset', 'ds-try-props', ...keys.map((key) => propRow(fitting, key)));
  // A system that can't be saved shows its values but takes none. The free components can still be
  // tried.
  props.disabled = !isFree && !ctx.save;
  // The component may have been deleted from the page meanwhile.
  ctx.followers.push(() =>
    isFree || dsTokens(ds, 'components').includes(component) ? draw() : ctx.rebuild(),
  );
  draw();
  return el('div', 'ds-try', headOf(ctx, component, free), stage, props);
}
