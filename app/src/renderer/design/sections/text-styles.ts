/*
 * Draws the text styles of a system group by group, each with a specimen above its controls, and
 * offers presets for adding more. Size, weight and line height are written into the document's own
 * style object, and the specimen is then restyled from it. Choosing another family goes through
 * `rebuilding` instead. A new style joins the first group, or a group made for it when there is
 * none.
 */
import { type DesignSystemDoc, type Fields, withTextName } from '../../../shared/design/document.ts';
import {
  dsDefined,
  dsDrop,
  dsNewName,
  dsRenameStyle,
  ensureList,
  ensureRecord,
} from '../../../shared/design/edits.ts';
import { plain } from '../../../shared/design/form.ts';
import {
  dsFamilies,
  dsFamilyKey,
  dsFontCss,
  dsStyleGroups,
  dsStyleNames,
  type TextStyle,
} from '../../../shared/design/text-styles.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { dsAddBtn, dsAddList } from '../controls/add.ts';
import { dsSelect, dsStepper } from '../controls/fields.ts';
import { labelled, styled } from '../controls/parts.ts';
import { dsRow } from '../controls/row.ts';
import { type PageContext, rebuilding, saving } from '../page-context.ts';
import { dsSection, dsTable } from './section.ts';

/**
 * Name, size, weight and line height, in the order in which `dsTypeSection` takes them apart. The
 * line heights have no unit, so they grow with the font size.
 */
const DS_TYPE_PRESETS = [
  ['display', '48px', 700, '1.1'],
  ['h1', '36px', 700, '1.2'],
  ['h2', '28px', 600, '1.25'],
  ['h3', '22px', 600, '1.3'],
  ['h4', '18px', 600, '1.35'],
  ['body-lg', '18px', 400, '1.6'],
  ['body', '16px', 400, '1.55'],
  ['body-sm', '14px', 400, '1.5'],
  ['label', '13px', 500, '1.4'],
  ['caption', '12px', 400, '1.4'],
  ['overline', '11px', 600, '1.3'],
] as const;

/**
 * Rounds the weight and keeps it from 100 to 900: 449.6 gives 450, 950 gives 900 and 40 gives 100.
 * Zero and text that isn't a number become 400 before the limits apply.
 */
const fitWeight = (weight: number) => Math.min(900, Math.max(100, Math.round(weight) || 400));

function styleRow(ctx: PageContext, text: TextStyle): HTMLElement {
  const { ds } = ctx;
  const { style, group } = text;
  const sample = styled(el('div', 'ds-specimen', textOf(style.sample) || style.name), dsFontCss(ds, text));
  sample.dataset.family = dsFamilyKey(text);
  // `stored` turns the field's text into what the document keeps: `Number` makes the weight
  // `'600'` into 600, the other fields stay strings. The style is written first because the
  // specimen's CSS is worked out from it.
  const set = (key: string, stored: (value: string) => unknown = String) =>
    saving(ctx, (value: string) => {
      style[key] = stored(value);
      styled(sample, dsFontCss(ds, text));
    });
  // These defaults only give the steppers a start; they aren't stored in the style until someone
  // changes the field.
  const [size, leading] = [plain(style.fontSize) || '14px', plain(style.lineHeight) || '1.4'];
  const families = dsFamilies(ds).flatMap(([key, value]) =>
    typeof value === 'string' ? [[key, key] as const] : [],
  );
  const setFamily = rebuilding(ctx, (family: string) => Object.assign(style, { family }));
  // A size in `em` or `rem` moves by 0.05, as a whole unit would be a large jump; the check for
  // `em` matches both endings. Line height is the other way round: whole steps only in `px`. The
  // family list needs at least two choices to appear.
  const controls = el(
    'div',
    'ds-inline',
    labelled(t('ds.fontSize'), dsStepper(size, size.endsWith('em') ? 0.05 : 1, set('fontSize'))),
    labelled(
      t('ds.weight'),
      dsStepper(plain(style.fontWeight) || '400', 100, set('fontWeight', Number), fitWeight),
    ),
    labelled(t('ds.lineHeight'), dsStepper(leading, leading.endsWith('px') ? 1 : 0.05, set('lineHeight'))),
    families.length > 1 ? dsSelect(families, dsFamilyKey(text), setFamily, t('ds.family')) : '',
  );
  return dsRow(ctx, style, [el('div', 'ds-stack', sample, controls)], {
    // A style is removed from the list of its own group, which is why the row is given the group
    // too.
    drop: () => dsDrop(group.styles, style),
    rename: (to) => dsRenameStyle(ds, style, to),
  });
}

function addStyle(ds: DesignSystemDoc, name: string, fields: Fields): void {
  const isFree = (each: string) => !dsStyleNames(ds).includes(each);
  // `fields` is spread after the name, so it must not bring a `name` of its own.
  const style = { name: isFree(name) ? name : dsNewName(name, isFree, 2), ...fields };
  const [group] = dsStyleGroups(ds);
  if (group) ensureList(group, 'styles').push(style);
  else ensureList(ensureRecord(ds, 'type'), 'groups').push({ name: t('ds.type'), styles: [style] });
}

export function dsTypeSection(ctx: PageContext): HTMLElement | '' {
  const { ds } = ctx;
  const rows = dsStyleGroups(ds).flatMap((group) => [
    ...(textOf(group.name) ? [el('h3', 'ds-group', textOf(group.name))] : []),
    ...withTextName(group.styles).map((style) => styleRow(ctx, { style, group })),
  ]);
  // A named group counts as a row through its heading, even with no styles in it. With no rows at
  // all, the section needs both a page that can save and a `groups` list, which may be empty.
  if (rows.length === 0 && !(ctx.save && Array.isArray(recordOf(ds.type).groups))) return '';
  const addButton = dsAddBtn(ctx, (add) => {
    const items = DS_TYPE_PRESETS.map(([name, fontSize, fontWeight, lineHeight]) => {
      const fields = dsDefined({
        family: dsFamilies(ds)[0]?.[0],
        fontSize,
        fontWeight,
        lineHeight,
        sample: t('ds.famSample'),
      });
      // The style isn't in the document yet, so its look is worked out from a temporary one in an
      // empty group.
      const look = dsFontCss(ds, { style: { ...fields, name }, group: {} });
      return {
        label: `${name} · ${fontSize} · ${fontWeight}`,
        sample: styled(el('i', 'ds-preset-line cut', t('ds.famSample')), look),
        pick: add(() => addStyle(ds, name, fields)),
      };
    });
    return dsAddList(items);
  });
  return dsSection(ctx, 'type', [dsTable(['name', 'preview'], rows), addButton]);
}
