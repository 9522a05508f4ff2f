import type { Strings } from './entry.ts';

export const historyStrings: Strings = {
  'agent.newChat': { ru: 'Новый чат', en: 'New chat', hy: 'Նոր զրույց' },
  'chat.untitled': { ru: 'Без названия', en: 'Untitled', hy: 'Անվանում չկա' },
  'chat.branchPrefix': { ru: 'Ветка: ', en: 'Branch: ', hy: 'Ճյուղ՝ ' },
  'chat.stopMark': { ru: 'Остановлено', en: 'Stopped', hy: 'Կանգնեցված է' },
  'chat.failedMark': {
    ru: 'Ответ оборвался из-за ошибки',
    en: 'The answer was cut off by an error',
    hy: 'Պատասխանն ընդհատվեց սխալի պատճառով',
  },
  'chat.diedMark': {
    ru: 'Ответ оборвался: VARNOLT закрылся',
    en: 'The answer was cut off: VARNOLT closed',
    hy: 'Պատասխանն ընդհատվեց. VARNOLT-ը փակվեց',
  },
  'chat.turnStillRunning': {
    ru: 'Агент ещё работает в фоне. Ответ появится в этом чате сам',
    en: 'The agent is still working in the background. Its answer will appear in this chat by itself',
    hy: 'Գործակալը դեռ աշխատում է ֆոնում։ Պատասխանն ինքը կհայտնվի այս զրույցում',
  },
  'chat.saveFail': {
    ru: 'Чат пока не сохранился. VARNOLT попробует ещё раз',
    en: 'The chat is not saved yet. VARNOLT will try again',
    hy: 'Զրույցը դեռ չի պահպանվել։ VARNOLT-ը նորից կփորձի',
  },
  'chat.readFail': {
    ru: 'Этот чат сейчас не читается с диска. Его файл не тронут: откройте чат ещё раз, чтобы попробовать снова',
    en: 'This chat can’t be read from the disk now. Its file stays as it is: open the chat again to try once more',
    hy: 'Այս զրույցն այժմ չի ընթերցվում սկավառակից։ Դրա ֆայլն անփոփոխ է․ նորից բացեք զրույցը՝ կրկին փորձելու համար',
  },
  'chat.storeFail': {
    ru: 'История чатов не открылась. До перезапуска чаты хранятся в самом окне',
    en: 'The chat history did not open. Until a restart the window itself keeps your chats',
    hy: 'Զրույցների պատմությունը չբացվեց։ Մինչև վերագործարկումը զրույցները պահվում են պատուհանում',
  },
  'chat.migrateFail': {
    ru: 'Прежние чаты пока не перенеслись. Они целы, VARNOLT повторит при следующем запуске',
    en: 'Your earlier chats are not moved yet. They are safe, and VARNOLT will try again at the next start',
    hy: 'Նախկին զրույցները դեռ չեն տեղափոխվել։ Դրանք անվնաս են, VARNOLT-ը կկրկնի հաջորդ մեկնարկին',
  },
  'chat.saveQuotaFull': {
    ru: 'В хранилище окна нет места: последние изменения чатов могут не пережить сбой',
    en: 'The window’s storage is full: the latest chat changes may not survive a crash',
    hy: 'Պատուհանի պահոցում տեղ չկա. զրույցների վերջին փոփոխությունները կարող են կորչել խափանման դեպքում',
  },
  'chat.spaceWarning': {
    ru: 'История чатов занимает уже {size}',
    en: 'The chat history already takes {size}',
    hy: 'Զրույցների պատմությունն արդեն զբաղեցնում է {size}',
  },
  'projChats.more': { ru: 'Ещё {n}', en: '{n} more', hy: 'Եվս {n}' },
  'projChats.less': { ru: 'Свернуть', en: 'Show fewer', hy: 'Ծալել' },
};
