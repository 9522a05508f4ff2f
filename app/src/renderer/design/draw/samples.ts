// What "Try on" shows under a section's head: pieces of a product, made of this very system.
import { dsComponentList, dsPropCss, dsTokens } from '../../../shared/design/document.ts';
import { dsPx, plain } from '../../../shared/design/form.ts';
import { dsRoleColor } from '../../../shared/design/roles.ts';
import { dsFontCss, dsTextStyles, dsTypeStyle } from '../../../shared/design/text-styles.ts';
import { textOf } from '../../../shared/values.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { note, styled } from '../controls/parts.ts';
import type { PageContext } from '../page-context.ts';
import { dsCmpEl, onPage } from './component.ts';
import { dsWire } from './wire.ts';

const WIDTHS = [320, 375, 768, 1440];

/** A place takes the first component of one of its names, else the first of its kind. */
type Place = readonly [kind: string, names: string, state?: string];

/**
 * Each inner list is one row of the screen. Names are separated by spaces, and a place without a
 * state is drawn as normal. The switch stands twice to show it both off and on.
 */
const SCREEN: readonly (readonly Place[])[] = [
  [['input', 'text-input input']],
  [
    ['button', 'button-primary button-main'],
    ['button', 'button-secondary button'],
    ['button', 'button-ghost'],
    ['button', 'button-danger'],
  ],
  [
    ['switch', 'switch'],
    ['switch', 'switch', 'selected'],
    ['checkbox', 'checkbox'],
    ['badge', 'badge'],
    ['link', 'link'],
    ['tab', 'tab', 'selected'],
  ],
  [['toast', 'error-message inline-message toast']],
];

/**
 * Builds a small form from the system's own components and text styles. It adapts to what the
 * system has: places that find no component vanish, and so do rows left with none.
 */
export function dsMiniScreen({ ds, theme }: PageContext): HTMLElement {
  const line = (key: string, names: readonly string[], color = '') => {
    // The first name that has a style wins, with the translated name as the last resort. If none
    // has, the line keeps the inherited font.
    const style = names.map((name) => dsTypeStyle(ds, name)).find(Boolean);
    return styled(el('div', '', t(key)), { ...(style && dsFontCss(ds, style)), color });
  };
  const components = dsComponentList(ds);
  const draw = ([kind, names, state = 'normal']: Place) => {
    // The search runs through the components, so their order in the document decides between
    // several names, not the order in the place. If no name fits, the first of the kind is taken:
    // without a "button-ghost", that place repeats the system's first button.
    const component =
      components.find(({ name }) => names.split(' ').includes(name)) ??
      components.find((each) => each.kind === kind);
    // The empty list disappears in flatMap, so a missing component leaves no gap in its row.
    return component ? dsCmpEl(ds, component, state, theme) : [];
  };
  const rows = SCREEN.map((places) => places.flatMap(draw)).filter((row) => row.length > 0);
  const card = el(
    'div',
    'ds-mini-card',
    line('ds.mini.title', ['H4', 'H3', t('ds.miniHeadStyle')]),
    line('ds.mini.body', ['Body', t('ds.miniBodyStyle')]),
    line('ds.mini.hint', ['Caption', t('ds.miniSmallStyle')], dsRoleColor(ds, 'dim', theme)),
    ...rows.map((row) => el('div', 'ds-mini-row', ...row)),
  );
  // The corner takes the large radius, or the medium one when the system has no large one.
  styled(card, {
    background: dsRoleColor(ds, 'surface', theme),
    borderColor: dsRoleColor(ds, 'line', theme),
    borderRadius: dsPx(dsPropCss(ds, '{radius-lg}', theme) || dsPropCss(ds, '{radius-md}', theme)),
    boxShadow: dsPropCss(ds, '{shadow-1}', theme),
  });
  return onPage(el('div', 'ds-mini', card), ds, theme);
}

/**
 * Shows each text style under its name and size, in its own sample text or else a translated one.
 */
export function dsMiniType({ ds, theme }: PageContext): HTMLElement {
  const entries = dsTextStyles(ds).map((text) => {
    const { name, fontSize, sample } = text.style;
    const line = styled(el('div', '', textOf(sample) || t('ds.famSample')), dsFontCss(ds, text));
    return el('div', '', note(`${name} · ${plain(fontSize)}`), line);
  });
  return onPage(el('div', 'ds-mini-type', ...entries), ds, theme);
}

export function dsMiniWidths(ctx: PageContext): HTMLElement {
  // Each frame needs a screen of its own, since an element can have only one parent.
  const frames = WIDTHS.map((width) =>
    el('div', '', note(`${width} px`), styled(dsMiniScreen(ctx), { width: `${width}px` })),
  );
  return el('div', 'ds-mini-widths', ...frames);
}

export function dsMiniPage({ ds, theme }: PageContext): HTMLElement {
  // Called once for the wide layout and once for the phone, so the same sections stand side by
  // side in the same order.
  const column = (isPhone: boolean) =>
    el('div', '', ...dsTokens(ds, 'sections').map(({ scheme }) => dsWire(ds, theme, scheme, isPhone)));
  return el('div', 'ds-mini-page', column(false), column(true));
}
