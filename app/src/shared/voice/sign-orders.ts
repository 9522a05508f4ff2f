// Whether a sign's name is an order to write the sign or a word: "Анна, точка." and "Это отправная точка".
// In doubt it is a word: a word too many is seen, and a lost one isn't.

export type Commands = readonly (readonly [phrase: string, sign: string])[];

/** A pattern's source for whole words, with any white space between them. */
export const wholeWords = (phrase: string): string =>
  `(?<![а-яёa-z0-9])(?:${phrase.replaceAll(' ', '\\s+')})(?![а-яёa-z0-9])`;

export const signOf = (name: string, commands: Commands): string => {
  const phrase = name.toLowerCase().replace(/\s+/g, ' ');
  return commands.find(([known]) => known === phrase)?.[1] ?? name;
};

/** Stands on both sides of each name that is an order. */
export const ORDER = '\0';

/** They join what follows to what was said: no sign stands right behind them. */
export const JOINING_WORDS =
  'в|во|на|над|под|по|за|из|от|до|о|об|к|ко|с|со|у|и|а|но|или|что|чтобы|если|когда|где|не|для|без|через|потому' +
  '|and|or|but|in|on|at|to|of|for|from|with|by|if|that|the|an?';

/** "Напиши письмо соседям двоеточие новая строка": what follows is the letter. */
const TEXT_BEGINS = '(?:добав|допиш|напиш|сдела)[а-яё]*\\s+[а-яё][^\0]*\0двоеточие\\s+(?:с\\s+)?нов';

/** What a text's editor is asked for: "замени в первом абзаце тире", "добавь сюда новый абзац о маяке". */
const ASKED_FOR =
  `(?<![а-яё])(?!${TEXT_BEGINS})(?:постав|став|убер|убир|замен|добав|допиш|напиш|встав|сдела|начн)[а-яё]*\\s+(?:[а-яё]+\\s+){0,3}\0` +
  '(?=тире|двоеточие|многоточие|дефис|новый|с\\s|[а-яё]+\\s+знак)';

/** Needs the name behind a \0. "We choose plan a period" ends a sentence. */
const HANGS_BEFORE = new RegExp(
  `${wholeWords(`${JOINING_WORDS}|как|ли|вот|почему|зачем|это|вместо|перед|эта|та|наша|ваша|моя|твоя|одна|нужна|есть|стоит(?! \0вопрос)|была|будет|no|each|every`)}\\s+\0(?!period)` +
    `|${wholeWords('trial|grace|billing|retention')}\\s+\0period|${ASKED_FOR}`,
  'i',
);
const HANGS_BEHIND = new RegExp(
  `^[\\s-]+${wholeWords('входа|выхода|доступа|зрения|отсч[её]та|сборки|продаж|росы|кипения|separated|delimited|characters?')}`,
  'i',
);
/** "Отправная точка". */
const ADJECTIVE_BEFORE = /[а-яё](?:[ая]я\s+\0(?:точка|запятая)|[ое]е\s+\0\S*(?:точие|тире)|[ыи]й\s+\0)/i;
/** "Потерялась точка". */
const VERB_BEFORE =
  /(?:теря|пропа|пропущ|исчез|появ|стоя|поставл|вид)[а-яё]*[лн]а(?:сь)?\s+\0(?:точка|запятая)/i;

const [GAP, SITE, FILE] = [
  '[\\s,\0]+',
  'ру|рф|ком|орг|ru|com|org|net',
  '[jt]sx?|json|html|css|py|md|txt|pdf|docx|xlsx',
];
/** "точка ру", "точка ts", or the beginning of "точка весло собака почта точка ру" */
const ADDRESS = new RegExp(
  `^(?:(?:точка|собака|дефис)${GAP}[а-яёa-z\\d_-]+${GAP})*(?:точка${GAP}(?:${SITE}|${FILE})|period${GAP}(?:${SITE}))(?![а-яёa-z])`,
  'i',
);
export const isWithinNumber = (left: string, right: string, name: string): boolean =>
  (/\d\s*$/.test(left) && /^\s*\d/.test(right)) || ADDRESS.test(`${name} ${right}`);

