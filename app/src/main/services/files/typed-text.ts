// What people type into a text file, without what programs need in it: the tags of a page, the encoding of a mail, the time at
// which a calendar was saved.
import { extname } from 'node:path';
import { fmtBytes } from '../../../shared/utils-text.ts';
import { parseRecord, recordOf, textOf } from '../../../shared/values.ts';
import { withXmlSigns } from '../../../shared/xml-signs.ts';
import { orElse } from '../../core/attempt.ts';
import { tableText } from './changes/table-text.ts';
import { shortPictures } from './short-pictures.ts';

const decoded = (bytes: Buffer, charset = 'utf-8'): string =>
  orElse(() => new TextDecoder(charset).decode(bytes), bytes.toString());

/** "=C3=BC" is "ü", and a line that ends with "=" goes on. */
const fromQuoted = (text: string): Buffer =>
  Buffer.from(
    text
      .replace(/=[ \t]*\r?\n/g, '')
      .replace(/=([\dA-F]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16))),
    'latin1',
  );

/** "=?utf-8?q?Gr=C3=BC=C3=9Fe?=" */
const withWords = (header: string): string =>
  header
    .replace(/\?=\s+=\?/g, '?==?')
    .replace(/=\?([\w-]+)\?([bq])\?([^?]*)\?=/gi, (_, charset, kind, text) =>
      decoded(/b/i.test(kind) ? Buffer.from(text, 'base64') : fromQuoted(text.replaceAll('_', ' ')), charset),
    );

const SHOWN_HEADERS = /^(?:subject|from|to|cc|bcc|reply-to):/i;

/** What stands in the place of an attachment, which may have no name. */
type Attachment = (name: string, type: string, sizeOf: () => number) => string;

function mailText(mail: string, shownAs: Attachment = (name) => name): string {
  const [, head = '', body = ''] = /^([\s\S]*?)\r?\n\r?\n([\s\S]*)$/.exec(mail) ?? ['', '', mail];
  const headers = head.replace(/\r?\n[ \t]+/g, ' ').split(/\r?\n/);
  const headerOf = (name: string) => headers.find((line) => line.toLowerCase().startsWith(`${name}:`)) ?? '';
  const [type, coding] = [headerOf('content-type'), headerOf('content-transfer-encoding')];
  const [, boundary] = /boundary="?([^";]+)/i.exec(type) ?? [];
  const [, charset] = /charset="?([\w-]+)/i.exec(type) ?? [];
  const [, name] = /name="?([^";]+)/i.exec(`${type}${headerOf('content-disposition')}`) ?? [];
  const shown = headers.filter((line) => SHOWN_HEADERS.test(line)).map(withWords);
  // Of the same words in several forms the plainest come first.
  const isSameTwice = /multipart\/alternative/i.test(type);
  const parts = boundary ? body.split(`--${boundary}`).slice(1, isSameTwice ? 2 : undefined) : [];
  const text = () => {
    const isEncoded = /base64/i.test(coding);
    // A signature's logo often has no name.
    const [, media = ''] = /:\s*((?:image|audio|video|application)\/[\w.+-]+)/i.exec(type) ?? [];
    if (name || media)
      return shownAs(name ?? '', media, () => (isEncoded ? Buffer.from(body, 'base64') : body).length);
    const bytes = isEncoded ? Buffer.from(body, 'base64') : /quoted/i.test(coding) && fromQuoted(body);
    const written = bytes ? decoded(bytes, charset) : body;
    return /text\/html/i.test(type) ? pageText(written) : written;
  };
  const words = boundary ? parts.map((part) => mailText(part.trimStart(), shownAs)) : [text()];
  return [...shown, ...words].join('\n');
}

/** As its reader will see it, with the sizes of what is attached. */
export const mailAsRead = (mail: string): string =>
  mailText(mail.replaceAll('\r\n', '\n'), (name, type, sizeOf) => `${name || type} (${fmtBytes(sizeOf())})`);

/** A paragraph or a row on each line, its cells parted by tabs. */
export const pageText = (page: string): string =>
  withXmlSigns(
    page
      .replace(/<(style|script)\b[\s\S]*?<\/\1>|<!--[\s\S]*?-->/gi, '')
      .replace(/(?:<\/(?:p|div)>\s*)*<\/(?:td|th|table-cell)>/gi, '\t')
      .replace(/<\/(?:p|div|h\d?|li|tr|table-row|text|title|option)>|<br\b[^>]*>/gi, '\n')
      .replace(/<[^>]*>/g, ' '),
  );

/** A font or a colour is named in a group of its own. */
const RTF_GROUP = /\{([^{}]*)\}/;
const RTF_SETTING = /^\s*\\(?:\*|(?:fonttbl|colortbl|stylesheet|info|pict|listtable|generator)\b)/;

function richText(rtf: string): string {
  let text = rtf;
  while (RTF_GROUP.test(text))
    text = text.replace(new RegExp(RTF_GROUP, 'g'), (_, inner) => (RTF_SETTING.test(inner) ? '' : inner));
  return text
    .replace(/(\\[a-z]+-?\d*)?[\r\n]+/gi, (_, word) => (word ? `${word} ` : ''))
    .replace(/\\u(-?\d+) ?(?:\\'[\da-f]{2}|\?)?/gi, (_, code) => String.fromCharCode(Number(code) & 0xffff))
    .replace(/\\'([\da-f]{2})/gi, (_, code) => decoded(Buffer.from(code, 'hex'), 'windows-1252'))
    .replace(/\\(?:par|line|row)\b ?/g, '\n')
    .replace(/\\(?:tab|cell)\b ?/g, '\t')
    .replace(/\\[a-z]+-?\d* ?/gi, '');
}

/** What its cells have printed and drawn is the work of their code. */
function notebookText(notebook: string): string {
  const { cells } = parseRecord(notebook) ?? {};
  const textIn = (cell: unknown) => [recordOf(cell).source].flat().map(textOf).join('');
  return Array.isArray(cells) ? cells.map(textIn).join('\n') : notebook;
}

/** A program that saves a calendar or a card anew writes these anew. */
const OWN_LINES =
  /^(?:BEGIN|END|VERSION|PRODID|UID|DTSTAMP|CREATED|LAST-MODIFIED|SEQUENCE|REV|CALSCALE)\b.*$/gm;

const READERS: Readonly<Record<string, (text: string) => string>> = {
  '.eml': (text) => mailText(text),
  '.html': pageText,
  '.htm': pageText,
  '.svg': pageText,
  '.rtf': richText,
  '.csv': tableText,
  '.ipynb': notebookText,
  '.ics': (text) => text.replace(OWN_LINES, ''),
  '.vcf': (text) => text.replace(OWN_LINES, ''),
};

export function typedText(path: string, text: string): string {
  const { shown } = shortPictures(text);
  return READERS[extname(path).toLowerCase()]?.(shown) ?? shown;
}
