// A section of a site as a small wireframe.
import type { DesignSystemDoc } from '../../../shared/design/document.ts';
import { dsRoleColor } from '../../../shared/design/roles.ts';
import { textOf } from '../../../shared/values.ts';
import { el } from '../../base/el.ts';
import { styled } from '../controls/parts.ts';

/** The columns on a computer, and the blocks of each cell from top to bottom. */
type Wire = readonly [columns: number, cells: readonly string[]];

/**
 * Gives a list with one entry for each cell: times(3, 'media') is ['media', 'media', 'media'].
 */
const times = (count: number, cell: string) => Array<string>(count).fill(cell);
const CENTER: Wire = [1, ['heading text button']];

/**
 * A space parts the blocks within one cell, so 'heading text button' is a single cell of three
 * blocks. The keys also go into class names, as in is-split.
 */
const DS_WIRES: Readonly<Record<string, Wire>> = {
  split: [2, ['heading text text button', 'media']],
  center: CENTER,
  row: [3, times(3, 'media')],
  bento: [3, times(3, 'media')],
  zigzag: [2, ['media', 'heading text', 'heading text', 'media']],
  steps: [4, times(4, 'marker text')],
  list: [1, times(3, 'row')],
  compare: [2, times(2, 'heading text text text button')],
  quotes: [1, ['quote text author']],
  faq: [1, times(4, 'row')],
  logos: [5, times(5, 'logo')],
  cta: [1, ['heading button']],
};

export const DS_WIRE_KINDS = Object.keys(DS_WIRES);
/**
 * Whatever isn't a key of DS_WIRES comes out as 'center', so the answer can always be looked up
 * there.
 */
export const wireKindOf = (scheme: unknown): string =>
  DS_WIRE_KINDS.find((kind) => kind === textOf(scheme)) ?? 'center';

export function dsWire(ds: DesignSystemDoc, themeId: string, scheme: unknown, isPhone: boolean): HTMLElement {
  const kind = wireKindOf(scheme);
  const [wide, cells] = DS_WIRES[kind] ?? CENTER;
  // A phone stacks the cells in one column. Logos are the exception and go three abreast, so five
  // of them make a row of three and a row of two.
  const columns = !isPhone ? wide : kind === 'logos' ? 3 : 1;
  // On a phone every picture stands above its text.
  const ordered = isPhone && kind === 'zigzag' ? [...cells.slice(0, 2), ...cells.slice(2).reverse()] : cells;
  // By now a zigzag on a phone has its second pair turned round: media, text, text, media has
  // become media, text, media, text.
  const drawn = ordered.map((cell) =>
    el('div', '', ...cell.split(' ').map((block) => el('i', `is-${block}`))),
  );
  const wire = el('div', `ds-wire is-${kind}${isPhone ? ' is-phone' : ''}`, ...drawn);
  // A custom property is inherited, so the blocks inside can take the accent from the wire.
  wire.style.setProperty('--wire-accent', dsRoleColor(ds, 'accent', themeId) || '#3e7bfa');
  return styled(wire, {
    gridTemplateColumns: `repeat(${columns}, 1fr)`,
    background: dsRoleColor(ds, kind === 'cta' ? 'surface' : 'page', themeId) || '#111111',
    color: dsRoleColor(ds, 'text', themeId) || '#cccccc',
  });
}
