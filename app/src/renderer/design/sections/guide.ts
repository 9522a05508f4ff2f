// Accessibility and texts: the contrast of the roles, the rules in words, and the glossary.
import { dsContrast } from '../../../shared/design/colour.ts';
import { type DesignSystemDoc, dsThemes, recordsOf } from '../../../shared/design/document.ts';
import { dsDrop, dsFillGuide, ensureRecord } from '../../../shared/design/edits.ts';
import { dsPageColor, dsRoleColor, dsThemeName, type Role } from '../../../shared/design/roles.ts';
import { dsGuideRules } from '../../../shared/design/words.ts';
import { isRecord, recordOf } from '../../../shared/values.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { dsProse } from '../controls/fields.ts';
import { crossButton, note, plusButton, styled } from '../controls/parts.ts';
import { dsRow } from '../controls/row.ts';
import { dsContrastBadge } from '../draw/component.ts';
import { dsLoadCatalog } from '../library.ts';
import { following, type PageContext, rebuilding, saving } from '../page-context.ts';
import { dsSection, dsTable } from './section.ts';

/**
 * The order inside a pair matters: the first role is painted as text, the second as its
 * background. A role used here also needs a `ds.guide.role.` key in the dictionary, since the
 * row's label is built from it.
 */
const DS_CONTRAST_PAIRS: readonly (readonly [text: Role, ground: Role])[] = [
  ['text', 'page'],
  ['text', 'surface'],
  ['dim', 'page'],
  ['dim', 'surface'],
  ['onAccent', 'accent'],
  ['accent', 'page'],
];

/**
 * Lays a flat list of cells into a CSS grid of one label column and one column per theme, so with
 * two themes each pair takes three cells. Heads and rows must go through the themes in the same
 * order, because only its position ties a cell to its theme.
 */
function dsContrastTable(ds: DesignSystemDoc): HTMLElement {
  const themes = dsThemes(ds);
  const cellOf = (pair: readonly Role[], themeId: string) => {
    const [color = '', background = ''] = pair.map((role) => dsRoleColor(ds, role, themeId));
    // A role without a colour in this theme still fills its cell with a dash. Leaving the cell out
    // would shift the ones after it into the wrong columns.
    if (!color || !background) return el('span', '', '—');
    const ratio = dsContrast(color, background, dsPageColor(ds, themeId));
    const chip = styled(el('b', '', 'Aa'), { color, background });
    // A ratio of 4.49 is marked and one of 4.5 isn't. A ratio that couldn't be worked out is left
    // unmarked.
    return el('span', ratio && ratio < 4.5 ? 'is-bad' : '', chip, dsContrastBadge(ratio));
  };
  const rows = DS_CONTRAST_PAIRS.flatMap((pair) => [
    el('span', '', pair.map((role) => t(`ds.guide.role.${role}`)).join(' / ')),
    ...themes.map(({ id }) => cellOf(pair, id)),
  ]);
  const heads = [t('ds.guide.pair'), ...themes.map(dsThemeName)].map(note);
  return styled(el('div', 'ds-pairs', ...heads, ...rows), {
    gridTemplateColumns: `1.4fr repeat(${themes.length}, 1fr)`,
  });
}

/**
 * The fields write straight into the entry objects of the list. Typing goes through `saving`,
 * while adding and deleting change the number of cells and go through `rebuilding`.
 */
function glossaryOf(ctx: PageContext, glossary: unknown[]): HTMLElement {
  const cells = recordsOf(glossary).flatMap((entry) => [
    ...['term', 'meaning'].map((key) =>
      dsProse(
        entry[key],
        saving(ctx, (text: string) => Object.assign(entry, { [key]: text })),
        t(`ds.guide.${key}`),
      ),
    ),
    crossButton(
      'ds.delete',
      rebuilding(ctx, () => dsDrop(glossary, entry)),
    ),
  ]);
  const addTerm = rebuilding(ctx, () => glossary.push({ term: '', meaning: '' }));
  return el(
    'div',
    '',
    el('div', 'ds-glossary', ...cells),
    addTerm ? plusButton('ds.guide.addTerm', addTerm) : '',
  );
}

export function dsGuide(ctx: PageContext): HTMLElement | '' {
  const { ds } = ctx;
  // With `ctx.save` the section is drawn even when there is no guide, so that the add button has a
  // place.
  if (!isRecord(ds.guide) && !ctx.save) return '';
  const guide = recordOf(ds.guide);
  const titled = (key: string) => ({ name: t(`ds.guide.${key}`), usage: t(`ds.guide.${key}Hint`) });
  const rules = dsGuideRules(guide).map(({ part, key, rule, title }) => {
    const own = ensureRecord(guide, part);
    const drop = () => delete own[key];
    // Clearing the text deletes the key instead of storing an empty string, which is also what the
    // row's `drop` does.
    const set = saving(ctx, (text: string) => (text ? Object.assign(own, { [key]: text }) : drop()));
    return dsRow(ctx, { name: title }, [dsProse(rule, set)], { drop });
  });
  const rows = [
    dsRow(ctx, titled('contrast'), [following(ctx, el('div', ''), () => [dsContrastTable(ds)])]),
    ...rules,
    ...(Array.isArray(guide.glossary)
      ? [dsRow(ctx, titled('glossary'), [glossaryOf(ctx, guide.glossary)])]
      : []),
  ];
  const fill = rebuilding(ctx, (ready: unknown) => dsFillGuide(ds, recordOf(ready)));
  // The catalogue is loaded on the press, not while the section is drawn.
  const addButton = fill ? plusButton('ds.add', async () => fill((await dsLoadCatalog()).library.guide)) : '';
  return dsSection(ctx, 'guide', [dsTable(['name', 'value'], rows), addButton]);
}
