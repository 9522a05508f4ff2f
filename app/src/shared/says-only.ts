// Whether what a person typed or dictated is a yes or a no: every word must be known, and one of them must say it.
import { ANSWERS, isKind, type Kind, OTHERWISE, PHRASES, SAYS_NOTHING } from './said-words.ts';

const oneLine = (pattern: string) => pattern.replace(/\s*\n\s*/g, '');

const SPELLINGS: readonly (readonly [said: RegExp, meant: string])[] = [
  [/ё/g, 'е'],
  [/’/g, "'"],
  // "Սկսի՛ր" is stressed, "Սկսե՞լ" is a question.
  [/[՛՜]/g, ''],
  // What a dictation hears while the person thinks.
  [/(?<![\p{L}-])(?:э(?:-?э)*-?м*|м(?:-?м)+|[хг]м+|ը+մ*|uh+|um+|er+m*|hm+)(?![\p{L}-])[\s,.…]*/gu, ''],
  [/(?:th(?:at|is)|(?<!\p{L})it) is|thats/gu, "that's"],
  [/[👍👌✅]\p{Emoji_Modifier}?|^\+1?(?=[\s.!]*$)/gu, ' ok '],
  // The polite form of a Russian order is the plain one with two more letters: "делайте".
  [/(?<=[йиь])те(?![а-я])|(?<=[а-я])-(?:то|ка)(?![а-я])/g, ''],
  [/(?:хорош|отличн|прекрасн|замечательн)(?:[иы]й|ая|[ое]е|[иы]е)(?!\p{L})/gu, 'хорошо'],
  // What an answer begins with.
  [
    /^(?:(?:короче|right|(?:ну )?что же?|(?:все )?(?:понятно|ясно)|понял[аи]?|got it|i see|understood)[,.!] |well,? |а (?=давай))/,
    '',
  ],
  [/^(?:не(?:-?а)?|(?:no )?(?:please )?don't)(?=[.,!]|$)/, 'no'],
  ...[...Object.entries(PHRASES), ['', SAYS_NOTHING.join('|')] as const].map(
    ([meant, said]) => [new RegExp(`(?<!\\p{L})(?:${oneLine(said)})(?!\\p{L})`, 'gu'), meant] as const,
  ),
];
/** A question, or quoted words. */
const MEANS_ELSE = new RegExp(`[?՞]|\\s[«„“"]\\p{L}|^(?:${oneLine(OTHERWISE)})[\\s.!…]*$`, 'u');

/** An answer as it is read: in small letters, and a phrase as the word that says the same. */
export const plain = (text: string): string =>
  SPELLINGS.reduce((read, [said, meant]) => read.replace(said, meant), text.trim().toLowerCase()).trim();

export const wordsOf = (text: string): string[] =>
  text.match(/[\p{L}\p{N}\p{Extended_Pictographic}']+/gu) ?? [];

export const holds = (text: string, ...kinds: readonly Kind[]): boolean =>
  wordsOf(plain(text)).some((word) => isKind(word, ...kinds));

/** Whether a text holds words of these kinds, and else only such that say nothing. */
export function saysOnly(text: string, ...kinds: readonly Kind[]): boolean {
  const said = plain(text);
  const words = wordsOf(said);
  // A yes to a result lets nothing happen, so there it doesn't matter whom it was for.
  const isAside = !kinds.includes('thanks') && words.some((word) => isKind(word, 'aside'));
  const clear = isAside ? kinds.filter((kind) => kind !== 'yes' && kind !== 'good') : kinds;
  return (
    !MEANS_ELSE.test(said) &&
    // "Давай, милый" is also how one says goodbye.
    words.some((word) => isKind(word, ...clear) && !(isAside && word === 'давай')) &&
    words.every((word) => isKind(word, ...kinds, 'beside', 'aside'))
  );
}

/** "Не меняй" is a no as well. */
export const saysNo = (text: string, ...more: readonly Kind[]): boolean =>
  saysOnly(
    plain(text).replace(/(?<!\p{L})(?:не|don't|do not|մի) (\p{L}+)/gu, (all, word: string) =>
      isKind(word, 'go', 'allow', 'run', 'order', 'deed') ? 'no' : all,
    ),
    'no',
    'stop',
    ...more,
  );

/** "No, wait. First I read it through" and "Не вставляй" are for the agent to read; "No, all is well" may be a yes. */
export function beginsWithNo(said: string): boolean {
  const [start = ''] = said.split(/[,.!։]/);
  const behind = said.slice(start.length);
  return saysNo(start) && !(saysOnly(start, 'no') && saysOnly(behind, 'yes', 'good', 'go', 'allow'));
}

/** What makes an answer another one than yes, whatever it begins with. */
export const ELSE = new RegExp(
  `[?՞]|(?<!\\p{L})(?:${oneLine(`но|а|и|не|нет|только|если|кроме|вместо|лучше|сначала|сперва|потом|позже|подожди|погоди|стой|стоп
  |but|and|not?|don't|only|just|if|unless|except|instead|first|later|wait|stop|hold|բայց|և|ոչ|մի|միայն|եթե|նախ|հետո
  |սպասիր`)})(?!\\p{L})`,
  'iu',
);
export const FORBIDS =
  /(?<!\p{L})(?:не|ни|никогда|нельзя|без|кроме|not?|never|without|except|\p{L}+n['’]t|մի|ոչ|չեմ|առանց)(?!\p{L})/iu;
/** In words. */
export const SHORT = 3;
const LONG = 25;

export const partsOf = (text: string): string[] => text.split(/[.,!…։]+|\s(?:но|и|but|and|բայց|և)\s/iu);

/** Nobody knows all that people say for yes: any few words may be one, and any short answer with a yes among its words. */
export function mayBeYes(text: string): boolean {
  // "Это сколько, рублей пятнадцать? Принимаю." Only a question at the end waits for an answer.
  const answer = text.replace(/.*\?(?=.*\p{L})/su, '');
  const last = answer.match(/[^.!…։]*\p{L}/gu)?.at(-1) ?? '';
  if (/[?՞]/.test(answer)) return false;
  if (saysOnly(last, 'yes', 'allow')) return true;
  return (
    wordsOf(text).length <= LONG &&
    (wordsOf(text).length <= SHORT ||
      holds(answer, 'yes', 'good', 'allow', 'deed') ||
      partsOf(answer).some((part) => saysOnly(part, 'go', 'run', 'order')))
  );
}

/** A yes for another time, "When the tests pass, allow", or none yet: "Maybe, allow." */
const PUTS_OFF = new RegExp(
  `(?<!\\p{L})(?:${oneLine(`может|наверное|возможно|вряд|maybe|perhaps|hardly|միգուցե|когда|после|перед|прежде|тогда|завтра|без|при условии|when|(?<!at )once|before|after|until|till|without|tomorrow
  |as long as|provided|երբ|մինչև|առանց|վաղը|պայմանով`)})(?!\\p{L})`,
  'u',
);

/** The part of an answer that says nothing but the asked word, as in "Тьфу ты. Разрешаю." A condition or a no takes it back. */
export function partWith(text: string, isAsked: (part: string) => boolean): string | undefined {
  const said = plain(text.replace(/\?(?=.*\p{L})/gsu, '.')).replace(/(?<!\p{L})(?:и|and|և)(?!\p{L})/gu, '');
  const isElse = ELSE.test(said) || FORBIDS.test(said) || PUTS_OFF.test(said) || holds(said, 'no', 'stop');
  // "Принимаю?" asks what the word means.
  return isElse ? undefined : partsOf(text.replaceAll('?', '?.')).find(isAsked);
}

/** Whether nothing unknown stands beside a yes: "Allow. Scratch that" and "Make a copy, allow" may take it back. */
export const isKnown = (beside: string): boolean =>
  partsOf(beside).every(
    (part) => !/\p{L}/u.test(part) || saysOnly(part, 'beside', 'thanks', ...ANSWERS.plan),
  );
