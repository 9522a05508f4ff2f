/*
 * Draws the logos of the system, one row for each brand token that holds a list of paths, with a
 * tile for every theme. A tile turns the stored paths into SVG shapes, resolves their fills for
 * its own theme and sets the drawing on that theme's page. When no token has such a list, dsBrand
 * gives an empty string in place of a section.
 */
import {
  dsPropCss,
  dsThemes,
  dsTokens,
  type Named,
  recordsOf,
  type Theme,
} from '../../../shared/design/document.ts';
import { dsDropToken } from '../../../shared/design/edits.ts';
import { isPath } from '../../../shared/design/form.ts';
import { dsThemeName } from '../../../shared/design/roles.ts';
import { recordOf } from '../../../shared/values.ts';
import { el } from '../../base/el.ts';
import { type Shape, svgShapes } from '../../base/icons.ts';
import { note } from '../controls/parts.ts';
import { dsRow } from '../controls/row.ts';
import { onPage } from '../draw/component.ts';
import { viewBoxOf } from '../draw/icon.ts';
import type { PageContext } from '../page-context.ts';
import { dsSection, dsTable } from './section.ts';

/** Each logo on the page of every theme. */
export function dsBrand(ctx: PageContext): HTMLElement | '' {
  const { ds } = ctx;
  const tileOf = (logo: Named, theme: Theme) => {
    // An entry whose d isn't a path is left out and the rest of the logo is still drawn. A fill
    // that resolves to nothing becomes currentColor, the text colour around the drawing.
    const shapes = recordsOf(logo.paths).flatMap(({ d, fill }): Shape[] =>
      isPath(d) ? [['path', { d, fill: dsPropCss(ds, fill, theme.id) || 'currentColor' }]] : [],
    );
    // The view box is read from the brand record, so all logos share it.
    const drawing = svgShapes(shapes, {
      class: '',
      viewBox: viewBoxOf(recordOf(ds.brand).viewBox),
      'fill-rule': 'evenodd',
    });
    return onPage(el('div', 'ds-logo', drawing, note(dsThemeName(theme))), ds, theme.id);
  };
  const rows = dsTokens(ds, 'brand')
    .filter(({ paths }) => Array.isArray(paths))
    .map((logo) => {
      const tiles = el('div', 'ds-inline', ...dsThemes(ds).map((theme) => tileOf(logo, theme)));
      return dsRow(ctx, logo, [tiles], { drop: () => dsDropToken(ds, 'brand', logo) });
    });
  return rows.length > 0 ? dsSection(ctx, 'brand', [dsTable(['name', 'preview'], rows)]) : '';
}
