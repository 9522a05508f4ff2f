// Whether a message only tells the agent to go on with what it was asked for: "Sorry, go on", "Try again". Beside that order
// only a known reason may stand, as "My laptop died": any other word may carry a new wish.
import { holds, plain, saysOnly } from './says-only.ts';

/** "Photos" or "the new photo", but not "what" in "Finish what is there". */
const WORD = '(?!(?:that|which|what|who|что|то|как) )\\p{L}+';
const THING = `(?:(?:the|my) (?:${WORD} )?)?${WORD}`;

/** A sentence a line. Of "a|b" one word is said, of "a|b*" any or none, and "by_mistake" counts as one. */
function sentences(lines: string): RegExp {
  const one = (words: string) => `(?:${words})(?![\\p{L}']) ?`;
  const some = (words: string) => (words.endsWith('*') ? `(?:${one(words.slice(0, -1))})*` : one(words));
  const said = lines.trim().split(/\n\s*/);
  const patterns = said.map((line) => line.split(' ').map(some).join('')).join('|');
  return new RegExp(`(?<![\\p{L}'])(?:${patterns})`.replaceAll('_', ' ').replaceAll('THING', THING), 'gu');
}

const SMALL_WORDS = sentences(`
  now|again|already|just|accidentally|by_mistake|by_accident
  теперь|сейчас|снова|опять|заново|еще_раз|уже|просто|случайно|нечаянно|все(?=_еще)
  հիմա|կրկին|նորից|մեկ_անգամ_էլ|արդեն|սխալմամբ|պատահաբար`);

/** "Вернулась" and "вернулся" are read as "вернул". */
const RUSSIAN_ENDING = /(?<=[а-я]л)(?:[аои]|ся|[аои]сь)(?![а-я])/g;

const REASONS = sentences(`
  with* the|your|this work|task|job|plan
  what you started|were_doing
  i|i've|from|where|you* stopped|left_off|were|didn't_finish|haven't_finished|pressed|hit|clicked you|on|the|stop|wrong|button|one*
  i'm|i_am back|here|still_waiting
  i|i've|i_have|there's|there_is|freed|cleared|made freed|cleared|made|up|some|more|enough|the|disk* space|room
  i|i'm|i_am|i've|i_have* signed|logged in
  it|that|was|the* wrong_button|my_mistake
  the|my* laptop|computer|phone|battery|power|internet|line died|ran|went|fell|was out|off|down|asleep|empty|gone*
  it's|that's* ready|done
  THING works|should_work
  THING is|are|has|have there|here|in_place|ready|done|back|online|come|arrived|still_missing|still_not_there
  эту|свою* работу|задачу|начатое|выполнение|выполнять_план
  то,?* что начал
  с_места_остановки|с_того_же_места
  я|ты|с|того|же|места,?|где|не|туда* остановил|закончил|доделал|нажал на|не|туда|ту|кнопку|стоп|тебя*
  я* освободил|расчистил|почистил немного|место|места|на|диск|диске*
  я тут|здесь|вернул
  я* вошел|вошл
  все|должно работает|работать|заработал|заработать
  ноутбук|компьютер|телефон|батарея|аккумулятор|зарядка|интернет|связь|свет сел|выключил|отключил|включил|дал|пропал|уснул|завис|разрядил
  все|фото|видео|файлы?|снимок|снимки|картинк[аи]|фотографи[яи] здесь|тут|на_месте
  (THING_)?готов[аоы]?
  THING есть|пришел|пришл|приехал|вернул|появил|освободил|восстановил|заработал|еще_нет|до_сих_пор_нет|так_и_нет
  աշխատանքը|առաջադրանքը|կարող_ես
  այնտեղից,?|որտեղ* կանգ ես_առել|առար
  տեղ* ազատեցի|սեղմեցի|կանգնեցրի տեղ|քեզ*
  մուտք գործեցի
  (THING_)?պատրաստ է|են
  THING այստեղ|տեղում է|են
  THING դեռ_չկան?|կան?|եկավ|եկան|եկել_է|եկել_են`);

/** A whole message: "Thanks again" is no order. */
const AGAIN =
  /^(?:again|once more|еще раз|снова|заново|կրկին|նորից|մեկ անգամ էլ)(?=\P{L}*(?:please|пожалуйста|խնդրում եմ)?\P{L}*$)/u;
/** "The picture is ready, put it in": where to is said in the plan. */
const PUT_IT_IN =
  /(?<=^(?:sorry\P{L}+)+)(?:(?:and|и) )?(?:put|insert|(?:по|в)?ставь|вставляй|դիր|դիրեք)(?: (?:it|them|in|there|ее|его|их|туда))*(?=\P{L}*$)/u;

/** In characters. */
const LONGEST = 100;

export function saysGoOn(text: string): boolean {
  if (text.length > LONGEST) return false;
  // "Can you continue?" is an order.
  const order = text.replace(/^\s*(?:(?:can|could|would|will) you|с?може(?:шь|те)) ([^?]*)\?\s*$/i, '$1');
  const said = plain(order)
    .replace(AGAIN, 'go')
    .replace(SMALL_WORDS, '')
    .replace(RUSSIAN_ENDING, '')
    .replace(REASONS, 'sorry ')
    .replace(PUT_IT_IN, 'go');
  return holds(said, 'go', 'cheer') && saysOnly(said, 'go', 'cheer', 'yes', 'good', 'sorry');
}
