/*
 * Shows each glass of the system as a pane over a stage, with controls for its settings, and
 * offers presets to add. A control passes its text to store, which changes the glass and restyles
 * the pane at once; the wrapper around it then saves, and for colours also rebuilds. Read-only
 * pages get the same rows without setters, and no section if there is no glass.
 */
import { dsTokens, type Named } from '../../../shared/design/document.ts';
import { dsAppend, dsDropToken, dsRenameToken } from '../../../shared/design/edits.ts';
import { dsPx, plain } from '../../../shared/design/form.ts';
import { dsGlassCss, dsGlassPresets } from '../../../shared/design/glass.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { dsAddBtn, dsAddList } from '../controls/add.ts';
import { dsSelect, dsStepper, refOptions } from '../controls/fields.ts';
import { labelled, styled } from '../controls/parts.ts';
import { dsTokenColor } from '../controls/picker.ts';
import { dsRow } from '../controls/row.ts';
import { dsGlassOver } from '../draw/glass-stage.ts';
import { type PageContext, rebuilding, saving } from '../page-context.ts';
import { dsSection, dsTable } from './section.ts';

function glassRow(ctx: PageContext, glass: Named): HTMLElement {
  const { ds, theme } = ctx;
  const pane = el('div', 'ds-glass-pane', glass.name);
  // Makes the setter for one key. stored turns the text into what is kept: Number makes '0.5' the
  // number 0.5, String leaves it as text. An empty value deletes the key.
  const store =
    (key: string, stored: (value: string) => unknown = String) =>
    (value: string) => {
      if (value) glass[key] = stored(value);
      else delete glass[key];
      styled(pane, dsGlassCss(ds, glass, theme));
    };
  // spare is what the stepper shows while the key is unset; it isn't written to the glass until
  // someone changes it.
  const number = (key: string, step: number, spare: string) => [
    dsStepper(plain(glass[key]) || spare, step, saving(ctx, store(key, Number))),
  ];
  const colour = (key: string, spare = '') =>
    dsTokenColor(ctx, plain(glass[key]) || spare, rebuilding(ctx, store(key)));
  // Choosing none hands over an empty value, so store removes the shadow from the glass.
  const shadows = [['', t('ds.none')] as const, ...refOptions(dsTokens(ds, 'shadow'))];
  // The keys also pick the labels, and their order is the order on the page. A glass without its
  // own fallback shows its tint there.
  const controls = {
    blur: [dsStepper(dsPx(plain(glass.blur)) || '16px', 1, saving(ctx, store('blur')))],
    tint: colour('tint'),
    opacity: number('opacity', 0.05, '0.5'),
    saturate: number('saturate', 0.1, '1'),
    border: colour('border'),
    borderOpacity: number('borderOpacity', 0.05, '0.15'),
    highlight: number('highlight', 0.05, '0'),
    shadow: [dsSelect(shadows, plain(glass.shadow), saving(ctx, store('shadow')))],
    fallback: colour('fallback', plain(glass.tint)),
  };
  const settings = Object.entries(controls).map(([key, parts]) => labelled(t(`ds.glass.${key}`), ...parts));
  return dsRow(ctx, glass, [dsGlassOver(ctx, glass, pane), el('div', 'ds-settings', ...settings)], {
    drop: () => dsDropToken(ds, 'glass', glass),
    rename: (to) => dsRenameToken(ds, glass, to),
  });
}

export function dsGlass(ctx: PageContext): HTMLElement | '' {
  const rows = dsTokens(ctx.ds, 'glass').map((glass) => glassRow(ctx, glass));
  if (rows.length === 0 && !ctx.save) return '';
  const addButton = dsAddBtn(ctx, (add) => {
    // The preset is copied before it is appended, so later edits of the new glass don't reach the
    // preset. Its label is stored as the usage, in the language of the moment.
    const items = dsGlassPresets().map((preset) => {
      const label = t(`ds.glass.preset.${preset.name}`);
      const sample = dsGlassOver(ctx, preset, el('div', 'ds-glass-pane'), 'is-mini');
      return { label, sample, pick: add(() => dsAppend(ctx.ds, 'glass', { ...preset, usage: label })) };
    });
    return dsAddList(items);
  });
  return dsSection(ctx, 'glass', [dsTable(['name', 'preview', 'glass.settings'], rows), addButton]);
}
