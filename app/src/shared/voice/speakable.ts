// An answer as a voice can read it. Pauses and intonation come from punctuation alone.
import { replaceCode } from '../code-blocks.ts';
import { fileInCode } from '../file-ref.ts';
import { FOOTNOTE, QUOTE_MARK, replaceLinks } from '../md-marks.ts';
import { mdToPlainPrompt } from '../md-plain.ts';
import { t } from '../t.ts';

/** A speech engine says nothing until it has a whole utterance, and some stop within a long one. */
const UTTERANCE_MAX_CHARS = 300;

type Rule = readonly [pattern: RegExp, put: string];

/** Stands before the rules that take the blanks around a sign: on a long run of blanks they would take ages. */
const SQUEEZE: Rule = [/[^\S\n]{2,}/g, ' '];

/** A file is read by the name that the person sees, not with all its folders. */
function fileName(named: string): string {
  const file = fileInCode(named);
  return file ? file.name + (file.lines && `:${file.lines}`) : named;
}

/** A picture without words is only seen. */
const withoutAddresses = (text: string): string =>
  replaceLinks(text, (link) => (link.text ? fileName(link.text) : link.image ? '' : link.source));

/** Of HTML only its text is read; in code a tag is a word. */
const withoutTags = (text: string): string =>
  text
    .replace(/`([^`\n]+)`/g, (_, code: string) => `\`${fileName(code).replace(/[<>]/g, ' ')}\``)
    .replace(
      /<\/?(?:br|hr|p|div|h[1-6]|[uo]l|li|d[ltd]|table|t[rdh]|details|summary|fig(?:ure|caption)|pre)\b[^<>]*>/gi,
      '\n',
    )
    .replace(/<\/?(?:[abiqsu]|em|strong|code|kbd|su[bp]|span|small|mark|del|ins|img)\b[^<>]*>/gi, '')
    .replace(/<!--[^<]*-->/g, '');

/** The order matters: an address must go before its signs are taken out one by one. */
const rules = (): readonly Rule[] => [
  [/(?:^[ \t]*\|.*\n?)+/gm, `${t('speech.table')}\n`],
  [/^[ \t]*(?:[-*]|\d{1,3}[.)])[ \t]+(?:\[[xXхХ~ ]?\][ \t])?/gm, ''],
  [/(?:https?:\/\/|\bwww\.)\S*[^\s.,;:!?…]/gi, t('speech.link')],
  [/\p{Extended_Pictographic}|\p{Regional_Indicator}|\uFE0F|\u200D/gu, ''],
  [/[\\\u2500-\u25FF•‣⁃∙]/g, ''],
  SQUEEZE,
  [/[ \t]*[—–―][ \t]*/g, ', '],
  [/[ \t]+-[ \t]+/g, ', '],
  [/[ \t]*[→⇒←⇐↔⟶⟵⇔][ \t]*/g, ', '],
  [/[`*_#~|«»„‟“”"]/g, ''],
  [/[()[\]<>]/g, ' '],
  // Else a date would be read with the word for minus.
  [/(\d)-(?=\d)/g, '$1 '],
  SQUEEZE,
  [/[ \t]+(?=[,.!?;:])/g, ''],
  [/([,.!?;:])\1+/g, '$1'],
  [/,\s*\./g, '.'],
  [/([.!?…])\s*,/g, '$1'],
  [/^[ \t]*[,;:][ \t]*/gm, ''],
  SQUEEZE,
];

export function cleanForSpeech(markdown?: string | null): string {
  const unquoted = (markdown ?? '').replace(QUOTE_MARK, '');
  const withoutCode = replaceCode(unquoted, () => `\n${t('speech.code')}\n`);
  const plain = mdToPlainPrompt(withoutAddresses(withoutTags(withoutCode)).replace(FOOTNOTE, ''));
  return rules()
    .reduce((text, [pattern, put]) => text.replace(pattern, put), plain)
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
    .map((line) => (/[.!?…:;,]$/.test(line) ? line : `${line}.`))
    .join('\n')
    .trim();
}

/** Not the dot of "т. е.", "ул." or "А. С. Пушкин", which a voice would close a sentence at. */
const SENTENCE_END = /(?<=[.!?…։])(?<!(?<!\p{L})(?:\p{Ll}{1,3}|\p{Lu})\.)\s(?!\p{Ll})/u;

/** One utterance for each sentence or line; an overlong one is cut between words. */
export function splitIntoSpeechChunks(text: string): string[] {
  const piece = new RegExp(`\\S.{0,${UTTERANCE_MAX_CHARS - 1}}(?!\\S)|\\S{1,${UTTERANCE_MAX_CHARS}}`, 'gu');
  return text
    .split('\n')
    .flatMap((line) => line.split(SENTENCE_END))
    .flatMap((sentence) => sentence.match(piece) ?? [])
    .map((chunk) => chunk.trim())
    .filter((chunk) => /[\p{L}\p{N}]/u.test(chunk));
}
