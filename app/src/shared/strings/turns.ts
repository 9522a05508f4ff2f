import type { Strings } from './entry.ts';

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
  'live.silence.quiet': { ru: ', тихо {label}', en: ', quiet for {label}', hy: ', լուռ է {label}' },
  'live.waitingAgent': { ru: '{a} ждёт вас', en: '{a} is waiting for you', hy: '{a}-ը սպասում է ձեզ' },
  'live.waitingFor': { ru: 'Ждёт вас', en: 'Waiting for you', hy: 'Սպասում է ձեզ' },
  'live.workingAgent': { ru: '{a} работает', en: '{a} is working', hy: '{a}-ն աշխատում է' },
  'live.workingFor': { ru: 'Работает', en: 'Working', hy: 'Աշխատում է' },
  'subagent.done': {
    ru: 'Помощник закончил: {label}',
    en: 'Helper finished: {label}',
    hy: 'Օգնականն ավարտել է՝ {label}',
  },
  'subagent.failed': {
    ru: 'Помощник не справился: {label}',
    en: 'Helper failed: {label}',
    hy: 'Օգնականը չի հաջողել՝ {label}',
  },
  'subagent.stopped': {
    ru: 'Помощник остановлен: {label}',
    en: 'Helper stopped: {label}',
    hy: 'Օգնականը կանգնեցված է՝ {label}',
  },
};
