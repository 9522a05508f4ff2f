/*
 * Holds the trilingual texts for working with the agent away from the computer. Keys under
 * main.telegram are chat messages that tell the user what a task is waiting for and where the
 * decision can be made, with {what} carrying the subject and \n splitting the message into lines.
 * Keys under ovrel label the settings for the phone remote: its switch, the list of paired phones,
 * the pairing code, and the outcome or error of each action. The two groups describe the same
 * limits from different sides, so a change in how permissions or plans are answered can touch
 * both.
 */
import type { Strings } from './entry.ts';

/**
 * Time limits are written into the sentences, not passed as slots: an hour in cardAtDesk, under
 * two minutes in cardOnPhone, two minutes in ovrel.hint. Changing a timeout means editing those
 * texts in all three languages. ovrel.fail is a list of plural forms, ordered one, few, many in
 * Russian and one, other in English; the chosen form goes into {word} of lockedSub, so n = 5 reads
 * "5 ошибок" and "Locked after 5 wrong PIN entries". ovrel.notSaved means the change is in effect
 * but a restart would undo it, whereas ovrel.err.disk means nothing changed, so the two are not
 * interchangeable.
 */
export const phoneStrings: Strings = {
  'main.telegram.restInChat': {
    ru: 'Ответ слишком длинный: остальное — в чате на компьютере',
    en: 'The answer is too long: the rest is in the chat on the computer',
    hy: 'Պատասխանը չափազանց երկար է. մնացածը համակարգչի զրույցում է',
  },
  'main.telegram.waitsAtDesk': {
    ru: 'Ваше задание ждёт решения на компьютере: {what}\nРабота не отменена: она продолжится, когда вы решите.',
    en: 'Your task waits for your decision at the computer: {what}\nIt is not canceled and goes on once you decide.',
    hy: 'Ձեր առաջադրանքը սպասում է ձեր որոշմանը համակարգչում՝ {what}\nԱշխատանքը չեղարկված չէ. այն կշարունակվի, երբ որոշեք։',
  },
  'main.telegram.answeredAbove': {
    ru: 'Ответ выше — и на это сообщение.',
    en: 'The answer above is for this message, too.',
    hy: 'Վերևի պատասխանը նաև այս հաղորդագրության համար է։',
  },
  'main.telegram.goesOnByWriting': {
    ru: 'Ваше задание ждёт решения: {what}\nНапишите агенту, чтобы он продолжил, или решите на компьютере.',
    en: 'Your task waits for your decision: {what}\nWrite to the agent to go on, or decide at the computer.',
    hy: 'Ձեր առաջադրանքը սպասում է ձեր որոշմանը՝ {what}\nԳրեք գործակալին, որ շարունակի, կամ որոշեք համակարգչում։',
  },
  'main.telegram.agentAsks': {
    ru: 'Агент спрашивает: {what}\n\nНапишите ему ответ или выберите его на компьютере.',
    en: 'The agent asks: {what}\n\nWrite your answer to it, or choose one at the computer.',
    hy: 'Գործակալը հարցնում է՝ {what}\n\nԳրեք նրան պատասխանը կամ ընտրեք այն համակարգչում։',
  },
  'main.telegram.cardAtDesk': {
    ru: 'Ваше задание ждёт решения на компьютере: {what}\nСообщением этого не решить. Агент подождёт час, а потом закончит без вашего ответа.',
    en: 'Your task waits for your decision at the computer: {what}\nA message can’t decide it. The agent waits for an hour, then it ends without your answer.',
    hy: 'Ձեր առաջադրանքը սպասում է ձեր որոշմանը համակարգչում՝ {what}\nՀաղորդագրությամբ որոշել հնարավոր չէ։ Գործակալը կսպասի մեկ ժամ, հետո կավարտի առանց ձեր պատասխանի։',
  },
  'main.telegram.yesAtDesk': {
    ru: 'Сообщением это не подтвердить: {what}\nРешение ждёт на компьютере. Если что-то нужно сделать иначе, напишите.',
    en: 'A message can’t confirm this: {what}\nIt still waits at the computer. If something should be different, write it.',
    hy: 'Հաղորդագրությամբ սա հաստատել հնարավոր չէ՝ {what}\nՈրոշումը սպասում է համակարգչում։ Եթե ինչ-որ բան պետք է այլ կերպ լինի, գրեք։',
  },
  'main.telegram.yesOnPhone': {
    ru: 'Сообщением это не разрешить: {what}\nОтветьте на сам запрос: он ждёт в пульте на телефоне.',
    en: 'A message can’t allow this: {what}\nAnswer the request itself: it waits in the remote on the phone.',
    hy: 'Հաղորդագրությամբ սա թույլատրել հնարավոր չէ՝ {what}\nՊատասխանեք հենց հարցմանը. այն սպասում է հեռախոսի հեռակառավարման մեջ։',
  },
  'main.telegram.needsNoPlan': {
    ru: '{agent} правит сам, без плана: это задание можно отдать ему отсюда.',
    en: '{agent} edits by itself, without a plan: you can give it this task from here.',
    hy: '{agent}-ն ինքն է խմբագրում, առանց պլանի. այս առաջադրանքը կարող եք նրան տալ այստեղից։',
  },
  'main.telegram.cardOnPhone': {
    ru: 'Ваше задание ждёт вашего разрешения на телефоне: {what}\nБез ответа запрос закроется меньше чем через две минуты.',
    en: 'Your task waits for your permission on the phone: {what}\nWithout an answer the request closes in less than two minutes.',
    hy: 'Ձեր առաջադրանքը սպասում է ձեր թույլտվությանը հեռախոսում՝ {what}\nԱռանց պատասխանի հարցումը կփակվի երկու րոպեից շուտ։',
  },
  'ovrel.title': { ru: 'Пульт в телефоне', en: 'Phone remote', hy: 'Հեռակառավարում հեռախոսից' },
  'ovrel.hint': {
    ru: 'С телефона можно читать чаты, ставить задачи, отвечать на запросы разрешений и останавливать работу. Планы подтверждаются на компьютере; без планов агент обходится в режиме «Правит сам». Для всего этого компьютер не должен спать, и на нём должна работать отдельная программа-бот: в VARNOLT она не входит. Пока телефон привязан, запрос без ответа закрывается через две минуты — и здесь, на компьютере, тоже.',
    en: 'From a phone you can read chats, send tasks, answer permission cards and stop work. Plans are confirmed here, at the desk; set to “Edits by itself”, an agent needs no plan. All this needs this computer awake, with a separate bot process running on it; VARNOLT does not include one. While a phone is paired, an unanswered card closes after two minutes, here at the desk too.',
    hy: 'Հեռախոսից կարելի է կարդալ զրույցները, տալ առաջադրանքներ, պատասխանել թույլտվության հարցումներին և կանգնեցնել աշխատանքը։ Պլանները հաստատվում են համակարգչում. «Ինքն է խմբագրում» ռեժիմում գործակալին պլան պետք չէ։ Այս ամենի համար համակարգիչը չպետք է քնի, և նրանում պետք է աշխատի առանձին բոտ ծրագիր, որը VARNOLT-ի մեջ չի մտնում։ Քանի դեռ հեռախոսը կցված է, անպատասխան հարցումը փակվում է երկու րոպեից՝ նաև այստեղ՝ համակարգչում։',
  },
  'ovrel.switch': { ru: 'Управление с телефона', en: 'Control from a phone', hy: 'Կառավարում հեռախոսից' },
  'ovrel.switchOn': {
    ru: 'Включено: привязанные телефоны входят по своему PIN-коду',
    en: 'On: paired phones get in with their PIN',
    hy: 'Միացված է. կցված հեռախոսները մուտք են գործում իրենց PIN կոդով',
  },
  'ovrel.switchOff': {
    ru: 'Выключено: ни один телефон не войдёт',
    en: 'Off: no phone gets in',
    hy: 'Անջատված է. ոչ մի հեռախոս մուտք չի գործի',
  },
  'ovrel.phones': { ru: 'Телефоны', en: 'Phones', hy: 'Հեռախոսներ' },
  'ovrel.none': {
    ru: 'Пока ни одного. Покажите код и введите его на телефоне',
    en: 'None yet. Show a code and type it on the phone',
    hy: 'Դեռ ոչ մեկը չկա։ Ցույց տվեք կոդը և մուտքագրեք այն հեռախոսում',
  },
  'ovrel.noneOff': {
    ru: 'Пока ни одного. Чтобы привязать телефон, включите пульт',
    en: 'None yet. Switch the remote on to pair a phone',
    hy: 'Դեռ ոչ մեկը չկա։ Հեռախոս կցելու համար միացրեք հեռակառավարումը',
  },
  'ovrel.noName': { ru: 'Телефон без имени', en: 'Unnamed phone', hy: 'Անանուն հեռախոս' },
  'ovrel.boundSub': { ru: 'Привязан {when}', en: 'Paired {when}', hy: 'Կցվել է {when}' },
  'ovrel.lockedSub': {
    ru: 'Заблокирован: {n} {word} при вводе PIN-кода',
    en: 'Locked after {n} wrong PIN {word}',
    hy: 'Արգելափակված է. PIN կոդի {n} {word}',
  },
  'ovrel.fail': { ru: ['ошибка', 'ошибки', 'ошибок'], en: ['entry', 'entries'], hy: ['սխալ', 'սխալ'] },
  'ovrel.unlock': { ru: 'Разблокировать', en: 'Unlock', hy: 'Ապաարգելափակել' },
  'ovrel.unlocked': {
    ru: 'Телефон разблокирован и снова спросит PIN-код.',
    en: 'The phone is unlocked and will ask for its PIN again.',
    hy: 'Հեռախոսն ապաարգելափակված է և նորից կհարցնի PIN կոդը։',
  },
  'ovrel.revoke': { ru: 'Отвязать', en: 'Revoke', hy: 'Անջատել' },
  'ovrel.revoked': { ru: 'Телефон отвязан.', en: 'The phone is revoked.', hy: 'Հեռախոսն անջատված է։' },
  'ovrel.revokeConfirm': {
    ru: 'Отвязать этот телефон? Он сразу потеряет доступ, а вернуть его можно только новым кодом.',
    en: 'Revoke this phone? It loses access at once and can only come back with a new code.',
    hy: 'Անջատե՞լ այս հեռախոսը։ Այն անմիջապես կկորցնի մուտքը և կարող է վերադառնալ միայն նոր կոդով։',
  },
  'ovrel.showCode': { ru: 'Показать код привязки', en: 'Show a pairing code', hy: 'Ցույց տալ կցման կոդը' },
  'ovrel.codeHint': {
    ru: 'Введите этот код на телефоне и придумайте PIN-код из 4–6 цифр',
    en: 'Type this code on the phone and choose a PIN of 4 to 6 digits',
    hy: 'Մուտքագրեք այս կոդը հեռախոսում և ընտրեք 4–6 նիշանոց PIN կոդ',
  },
  'ovrel.codeLeft': {
    ru: 'Действует ещё {n} {word}',
    en: 'Valid for {n} more {word}',
    hy: 'Գործում է ևս {n} {word}',
  },
  'ovrel.codeLeftSoon': {
    ru: 'Осталось меньше минуты',
    en: 'Less than a minute left',
    hy: 'Մնացել է մեկ րոպեից պակաս',
  },
  'ovrel.codeExpired': {
    ru: 'Срок кода вышел. Покажите новый',
    en: 'The code has expired. Show a new one',
    hy: 'Կոդի ժամկետը լրացել է։ Ցույց տվեք նորը',
  },
  'ovrel.notSaved': {
    ru: 'На диске нет места, и это ещё не записано. Освободите его до перезапуска, иначе всё вернётся как было.',
    en: 'The disk has no room, so this is not saved yet. Free some before a restart, or it is undone.',
    hy: 'Սկավառակում տեղ չկա, և սա դեռ պահպանված չէ։ Ազատեք տեղ մինչև վերագործարկումը, այլապես ամեն ինչ կվերադառնա նախկին վիճակին։',
  },
  'ovrel.offMsg': {
    ru: 'Пульт выключен, телефоны отключены. Привязки сохранены.',
    en: 'The remote is off and the phones are cut off. They stay paired.',
    hy: 'Հեռակառավարումն անջատված է, հեռախոսները մուտք չունեն։ Կցումները պահպանված են։',
  },
  'ovrel.err.notReady': {
    ru: 'Пульт ещё запускается. Попробуйте через несколько секунд.',
    en: 'The remote is still starting. Try again in a few seconds.',
    hy: 'Հեռակառավարումը դեռ գործարկվում է։ Փորձեք մի քանի վայրկյանից։',
  },
  'ovrel.err.disk': {
    ru: 'Не удалось записать на диск, ничего не изменилось. Проверьте свободное место.',
    en: 'Could not write to disk, so nothing has changed. Check the free space.',
    hy: 'Չհաջողվեց գրել սկավառակին, ոչինչ չի փոխվել։ Ստուգեք ազատ տեղը։',
  },
  'ovrel.err.noDevice': {
    ru: 'Этого телефона больше нет в списке.',
    en: 'This phone is no longer in the list.',
    hy: 'Այս հեռախոսն այլևս ցուցակում չէ։',
  },
  'ovrel.err.call': {
    ru: 'Пульт не принял команду. Откройте настройки заново и повторите.',
    en: 'The remote did not take the command. Reopen the settings and try again.',
    hy: 'Հեռակառավարումը չընդունեց հրամանը։ Նորից բացեք կարգավորումները և կրկնեք։',
  },
  'ovrel.err.code': {
    ru: 'Не удалось создать код. Попробуйте ещё раз.',
    en: 'Could not make a code. Try again.',
    hy: 'Չհաջողվեց ստեղծել կոդը։ Փորձեք կրկին։',
  },
  'ovrel.err.other': {
    ru: 'Не получилось. {reason}',
    en: 'That did not work. {reason}',
    hy: 'Չստացվեց։ {reason}',
  },
};
