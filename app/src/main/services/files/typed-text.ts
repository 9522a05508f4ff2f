// What people type into a text file, without what programs need in it: the tags of a page, the encoding of a mail, the time at
// which a calendar was saved.
import { extname } from 'node:path';
import { withXmlSigns } from '../../../shared/xml-signs.ts';
import { orElse } from '../../core/attempt.ts';
import { shortPictures } from './short-pictures.ts';

const decoded = (bytes: Buffer, charset = 'utf-8'): string =>
  orElse(() => new TextDecoder(charset).decode(bytes), bytes.toString());

/** "=C3=BC" is "ü", and a line that ends with "=" goes on. */
const fromQuoted = (text: string): Buffer =>
  Buffer.from(
    text
      .replace(/[ \t]*=\r?\n/g, '')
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

function mailText(mail: string): string {
  const [, head = '', body = ''] = /^([\s\S]*?)\r?\n\r?\n([\s\S]*)$/.exec(mail) ?? ['', '', mail];
  const headers = head.replace(/\r?\n[ \t]+/g, ' ').split(/\r?\n/);
  const headerOf = (name: string) => headers.find((line) => line.toLowerCase().startsWith(`${name}:`)) ?? '';
  const [type, coding] = [headerOf('content-type'), headerOf('content-transfer-encoding')];
  const [, boundary] = /boundary="?([^";]+)/i.exec(type) ?? [];
  const [, charset] = /charset="?([\w-]+)/i.exec(type) ?? [];
  const [, name] = /name="?([^";]+)/i.exec(`${type}${headerOf('content-disposition')}`) ?? [];
  const shown = headers.filter((line) => SHOWN_HEADERS.test(line)).map(withWords);
  const parts = boundary ? body.split(`--${boundary}`).slice(1) : [];
  const text = () => {
    if (name) return name;
    if (/base64/i.test(coding)) return decoded(Buffer.from(body, 'base64'), charset);
    return /quoted/i.test(coding) ? decoded(fromQuoted(body), charset) : body;
  };
  return [...shown, ...(boundary ? parts.map((part) => mailText(part.trimStart())) : [text()])].join('\n');
}

const pageText = (page: string): string =>
  withXmlSigns(page.replace(/<(style|script)\b[\s\S]*?<\/\1>/gi, '').replace(/<[^>]*>/g, ' '));

/** A program that saves a calendar or a card anew writes these anew. */
const OWN_LINES =
  /^(?:BEGIN|END|VERSION|PRODID|UID|DTSTAMP|CREATED|LAST-MODIFIED|SEQUENCE|REV|CALSCALE)\b.*$/gm;

const READERS: Readonly<Record<string, (text: string) => string>> = {
  '.eml': mailText,
  '.html': pageText,
  '.htm': pageText,
  '.ics': (text) => text.replace(OWN_LINES, ''),
  '.vcf': (text) => text.replace(OWN_LINES, ''),
};

export function typedText(path: string, text: string): string {
  const { shown } = shortPictures(text);
  return READERS[extname(path).toLowerCase()]?.(shown) ?? shown;
}
