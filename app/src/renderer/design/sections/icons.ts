/*
 * Draws the icons of a design system as a grid of tiles, with a stepper for their common stroke
 * width and a form that adds an icon from a name and a path. Tiles and the form's preview take the
 * `viewBox` and stroke from the same set, so a new icon is previewed as it will look among the
 * others. A new stroke width is written to the open tiles in place, while adding an icon goes
 * through `rebuilding`.
 */
import { dsIconList, type Fields, hasTokens } from '../../../shared/design/document.ts';
import { dsDropToken, ensureRecord, ensureTokens, isFreeIn } from '../../../shared/design/edits.ts';
import { DS_STROKE, isDecimal, isPath, plain } from '../../../shared/design/form.ts';
import { textOf } from '../../../shared/values.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { flashStatus } from '../../base/toast.ts';
import { dsStepper, lineField } from '../controls/fields.ts';
import { labelled, plusButton } from '../controls/parts.ts';
import { commentButton, dropButton } from '../controls/row.ts';
import { dsIconSvg } from '../draw/icon.ts';
import { type PageContext, rebuilding, saving } from '../page-context.ts';
import { dsSection } from './section.ts';

/**
 * A stored stroke that isn't a decimal falls back to `DS_STROKE`, so the drawings and the stepper
 * start from the same value.
 */
const strokeOf = ({ stroke }: Fields) => (isDecimal(plain(stroke)) ? plain(stroke) : DS_STROKE);

function addForm(ctx: PageContext, set: Fields): HTMLElement | '' {
  const append = rebuilding(ctx, (icon: Fields) => ensureTokens(ctx.ds, 'icons').push(icon));
  if (!append) return '';
  const refuse = (input: HTMLElement, key: string) => {
    input.focus();
    flashStatus(t(key), input);
  };
  // The name is checked first, so with both fields wrong only the name is reported. The fields are
  // declared below, so this must not run before they exist.
  const add = () => {
    const [name, path] = [nameField.input.value.trim(), pathField.input.value.trim()];
    if (!isFreeIn(ctx.ds, 'icons', name)) refuse(nameField.input, 'ds.iconNameBad');
    else if (!isPath(path)) refuse(pathField.input, 'ds.iconPathBad');
    else append({ name, paths: [path] });
  };
  const nameField = lineField('', t('ds.iconName'), add);
  const pathField = lineField('', t('ds.iconPath'), add);
  const preview = el('span', 'ds-icon-preview');
  // Reading the stroke inside the listener picks up a value that the stepper has changed since the
  // form was drawn.
  pathField.input.addEventListener('input', () =>
    preview.replaceChildren(dsIconSvg([pathField.input.value.trim()], set.viewBox, strokeOf(set))),
  );
  return el('div', 'ds-line ds-icon-form', preview, nameField.box, pathField.box, plusButton('ds.add', add));
}

export function dsIcons(ctx: PageContext): HTMLElement | '' {
  const { ds } = ctx;
  if (!hasTokens(ds, 'icons')) return '';
  const set = ensureRecord(ds, 'icons');
  const tiles = dsIconList(ds).map((icon) => {
    // The section is passed as a function because it is built only after its tiles.
    const comment = commentButton(ctx, t('ds.iconItem', { name: icon.name }), () => section);
    const bin = dropButton(
      ctx,
      () => dsDropToken(ds, 'icons', icon),
      () => tile,
    );
    const drawing = dsIconSvg(icon.paths, set.viewBox, strokeOf(set));
    const tile: HTMLElement = el(
      'div',
      'ds-tile',
      drawing,
      el('span', 'cut side-note', icon.name),
      el('span', 'ds-acts', comment, bin),
    );
    tile.title = textOf(icon.usage) || icon.name;
    return tile;
  });
  const grid = el('div', 'ds-tiles', ...tiles);
  const setStroke = saving(ctx, (stroke: string) => {
    set.stroke = stroke;
    for (const drawing of grid.querySelectorAll('.ds-icon')) drawing.setAttribute('stroke-width', stroke);
  });
  const stroke = labelled(t('ds.iconStroke'), dsStepper(strokeOf(set), 0.1, setStroke));
  const section: HTMLElement = dsSection(ctx, 'icons', [grid, addForm(ctx, set)], stroke);
  return section;
}
