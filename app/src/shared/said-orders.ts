// The orders with which people agree to what is proposed: "Да, переносите", "Yes, move them". Each is a pattern, since a
// verb has many forms: what may stand before its stem, the stem, and its ending.

const STEMS =
  `н[ео]с ме(?:ст|щ) дви[нг] мен имен прав обнов редакт удал уб[еи]?р сотр ст[еи]р о?чист ре[жз] добав став полн пи[шс]
  созда о?публик клад лож(?!ь) озвуч читай\\s+вслух вед(?!ь) вес(?=ти) вод печат копир един кле соб[еи]?р наб[еи]?р дел
  сокра[тщ] сортир групп рис крас генерир кач гру[зж] стан[ао]в запус[кт] сочин готов оформ стро зака[зж]
  чин провер сравн счит
  move change replace swap rename fix update edit delete remove clean tidy cut trim add insert write create publish post deploy
  voice read\\s+it\\s+(?:aloud|out(?:\\s+loud)?) translate convert print copy merge combine join split divide shorten sort
  group draw paint generate order download upload install send run launch build prepare
  տեղափոխ փոխ վերանվան ուղղ թարմաց ջնջ հան մաքր ավելաց լրաց գր ստեղծ հրապարակ հնչեց բարձրաձայն\\s+կարդա թարգման տպ
  պատճեն միավոր բաժան կտր կրճատ դասավոր նկար գեներաց ներբեռն վերբեռն տեղադր ուղարկ գործարկ պատրաստ կառուց պատվ`.split(
    /\s+/,
  );

/** "Отмени", "Отложи", "Переставай" and "Переделай" take the plan back, "Выполняй план" doesn't change it. */
const BEFORE =
  '(?!выполн|отмен|отлож|отклад|отстав|перестава|передел)(вы?|до|за|из|ис|на|объ?|от|пере|по|под|при|про|раз|рас|со?|у)?';
// "Пиши" and "готовь" let the agent go on, "перепиши" and "приготовь" are a wish.
const GOING_ON =
  '(?<=(?<![а-я])рис)уй|(?:[а-я]{0,5}[ая])?й|[а-я]{0,5}[ая](?:ем|ть)|(?<=нос|вод|(?<![а-я])пиш)и|(?<=(?<![а-я])(?:прав|готов|став))ь';
const ARMENIAN = 'ր?(?:իր|ու|եք)';
const ONCE = `[а-я]{0,3}уй|[иь]|${ARMENIAN}|(?<=вслух|կարդա)(?:ցեք)?`;
const ENGLISH = '(?<=[a-z])(?:\\s+(?:it|that|these|those|them(?:\\s+all)?))?(?:\\s+(?:up|in))?';
/** "Разрешаю скопировать" names what the card asks for. */
const ALLOWED = '(?<=разрешаю [а-я]+)[а-я]{0,5}т[ьи]';
const ENDS = `(?:${GOING_ON}|${ONCE}|${ENGLISH}|${ALLOWED})`;
const WHERE = '(?:\\s+(?:везде|everywhere|ամենուր))?';

/** Orders as patterns, which take a verb in all its forms. */
export const ANY_ORDER = `${BEFORE}(?:${STEMS.join('|')})${ENDS}${WHERE}`;

export const FORBIDDEN_ORDER = `(?:не|don't|do not|մի) ${ANY_ORDER}|не разрешаю [а-я]+т[ьи]`;

/** Whole verbs for one deed: where it is proposed in one of them, any other repeats it. */
const DEEDS = {
  move: 'пере(?:н[ео]с|мест|мещ|двин|двиг|лож|клад) разлож расклад move relocate transfer put organi[sz]e տեղափոխ',
  remove: '(?:по|о|вы)?ч(?:ист|ищ) удал уб[еи]?р сотр ст[еи]р delete remove erase ջնջ հեռաց',
  add: `(?:в|по|рас)?став добав (?:в|по)лож в?клад (?:по|раз)ме(?:ст|щ) вн[ео]с (?:в|до)пи[шс] add insert put paste
    ավելաց տեղադր դ(?=իր) դր`,
  change: '(?:из|по|за|при)?мен (?:от)?редакт change edit replace swap apply փոխ',
  fix: '(?:ис|по)?прав (?:по)?чин (?:от)?редакт fix correct edit ուղղ',
  cut: '(?:вы|об|от|на|раз)?ре[жз] cut trim կտր',
  update: 'обнов update թարմաց',
  write: '(?:на|(?:пере)?за)?пи[шс] созда сохран write create make save գր ստեղծ պահպան',
  draw: '(?:на)?рис draw paint նկար',
  voice: 'озвуч voice հնչեց',
  translate: 'пере(?:вод|вед|вес(?=ти)) translate թարգման',
  order: 'зака[зж] order պատվ',
  publish: 'о?публик вы(?:лож|клад) publish post հրապարակ',
  send: 'отправ send ուղարկ',
  run: 'выполн запус[кт] run execute կատար գործարկ',
  do: 'с?дел do',
};

const verbsFor = (deeds: readonly string[]) => `(?:${deeds.join(' ').split(/\s+/).join('|')})`;

type Deed = keyof typeof DEEDS;

/** Any order to do one of these. */
export const orderTo = (...deeds: readonly Deed[]): string =>
  `${verbsFor(deeds.map((deed) => DEEDS[deed]))}${ENDS}`;

/** "Ставь" and "дописывай" let the agent do what it has just proposed, "вставь" and "допиши" may be a wish. */
export const goOnTo = (...deeds: readonly Deed[]): string =>
  `${verbsFor(deeds.map((deed) => DEEDS[deed]))}(?:${GOING_ON})`;

