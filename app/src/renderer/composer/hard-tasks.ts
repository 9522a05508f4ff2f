// Tasks on which a weaker model fails: told by what is to be done to what, in each of the three languages.

/** Words that must stand in one sentence, in any order: an Armenian verb comes last. */
const together = (...words: readonly string[]): readonly RegExp[] =>
  words.map((pattern) => new RegExp(pattern, 'iu'));

/**
 * Stems, not whole words: 'librar' covers library and libraries. The string is a bare list of
 * alternatives, so it needs a group around it when built into a longer pattern.
 */
const CODE =
  'module|librar|package|parser|service|server|program|script|code|project|\\bapp' +
  '|модул|библиотек|пакет|парсер|сервис|сервер|программ|скрипт|код|проект|приложени' +
  '|մոդուլ|գրադարան|փաթեթ|ծառայությ|սերվեր|ծրագ|սկրիպտ|կոդ|նախագիծ|հավելված';
/**
 * A language name must not run on into a letter or digit: 'to go' counts, 'to google' does not.
 * The last line takes Armenian endings, as in 'Rust-ով'.
 */
const ANOTHER_LANGUAGE =
  '(?:another|different|new) (?:programming )?language|друг\\S+ язык|(?:այլ|ուրիշ) (?:ծրագրավորման )?լեզ' +
  '|(?:to|in|into|на) (?:rust|go|c\\+\\+|c#|java|kotlin|swift|python|typescript|php)(?![\\p{L}\\p{N}])' +
  '|(?:rust|go|c\\+\\+|c#|java|kotlin|swift|python|typescript|php)(?:-ի|-ով)';
/**
 * Used only to rule out: 'Optimise the images of the project' names a project, but the pictures
 * keep it from being hard.
 */
const PICTURES = 'image|picture|photo|картин|изображ|фото|նկար|պատկեր';
const DATABASE =
  'database|schema|mysql|postgres|sqlite|mongodb|баз\\S* данных|(?<!\\p{L})бд(?!\\p{L})|схем|տվյալների (?:բազ|հենք|շտեմարան)|սխեմա';

/**
 * A row applies when all its patterns are found in one sentence, and one such row is enough. 'Open
 * port 8080 in the service' has the verb and the code but no other language, so the porting row
 * fails.
 */
const HARD: readonly (readonly RegExp[])[] = [
  together(
    'race condition|data race|thread.safe|deadlock|memory.*leak|leaks? memory' +
      '|состояни\\S* гонк|гонк\\S* (?:данных|потоков|состояни)|д[еэ]длок|взаимн\\S* блокировк|взаимоблокировк' +
      '|утечк\\S* памяти|(?:теч[её]т|утекает) память|память (?:теч[её]т|утекает)' +
      '|մրցավիճակ|մրցակցային վիճակ|մրցավազքի վիճակ|փոխ(?:ադարձ )?արգելափակ|դեդլոք|հիշողության (?:արտա)?հոսք',
  ),
  together(
    'migrat|(?<!\\p{L})move|мигр|перенес|перенос|переведи|տեղափոխ|փոխադր|միգրաց',
    `${DATABASE}|(?<!\\p{L})баз[ауы](?!\\p{L})`,
  ),
  together(
    '(?<!\\p{L})port(?!\\p{L})|rewrit|reimplement|convert|портир|перенес|перепи[сш]|տեղափոխ|փոխադր|վերաշարադր|վերագր',
    CODE,
    ANOTHER_LANGUAGE,
  ),
  together(
    '(?<!\\p{L})design(?! system)|devise|implement|проектир|придума|продума|разработа|реализ|նախագծ|մշակ|իրականաց',
    `${DATABASE}|architecture|algorithm|protocol|архитектур|алгоритм|протокол|ճարտարապետ|ալգորիթմ|արձանագր`,
  ),
  together(
    'optimi[sz]|speed up|faster|оптимиз|ускор|быстрее|օպտիմալ|օպտիմիզ|արագացր',
    `algorithm|quer(?:y|ies)|performance|алгоритм|запрос|производительност|ալգորիթմ|հարցում|արտադրողական|^(?!.*(?:${PICTURES})).*(?:${CODE})`,
  ),
  together(
    'investigat|find out why|исследу|разберись|выясни|հետազոտ|պարզիր|պարզել',
    'crash|hangs?(?!\\p{L})|freez|slow|падает|завис|тормоз|медленн|վթար|կախվ|դանդաղ|սառ',
  ),
  // A new name is no refactoring, whatever one calls it.
  together(
    '^(?!.*(?:variable|name|переменн|(?<!\\p{L})им(?:я|ен)|назван|փոփոխական|անուն|անվան)).*(?:refactor|рефактор|ռեֆակտոր|վերակառուց)',
  ),
];

/** Who asks what a word means gets a simple answer. */
const DEFINITION =
  /^\s*(?:what(?:['’]s| is| are) (?:an? )|what does|что (?:такое|значит|означает)|ի՞?նչ է )/iu;

/**
 * A mark ends a sentence only before white space, so '12.5' stays whole. Words from two sentences
 * never add up to one task. A definition excuses only its own sentence: 'What is a deadlock? Find
 * the deadlock' is still hard.
 */
export const isHardTask = (text: string): boolean =>
  text
    .split(/[.!?։]\s|\n/)
    .some(
      (sentence) =>
        !DEFINITION.test(sentence) && HARD.some((row) => row.every((word) => word.test(sentence))),
    );