/** What somebody says of a sign: "запятая там лишняя", "дефис в слове". But "запятая что" joins two sentences. */
const TOLD_BEHIND = new RegExp(
  `^\\s+(?!${wholeWords('а|но|что|чтобы|если|когда|где|потому')}(?! не ))` +
    `(?:${wholeWords(`${JOINING_WORDS}|нет|там|тут|здесь|между|после|перед|вместо|тоже|есть|будет`)}` +
    '|(?:лишн|нужн|должн|обязат|пропущ))',
  'i',
);
/** "В конце строки запятая ломает разбор": who does it, if not the sign? But "он вошёл запятая снял шляпу". */
const VERB = '[а-яё]+(?:[еёиуюая]т|л[аои]?)(?:с[яь])?(?![а-яё])';
const DOES = new RegExp(`^\\s+${VERB}`, 'i');
const HAS_VERB = new RegExp(`${VERB}[^.,:;!?…]*$`, 'i');
/** "Где дефис то", "из дефис за": of a sign one would say "из дефиса". */
const PARTICLE =
  /(?<![а-яё])(?:из|по|во|кое)\s+\0дефис\s+[а-яё]|\0дефис\s+(?:то|либо|нибудь|таки|ка)(?![а-яё])/i;
/** "Северо дефис запад", "Иванова дефис Петрова". */
const COMPOUND = /(?:о|веб|интернет|\d)\s+\0|\0\s+[А-ЯЁ\d]/;

/** "Слово тире", "проверь в заголовке тире". But "проверь адрес запятая": one checks a "запятую". */
const TOLD_BEFORE =
  /(?<![а-яё])(?:(?:слов[оа]|знаки?|символ|клавиш)[а-яё]*\s+(?:[а-яё]+\s+){0,2}\0|(?:виж[уи]|наш[её]?л|найди|провер|исправ|удали|остав|поменя|люб(?:лю|ит)|нажми|нажать)[а-яё]*\s+(?:[а-яё]+\s+){0,2}\0(?!запятая))/i;

/** "Dear Anna comma I am writing", but not "the trailing comma I added". */
const ENGLISH_COMMA =
  /(?<!\b(?:the|an?|this|that|no|each|every|my|your)\s+(?:[\w-]+\s+)?)\0comma\s+(?:(?:and|but|so)\s+)?(?:I|we|you|he|she|it|they|there)\b/i;

/** Several names may stand in a row: "точка, новая строка". */
interface Row {
  readonly names: string;
  readonly signs: readonly string[];
  readonly left: string;
  readonly right: string;
  readonly isInAddress: boolean;
}

const hangs = ({ names, left, right }: Row): boolean =>
  HANGS_BEFORE.test(`${left}\0${names}`) || HANGS_BEHIND.test(right);
/** Among several signs it may end a sentence all the same: "погода хорошая точка". */
const isToldOf = ({ names, left }: Row): boolean =>
  [ADJECTIVE_BEFORE, VERB_BEFORE].some((before) => before.test(`${left}\0${names}`));

/** "Заречье тире посёлок на Тверце." Without its sign this is no sentence, though the engine sets no marks around its name. */
function joinsWords(row: Row): boolean {
  const { names, left, right } = row;
  if (ENGLISH_COMMA.test(`${left}\0${names}${right}`)) return !hangs(row);
  if (!/[а-яё\d]\s+$/i.test(left) || hangs(row) || isToldOf(row) || TOLD_BEFORE.test(`${left}\0${names}`))
    return false;
  if (/^(?:вопрос|восклиц)\S+ знак$/i.test(names)) return /^\s+[А-ЯЁ]/.test(right);
  if (/^дефис$/i.test(names)) return COMPOUND.test(`${left}\0${right}`) && !TOLD_BEHIND.test(right);
  if (DOES.test(right) && !HAS_VERB.test(left)) return false;
  return (
    /^(?:запятая|тире|двоеточие)$/i.test(names) && /^\s+[а-яё\d]/i.test(right) && !TOLD_BEHIND.test(right)
  );
}

