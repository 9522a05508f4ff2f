// Takes out of a transcript what the engine added. Its wording makes a sentence a suspect at most: it goes only where
// the sound shows silence, since a lost word is worse than a stray one.
import { isSpelt } from '../../../shared/voice/spelt-out.ts';
import type { SpeechEdges } from './speech-edges.ts';

type Edges = Pick<SpeechEdges, 'leadSilent' | 'tailSilent' | 'anySpeech'>;

/** English only: a Russian "спасибо" is a likely end of a real dictation. */
const JUNK_PHRASES = new Set([
  'thank you',
  'thank you very much',
  'thank you for watching',
  'thanks',
  'thanks for watching',
  'please subscribe',
  'subscribe',
  'you',
  'bye',
  'bye bye',
  'goodbye',
  'see you next time',
  'to be continued',
]);

/** The capitals of the names tell a caption's credit from speech. */
const CREDITS = [
  /^[Рр]едактор субтитров(?:\s+\p{Lu}\S*)+$/u,
  /^[Сс]убтитры (?:сделал|сделала|предоставлены|создавал|создал)(?:\s+\p{Lu}\S*)+$/u,
];
const JUNK_PATTERNS = [...CREDITS, /^(?:продолжение следует|дякую за перегляд)$/iu];
const SOUND_CAPTIONS =
  /^(?:(?:играет|звучит|спокойная|вес[её]лая|динамичная|тревожная|грустная|торжественная) )?(?:музыка|музыкальная заставка|аплодисменты|смех|тишина)$/iu;
/** Nobody dictates these, and the engine writes them on the pause that ends a chunk. */
const ENDING_PATTERNS = [
  /^(?:продолжение следует|to be continued|спасибо за просмотр|thanks for watching)$/iu,
  SOUND_CAPTIONS,
  ...CREDITS,
];

const segmentsOf = (text: string): string[] => text.split(/(?<=[.!?…])\s+/).filter(Boolean);
const bareForm = (segment = ''): string => /\p{L}(?:.*\p{L})?/su.exec(segment)?.[0] ?? '';

function isJunkSegment(segment?: string): boolean {
  const bare = bareForm(segment);
  return JUNK_PHRASES.has(bare.toLowerCase()) || JUNK_PATTERNS.some((pattern) => pattern.test(bare));
}

const isEndingSegment = (segment?: string): boolean =>
  ENDING_PATTERNS.some((pattern) => pattern.test(bareForm(segment)));

/** No word has six equal letters in a row: that is the engine's loop. */
const collapseCharRuns = (text: string): string => text.replace(/(\p{L})\1{5,}/gu, '$1$1$1');

const NEW_START =
  /^(?:\p{Lu}|(?:нет|no),|(?:хотя|а нет|ой|точнее|вернее|то есть|wait|actually|or rather|i mean)(?!\p{L}))/u;
/** An ellipsis at the very start, or with no space after it, stays. */
const collapseEllipsisGaps = (text: string): string =>
  text.replace(/(?<!\s)(?:\s*(?:\.{3,}|…))+\s*/g, (gap: string, at: number) => {
    if (at + gap.length === text.length) return '';
    if (at === 0 || !/\s$/.test(gap)) return gap;
    // There a sentence ended, or the person took something back.
    return NEW_START.test(text.slice(at + gap.length)) ? '… ' : ' ';
  });

const stripServiceTags = (text: string): string =>
  text
    .replace(/\[[^\]]*\]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();

function stripJunkEdges(text: string, edges: Edges | undefined): string[] {
  const segments = segmentsOf(text);
  while (isEndingSegment(segments.at(-1))) segments.pop();
  if (edges?.anySpeech === false && segments.every(isJunkSegment)) return [];
  while (edges?.leadSilent && segments.length > 1 && isJunkSegment(segments[0])) segments.shift();
  while (edges?.tailSilent && segments.length > 1 && isJunkSegment(segments.at(-1))) segments.pop();
  return segments;
}

function collapseDupSentences(segments: readonly string[]): string[] {
  const keyOf = (segment: string) => segment.toLowerCase().replace(/(?<![.!?…])[.!?…]+$/, '');
  const keys = segments.map((segment) => (isSpelt(segment) ? '' : keyOf(segment)));
  return segments.filter((_, at) => !keys[at] || keys[at] !== keys[at - 1]);
}

/** `edges` are those of the very samples that the engine heard. */
export function cleanTranscript(text: unknown, edges?: Edges): string {
  if (typeof text !== 'string') return '';
  const repaired = stripServiceTags(collapseEllipsisGaps(collapseCharRuns(text)));
  return collapseDupSentences(stripJunkEdges(repaired, edges)).join(' ');
}
