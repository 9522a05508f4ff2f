// An equation of a Word document as people type it: S(t)=1-e^(-0.04t). The reader of such documents passes over it.

const EQUATION = /<m:oMath(?=[\s>])[\s\S]*?<\/m:oMath>/g;
/** A pair of brackets or strokes that holds no other. */
const BRACKETS = /<m:d>((?:(?!<m:d>)[\s\S])*?)<\/m:d>/g;
/** How a sum or an integral begins. */
const SIGN = /<m:naryPr>([\s\S]*?)<\/m:naryPr>/g;
const SPELLED: Readonly<Record<string, string>> = {
  sup: '^(',
  sub: '_(',
  num: '(',
  den: '/(',
};
const PART = /<(\/?)m:(sup|sub|num|den|rad)>/g;
const ROOT = /<m:rad>(?:<m:radPr\/>|<m:radPr>[\s\S]*?<\/m:radPr>)?(?:<m:deg>([\s\S]*?)<\/m:deg>)?/g;

/** A row of a matrix, and equations below one another. */
const ROWS = /<m:(mr|eqArr)>[\s\S]*?<\/m:\1>/g;
const withRows = (equation: string): string =>
  equation
    .replace(ROWS, (rows, kind) => rows.replace(/<\/m:e>\s*<m:e>/g, kind === 'mr' ? ', ' : '; '))
    .replace(/<\/m:mr>\s*<m:mr>/g, '; ');

const valueOr = (usual: string, properties: string, name: string): string =>
  new RegExp(`<m:${name} m:val="([^"]*)"`).exec(properties)?.[1] ?? usual;

function spelled(equation: string): string {
  const open = equation.replace(BRACKETS, (_, inner: string) => {
    const [first, last] = [valueOr('(', inner, 'begChr'), valueOr(')', inner, 'endChr')];
    const words = inner.replace(/<m:dPr>[\s\S]*?<\/m:dPr>/, '');
    return first + words.replace(/<\/m:e>\s*<m:e>/g, valueOr('|', inner, 'sepChr')) + last;
  });
  if (open !== equation) return spelled(open);
  return equation
    .replace(SIGN, (_, properties: string) => valueOr('∫', properties, 'chr'))
    .replace(ROOT, (_, degree = '') => (/<m:t[ >]/.test(degree) ? `[${degree}]√(` : '√('))
    .replace(PART, (_, closes: string, name: string) => (closes ? ')' : (SPELLED[name] ?? '')))
    .replace(/<[^>]*>/g, '')
    .replace(/[_^]\(\)/g, '')
    .replace(/([_^])\(([^()])\)(?![\p{L}\d])/gu, '$1$2');
}

/** The XML of a part of the document, in which each equation is plain text. */
export const withSpelledEquations = (xml: string): string =>
  xml
    .replace(
      EQUATION,
      (equation) => `<w:r><w:t xml:space="preserve">${spelled(withRows(equation))}</w:t></w:r>`,
    )
    .replace(/<\/?m:oMathPara\b[^>]*>|<m:oMathParaPr>[\s\S]*?<\/m:oMathParaPr>/g, '');
