// Whether what a person typed or dictated is a yes or a no: every word must be known, and one of them must say it.
import { isKind, type Kind, OTHERWISE, PHRASES } from './said-words.ts';
import { holdsNumber } from './voice/spelt-out.ts';

const oneLine = (pattern: string) => pattern.replace(/\s*\n\s*/g, '');

const SPELLINGS: readonly (readonly [said: RegExp, meant: string])[] = [
  [/ё/g, 'е'],
  [/’/g, "'"],
  // "Սկսի՛ր" is stressed, "Սկսե՞լ" is a question.
  [/[՛՜]/g, ''],
  [/th(?:at|is) is|thats/g, "that's"],
  [/[👍👌✅]\p{Emoji_Modifier}?|^\+1?(?=[\s.!]*$)/gu, ' ok '],
  // The polite form of a Russian order is the plain one with two more letters: "делайте".
  [/(?<=[йиь])те(?![а-я])|(?<=[а-я])-(?:то|ка)(?![а-я])/g, ''],
  [/^(?:короче|right|(?:ну )?что же?), |^well,? /, ''],
  [/^(?:не(?:-?а)?|don't)(?=[.,!]|$)/, 'no'],
  ...Object.entries(PHRASES).map(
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

/** What makes an answer another one than yes, whatever it begins with. */
export const ELSE = new RegExp(
  `[?՞]|(?<!\\p{L})(?:${oneLine(`но|а|и|не|нет|только|если|кроме|вместо|лучше|сначала|сперва|потом|позже|подожди|погоди|стой|стоп
  |but|and|not?|don't|only|just|if|unless|except|instead|first|later|wait|stop|hold|բայց|և|ոչ|մի|միայն|եթե|նախ|հետո
  |սպասիր`)})(?!\\p{L})`,
  'iu',
);
/** "Только я ничего не понимаю", "а я пока чаю попью": whoever speaks of themselves wishes for nothing else. */
const OF_ONESELF = new RegExp(
  `(?<!\\p{L})(?:а|но|и|только|but|and|only) (?:я|мы|i)(?!\\p{L})(?!${oneLine(`[^,.;!?…]*(?<!\\p{L})(?:хоч|хот[ие]|прош?|думал|
  счита|имел|бы(?!\\p{L})|want|need|wish|would|prefer|thought|meant)`)})[^,.;!?…]*`,
  'giu',
);
/** In words. */
const LONGEST_YES = 15;

export function mayBeYes(text: string): boolean {
  const wishes = text.replace(OF_ONESELF, (remark) =>
    remark.replace(/(?<!\p{L})(?:а|но|и|не|только|but|and|not|don't|only)(?!\p{L})/giu, ''),
  );
  return !ELSE.test(wishes) && wordsOf(text).length <= LONGEST_YES;
}

const NAMES_STEP = ['allow', 'run', 'order'] as const;

/** "Да, заказывай, это не деньги." Only a "but", an "only" or a question then makes another wish of it. */
function beginsInYes(text: string): boolean {
  const parts = text.split(/(?<=[,.!;։])/);
  const begun = parts.map((_, at) => parts.slice(0, at + 1).join(''));
  const rest = text.replace(/(?<!\p{L})(?:и|а|не|нет|and|not?|և|ոչ)(?!\p{L})/giu, '');
  return (
    begun.some((yes) => holds(yes, ...NAMES_STEP) && saysOnly(yes, 'yes', 'good', 'go', ...NAMES_STEP)) &&
    mayBeYes(rest)
  );
}

/** "Не поняла, но разрешаю." */
const endsInYes = (text: string): boolean =>
  saysOnly(
    text.split(/(?<!\p{L})(?:но|but|բայց)(?!\p{L})/u).at(-1) ?? '',
    'yes',
    'good',
    'go',
    ...NAMES_STEP,
  );

/** "Тьфу ты. Разрешаю." But "The entry costs fifty" is for the agent to read, whatever stands beside it. */
export function endsInAllow(text: string): boolean {
  const last = text.match(/[^.,!…։]*\p{L}/gu)?.at(-1) ?? '';
  return holds(last, 'allow') && saysOnly(last, 'yes', 'allow') && mayBeYes(text) && !holdsNumber(text);
}

/** Whether a text may be meant as a yes to a step, though not all of its words are known. */
export const maySayYes = (text: string): boolean =>
  beginsInYes(text) ||
  endsInYes(text) ||
  ((holds(text, 'yes', 'allow', 'run', 'order', 'deed') ||
    saysOnly(text, 'good', 'go', 'too') ||
    /^\p{L}+[йиь][.!]*$/u.test(plain(text))) &&
    mayBeYes(text));
