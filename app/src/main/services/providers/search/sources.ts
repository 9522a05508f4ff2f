// A source's title and address are written by an outside page, and become a markdown link.
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';

export interface SourceItem {
  /** May be empty. */
  readonly title: string;
  readonly url: string;
}

/** The records that have an address. */
export const sourceItems = (records: readonly unknown[]): SourceItem[] =>
  records
    .map(recordOf)
    .flatMap(({ title, url }) => (textOf(url) ? [{ title: textOf(title), url: textOf(url) }] : []));

/** Brackets could forge a second link, and so could a backquote, by way of inline code. */
const sanitizeSourceTitle = (title: string): string => title.replace(/[[\]()`\s]+/g, ' ').trim();

export const sanitizeSourceUrl = (url: unknown): string =>
  textOf(url)
    .replace(/\s+/g, '%20')
    .replace(/[()[\]]/g, (bracket) => `%${bracket.charCodeAt(0).toString(16).toUpperCase()}`);

/** The numbered list under an answer. No footnote points into it, so a repeated address is left out. */
export function sourcesBlock(items: readonly SourceItem[]): string {
  const lines = items
    .filter(({ url }, at) => url && items.findIndex((other) => other.url === url) === at)
    .map(({ title, url }, at) => {
      const address = sanitizeSourceUrl(url);
      return `${at + 1}. [${sanitizeSourceTitle(title) || address}](${address})`;
    });
  return lines.length > 0 ? `\n\n${t('main.prov.sourcesLabel')}\n${lines.join('\n')}` : '';
}

/** The text parts of an answer in the Responses protocol. */
export const outputParts = (output: unknown) =>
  listOf(output)
    .flatMap((item) => listOf(recordOf(item).content))
    .map(recordOf)
    .filter(({ type }) => type === 'output_text');

export const responsesText = (output: unknown): string =>
  outputParts(output)
    .map(({ text }) => textOf(text))
    .join('');