const patterns = new Map<string, RegExp>();

/** Finds a verb as plans and requests have it: "Перенести", "Перенос", "Перенесите", "Move". None that is forbidden. */
function named(verb: string): RegExp {
  const ends = `[а-я]{0,6}(?:т[ьи]|ни[ея])|(?:${GOING_ON}|${ONCE})(?:те)?|к?[аиу]?|[ա-ֆ]*`;
  const pattern =
    patterns.get(verb) ?? new RegExp(`(?<!\\p{L}|${FORBIDS.source} )${verb}(?:${ends})(?!\\p{L})`, 'iu');
  patterns.set(verb, pattern);
  return pattern;
}

/** The orders that repeat what a plan is about: "Переносите" agrees to "Перенести отчёты", to another plan it is a wish. */
export const ordersIn = (plan: string, ends = ENDS): string[] => [
  ...STEMS.flatMap((stem) => {
    const found = named(`${BEFORE}${stem}`).exec(plan);
    return found ? [`(?:${found[1]?.toLowerCase() ?? ''})?${stem}${ends}${WHERE}`] : [];
  }),
  ...Object.values(DEEDS).flatMap((deeds) =>
    named(verbsFor([deeds])).test(plan) ? [`${verbsFor([deeds])}${ends}${WHERE}`] : [],
  ),
];

/** How Russian verbs end in orders: "Проверить" has "проверяй" and "проверь". */
const AGAIN: readonly (readonly [end: RegExp, orders: string])[] = [
  [/ова$/, '(?:у|овыва)й'],
  [/ну$/, '(?:[иы]ва|а)й|н[иь]'],
  [/ы$/, '(?:ыва|о)й'],
  [/[еи]$/, '(?:[ая]|и?ва)й|[иьй]'],
  [/[ая]$/, '(?:[ая]|[иы]?ва|ава)й|[иьй]'],
];
/** How the end of a stem changes: "Отметить" and "отмечай", "показать" and "покажи". */
const SOUNDS: readonly (readonly [last: RegExp, all: string])[] = [
  [/о(?!бр)(?=[^аеиоуыэюя]*$)/, '[оа]'],
  [/о?бр$/, 'о?б[еи]?р'],
  [/зв$/, 'з[ыо]?в'],
  [/с$/, '[сш]'],
  [/з$/, '[зж]'],
  [/ст$/, '(?:ст|щ|ск)'],
  [/(?<!чи)т$/, '[тчщ]'],
  [/д$/, '(?:д|жд?)'],
  [/[бвмпф]$/, '$&л?'],
];
const IRREGULAR = new Map([
  ['вернуть', 'верни|возвращай'],
  ['повернуть', 'поверни|поворачивай'],
  ['взять', 'возьми|бери'],
  ['снять', 'сними|снимай'],
  ['поднять', 'подними|поднимай'],
  ['найти', 'найди|находи|ищи'],
  ['искать', 'ищи'],
  ['поискать', 'поищи|ищи'],
]);
/** Said to any plan, these may take it back. */
const TAKES_BACK = `оставь отмени отложи останови прекрати прекращай брось бросай забудь переделай
  leave keep stop cancel drop forget skip wait hold pause quit undo`.split(/\s+/);

/** Finds the orders to do what this verb says, whichever it is: "возвращай" for "вернуть", and not "возьми". */
export function ordersOf(verb: string): (order: string) => boolean {
  const [, stem, end = ''] = /^([а-я]{2,}?)(ова|ну|[аеиыя])ть$/.exec(verb) ?? [];
  const rootOf = (part: string) => SOUNDS.reduce((read, [last, all]) => read.replace(last, all), part);
  const orders = /^[a-z]+$/.test(verb) && !FORBIDS.test(verb) ? [verb] : [];
  const irregular = IRREGULAR.get(verb);
  if (irregular) orders.push(irregular);
  else if (stem) {
    orders.push(`${rootOf(stem)}(?:${AGAIN.find(([last]) => last.test(end))?.[1]})`);
    // "Советуй" is "посоветуй", too.
    const short = /^(?:по|на)([^аеиоуы].{2,})/.exec(stem)?.[1];
    if (short) orders.push(`${rootOf(short)}(?:[ауя]|[иы]ва)й`);
  }
  const pattern = new RegExp(`^(?:${orders.join('|') || '(?!)'})$`);
  return (order) => pattern.test(order) && !TAKES_BACK.includes(order);
}

export const FORBIDS =
  /(?<!\p{L})(?:не|ни|нельзя|без|кроме|not?|never|without|except|\p{L}+n['’]t|մի|ոչ|առանց)(?!\p{L})/iu;

/** In characters. A longer one holds a text that is worked on, whose orders aren't the person's. */
const LONGEST_REQUEST = 2_000;

/**
 * "Меняй" also agrees to the plan that answers "Поход перенесли. Поменяй даты", whatever words the plan has for it. Only
 * what begins a part of a sentence orders something, and no sentence that forbids does.
 */
export function ordersInRequest(request: string): string[] {
  if (request.length > LONGEST_REQUEST) return [];
  const sentences = request.split(/[.!?։\n]+/).filter((sentence) => !FORBIDS.test(sentence));
  const verbs = sentences.flatMap((sentence) =>
    sentence.split(/[,;:–—]|\s(?:и|пожалуйста)\s/).map((part) => /\p{L}+/u.exec(part)?.[0]),
  );
  return ordersIn(verbs.join(', '), `(?:${GOING_ON}|${ARMENIAN}|${ENGLISH})`);
}
