// The words of slides and of LibreOffice's own documents: only to compare two states of them.
import JSZip from 'jszip';
import type { DocumentRead } from './document-looks.ts';
import { elements, partOf, pictureLines, textIn } from './office-xml.ts';
import { pageText } from './typed-text.ts';

export async function extractPptx(bytes: Buffer): Promise<DocumentRead> {
  const zip = await JSZip.loadAsync(bytes);
  const slides = zip.file(/^ppt\/slides\/slide\d+\.xml$/).map(({ name }) => name);
  const parts = await Promise.all(slides.map((slide) => partOf(zip, slide)));
  const lines = parts.flatMap((xml) => elements(xml, 'p').map(({ inner }) => textIn(inner)));
  return { text: [...lines, ...(await pictureLines(zip, slides))].join('\n'), looks: {} };
}

/** A formula stands there as such: what it works out is nobody's work. */
const FORMULA = /(<table-cell\s[^>]*formula="[^"=]*(=[^"]*)"[^>]*>)[\s\S]*?(?=<\/table-cell>)/g;

export async function extractOdf(bytes: Buffer): Promise<DocumentRead> {
  const xml = await partOf(await JSZip.loadAsync(bytes), 'content.xml');
  const body = xml
    .slice(xml.indexOf('<body'))
    .replace(FORMULA, (_, cell, formula) => cell + formula.replace(/\[[^\]]*\]/g, '…'))
    .replace(/<(?:s|tab|line-break)\b[^>]*>/g, ' ');
  return { text: pageText(body), looks: {} };
}
