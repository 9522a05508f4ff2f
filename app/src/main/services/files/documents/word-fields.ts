// What Word and LibreOffice work out by themselves when they save a letter: the number of a page, the table of contents, today's
// date. It is nobody's work, and a script that makes the letter writes only the field.

const WORKED_OUT =
  /^\s*(?:PAGE|NUMPAGES|SECTIONPAGES|TOC|INDEX|PAGEREF|REF|SEQ|STYLEREF|DATE|TIME|SAVEDATE|PRINTDATE|CREATEDATE|FILENAME|NUMWORDS)\b/i;
const MARK = /<w:fldChar\b[^>]*w:fldCharType="(begin|separate|end)"[^>]*>|<w:instrText\b[^>]*>([^<]*)/g;
const SIMPLE = /<w:fldSimple\b[^>]*w:instr="([^"]*)"[^>]*>[\s\S]*?<\/w:fldSimple>/g;

const withoutText = (xml: string): string => xml.replace(/(<w:t(?:\s[^>]*)?>)[^<]*/g, '$1');

/** One field may stand in another: each line of a table of contents ends with the number of its page. */
export function withoutResults(xml: string): string {
  const open: { order: string; from: number }[] = [];
  const results: (readonly [from: number, to: number])[] = [];
  for (const { 0: mark, 1: kind, 2: order = '', index } of xml.matchAll(MARK)) {
    if (kind === 'begin') open.push({ order: '', from: index });
    const last = open.at(-1);
    if (last && kind === undefined) last.order += order;
    if (last && kind === 'separate') last.from = index;
    if (kind === 'end') open.pop();
    if (last && kind === 'end' && WORKED_OUT.test(last.order)) results.push([last.from, index + mark.length]);
  }
  let [plain, done] = ['', 0];
  for (const [from, to] of results.sort(([one], [other]) => one - other)) {
    if (from < done) continue;
    plain += xml.slice(done, from) + withoutText(xml.slice(from, to));
    done = to;
  }
  return (plain + xml.slice(done)).replace(SIMPLE, (field, order) =>
    WORKED_OUT.test(order) ? withoutText(field) : field,
  );
}
