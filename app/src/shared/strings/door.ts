import type { Strings } from './entry.ts';

// What the person reads about a hold. The words for the agent are English alone: app/data/door-words.json.
export const doorStrings: Strings = {
  'main.control.answerHeld': {
    ru: 'Ответ задержан проверкой и не показан.',
    en: 'The answer was held by a check and is not shown.',
    hy: 'Պատասխանը կանգնեցվել է ստուգմամբ և չի ցուցադրվում։',
  },
  'main.control.answerRetry': {
    ru: 'Сбой произошёл в самой проверке. Отправьте сообщение ещё раз; если это повторится, перезапустите VARNOLT.',
    en: 'The check itself failed. Send your message again; if this happens again, restart VARNOLT.',
    hy: 'Խափանվել է հենց ստուգումը։ Կրկին ուղարկեք հաղորդագրությունը, իսկ կրկնվելու դեպքում վերագործարկեք ծրագիրը։',
  },
  'main.control.heldBy': {
    ru: 'Задержал страж {guard} «{name}»: {codes}',
    en: 'Held by guard {guard} “{name}”: {codes}',
    hy: 'Կանգնեցրել է {guard} «{name}» պահապանը՝ {codes}',
  },
  'main.control.noticedBy': {
    ru: 'Замечание стража {guard} «{name}»: {codes}',
    en: 'Noticed by guard {guard} “{name}”: {codes}',
    hy: '{guard} «{name}» պահապանի դիտողությունը՝ {codes}',
  },
  'main.control.factualQuote': {
    ru: 'Расходится с ходом работы: «{quote}»',
    en: 'At odds with what happened: “{quote}”',
    hy: 'Չի համապատասխանում կատարվածին՝ «{quote}»',
  },
  'main.control.factualQuoteMore': {
    ru: 'Ещё спорных фраз: {more}',
    en: 'Further phrases in question: {more}',
    hy: 'Այլ վիճելի արտահայտություններ՝ {more}',
  },
  'main.control.factualQuoteFailed': {
    ru: 'В этом ходе не удалось: {failed}',
    en: 'What failed in this turn: {failed}',
    hy: 'Այս քայլում ձախողվել է՝ {failed}',
  },
  'main.control.failedStep.TEST': { ru: 'запуск тестов', en: 'a test run', hy: 'թեստերի գործարկումը' },
  'main.control.failedStep.BUILD': { ru: 'сборка', en: 'a build', hy: 'կառուցումը' },
  'main.control.failedStep.APP_LAUNCH': {
    ru: 'запуск приложения',
    en: 'a launch',
    hy: 'հավելվածի գործարկումը',
  },
  'main.control.failedStep.COMMAND': { ru: 'команда', en: 'a command', hy: 'հրամանը' },
  'main.control.failedStep.EDIT': {
    ru: 'правка файлов',
    en: 'a change of files',
    hy: 'ֆայլերի փոփոխությունը',
  },
  'main.control.failedStep.STEP': { ru: 'один из шагов', en: 'a step', hy: 'գործողություններից մեկը' },
  'main.control.networkCard': {
    ru: 'Всё, что запустит эта строка, получит доступ в сеть и сможет отправлять данные.',
    en: 'Everything that this line runs gets the network, and can send data.',
    hy: 'Այն ամենը, ինչ կգործարկի այս տողը, կստանա ցանցի մուտք և կկարողանա տվյալներ ուղարկել։',
  },
  'main.control.paidCard': {
    ru: 'Этот шаг обращается к платному сервису по вашему ключу.',
    en: 'This step calls a paid service with your key.',
    hy: 'Այս գործողությունը ձեր բանալիով դիմում է վճարովի ծառայության։',
  },
};
