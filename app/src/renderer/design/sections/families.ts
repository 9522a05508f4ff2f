/*
 * Lists the font families of the system with a specimen and a field for each, and offers
 * well-known fonts to add. Typing restyles the specimens through show, while set writes the value
 * into the system's families and saves. The add list measures each font on a canvas to tell
 * whether this computer has it. If the system has no families, there is no section.
 */
import { dsNewName, dsRenameFamily, ensureRecord } from '../../../shared/design/edits.ts';
import { isSafeCss } from '../../../shared/design/form.ts';
import { dsFamilies } from '../../../shared/design/text-styles.ts';
import { textOf } from '../../../shared/values.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { dsAddBtn, dsAddList } from '../controls/add.ts';
import { dsTextField } from '../controls/fields.ts';
import { styled } from '../controls/parts.ts';
import { dsRow } from '../controls/row.ts';
import { type PageContext, saving } from '../page-context.ts';
import { dsSection, dsTable } from './section.ts';

/**
 * Each key is the generic family that goes behind its fonts as the fallback. The lists are split
 * at a comma and a space.
 */
const DS_FONTS = {
  'sans-serif':
    'Inter, SF Pro Text, Helvetica Neue, Arial, Avenir Next, Futura, Gill Sans, Optima, Verdana, Trebuchet MS, ' +
    'Roboto, Open Sans, Montserrat, Manrope, Lato, PT Sans',
  serif:
    'Georgia, Times New Roman, Baskerville, Palatino, Didot, Hoefler Text, Charter, PT Serif, Iowan Old Style',
  monospace: 'SF Mono, Menlo, Monaco, Courier New, JetBrains Mono, PT Mono',
};

/**
 * One canvas context serves all the measuring.
 */
let ruler: CanvasRenderingContext2D | null | undefined;

/** A font is on this computer when a text measures otherwise in it than in what it would fall back to. */
function dsFontHere(name: string): boolean {
  ruler ??= document.createElement('canvas').getContext('2d');
  // Object.assign returns ruler itself, so the text is measured in the font just set.
  const widthIn = (family: string) =>
    ruler && Object.assign(ruler, { font: `32px ${family}` }).measureText('mmmwwwlliiAaБбЖж0123').width;
  // Two fallbacks are tried because a font that is here may measure just like one of them. A
  // missing font falls back both times, matches both widths and gives false, as does a canvas
  // without a context.
  return ['monospace', 'serif'].some((spare) => widthIn(`"${name}", ${spare}`) !== widthIn(spare));
}

function familyRow(ctx: PageContext, name: string, value: string): HTMLElement {
  // Looked up at each use, creating the records if they are missing.
  const families = () => ensureRecord(ensureRecord(ctx.ds, 'type'), 'families');
  const sample = styled(el('div', 'ds-specimen', t('ds.famSample')), {
    fontFamily: isSafeCss(value) ? value : '',
  });
  sample.dataset.family = name;
  // Restyles every specimen of this family on the page and stores nothing. Names are compared in
  // code, so one with quotes needs no escaping in a selector.
  const show = (fontFamily: string) => {
    for (const each of ctx.page.querySelectorAll<HTMLElement>('[data-family]'))
      if (each.dataset.family === name && isSafeCss(fontFamily)) styled(each, { fontFamily });
  };
  const set = saving(ctx, (text: string) => Object.assign(families(), { [name]: text }));
  return dsRow(ctx, { name }, [sample, dsTextField(value, isSafeCss, set, show)], {
    drop: () => delete families()[name],
    rename: (to) => dsRenameFamily(ctx.ds, name, to),
  });
}

function addFamily({ ds }: PageContext, font: string, value: string): void {
  const families = ensureRecord(ensureRecord(ds, 'type'), 'families');
  const isFree = (key: string) => !Object.hasOwn(families, key);
  const key = font.toLowerCase().replaceAll(' ', '-');
  // The key comes from the font's name, PT Sans giving pt-sans. If that is taken, dsNewName looks
  // for a free one, so an existing family isn't overwritten.
  families[isFree(key) ? key : dsNewName(key, isFree, 2)] = value;
}

export function dsFamilySection(ctx: PageContext): HTMLElement | '' {
  const rows = dsFamilies(ctx.ds).map(([name, value]) => familyRow(ctx, name, textOf(value)));
  if (rows.length === 0) return '';
  const addButton = dsAddBtn(ctx, (add) => {
    const items = Object.entries(DS_FONTS).flatMap(([spare, fonts]) =>
      fonts.split(', ').map((label) => {
        // Lato becomes "Lato", sans-serif. The quotes keep a name of several words together.
        const fontFamily = `"${label}", ${spare}`;
        // A font that isn't on this computer has an empty sample, since letters in the fallback
        // would mislead; it can still be picked.
        const sample = styled(el('i', 'ds-face', dsFontHere(label) ? 'Aa' : ''), { fontFamily });
        return { label, sample, hint: spare, pick: add(() => addFamily(ctx, label, fontFamily)) };
      }),
    );
    return dsAddList(items);
  });
  return dsSection(ctx, 'families', [dsTable(['name', 'preview', 'value'], rows), addButton]);
}
