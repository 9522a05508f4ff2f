// Does a message ask for work, or only for information? Doubt counts as a question.

const words = (text: string) => new Set(text.trim().split(/\s+/));

/** Each verb as: imperative, infinitive, first person plural. */
const RU_VERBS = `
  сделай сделать сделаем  почини починить починим  напиши написать напишем  добавь добавить добавим
  исправь исправить исправим  поправь поправить поправим  создай создать создадим  удали удалить удалим
  убери убрать уберем  замени заменить заменим  измени изменить изменим  поменяй поменять поменяем
  перепиши переписать перепишем  переделай переделать переделаем  доделай доделать доделаем
  допиши дописать допишем  настрой настроить настроим  подключи подключить подключим
  установи установить установим  обнови обновить обновим  запусти запустить запустим
  проверь проверить проверим  протестируй протестировать протестируем  собери собрать соберем
  разверни развернуть развернем  задеплой задеплоить задеплоим  пофикси пофиксить пофиксим
  отладь отладить отладим  ускорь ускорить ускорим  оптимизируй оптимизировать оптимизируем
  отрефактори отрефакторить отрефакторим  реализуй реализовать реализуем  внедри внедрить внедрим
  разработай разработать разработаем  спроектируй спроектировать спроектируем  сверстай сверстать сверстаем
  нарисуй нарисовать нарисуем  придумай придумать придумаем  составь составить составим
  подготовь подготовить подготовим  оформи оформить оформим  переведи перевести переведем
  отредактируй отредактировать отредактируем  вычитай вычитать вычитаем  сократи сократить сократим
  улучши улучшить улучшим  упрости упростить упростим  посчитай посчитать посчитаем
  рассчитай рассчитать рассчитаем  проанализируй проанализировать проанализируем  сравни сравнить сравним
  найди найти найдем  изучи изучить изучим  подбери подобрать подберем  спланируй спланировать спланируем
  распиши расписать распишем  разбей разбить разобьем  перенеси перенести перенесем
  вынеси вынести вынесем  переименуй переименовать переименуем  сгенерируй сгенерировать сгенерируем
  смонтируй смонтировать смонтируем  построй построить построим  расставь расставить расставим
  заполни заполнить заполним  прикрути прикрутить прикрутим  запили запилить запилим
  набросай набросать набросаем  проведи провести проведем  предложи предложить предложим`;

const forms = RU_VERBS.trim().split(/\s+/);
const IMPERATIVE_VERBS = new Set(
  forms.flatMap((form, index) => (index % 3 === 0 ? [form, `${form}те`] : [])),
);
const ACTION_INFINITIVES = new Set(forms.filter((_, index) => index % 3 !== 0));
const INTENT_WORDS = words(`нужно надо необходимо требуется давай давайте можешь можете сможешь хочу хотим
  хотел хотела хочется прошу помоги помогите пора`);

const EN_ACTION_VERBS =
  words(`fix connect add make write create build remove delete replace change rename move
  rewrite refactor implement update upgrade install configure set run test check review debug deploy optimize
  optimise speed improve simplify clean design draw draft prepare translate edit proofread shorten summarize
  summarise calculate estimate analyze analyse compare find research plan split merge convert generate migrate
  integrate redesign repair restore investigate arrange choose pick outline format extract`);
const EN_INTENT_WORDS = words(`need needs help want please let's lets must should i'd gotta`);
const EN_INTENT_LINKS = words('to you me us like just also quickly now really');
const EN_LEAD_INS = words('please now ok okay so and then also just first next hey hi well');
const EN_QUESTION_STARTERS =
  words(`how what why when where which who whose what's how's is are was were do does
  did should`);
const EN_VERB_COMPANIONS = words(`the a an this that these those it them my our your his her its their all any
  some every each both me us up out down off in on new more another one two three everything`);
const ASKING_YOU = words('can could would will');
/** A shell command, a log line or a path: content, not a request. */
const EN_SHELLISH =
  /^\s*(?:[$>#[/~]|\d+[:-]\d|(?:error|warn|warning|info|fatal)\b.{0,12}:)|\s--?[a-z]|&&|\|\|/;

/** Other scripts stay words, so that an English verb in the middle of a Russian sentence isn't its head. */
const sentenceTokens = (sentence: string) => sentence.match(/[a-zа-яё0-9']+/g) ?? [];

function isTaskSentence(sentence: string): boolean {
  if (EN_SHELLISH.test(sentence)) return false;
  const tokens = sentenceTokens(sentence);
  const at = tokens.findIndex((token) => !EN_LEAD_INS.has(token));
  const [head = '', next] = at < 0 ? [] : tokens.slice(at);
  const isOrder = EN_ACTION_VERBS.has(head) && (next === undefined || EN_VERB_COMPANIONS.has(next));
  if (isOrder && !/\?\s*$/.test(sentence)) return true;
  if (EN_QUESTION_STARTERS.has(head)) return false;
  let wants = false;
  return tokens.some((token, index) => {
    if (wants && EN_ACTION_VERBS.has(token)) return true;
    const opens = EN_INTENT_WORDS.has(token) || (ASKING_YOU.has(token) && tokens[index + 1] === 'you');
    wants = opens || (wants && EN_INTENT_LINKS.has(token));
    return false;
  });
}

const enTaskSignal = (text: string) =>
  text
    .replaceAll('’', "'")
    .split(/\n|(?<=[.!?…])/)
    .some(isTaskSentence);

export function isInfoQuestion(message: unknown): boolean {
  const text = typeof message === 'string' ? message.toLowerCase() : '';
  let wants = false;
  for (const token of text.replaceAll('ё', 'е').match(/\p{L}+/gu) ?? []) {
    if (IMPERATIVE_VERBS.has(token) || (wants && ACTION_INFINITIVES.has(token))) return false;
    wants ||= INTENT_WORDS.has(token);
  }
  return !enTaskSignal(text);
}
