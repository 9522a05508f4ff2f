// The palette, and the roles that point into it.
import { dsRgbaHex } from '../../../shared/design/colour.ts';
import {
  dsColorValue,
  dsThemes,
  dsTokenColor,
  hasTokens,
  type Named,
} from '../../../shared/design/document.ts';
import {
  dsDropToken,
  dsNameFree,
  dsNewName,
  dsRenameToken,
  ensureTokens,
} from '../../../shared/design/edits.ts';
import { isColour, plain, refName } from '../../../shared/design/form.ts';
import {
  BASE_FAMILY,
  dsPaletteFamilies,
  dsRoleTokens,
  dsSetRole,
  dsStepOf,
} from '../../../shared/design/roles.ts';
import { ask } from '../../base/ask.ts';
import { button, named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { afterClosing, dsAddBtn, dsAddOwn, dsAddPop } from '../controls/add.ts';
import { actionButton, note, paintSwatch, pressed } from '../controls/parts.ts';
import { dsColorCell, dsOpenPicker, NO_COLOUR_START } from '../controls/picker.ts';
import { dsRow } from '../controls/row.ts';
import { type PageContext, rebuilding } from '../page-context.ts';
import { dsSection, dsTable } from './section.ts';

/**
 * One square of the palette. Choosing a colour writes it into the token itself, so the step keeps
 * its name and the roles that refer to it by name still find it.
 */
function stepOf(ctx: PageContext, token: Named): HTMLElement {
  const shown = dsTokenColor(ctx.ds, token, ctx.theme);
  const set = rebuilding(ctx, (colour: string) => Object.assign(token, { value: colour }));
  // The two callbacks differ: set stores the colour, saves and rebuilds, while the last one only
  // repaints this square. On a read-only page set is undefined, and so is pick.
  const pick = set && (() => dsOpenPicker(square, shown, set, (colour) => paintSwatch(square, colour)));
  const square: HTMLElement = paintSwatch(actionButton('swatch', pick), shown);
  return el(
    'div',
    'ds-step',
    named(square, `${token.name} · ${plain(token.value)}`),
    note(dsStepOf(token.name) ?? token.name),
  );
}

/**
 * Recolours a whole family from one chosen colour.
 */
function fromColourButton(ctx: PageContext, family: string, tokens: readonly Named[]): HTMLElement {
  // Steps are found by name: family blue and step 500 look for blue-500.
  const stepNamed = (step: number) => tokens.find(({ name }) => name === `${family}-${step}`);
  const rebuildFrom = async (colour: string) => {
    // The scale arrives later. If it fails, the tokens are left as they were and nothing is saved.
    const scale = await ask(() => sundrel().designScale(dsRgbaHex(colour) ?? ''));
    if (!scale.ok) return;
    // A step that the family lacks is written into a throwaway object, so no token is added; those
    // that exist only get a new value.
    for (const { step, value } of scale.steps) Object.assign(stepNamed(step) ?? {}, { value });
    // Saved and rebuilt by hand, because rebuilding doesn't wait for a promise and would save
    // before the new values are in.
    ctx.save?.();
    ctx.rebuild();
  };
  // The picker starts from step 500, or from the family's first token when there is no 500.
  const pick = () =>
    dsOpenPicker(made, dsTokenColor(ctx.ds, stepNamed(500) ?? tokens[0] ?? {}, ctx.theme), rebuildFrom);
  const made: HTMLElement = button('btn small quiet ds-from', pick, t('ds.paletteFrom'));
  made.title = t('ds.paletteFromHint');
  return made;
}

export function dsPalette(ctx: PageContext): HTMLElement | '' {
  const rows = dsPaletteFamilies(ctx.ds).map(([name, tokens]) => {
    const steps = el('div', 'ds-steps', ...tokens.map((token) => stepOf(ctx, token)));
    // The base family and read-only pages get no button for recolouring.
    const from = ctx.save && name !== BASE_FAMILY ? fromColourButton(ctx, name, tokens) : '';
    // The row stands for a family, not for one token, so dropping it drops every step.
    const drop = () => {
      for (const token of tokens) dsDropToken(ctx.ds, 'color', token);
    };
    return dsRow(ctx, { name }, [el('div', 'ds-family', steps, from)], { drop });
  });
  return rows.length > 0 ? dsSection(ctx, 'palette', [dsTable(['name', 'paletteSteps'], rows)]) : '';
}

/** The whole palette in small, to pick a step from. */
function stepChoice(
  { ds, theme }: PageContext,
  current: string,
  onPick: (reference: string) => void,
): HTMLElement {
  // What is handed on is a reference such as {blue-500}, not the colour, so a role goes on
  // following the step when that is recoloured. The step that current refers to is shown as
  // pressed.
  const square = (token: Named) => {
    const made = button(
      'swatch',
      afterClosing(() => onPick(`{${token.name}}`)),
    );
    return named(
      pressed(paintSwatch(made, dsTokenColor(ds, token, theme)), token.name === refName(current)),
      token.name,
    );
  };
  const rows = dsPaletteFamilies(ds).flatMap(([family, tokens]) => [
    note(family),
    el('div', '', ...tokens.map(square)),
  ]);
  return el('div', 'ds-step-choice', ...rows);
}

/**
 * A cell for the role's value in the theme on show. steps holds the names of all palette steps and
 * decides which way of choosing the cell offers.
 */
function roleCell(ctx: PageContext, token: Named, steps: ReadonlySet<string | undefined>): HTMLElement {
  const { ds, theme } = ctx;
  // own is the value as stored, which may be a reference; shown is the colour it comes to in this
  // theme.
  const own = dsColorValue(token, theme, dsThemes(ds)[0].id);
  const shown = dsTokenColor(ds, token, theme);
  const set = rebuilding(ctx, (value: string) => dsSetRole(ds, token, theme, value));
  // Only a role that points at a palette step opens the small palette. One with a colour of its
  // own, or on a read-only page, gets the ordinary colour cell.
  if (!set || !steps.has(refName(own))) return dsColorCell(own, shown, set);
  return dsColorCell(own, shown, set, (cell) => {
    // The way out of the palette: the pop-up closes first, then the picker opens on the same cell.
    // A role without a visible colour starts from NO_COLOUR_START.
    const pickOwn = afterClosing(() => dsOpenPicker(cell, shown || NO_COLOUR_START, set));
    const pop = dsAddPop(cell, stepChoice(ctx, own, set), button('btn small', pickOwn, t('ds.roleOwn')));
    // Focus goes to the step in use, so the keyboard starts from there.
    pop.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus();
  });
}

export function dsRoles(ctx: PageContext): HTMLElement | '' {
  const { ds } = ctx;
  if (!hasTokens(ds, 'color')) return '';
  // Gathered once for all the rows.
  const steps = new Set(dsPaletteFamilies(ds).flatMap(([, tokens]) => tokens.map(({ name }) => name)));
  const rows = dsRoleTokens(ds).map((token) =>
    dsRow(ctx, token, [roleCell(ctx, token, steps)], {
      drop: () => dsDropToken(ds, 'color', token),
      rename: (to) => dsRenameToken(ds, token, to),
    }),
  );
  // Both ways of adding end in append under the same free name: a palette step stores a reference,
  // the field stores a colour that passes isColour. add only wraps the change, hence the call
  // straight after it.
  const addButton = dsAddBtn(ctx, (add) => {
    const name = dsNewName('color', (each) => dsNameFree(ds, each));
    const append = (value: string) =>
      add(() => ensureTokens(ds, 'color').push({ name, value, layer: 'semantic' }))();
    return [stepChoice(ctx, '', append), dsAddOwn(isColour, append)];
  });
  // With no roles yet, the section still appears if there is a button to add the first.
  return rows.length > 0 || addButton
    ? dsSection(ctx, 'colors', [el('div', 'ds-roles', ...rows), addButton])
    : '';
}
