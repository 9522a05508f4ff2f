// The one drawing of a component: for its section, the try-on panel and the samples.
import { dsCmpStyle } from '../../../shared/design/component-look.ts';
import { type DesignSystemDoc, dsIconList, dsPropCss, type Fields } from '../../../shared/design/document.ts';
import { DS_STROKE, DS_VIEWBOX, dsPx, leadingNumber, plain } from '../../../shared/design/form.ts';
import { dsPageColor, dsRoleColor } from '../../../shared/design/roles.ts';
import { dsCmpProps, dsKindOf } from '../../../shared/design/states.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { styled } from '../controls/parts.ts';
import { dsIconSvg } from './icon.ts';

const TICK = 'M5 12.5l4.5 4.5L19 7.5';

/**
 * Class names are split because classList.add throws on a name with a space, and the spinner
 * passes two.
 */
function mark(path: string, stroke: number, className = 'ds-cmp-mark'): SVGSVGElement {
  const made = dsIconSvg([path], DS_VIEWBOX, stroke);
  made.classList.add(...className.split(' '));
  return made;
}

/**
 * The stroke comes from the component's property, else from the icon set, else from the default; a
 * zero or unreadable number also moves on to the default. A component that names no icon gets the
 * star.
 */
function iconOf(ds: DesignSystemDoc, component: Fields, props: Fields, themeId: string): SVGSVGElement {
  const set = recordOf(ds.icons);
  const chosen = dsIconList(ds).find(({ name }) => name === (component.icon || 'star'));
  const stroke = leadingNumber(dsPropCss(ds, props.stroke, themeId) || set.stroke) || DS_STROKE;
  const side = dsPx(dsPropCss(ds, props.size, themeId));
  return styled(dsIconSvg(chosen?.paths, set.viewBox, stroke), { width: side, height: side });
}

/**
 * Builds only what lies inside the box. dsCmpEl adds the marks of a state and the look, which is
 * why a line can be empty here.
 */
function dsCmpBody(
  ds: DesignSystemDoc,
  component: Fields,
  state: string,
  themeId: string,
): (Node | string)[] {
  const kind = dsKindOf(component);
  const props = dsCmpProps(component, state);
  // A function, so that the kinds without a caption skip the lookup. The component's own label
  // comes first, then the label among its properties, then a translated one for the kind.
  const caption = () => textOf(component.label) || plain(props.label) || t(`ds.cmpLabel.${kind}`);
  switch (kind) {
    case 'line':
      return [];
    case 'switch':
      return [styled(el('i', 'ds-cmp-knob'), { background: dsPropCss(ds, props.knob, themeId) })];
    case 'checkbox':
      return [
        state === 'indeterminate' ? mark('M6 12h12', 2.4, 'ds-cmp-tick') : mark(TICK, 2.2, 'ds-cmp-tick'),
      ];
    case 'icon':
      return [iconOf(ds, component, props, themeId)];
    case 'card':
      return [el('div', 'ds-cmp-lines', el('b', '', caption()), el('span', '', t('ds.cmpCardText')))];
    case 'menu':
      return [el('div', 'ds-cmp-lines', ...[1, 2, 3].map((n) => el('span', '', t('ds.cmpMenuItem', { n }))))];
    default:
      return [caption()];
  }
}

/**
 * State affects three things: the properties behind the body, the marks around it and the style.
 * The tick and the spinner go before the body, the arrow of an expanded one after it. Disabled and
 * loading are also told to assistive technology.
 */
export function dsCmpEl(ds: DesignSystemDoc, component: Fields, state: string, themeId: string): HTMLElement {
  const made = el('div', `ds-cmp ds-cmp-${dsKindOf(component)}`, ...dsCmpBody(ds, component, state, themeId));
  made.dataset.state = state;
  if (state === 'disabled') made.ariaDisabled = 'true';
  if (state === 'success') made.prepend(mark(TICK, 2.4));
  if (state === 'loading') {
    made.prepend(mark('M12 3a9 9 0 1 1-9 9', 2.4, 'ds-cmp-mark ds-cmp-spinner'));
    made.ariaBusy = 'true';
  }
  if (state === 'expanded') made.append(mark('M6 9l6 6 6-6', 2));
  return styled(made, dsCmpStyle(ds, component, state, themeId));
}

/** Gives a box the theme's page and text colours, and its notes the dim one. */
export function onPage(box: HTMLElement, ds: DesignSystemDoc, themeId: string): HTMLElement {
  box.classList.add('ds-ground');
  // A custom property is inherited, so notes at any depth in the box can use this theme's dim
  // colour.
  box.style.setProperty('--dim', dsRoleColor(ds, 'dim', themeId));
  return styled(box, { background: dsPageColor(ds, themeId), color: dsRoleColor(ds, 'text', themeId) });
}

/** Without a ratio it stays empty, and keeps its place. */
export function dsContrastBadge(ratio: number | undefined): HTMLElement {
  if (ratio === undefined) return el('span', 'ds-contrast');
  // The steps are those of WCAG: 7 for AAA, 4.5 for AA, and 3 for large text. A ratio of 5.23
  // reads "AA 5.2" and is Ok, while 3.2 has no grade and is Mid. The unrounded ratio decides, so
  // 4.46 reads "4.5" without a grade.
  const grade = ratio >= 7 ? 'AAA ' : ratio >= 4.5 ? 'AA ' : '';
  const level = ratio >= 4.5 ? 'Ok' : ratio >= 3 ? 'Mid' : 'Bad';
  const badge = el('span', `ds-contrast is-${level.toLowerCase()}`, `${grade}${ratio.toFixed(1)}`);
  badge.title = t(`ds.contrast${level}`);
  return badge;
}
