// Who agrees may repeat what stands on the card: "Да, меняй даты" to "Поменять даты похода", "Убирай" to "Удалить повторы".
import { isKind } from './said-words.ts';
import { beginsWithNo, ELSE, FORBIDS, mayBeYes, plain, wordsOf } from './says-only.ts';

/** What the person has before them. */
export interface ShownPlan {
  /** What the agent wants to do, in a sentence. */
  readonly plan: string;
  /** What the person asked for. */
  readonly request: string;
}

/** Said to any plan, these may take it back. */
const TAKES_BACK =
  /^(?:остав|отмен|отлож|останов|прекра|брос|забуд|переде|закрой|пере?стан|отстан|постой|прости|погод|подожд|конча|(?:по)?слуш|извин|бери|опять|жаль|wrong|bad|later|nothing|hold|leave|keep|stop|cancel|drop|forget|skip|wait|undo|listen)/;
/** What a plan can't take back is agreed to in its own words only, and not in those of the request. */
const IS_FINAL =
  /(?<!\p{L})(?:удал|убрать|сотр|стер|очист|отправ|разосл|о?публик|delet|remov|eras|clean|send|publish|post|deploy|ջնջ|հեռաց|ուղարկ|հրապարակ)/iu;
/** Orders to do the same. */
const SAME = [
  /^(?:удал|уб[еи]?р|сотр|ст[еи]р|(?:по|вы|о)?чи(?:ст|щ)|delete|remove|erase|clean|ջնջ|հեռաց)/,
  /^(?:(?:ис|по)?прав|(?:по)?чини|fix|ուղղ)/,
  /^(?:пере(?:н[ео]с|ме[сщ]|лож|клад)|раз?с?(?:лож|клад)|move|relocate|տեղափոխ)/,
  /^(?:(?:за|из|по)?мен|change|replace|swap|փոխ)/,
  /^(?:добав|допи[сш]|допол|в?ста[вл]|add(?!r)|insert|put|ավելաց|տեղադր)/,
  /^(?:(?:на|за)?пи(?:ш|са)|созда|сохран|write|create|save|գր|ստեղծ)/,
  /^(?:верн|возвра)/,
  /^(?:зака[зж]|покуп|купи|order|buy|պատվ)/,
  /^(?:о?публик|вы(?:лож|клад)|publish|post(?!p))/,
];
/** More orders to change something. None means the same as another. */
const CHANGES =
  /^(?:переимен|пере?ве[дс]|перевод|перепи[сш]|(?:от|рас)?сортир|сокра[тщ]|обнов|(?:с|пере)дела|(?:по|на|пере)стро|(?:на|пере)рис|раздел|объедин|увелич|уменьш|renam|translat|rewrit|sort|shorten|updat|make|build|draw|split|merge|refactor|convert|resize|թարգման|վերանվան|դասավոր|կրճատ|թարմաց)/;
/** How the verb of an order ends. */
const ORDERS = /(?<![ыи])й$|[иь]$|^[a-z]+$|(?:իր|եք|ու|ել|ալ)$/;
const PREFIXES = /^(?:вы|до|за|из|ис|на|об|от|пере|под|по|при|про|раз|рас|со(?!рт)|с(?!орт)|у|в)(?=[а-я]{3})/;
/** With these a verb means something else than without: "Меняй" is no yes to "отменить", nor "правь" to "отправить". */
const TURNED = /^(?:от(?!.*ир)|раз|рас(?!печат|крас)|у)/;
const ENDINGS =
  /(?:[ое]ва|[аеиоуыя])?(?:ть|ти|ние)$|ка$|(?:(?<=[бвмпф])л)?(?:(?:[ое]в)?[ыи]ва|ва|[аяу])?й$|[иь]$/;
const SOFT: { readonly [letter: string]: string } = { ш: 'с', ж: 'з', щ: 'т', ч: 'т' };

/** The prefix of a Russian verb, and the consonants of its root, which all its forms share. */
function partsOf(verb: string): [prefix: string, root: string] {
  const [prefix = ''] = PREFIXES.exec(verb) ?? [];
  const root = verb
    .slice(prefix.length)
    .replace(/вести$/, 'веди')
    .replace(ENDINGS, '');
  return [prefix, root.replace(/[аеиоуыэюяйьъ]/g, '').replace(/[шжщч]/g, (letter) => SOFT[letter] ?? '')];
}

/** What all forms of an Armenian verb begin with. */
const stemOf = (verb: string) => verb.replace(/(?<=[ցձ])[նր](?:ել|եք|ու)$|(?:ել|ալ|իր|եք|ու)$/, '');

/** "Меняй" repeats "поменять", and "отменяй" doesn't. */
function repeats(order: string, deed: string): boolean {
  if (order === deed || SAME.some((same) => same.test(order) && same.test(deed))) return true;
  if (/[ա-ֆ]/.test(order)) return stemOf(order) === stemOf(deed);
  if (!/[а-я]/.test(order)) return false;
  const [[prefix, root], [ownPrefix, ownRoot]] = [partsOf(order), partsOf(deed)];
  return root.length > 1 && root === ownRoot && (prefix ? prefix === ownPrefix : !TURNED.test(deed));
}

