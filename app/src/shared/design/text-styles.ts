/*
 * Reads the text styles out of a system's `type` section and turns one into CSS font values. Each
 * style travels together with its group, because the group may supply the font family that the
 * style doesn't name. The family is only a key, looked up in `families` at the end.
 */
import { recordOf, textOf } from '../values.ts';
import {
  type DesignSystemDoc,
  type Fields,
  type Named,
  ownValue,
  recordsOf,
  withTextName,
} from './document.ts';
import { isLength, isSafeCss, plain } from './form.ts';

export interface TextStyle {
  readonly style: Named;
  readonly group: Fields;
}

export const dsFamilies = (ds: DesignSystemDoc): [key: string, value: unknown][] =>
  Object.entries(recordOf(recordOf(ds.type).families));

/**
 * A group without a list of styles is dropped here, so `dsTextStyles` can rely on one.
 */
export const dsStyleGroups = (ds: DesignSystemDoc): Fields[] =>
  recordsOf(recordOf(ds.type).groups).filter(({ styles }) => Array.isArray(styles));

export const dsTextStyles = (ds: DesignSystemDoc): TextStyle[] =>
  dsStyleGroups(ds).flatMap((group) => withTextName(group.styles).map((style) => ({ style, group })));

export const dsStyleNames = (ds: DesignSystemDoc): string[] =>
  dsTextStyles(ds).map(({ style }) => style.name);

/**
 * Where two groups hold the same name, the first in file order wins.
 */
export const dsTypeStyle = (ds: DesignSystemDoc, name: string): TextStyle | undefined =>
  dsTextStyles(ds).find(({ style }) => style.name === name);

export const dsFamilyKey = ({ style, group }: TextStyle): string =>
  textOf(style.family) || textOf(group.family);

export const lengthOf = (value: unknown): string => (isLength(plain(value)) ? plain(value) : '');
/**
 * Exactly three digits: 900 passes, "bold" and 1000 give the empty text.
 */
export const weightOf = (value: unknown): string => (/^\d{3}$/.test(plain(value)) ? plain(value) : '');

/** "Georgia, serif" */
export const dsFamilyOf = (ds: DesignSystemDoc, text: TextStyle): string =>
  textOf(ownValue(recordOf(ds.type).families, dsFamilyKey(text)));

/** The style properties of a text style; the empty text where its value is not sound. */
export function dsFontCss(ds: DesignSystemDoc, text: TextStyle) {
  // An unknown key gives the empty text, and so no font family.
  const family = dsFamilyOf(ds, text);
  return {
    fontFamily: isSafeCss(family) ? family : '',
    fontSize: lengthOf(text.style.fontSize),
    fontWeight: weightOf(text.style.fontWeight),
    lineHeight: lengthOf(text.style.lineHeight),
  };
}
