// The frame of a section: it folds, and shows a live sample. Both are remembered for every page of the window.
import { button, firstPress, iconButton } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { pressed } from '../controls/parts.ts';
import { dsGlassStage } from '../draw/glass-stage.ts';
import { dsMiniPage, dsMiniScreen, dsMiniType, dsMiniWidths } from '../draw/samples.ts';
import type { PageContext } from '../page-context.ts';

/** Every other section shows the small screen. */
const SAMPLES: Readonly<Record<string, ((ctx: PageContext) => HTMLElement) | null>> = {
  type: dsMiniType,
  families: dsMiniType,
  glass: dsGlassStage,
  layout: dsMiniWidths,
  schemes: dsMiniPage,
  patterns: null,
  versions: null,
};

const folded = new Set<string>();
const tried = new Set<string>();

type Content = readonly (Node | string)[];

/** The rows under the keys of their column heads. */
export const dsTable = (heads: readonly string[], rows: readonly HTMLElement[]): HTMLElement =>
  el(
    'div',
    `ds-table has-${heads.length}`,
    rows.length > 0
      ? el('div', 'ds-heads side-note', ...heads.map((key) => el('span', '', t(`ds.${key}`))))
      : '',
    ...rows,
  );

/** `key` names its title in the dictionary; `tools` stand in its head. */
export function dsSection(ctx: PageContext, key: string, content: Content, ...tools: Node[]): HTMLElement {
  const draw = SAMPLES[key] === undefined ? dsMiniScreen : SAMPLES[key];
  const sample = el('div', 'ds-sample');
  const paint = () => {
    const isOpen = !folded.has(key);
    section.classList.toggle('is-folded', !isOpen);
    fold.ariaExpanded = String(isOpen);
    pressed(tryOn, tried.has(key));
    sample.replaceChildren(...(draw && isOpen && tried.has(key) ? [draw(ctx)] : []));
  };
  const toggle = (set: Set<string>) => () => {
    if (!set.delete(key)) set.add(key);
    if (set === tried && tried.has(key)) folded.delete(key);
    paint();
  };
  const tryOn = button('btn small quiet ds-sec-try', firstPress(toggle(tried)), t('ds.tryThis'));
  tryOn.title = t('ds.secTryHint');
  const fold = iconButton('down', t('ds.secFold'), firstPress(toggle(folded)), 'iconbtn ds-fold');
  const head = el('div', 'ds-sec-head', el('h2', '', t(`ds.${key}`)), ...tools, draw ? tryOn : '', fold);
  const section: HTMLElement = el('section', 'ds-sec', head, sample, ...content);
  section.dataset.section = key;
  ctx.followers.push(paint);
  paint();
  return section;
}
