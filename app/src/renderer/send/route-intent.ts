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
  набросай набросать набросаем  проведи провести проведем  предложи предложить предложим
  разберись разобраться разберемся  выясни выяснить выясним  выложи выложить выложим
  покрась покрасить покрасим  перекрась перекрасить перекрасим  увеличь увеличить увеличим
  уменьши уменьшить уменьшим  вставь вставить вставим  объедини объединить объединим
  выровняй выровнять выровняем  закончи закончить закончим  сохрани сохранить сохраним
  займись заняться займемся  отправь отправить отправим  опубликуй опубликовать опубликуем
  загрузи загрузить загрузим  скачай скачать скачаем  включи включить включим  отключи отключить отключим
  поставь поставить поставим  подвинь подвинуть подвинем  сдвинь сдвинуть сдвинем  скрой скрыть скроем
  отсортируй отсортировать отсортируем  сгруппируй сгруппировать сгруппируем  раздели разделить разделим
  упорядочи упорядочить упорядочим  очисти очистить очистим  почисти почистить почистим
  верни вернуть вернем  восстанови восстановить восстановим  подними поднять поднимем
  опусти опустить опустим  сожми сжать сожмем  обрежь обрезать обрежем  склей склеить склеим
  выдели выделить выделим  подправь подправить подправим  выведи вывести выведем
  продумай продумать продумаем  запиши записать запишем  приведи привести приведем  закрой закрыть закроем`;

/**
 * The position in this flat list carries the meaning: index modulo 3 is 0 for the imperative, 1
 * for the infinitive and 2 for the plural. One word too many or too few shifts the role of every
 * verb after it.
 */
const forms = RU_VERBS.trim().split(/\s+/);
/**
 * Reflexive verbs change their ending: "разберись" loses "сь" and becomes "разберитесь", while
 * "сделай" simply becomes "сделайте".
 */
const politeForm = (verb: string) => (/ись$/.test(verb) ? `${verb.slice(0, -2)}тесь` : `${verb}те`);
const IMPERATIVE_VERBS = new Set(
  forms.flatMap((form, index) => (index % 3 === 0 ? [form, politeForm(form)] : [])),
);
/**
 * These forms are no order by themselves: "как подключить" asks, "надо подключить" requests. They
 * count just after a word from INTENT_WORDS.
 */
const ACTION_INFINITIVES = new Set(forms.filter((_, index) => index % 3 !== 0));
const INTENT_WORDS = words(`нужно надо необходимо требуется давай давайте можешь можете сможешь хочу хотим
  хотел хотела хочется прошу помоги помогите пора`);

/** At the head of a sentence these are an order, whatever is named next. */
const EN_PLAIN_VERBS =
  words(`fix add write create remove delete replace rename rewrite refactor implement install
  configure optimize optimise improve simplify draw prepare translate edit proofread shorten summarize summarise
  calculate analyze analyse compare find convert generate migrate integrate redesign repair restore investigate arrange
  choose pick format extract turn put send save upload publish paint insert combine join align finish complete increase
  enlarge reduce shrink resize crop compress highlight hide sort tidy organize organise solve resolve correct adjust
  rework rebuild restart enable disable attach fill swap reorder undo download figure make`);
/** These may as well be the noun that a report begins with: "Build errors", "Test results". */
const EN_NOUN_VERBS =
  words(`connect build change move update upgrade set run test check review debug deploy speed clean
  design draft estimate research plan split merge outline sketch polish center group schedule paste copy record cover
  document`);
const EN_ACTION_VERBS = new Set([...EN_PLAIN_VERBS, ...EN_NOUN_VERBS]);
const EN_INTENT_WORDS = words(`need needs help want please let's lets must should i'd gotta`);
const EN_INTENT_LINKS = words('to you me us like just also quickly now really');
const EN_LEAD_INS = words('please now ok okay so and then also just first next hey hi well');
const EN_QUESTION_STARTERS =
  words(`how what why when where which who whose what's how's is are was were do does
  did should`);
const EN_VERB_COMPANIONS = words(`the a an this that these those it them my our your his her its their all any
  some every each both me us up out down off in on new more another one two three everything`);
/** They show that the sentence reports something: "Write failed", "Test results look odd". */
const EN_PREDICATES =
  words(`is are was were has have had does did fails fail failed failing works looks look takes took keeps
  says said seems seem broke breaks hangs hung crashes went goes got gets stops shows gives gave needs returns results
  timeout error errors`);
/**
 * Besides the list, a contraction in "n't" or a word with at least three letters before "ed"
 * counts, such as "crashed". "need" has two letters there and stays out.
 */
const isPredicate = (token: string) => EN_PREDICATES.has(token) || /(?:n't|[a-z]{3}ed)$/.test(token);
/**
 * Counts as a request just when "you" follows directly: "can you fix it?" is a task, "can it fix"
 * is not.
 */
const ASKING_YOU = words('can could would will');
/** A shell command, a log line, a path, a query or a line of code: content, not a request. */
const EN_SHELLISH =
  /^\s*(?:[$>#[/~]|\d+[:-]\d|(?:error|warn|warning|info|fatal)\b.{0,12}:|(?:create|delete|make) (?:table|index|view|from|install|clean|test)\b|[a-z_.]+\()|\s--?[a-z]|&&|\|\|/;

/** Other scripts stay words, so that an English verb in the middle of a Russian sentence isn't its head. */
const sentenceTokens = (sentence: string) => sentence.match(/[a-zа-яё0-9']+/g) ?? [];

/**
 * Judges the head of a sentence by the word after it. The tests run from the surest sign to the
 * weakest, so an early yes skips the search for a predicate.
 */
function isOrder(verb: string, next: string | undefined, tokens: readonly string[]): boolean {
  if (!EN_ACTION_VERBS.has(verb)) return false;
  // A lone verb, or one followed by an article, pronoun or particle, is an order: "turn this list
  // into a table" is settled here by "this".
  if (next === undefined || EN_VERB_COMPANIONS.has(next)) return true;
  // An unambiguous verb is refused just when a predicate follows directly, as in "write failed". A
  // verb that may be a noun is refused when a predicate stands anywhere: "test results look odd"
  // is a report, "research competitors" an order.
  return EN_PLAIN_VERBS.has(verb) ? !EN_PREDICATES.has(next) : !tokens.some(isPredicate);
}

/**
 * Expects one lower-case sentence with straight apostrophes, as `enTaskSignal` hands it over. It
 * tries an order at the head first, then a wish such as "need to" further in.
 */
function isTaskSentence(sentence: string): boolean {
  // Has to run before the verb tests: in "make install" both words are action verbs, and the
  // sentence would pass as an order.
  if (EN_SHELLISH.test(sentence)) return false;
  const tokens = sentenceTokens(sentence);
  // Skips polite or linking openers, so the head of "please fix the query" is "fix". If nothing
  // else is left, the head is an empty string, which is in none of the sets.
  const at = tokens.findIndex((token) => !EN_LEAD_INS.has(token));
  const [head = '', next] = at < 0 ? [] : tokens.slice(at);
  // A closing question mark cancels the order but not the request: "fix the build?" falls through
  // and ends as a question, while "can you fix it?" is still caught by the scan below.
  if (isOrder(head, next, tokens) && !/\?\s*$/.test(sentence)) return true;
  if (EN_QUESTION_STARTERS.has(head)) return false;
  let wants = false;
  // `wants` survives just an unbroken run of linking words. In "need to connect", "need" sets it,
  // "to" keeps it and "connect" finishes the match; any other word in between clears it, unless it
  // opens a wish itself.
  return tokens.some((token, index) => {
    if (wants && EN_ACTION_VERBS.has(token)) return true;
    const opens = EN_INTENT_WORDS.has(token) || (ASKING_YOU.has(token) && tokens[index + 1] === 'you');
    wants = opens || (wants && EN_INTENT_LINKS.has(token));
    return false;
  });
}

/**
 * The lookbehind cuts after the punctuation mark, so each sentence keeps its own "?" for
 * `isTaskSentence`. Curly apostrophes become straight ones first, since the token pattern and
 * "let's" in the word list know just those.
 */
const enTaskSignal = (text: string) =>
  text
    .replaceAll('’', "'")
    .split(/\n|(?<=[.!?…])/)
    .some(isTaskSentence);

/**
 * Looks for Russian signals over the whole message, then for English ones sentence by sentence.
 * Anything that isn't a string is treated as empty text and gives true.
 */
export function isInfoQuestion(message: unknown): boolean {
  const text = typeof message === 'string' ? message.toLowerCase() : '';
  let wants = false;
  // The verb list is spelled with "е", so "соберём" must become "соберем" to be found.
  for (const token of text.replaceAll('ё', 'е').match(/\p{L}+/gu) ?? []) {
    // A bare imperative decides at once, whatever else is asked: "почини, почему не работает?" is
    // a task.
    if (IMPERATIVE_VERBS.has(token) || (wants && ACTION_INFINITIVES.has(token))) return false;
    // Unlike the English scan, the wish lasts to the end of the message, so other words and even
    // sentence ends may stand before the infinitive.
    wants ||= INTENT_WORDS.has(token);
  }
  return !enTaskSignal(text);
}
