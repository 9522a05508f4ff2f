const BASE64_SIGN = '[\\w+/=]';
/** A pattern for at least this many signs of base64. Taken one by one, those of a film would fill the pattern's stack. */
export const base64Run = (least: number): string =>
  `${BASE64_SIGN}{${least}}(?:${BASE64_SIGN.repeat(32)})*${BASE64_SIGN}*`;