/** Nobody exclaims an order: "Это что, запятая?" */
const endsPhrase = ({ signs, right }: Row): boolean =>
  /^\s*(?:$|[,.:;…])/.test(right) || (/[?!]/.test(signs.at(-1) ?? '') && /^\s*[?!]/.test(right));
const beginsPhrase = ({ left }: Row): boolean => /(?:^|[,.:;!?…\n])\s*$/.test(left);

/** How many names at the beginning of a row are words, where the engine sets marks. */
function wordsAmongMarks(row: Row, dictatesAll: boolean): number {
  const { signs } = row;
  // Of "это важная точка. Точка." only the second can be a sign, and of "точка, запятая, тире" none.
  const clash = signs.findLastIndex(
    (sign, at) => /^[,.:;…]$/.test(sign) && /^[,.:;…\n]/.test(signs[at - 1] ?? ''),
  );
  if (clash > 0) return endsPhrase(row) && !beginsPhrase(row) ? clash : signs.length;
  const standsAlone = endsPhrase(row) && beginsPhrase(row);
  const endsLine = signs.length > 1 && signs.some((sign) => sign.includes('\n'));
  return standsAlone || endsLine || (dictatesAll && !hangs(row)) ? 0 : signs.length;
}

/** Puts ORDER around the names that are orders. */
export function markOrders(text: string, commands: Commands): string {
  const name = wholeWords(commands.map(([phrase]) => phrase).join('|'));
  const signsIn = (names: string) =>
    (names.match(new RegExp(name, 'gi')) ?? []).map((each) => signOf(each, commands));
  /** Words and names by turns. */
  const parts = text.split(new RegExp(`(${name}(?:[\\s,.:;!?…]+${name})*)`, 'i'));
  const rows = parts.flatMap((names, at): Row[] => {
    const [signs, left = '', right = ''] = [signsIn(names), parts[at - 1], parts[at + 1]];
    const isInAddress = isWithinNumber(left, parts.slice(at + 1).join(''), names);
    return at % 2 ? [{ names, signs, left, right, isInAddress }] : [];
  });
  const areSeveral = rows.filter((row) => !hangs(row)).length > 1;
  const isPunctuated = /[.,:;!?…](?:\s|$)/.test(text);
  /** Who dictates all signs leaves none to the engine, or it heard the same: "хлеб запятая, молоко точка." */
  const rest = rows.map(({ signs, right }) => {
    const last = signs.at(-1) ?? '';
    return last.includes('\n') || right.startsWith(last) ? right.slice(1) : right;
  });
  const hasOwnMarks = /[.,:;!?…]\s+\S/.test([parts[0], ...rest].join('x'));

  function wordsIn(row: Row): number {
    const { signs, left } = row;
    // "Наш банк Точка": a capital within a sentence makes a name.
    if (/^Точка$/.test(row.names) && /[^\s.!?…]\s*$/.test(left)) return 1;
    if (/[()[\]«»“”]/.test(signs.join('')) || row.isInAddress) return 0;
    if (PARTICLE.test(`${left}\0${row.names}${row.right}`)) return 0;
    if (!isPunctuated) return hangs(row) || (!areSeveral && isToldOf(row)) ? signs.length : 0;
    if (joinsWords(row)) return 0;
    const isFullStop = /^(?:точка|full stop)$/i.test(row.names) && /^\.?$/.test(row.right) && !isToldOf(row);
    return wordsAmongMarks(row, !hasOwnMarks && (areSeveral || isFullStop));
  }

  return parts
    .map((part, at) => {
      const row = rows[(at - 1) / 2];
      if (!row) return part;
      let words = wordsIn(row);
      return part.replace(new RegExp(name, 'gi'), (each) => (words-- > 0 ? each : ORDER + each + ORDER));
    })
    .join('');
}
