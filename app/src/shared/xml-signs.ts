const SIGNS: Readonly<Record<string, string>> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" };
const LAST_SIGN = 0x10ffff;

/** `&amp;`, `&#8364;` and `&#x20AC;` become the signs that they stand for. Most texts have none, and there are millions. */
export const withXmlSigns = (xml: string): string =>
  xml.includes('&')
    ? xml.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (all, decimal, hex, name) => {
        if (name) return SIGNS[name] ?? all;
        const code = decimal ? Number(decimal) : Number.parseInt(hex, 16);
        return code <= LAST_SIGN ? String.fromCodePoint(code) : all;
      })
    : xml;