/** In characters. A longer text is one that is worked on, whose orders aren't the person's. */
const LONGEST_REQUEST = 2_000;

/** The words that order something: each begins a part of a sentence, and none that forbids. */
export function deedsIn(text: string): string[] {
  if (text.length > LONGEST_REQUEST) return [];
  const parts = text.split(/[.!?։\n,;:–—]+|\s(?:и|and|և)\s/).filter((part) => !FORBIDS.test(part));
  return parts.flatMap((part) => wordsOf(plain(part).replace(/^(?:пожалуйста|please) /, ''))[0] ?? []);
}

/**
 * "Nope", "only May" and "wrong file", with which a request may begin, too, turn the next plan down. "Сохранение
 * сломалось" orders nothing.
 */
const isChange = (deed = ''): boolean =>
  ORDERS.test(deed) && [...SAME, CHANGES].some((changes) => changes.test(deed));

/** What the person's request ordered to be changed. */
export const changesIn = (request: string): string[] => deedsIn(request).filter(isChange);

export const removes = (deed: string): boolean => repeats(deed, 'удалить');

/** "Меняй" and "пиши" let the agent go on with what it proposed, "замени" and "fix it" may be another wish. */
const GOES_ON = /(?:[аяу]й|носи|води)$|^(?:пиши|ставь|правь)$/;

/** Reads every order to do one of the deeds as "doit" or "deed". */
export const readDeeds = (text: string, deeds: readonly string[]): string =>
  plain(text).replace(/\p{L}+/gu, (word) =>
    ORDERS.test(word) &&
    !TAKES_BACK.test(word) &&
    !isKind(word, 'no', 'stop') &&
    deeds.some((deed) => repeats(word, deed))
      ? GOES_ON.test(word)
        ? 'doit'
        : 'deed'
      : word,
  );

const NAMES = /\s*[«"“][^«»"“”]*[»"”](?:(?:,| и| and) [«"“][^«»"“”]*[»"”])*/g;
const LEFT_ALONE = /[,;] [^,;]*(?<!\p{L})(?:не|don't|not) .*/u;
const PLACES =
  /\s(?=(?:[вксоу]|во|на|из|со|ко|по|до|от|за|под|об|про|для|при|через|in|into|to|from|for|of|on|by|with|at)\s)/;

const OBJECT_END = new RegExp(`${PLACES.source}|[,;]|\\s(?:и|and|և)\\s`);

/** "Фотографии" are the "семь фотографий", and "фотографию" is only one. */
const isSame = (word: string, thing: string) =>
  word === thing || (/^[а-я]{4,}[^ую]$/.test(word) && word.slice(0, -1) === thing.slice(0, -1));

/**
 * Leaves out what the plan is done to, "даты похода", and where or how, "по годам". Who names one of several things
 * hasn't agreed to the rest.
 */
function withoutThings(text: string, { plan, request }: ShownPlan): string {
  const deed = plain(plan.replace(NAMES, '').replace(LEFT_ALONE, ''));
  if (FORBIDS.test(deed) || /[,;:.]\s|\s(?:и|and|և)\s/.test(deed)) return text;
  const [object = '', ...places] = deed.split(PLACES);
  const sentences = request.length > LONGEST_REQUEST ? [] : request.split(/[.!?։\n]+/);
  const asked = sentences.flatMap((sentence) => {
    const [order, ...objects] = wordsOf(plain(sentence).split(OBJECT_END)[0] ?? '');
    return isChange(order) ? objects : [];
  });
  // "Yes, stop" doesn't mean the stop button.
  const things = [...wordsOf(object).slice(1), ...asked].filter(
    (word) => !ELSE.test(word) && !TAKES_BACK.test(word),
  );
  return places
    .reduce((read, place) => read.replace(place, ''), text)
    .replace(/[\p{L}\p{N}]+/gu, (word) => (things.some((thing) => isSame(word, thing)) ? '' : word));
}

/** Reads what the plan itself says as a deed. "Меняй план" asks for another one. */
export function readPlan(text: string, shown: ShownPlan): string {
  const isOfPlan = /(?<!\p{L})(?:(?:по )?план(?:у|ом)?|(?:with (?:the |this |that |your )?)?plan)(?!\p{L})/iu;
  if (isOfPlan.test(text)) return plain(text).replace(isOfPlan, '');
  const [first, ...others] = deedsIn(shown.plan);
  const request = IS_FINAL.test(shown.plan) ? '' : shown.request;
  const asked = changesIn(request).filter((deed) => !others.some((other) => repeats(deed, other)));
  return withoutThings(readDeeds(text, [first ?? '', ...asked]), { ...shown, request });
}

/** "Yes, go with twenty of them then" may agree to the plan, and so may an order to do what it says. */
export function mayAgree(text: string, { plan, request }: ShownPlan): boolean {
  const said = readDeeds(text, [...deedsIn(plan), ...changesIn(request)]);
  return mayBeYes(said) && !beginsWithNo(said);
}
