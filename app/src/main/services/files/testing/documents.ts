import { Document, type FileChild, Packer, Paragraph, Table, TableCell, TableRow, TextRun } from 'docx';
import JSZip from 'jszip';
import { PDFDocument, PDFHexString, PDFName } from 'pdf-lib';

/**
 * One page with one line in any alphabet: the font names each letter by its code point. With a `comment` come a link and a
 * form, too.
 */
export async function pdfWith(text: string, { isLocked = false, comment = '' } = {}): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  const { context } = pdf;
  const letters = [...new Set(text)];
  const hex = (n: number, digits: number) => n.toString(16).toUpperCase().padStart(digits, '0');
  const Differences = [
    65,
    ...letters.map((sign) => (sign === ' ' ? 'space' : `uni${hex(sign.charCodeAt(0), 4)}`)),
  ];
  const font = context.obj({
    Type: 'Font',
    Subtype: 'Type1',
    BaseFont: 'Helvetica',
    Encoding: { Differences },
  });
  const codes = [...text].map((sign) => hex(65 + letters.indexOf(sign), 2)).join('');
  const page = pdf.addPage();
  const { node } = page;
  node.setFontDictionary(PDFName.of('F1'), context.register(font));
  node.addContentStream(context.register(context.stream(`BT /F1 12 Tf 40 700 Td <${codes}> Tj ET`)));
  if (comment) {
    const Contents = PDFHexString.fromText(comment);
    const [Type, Rect, T] = ['Annot', [0, 0, 9, 9], PDFHexString.fromText('Ada')];
    node.addAnnot(context.register(context.obj({ Type, Subtype: 'Text', Rect, Contents, T })));
    node.addAnnot(context.register(context.obj({ Type, Subtype: 'Link', Rect, Contents })));
    const [name, meal] = [pdf.getForm().createTextField('name'), pdf.getForm().createRadioGroup('meal')];
    name.setText('Jo Hill');
    name.addToPage(page);
    for (const choice of ['fish', 'soup']) meal.addOptionToPage(choice, page);
    meal.select('soup');
  }
  if (isLocked) {
    const key = PDFHexString.of('ab'.repeat(32));
    context.trailerInfo.Encrypt = context.register(
      context.obj({ Filter: 'Standard', V: 1, R: 2, P: -1, O: key, U: key }),
    );
    context.trailerInfo.ID = context.obj([key, key]);
  }
  return pdf.save({ useObjectStreams: false });
}

export const docxWith = (...content: (string | FileChild)[]): Promise<Buffer> => {
  const children = content.map((part) => (typeof part === 'string' ? new Paragraph(part) : part));
  return Packer.toBuffer(new Document({ sections: [{ children }] }));
};

/** Its lines end as by Shift+Enter. */
export const docxLines = (...lines: string[]): Paragraph =>
  new Paragraph({ children: lines.map((text, at) => new TextRun({ text, ...(at > 0 && { break: 1 }) })) });

export const docxTable = (...rows: Paragraph[][]): Table =>
  new Table({
    rows: rows.map(
      (cells) => new TableRow({ children: cells.map((cell) => new TableCell({ children: [cell] })) }),
    ),
  });

/** A document of LibreOffice, of these parts of its file. */
export function odfWith(parts: Readonly<Record<string, string | Buffer>>): Promise<Buffer> {
  const zip = new JSZip();
  for (const [name, xml] of Object.entries(parts)) zip.file(name, xml);
  return zip.generateAsync({ type: 'nodebuffer' });
}

/** A workbook of these parts of its file, below `xl`. */
export const xlsxWith = (parts: Readonly<Record<string, string>>): Promise<Buffer> =>
  odfWith(Object.fromEntries(Object.entries(parts).map(([name, xml]) => [`xl/${name}`, xml])));

/** The same letter or workbook as an office program saves it, or as a bare script that doesn't name itself: `''`. */
export async function savedIn(program: string, document: Uint8Array): Promise<Buffer> {
  const zip = await JSZip.loadAsync(document);
  if (program) zip.file('docProps/app.xml', `<Properties><Application>${program}</Application></Properties>`);
  else zip.remove('docProps').remove('word/fontTable.xml');
  return zip.generateAsync({ type: 'nodebuffer' });
}
