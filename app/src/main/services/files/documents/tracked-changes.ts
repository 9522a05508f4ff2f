// What somebody has struck out of a Word document, or written into it, while Word recorded that. Its readers leave out the one
// and take the other for old text, but whoever gets a contract back asks for just that.

/** Around a change stand signs that no text holds: before who has made it, before its words, and behind them. */
const [BEGIN, WORDS, END] = ['\uE000', '\uE001', '\uE002'];
const CHANGE = /<(\/?)w:(del|ins|moveFrom|moveTo)\b([^>]*?)(\/?)>/g;
const CUT_IN_TWO = /(\uE000([^\uE001]*)\uE001[^\uE000-\uE002]*)\uE002\uE000\2\uE001/g;
const ONLY_SPACE = /\uE000[^\uE001]*\uE001(\s*)\uE002/g;

const run = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`;

/** The XML of a part of the document, in which changes are plain text. */
export function markChanges(xml: string): string {
  if (xml.search(CHANGE) < 0) return xml;
  const shown = xml.replace(CHANGE, (_, closes, name, attributes, isEmpty) => {
    // It would join two lines, or take away a row with its words.
    if (isEmpty) return '';
    const [, author] = /\sw:author="([^"]+)"/.exec(attributes) ?? [];
    const deed = /^(?:del|moveFrom)$/.test(name) ? 'Deleted' : 'Added';
    return run(closes ? END : `${BEGIN}${deed}${author ? ` by ${author}` : ''}${WORDS}`);
  });
  return shown.replace(/<(\/?)w:delText\b/g, '<$1w:t');
}

/** "not before (Deleted by B. Keller: 15 June)(Added by B. Keller: 25 May)" */
export function tellChanges(text: string): string {
  const joined = text.replace(CUT_IN_TWO, '$1');
  if (joined !== text) return tellChanges(joined);
  return text.replace(ONLY_SPACE, '$1').replaceAll(BEGIN, '(').replaceAll(WORDS, ': ').replaceAll(END, ')');
}

/** How old and new words look is told without who has written them. */
export const withoutMarks = (xml: string): string => xml.replace(/\uE000[^\uE001]*\uE001|\uE002/g, ' ');
