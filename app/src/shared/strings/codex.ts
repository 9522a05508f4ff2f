/*
 * Holds the texts, in Russian, English and Armenian, that tell the user how a Codex request, a
 * chat compaction, a branch or a helper ended or why it was refused. It is plain data with no
 * logic: a text is found by its dotted key and then by language, and filling the braces and
 * joining the pieces is left to the code that reads it. The texts fall into failures of the app
 * server or service, turns stopped for silence, the subscription limit, helpers, and compacting. A
 * few keys lack the codex part, such as main.limitResetOn, so the key prefix does not tell which
 * table an entry is in. The import is type-only and leaves nothing at run time.
 */
import type { Strings } from './entry.ts';

/**
 * Tokens such as {err}, {name}, {date} and {when} must be spelled the same in all three languages,
 * since a translated token would no longer match. The limit notice is built from pieces:
 * main.limitResetOn and main.codex.limitTail begin with a space so that they can follow limitBase
 * directly, and the base and tail still read well when no reset time is put between them. Ten
 * minutes and half an hour are written out as words, so a changed timeout needs new wording in
 * every language. Several texts promise a state, such as the shown part being saved or the chat
 * being unchanged, and fit only where that holds.
 */
export const codexStrings: Strings = {
  'main.codex.appSrvNoInit': {
    ru: 'Codex не ответил. Отправьте сообщение ещё раз.',
    en: 'Codex did not answer. Send the message again.',
    hy: 'Codex-ը չպատասխանեց։ Ուղարկեք հաղորդագրությունը նորից։',
  },
  'main.codex.appSrvNotRunning': {
    ru: 'Codex сейчас не запущен',
    en: 'Codex is not running now',
    hy: 'Codex-ը հիմա գործարկված չէ',
  },
  'main.codex.appSrvRestarted': {
    ru: 'Codex перезапустился посреди запроса',
    en: 'Codex restarted in the middle of the request',
    hy: 'Codex-ը վերագործարկվեց հարցման կեսին',
  },
  'main.codex.appSrvStopped': {
    ru: 'Codex остановлен: VARNOLT закрывается',
    en: 'Codex was stopped because VARNOLT is closing',
    hy: 'Codex-ը կանգնեցված է․ VARNOLT-ը փակվում է',
  },
  'main.codex.serverBusy': {
    ru: 'Codex сейчас работает с более широким доступом. Отправьте сообщение, когда он закончит.',
    en: 'Codex is working with wider access now. Send the message when it has finished.',
    hy: 'Codex-ը հիմա աշխատում է ավելի լայն մուտքով։ Ուղարկեք հաղորդագրությունը, երբ այն ավարտի։',
  },
  'main.codex.offline': {
    ru: 'Нет связи с Codex. Проверьте интернет и отправьте сообщение ещё раз.',
    en: 'Codex cannot be reached. Check the internet connection, then send the message again.',
    hy: 'Codex-ի հետ կապ չկա։ Ստուգեք ինտերնետը և նորից ուղարկեք հաղորդագրությունը։',
  },
  'main.codex.tooMany': {
    ru: 'Сервис Codex сейчас не принимает новые запросы. Отправьте сообщение ещё раз через минуту.',
    en: "Codex's service takes no more requests just now. Send the message again in a minute.",
    hy: 'Codex-ի ծառայությունն այս պահին նոր հարցումներ չի ընդունում։ Նորից ուղարկեք հաղորդագրությունը մեկ րոպեից։',
  },
  'main.codex.tooLong': {
    ru: 'Чат вместе с файлами и картинками слишком велик для Codex. Сожмите его или начните новый и приложите меньше.',
    en: 'The chat with its files and pictures is too large for Codex. Compact it, or begin a new one and attach less.',
    hy: 'Զրույցն իր ֆայլերով և նկարներով չափազանց մեծ է Codex-ի համար։ Սեղմեք այն կամ սկսեք նորը և կցեք ավելի քիչ։',
  },
  'main.codex.refused': {
    ru: 'Сервис Codex ответил ошибкой. Отправьте сообщение ещё раз. Если ошибка та же, начните новый чат. ({err})',
    en: "Codex's service answered with an error. Send the message again. If the error stays, begin a new chat. ({err})",
    hy: 'Codex-ի ծառայությունը սխալով պատասխանեց։ Նորից ուղարկեք հաղորդագրությունը։ Եթե սխալը նույնն է, սկսեք նոր զրույց։ ({err})',
  },
  'main.codex.connLost': {
    ru: 'Codex неожиданно завершился посреди ответа. Показанная часть сохранена; напишите «продолжай», и Codex закончит.',
    en: 'Codex ended unexpectedly in mid-answer. The part shown is saved; write "continue" and Codex will finish.',
    hy: 'Codex-ը անսպասելի ավարտվեց պատասխանի կեսին։ Ցուցադրված մասը պահպանված է․ գրեք «շարունակիր», և Codex-ը կավարտի։',
  },
  'main.codex.idleTurn': {
    ru: 'Codex молчал десять минут, и ход остановлен. Показанная часть ответа сохранена.',
    en: 'Codex was silent for ten minutes, so the turn was stopped. The part of the answer shown is saved.',
    hy: 'Codex-ը տասը րոպե լռեց, և քայլը կանգնեցվեց։ Պատասխանի ցուցադրված մասը պահպանված է։',
  },
  'main.codex.idleCommand': {
    ru: 'Команда или помощник Codex полчаса не подавали признаков работы, и ход остановлен. Показанная часть ответа сохранена.',
    en: 'A command or helper of Codex gave no sign of work for half an hour, so the turn was stopped. The part of the answer shown is saved.',
    hy: 'Codex-ի հրամանը կամ օգնականը կես ժամ աշխատանքի նշան ցույց չտվեց, և քայլը կանգնեցվեց։ Պատասխանի ցուցադրված մասը պահպանված է։',
  },
  'main.codex.limitBase': {
    ru: 'Лимит подписки ChatGPT исчерпан.',
    en: 'The ChatGPT subscription limit is used up.',
    hy: 'ChatGPT-ի բաժանորդագրության սահմանաչափը սպառվել է։',
  },
  'main.limitResetOn': {
    ru: ' Он обновится {date} в {when}.',
    en: ' It resets on {date} at {when}.',
    hy: ' Այն կթարմանա {date}, ժամը {when}-ին։',
  },
  'main.codex.limitTail': {
    ru: ' Сообщение можно отправить снова, когда лимит обновится, или выбрать другого агента.',
    en: ' Send the message again after the reset, or choose another agent.',
    hy: ' Ուղարկեք հաղորդագրությունը նորից, երբ սահմանաչափը թարմանա, կամ ընտրեք այլ գործակալ։',
  },
  'main.codex.noAnswer': {
    ru: 'ответа нет, причина не названа',
    en: 'no answer, and no reason was given',
    hy: 'պատասխան չկա, պատճառը նշված չէ',
  },
  'main.tool.drawing': { ru: 'Рисует картинку', en: 'Draws a picture', hy: 'Նկար է ստեղծում' },
  'main.perm.editFiles': { ru: 'Изменение файлов', en: 'File changes', hy: 'Ֆայլերի փոփոխություն' },
  'main.codex.cmdFallback': { ru: 'команда', en: 'command', hy: 'հրաման' },
  'main.codex.image': {
    ru: 'Картинку «{name}» не удалось прочитать. Приложите её заново.',
    en: 'The picture “{name}” could not be read. Attach it again.',
    hy: '«{name}» նկարը չհաջողվեց կարդալ։ Կցեք այն նորից։',
  },
  'main.codex.subagentStopSent': {
    ru: 'Ход закончился, помощнику отправлена остановка',
    en: 'The turn ended; the helper was told to stop',
    hy: 'Քայլն ավարտվեց, օգնականին ուղարկվեց կանգառի հրաման',
  },
  'main.codex.subagentTurnEnded': {
    ru: 'Ход закончился раньше, чем помощник доложил о результате',
    en: 'The turn ended before the helper reported its result',
    hy: 'Քայլն ավարտվեց, մինչև օգնականը կհայտներ իր արդյունքը',
  },
  'main.codex.compactNoThread': {
    ru: 'В этом чате Codex ещё нечего сжимать',
    en: 'Codex has nothing to compact in this chat yet',
    hy: 'Այս զրույցում Codex-ը դեռ սեղմելու բան չունի',
  },
  'main.codex.compactOtherAcct': {
    ru: 'Этот чат принадлежит другому аккаунту ChatGPT. Войдите в него, чтобы сжать чат.',
    en: 'This chat belongs to another ChatGPT account. Sign in to it to compact the chat.',
    hy: 'Այս զրույցը պատկանում է ChatGPT-ի այլ հաշվի։ Սեղմելու համար մուտք գործեք այդ հաշիվ։',
  },
  'main.codex.forkOtherAcct': {
    ru: 'Ветку можно начать только в аккаунте ChatGPT, которому принадлежит этот чат',
    en: 'A branch can only be started in the ChatGPT account that this chat belongs to',
    hy: 'Ճյուղ կարելի է սկսել միայն ChatGPT-ի այն հաշվում, որին պատկանում է այս զրույցը',
  },
  'main.codex.compactInProgress': {
    ru: 'Этот чат уже сжимается',
    en: 'This chat is being compacted already',
    hy: 'Այս զրույցն արդեն սեղմվում է',
  },
  'main.codex.compactAnswering': {
    ru: 'Codex отвечает в этом чате. Сожмите его после ответа.',
    en: 'Codex is answering in this chat. Compact it after the answer.',
    hy: 'Codex-ը պատասխանում է այս զրույցում։ Սեղմեք այն պատասխանից հետո։',
  },
  'main.codex.compactOldCli': {
    ru: 'Эта версия Codex не умеет сжимать чат. Обновите Codex в настройках, в разделе «Подключения».',
    en: 'This version of Codex cannot compact a chat. Update Codex in the settings, under Connections.',
    hy: 'Codex-ի այս տարբերակը չի կարող սեղմել զրույցը։ Թարմացրեք Codex-ը կարգավորումների «Միացումներ» բաժնում։',
  },
  'main.codex.compactTimeout': {
    ru: 'Codex слишком долго молчал, и чат не сжат',
    en: 'Codex was silent for too long, and the chat was not compacted',
    hy: 'Codex-ը չափազանց երկար լռեց, և զրույցը չսեղմվեց',
  },
  'main.codex.compactUnfinished': {
    ru: 'Codex не довёл сжатие до конца. Чат остался прежним.',
    en: 'Codex did not finish compacting. The chat is as it was.',
    hy: 'Codex-ը սեղմումը մինչև վերջ չհասցրեց։ Զրույցը մնաց նույնը։',
  },
  'main.codex.compactStopped': {
    ru: 'Сжатие остановлено',
    en: 'Compacting was stopped',
    hy: 'Սեղմումը կանգնեցված է',
  },
  'main.codex.compactConnLost': {
    ru: 'Codex неожиданно завершился, и чат не сжат. Попробуйте ещё раз.',
    en: 'Codex ended unexpectedly, and the chat was not compacted. Try again.',
    hy: 'Codex-ը անսպասելի ավարտվեց, և զրույցը չսեղմվեց։ Փորձեք նորից։',
  },
};
