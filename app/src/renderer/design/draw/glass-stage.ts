// Glass shows only over something: a coloured backdrop, and a stage on which a glass takes shapes.
import { dsPropCss, dsTokens, type Fields } from '../../../shared/design/document.ts';
import { dsGlassCss } from '../../../shared/design/glass.ts';
import { dsRoleColor, dsRoleRef } from '../../../shared/design/roles.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { dsSelect } from '../controls/fields.ts';
import { note, pressed, styled } from '../controls/parts.ts';
import type { PageContext } from '../page-context.ts';

const SHAPES = ['capsule', 'card', 'cover', 'circle', 'panel'];
/**
 * Matched by position to the four references in dsGlassOver, so both lists must keep the same
 * order.
 */
const SPARE_BLOBS = ['#3e7bfa', '#30a46c', '#f5a524', '#e5484d'];

/**
 * Held by the module, so the choice outlives a redraw of the page and is shared by every stage.
 */
const chosen = { shape: 'card', glass: '' };

/** An element of this glass over the backdrop. */
export function dsGlassOver(
  { ds, theme }: PageContext,
  glass: Fields,
  piece: HTMLElement,
  size = '',
): HTMLElement {
  // A reference that gives no colour in this theme takes the spare one at its place: without a
  // success colour, the second blob is #30a46c.
  const blobs = [dsRoleRef(ds, 'accent'), '{success}', '{warning}', '{info}'].map((ref, at) =>
    styled(el('i', `ds-glass-blob ds-glass-blob-${at}`), {
      background: dsPropCss(ds, ref, theme) || SPARE_BLOBS[at],
    }),
  );
  const behind = el('span', 'ds-glass-behind', t('ds.glass.behind'));
  return styled(
    el('div', `ds-glass-bg ${size}`, ...blobs, behind, styled(piece, dsGlassCss(ds, glass, theme))),
    {
      background: dsRoleColor(ds, 'page', theme) || '#111111',
      color: dsRoleColor(ds, 'text', theme),
    },
  );
}

export function dsGlassStage(ctx: PageContext): HTMLElement {
  const materials = dsTokens(ctx.ds, 'glass');
  // The remembered glass may have been renamed or removed, or none chosen yet; the first one
  // stands in. Only a system without any glass gets the note.
  const glass = materials.find(({ name }) => name === chosen.glass) ?? materials[0];
  if (!glass) return note(t('ds.glass.empty'));
  const view = el('div', '');
  // Takes just the part that changes and merges it into the shared choice. The view is then filled
  // anew, while the list and the buttons stay and only their pressed state is updated.
  const choose = (choice: Partial<typeof chosen>) => {
    const { shape } = Object.assign(chosen, choice);
    const piece = el(
      'div',
      `ds-glass-shape is-${shape}`,
      shape === 'circle' ? '' : t(`ds.glass.shapeText.${shape}`),
    );
    // Looked up again by name, because the glass found above is merely the one from when the stage
    // was built.
    view.replaceChildren(
      dsGlassOver(ctx, materials.find(({ name }) => name === chosen.glass) ?? glass, piece, 'is-stage'),
    );
    for (const [at, each] of shapes.entries()) pressed(each, SHAPES[at] === shape);
  };
  const shapes = SHAPES.map((shape) => button('', () => choose({ shape }), t(`ds.glass.shape.${shape}`)));
  const options = materials.map(({ name }) => [name, name] as const);
  const list = dsSelect(options, glass.name, (name) => choose({ glass: name }), t('ds.glass'));
  // Draws the first view and stores the name in use. It must come after the shapes are made, since
  // choose reads them.
  choose({ glass: glass.name });
  return el('div', 'ds-stack', el('div', 'ds-line', list, el('div', 'pick small', ...shapes)), view);
}
