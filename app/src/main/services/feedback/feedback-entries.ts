// The journal's text. Its labels are Russian in every interface language, so that one file reads alike throughout.
import type { FeedbackKind } from '../../../shared/channels/feedback.ts';
import { headOf } from '../../../shared/utils-text.ts';

const HEADER = `# Обратная связь VARNOLT

Оценки ответов и отзывы из настроек. Новые записи стоят сверху; картинки лежат рядом, в папке «Скриншоты».

`;
const FEEDBACK_SOURCE_RATING = 'оценка под ответом';
const FEEDBACK_SOURCE_FORM = 'форма в настройках';
/**
 * Keys are checked against FeedbackKind, yet the lookup takes a plain string. A Map has no
 * inherited keys, so 'constructor' finds nothing and falls back to the general label.
 */
const FEEDBACK_KIND_LABELS: ReadonlyMap<string, string> = new Map<FeedbackKind, string>([
  ['wish', 'Пожелание'],
  ['idea', 'Идея'],
  ['bug', 'Ошибка'],
  ['liked', 'Понравилось'],
  ['disliked', 'Не понравилось'],
]);
const MARKS = { up: '👍', down: '👎', none: '—' };
const EXCERPT_CHARS = 200;

/**
 * Empty strings drop out, so an optional line is passed as ''. The empty line before the rule
 * matters: in Markdown, --- right under a text makes that text a heading.
 */
const entryOf = (...lines: string[]) => `${lines.filter(Boolean).join('\n')}\n\n---\n\n`;

export function feedbackRatingEntry(
  rating: keyof typeof MARKS,
  comment: string,
  answer: string,
  date: string,
): string {
  const excerpt = headOf(answer.replace(/\s+/g, ' ').trim(), EXCERPT_CHARS);
  return entryOf(
    `## ${date} · ${MARKS[rating]}`,
    `**Источник:** ${FEEDBACK_SOURCE_RATING}`,
    excerpt && `**Ответ:** ${excerpt}${answer.length > EXCERPT_CHARS ? '…' : ''}`,
    comment && `**Комментарий:** ${comment}`,
  );
}

/**
 * A typed line "## B" becomes "> ## B" and so can't pass for an entry's heading, which
 * insertFeedbackEntry seeks at the start of a line. An empty line becomes a bare ">", which keeps
 * the quotation whole.
 */
const quoteFeedbackText = (text: string) =>
  text
    .split(/\r\n?|\n/)
    .map((line) => `> ${line}`.trimEnd())
    .join('\n');

export function feedbackFormEntry(
  kind: string,
  text: string,
  date: string,
  version: string,
  names: readonly string[] = [],
): string {
  return entryOf(
    `## ${date} · ${FEEDBACK_KIND_LABELS.get(kind) ?? 'Обратная связь'}`,
    `**Источник:** ${FEEDBACK_SOURCE_FORM}`,
    version && `**Версия:** ${version}`,
    '**Текст:**',
    quoteFeedbackText(text),
    // The empty line ends the quotation.
    names.length > 0 ? `\n**Скриншоты:** ${names.join(', ')}` : '',
  );
}

/** Whatever stands above the first entry is the header. Bytes, so that a file edited by hand keeps every one. */
export function insertFeedbackEntry(existing: Buffer, entry: string): Buffer {
  if (existing.length === 0) return Buffer.from(HEADER + entry);
  // The offset is in bytes. A line break found at 14 gives 15, where the heading starts; not found
  // gives -1 + 1 = 0, which || turns back into -1.
  const first = existing.toString('latin1', 0, 3) === '## ' ? 0 : existing.indexOf('\n## ') + 1 || -1;
  if (first < 0) return Buffer.concat([existing, Buffer.from(`\n${entry}`)]);
  return Buffer.concat([existing.subarray(0, first), Buffer.from(entry), existing.subarray(first)]);
}
