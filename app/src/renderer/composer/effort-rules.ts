// How much thought a message asks for, from its words alone. In doubt the answer is more, not less.

import { isHardTask } from './hard-tasks.ts';

type Effort = 'low' | 'medium' | 'high';
export type Complexity = 'easy' | 'normal' | 'hard';

const LONG = 140;
const VERY_LONG = 1500;
/** What stands between two cells of a table, as a spreadsheet or a CSV file gives it. */
const CELL_MARKS = [/\t/g, /;(?=\S)/g, /,(?=\S)/g];

// A word ends where a letter of any alphabet, a digit or an underscore does.
const BEFORE = '(?<![\\p{L}\\p{N}_])';
const AFTER = '(?![\\p{L}\\p{N}_])';
const whole = (words: string): string => `${BEFORE}(?:${words})${AFTER}`;

const WORK = new RegExp(
  [
    '```|провер|аудит|анализ|разб|разоб|тщательн|сравн|сопостав|найд|исследу|изуч|объясн|подробн|почему|зачем',
    'не работ|не получ|не так|что.*не|код[аеуы]|функц|рефактор|архитектур|проектир|постро|сделай|сделать',
    'напиши|написать|реализ|исправ|почини|ошибк|алгоритм|оптимиз|перепиш|разверни|деплой|стратег|структур',
    'таблиц|схему|интегр|настрой|переделай|добав|удали|перенес|тестир|помог|помощ|подскаж|расскаж|попр|улучш',
    'оцен|упрост|пересч',
    "audit|analy[sz]|compar|research|investigat|explain|broken|not work|doesn['’]?t work|function|refactor",
    'architect|implement|algorithm|optimi[sz]|rewrite|deploy|strateg|structur|integrat|solve|improv|simplif',
    `${BEFORE}(?:реши|detail|fail|error)`,
    `design${AFTER}`,
    whole('код|баг|план|check|why|code|build|fix|bug|plan|test|help'),
  ].join('|'),
  'iu',
);

const SMALL_TALK = new RegExp(
  '^(?:привет|здравствуй[\\p{L}\\p{N}_]*|хай|спасибо|спс|благодарю|ок|окей|ага|угу|да|нет|пока|понял[\\p{L}\\p{N}_]*' +
    '|хорошо|ладно|супер|класс|отлично|как дела|что нового|hi|hello|hey|thanks|thank you|ok|okay|yes|no|yep|nope' +
    "|bye|got it|great|cool|nice|how are you|what['’]?s new)[\\s!.,)?…]*$",
  'iu',
);

/** The effort knows no Armenian; the choice of a model does. */
const ARMENIAN_SMALL_TALK =
  /^(?:բարև[\p{L}]*|ողջույն|շնորհակալ[\p{L}]*|մերսի|այո|ոչ|լավ|պարզ է|հասկացա|հիանալի|ցտեսություն|ինչպե՞?ս ես|ի՞?նչ նորություն)[\s!.,:։)՜…]*$/iu;

export function autoEffortFor(
  text = '',
  attachments: readonly unknown[] = [],
  quotes: readonly unknown[] = [],
): Effort {
  const said = text.trim();
  // The length first: a long text is never searched.
  if (attachments.length > 0 || quotes.length > 0 || said.length > LONG || WORK.test(said)) return 'high';
  return SMALL_TALK.test(said) ? 'low' : 'medium';
}

/** Rows of a table make no question harder. Each has a neighbour with as many cells. */
function withoutTables(text: string): string {
  const lines = text.split('\n');
  const cells = lines.map((line) => {
    const kind = CELL_MARKS.findIndex((mark) => line.search(mark) > 0);
    return kind < 0 ? '' : `${kind}: ${line.match(CELL_MARKS[kind] as RegExp)?.length}`;
  });
  const isRow = (at: number) => cells[at] !== '' && [cells[at - 1], cells[at + 1]].includes(cells[at]);
  return lines.filter((_, at) => !isRow(at)).join('\n');
}

export function complexityOf(
  text = '',
  attachments: readonly unknown[] = [],
  quotes: readonly unknown[] = [],
): Complexity {
  if (withoutTables(text).length > VERY_LONG || isHardTask(text)) return 'hard';
  const effort = autoEffortFor(text, attachments, quotes);
  return effort === 'low' || (effort === 'medium' && ARMENIAN_SMALL_TALK.test(text.trim()))
    ? 'easy'
    : 'normal';
}
