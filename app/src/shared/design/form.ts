// The rules that a value of a design system passes before it reaches the screen or an export.

const NAME = /^(?!\s)[^{}"'<>`\\\n\r\t]{1,64}(?<!\s)$/;
const REFERENCE = /^\{([^{}"'<>`\\\n\r\t]{1,64})\}$/;
const COLOUR = /^(#[0-9a-f]{3,8}|(rgba?|hsla?|oklch|oklab|lab|lch)\([^()]*\))$/i;
/** Besides what ends a rule: whatever makes a browser fetch something, and the escapes that could spell it. */
const UNSAFE_CSS = /[;{}<>\\]|(url|src|image|image-set)\(/i;

export const DS_VIEWBOX = '0 0 24 24';
export const DS_STROKE = '1.8';

const rule =
  (form: RegExp) =>
  (value: unknown): value is string =>
    typeof value === 'string' && form.test(value);

export const isName = rule(NAME);
export const isPath = rule(/^[MLHVCSQTAZmlhvcsqtaz\d.,\s-]{1,2000}$/);
export const isViewBox = rule(/^(-?\d+(\.\d+)? ){2}\d+(\.\d+)? \d+(\.\d+)?$/);
export const isVersion = rule(/^\d+\.\d+\.\d+$/);
export const isColour = (text: string): boolean => COLOUR.test(text.trim());
export const isLength = (text: string): boolean => /^-?\d+(\.\d+)?(px|rem|em|%)?$/.test(text);
export const isDecimal = (text: string): boolean => /^\d+(\.\d+)?$/.test(text);
export const isDuration = (text: string): boolean => /^\d+(\.\d+)?m?s$/.test(text);
export const isSafeCss = (text: string): boolean => text.length < 200 && !UNSAFE_CSS.test(text);

/** The name inside "{name}"; nothing for any other value. */
export const refName = (value: unknown): string | undefined =>
  typeof value === 'string' ? REFERENCE.exec(value)?.[1] : undefined;

/** A text or a number as text; the empty text for anything else. */
export const plain = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

/** The number that a value begins with, as the 16 of "16px"; else NaN. */
export const leadingNumber = (value: unknown): number => Number.parseFloat(plain(value));

/** A text style or a glass is named with or without braces. */
export const unbraced = (value: unknown): string => plain(value).replace(/^\{(.*)\}$/, '$1');

export const dsPx = (text: string): string => (isDecimal(text) ? `${text}px` : text);
