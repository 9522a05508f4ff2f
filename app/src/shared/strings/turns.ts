/*
 * Holds the Russian, English and Armenian texts for an agent's turn: working, waiting, silence, an
 * empty answer, and how its helpers ended. Some are fragments to be joined, such as a state
 * followed by a silence note.
 */
import type { Strings } from './entry.ts';

/**
 * The silence texts begin with a comma because they continue another text: "Working" plus quiet
 * gives "Working, quiet for {label}". There {label} is a length of time, while in the subagent
 * lines it names the helper's part. {reason} follows {label} with nothing between them, so a
 * reason must bring its own separator, and an empty one leaves the line whole. With {n} 3 and
 * {min} 2, subWaitLive reads "Waiting for helpers: 3, for 2 min". The Armenian endings after {a}
 * differ because the next word in workingAgent starts with a vowel.
 */
export const turnsStrings: Strings = {
  'answer.empty': {
    ru: 'Агент закончил без ответа',
    en: 'The agent finished without an answer',
    hy: 'Գործակալն ավարտել է առանց պատասխանի',
  },
  'chat.subWaitLive': {
    ru: 'Ждёт помощников: {n}, уже {min} мин',
    en: 'Waiting for helpers: {n}, for {min} min',
    hy: 'Սպասում է օգնականներին՝ {n}, արդեն {min} ր',
  },
  'common.error': { ru: 'Ошибка', en: 'Error', hy: 'Սխալ' },
  'live.silence.alarm': {
    ru: ', молчит {label}: можно остановить',
    en: ', silent for {label}: you can stop it',
    hy: ', լռում է {label}. կարող եք կանգնեցնել',
  },
  'live.silence.quiet': { ru: ', молчит {label}', en: ', quiet for {label}', hy: ', լուռ է {label}' },
  'live.waitingAgent': { ru: '{a} ждёт вас', en: '{a} is waiting for you', hy: '{a}-ը սպասում է ձեզ' },
  'live.waitingFor': { ru: 'Ждёт вас', en: 'Waiting for you', hy: 'Սպասում է ձեզ' },
  'live.workingAgent': { ru: '{a} работает', en: '{a} is working', hy: '{a}-ն աշխատում է' },
  'live.workingFor': { ru: 'Работает', en: 'Working', hy: 'Աշխատում է' },
  'subagent.doneLine': {
    ru: 'Помощник закончил: {label}',
    en: 'Helper finished: {label}',
    hy: 'Օգնականն ավարտել է՝ {label}',
  },
  'subagent.failLine': {
    ru: 'Помощник не справился: {label}{reason}',
    en: 'Helper failed: {label}{reason}',
    hy: 'Օգնականը չի հաջողել՝ {label}{reason}',
  },
  'subagent.stopLine': {
    ru: 'Помощник остановлен: {label}{reason}',
    en: 'Helper stopped: {label}{reason}',
    hy: 'Օգնականը կանգնեցված է՝ {label}{reason}',
  },
  'subagent.unknownLine': {
    ru: 'Помощник: {label}. Чем он закончил, никто не подтвердил',
    en: 'Helper: {label}. Nobody confirmed how it ended',
    hy: 'Օգնական՝ {label}։ Ոչ ոք չի հաստատել, թե ինչպես է նա ավարտել',
  },
  'subagent.label': { ru: 'без названия', en: 'unnamed', hy: 'անանուն' },
  'subagent.retryBtn': { ru: 'Попросить снова', en: 'Ask again', hy: 'Խնդրել կրկին' },
  'subagent.retryTitle': {
    ru: 'Вписать в поле просьбу сделать эту часть заново',
    en: 'Write a request to do this part again into the field',
    hy: 'Դաշտում գրել խնդրանք՝ այս մասը նորից անելու համար',
  },
  'subagent.retryText': {
    ru: 'Сделай заново часть «{label}».',
    en: 'Do the part “{label}” again.',
    hy: 'Նորից արա «{label}» մասը։',
  },
};
