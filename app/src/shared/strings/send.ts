/*
 * Holds the texts around sending a message: the buttons, the states of the queue, reasons for a
 * refusal, stopping, cut-off answers and compacting the chat's memory. It is static data in
 * Russian, English and Armenian, and the code that shows a text picks the key and the language.
 * Some entries are templates with a name in braces, which has to be replaced before the text is
 * shown. Others are not notices but lines of a conversation: cutWork.answerAsk and
 * cutWork.continueAsk address the agent in the person's voice, and compact.contextPrefix and
 * compact.contextAccepted read as a remark and its reply.
 */
import type { Strings } from './entry.ts';

/**
 * Keep {name}, {why}, {err} and {pct} spelled alike in all three languages, or a replacement by
 * name misses one. The queue.why.* texts start in lower case and have no final full stop, so they
 * fit {why} in queue.startRefused: notReady gives 'Not sent: the agent is still starting'. The
 * percent sign is already in compact.autoStart, so {pct} takes a bare number: 80 gives '80% full'.
 * Several texts promise behaviour, such as 'it goes by itself' in queue.why.disk, and must change
 * along with it. send.send and queue.sendAgain read the same but are separate entries.
 */
export const sendStrings: Strings = {
  'send.send': { ru: 'Отправить', en: 'Send', hy: 'Ուղարկել' },
  'send.stop': { ru: 'Остановить', en: 'Stop', hy: 'Կանգնեցնել' },
  'queue.sendAgain': { ru: 'Отправить', en: 'Send', hy: 'Ուղարկել' },
  'queue.continue': { ru: 'Продолжить', en: 'Continue', hy: 'Շարունակել' },
  'queue.discard': { ru: 'Убрать', en: 'Remove', hy: 'Հեռացնել' },
  'queue.canceledStopped': { ru: 'Остановлено', en: 'Stopped', hy: 'Կանգնեցված է' },
  'queue.canceledUnsent': { ru: 'Не отправлено', en: 'Not sent', hy: 'Չի ուղարկվել' },
  'queue.failedAttachment': {
    ru: 'Не отправлено: вложение не подошло. Уберите сообщение и приложите файл заново',
    en: 'Not sent: an attachment does not fit. Remove the message and attach the file again',
    hy: 'Չի ուղարկվել. կցված ֆայլը չի համապատասխանում։ Հեռացրեք հաղորդագրությունը և նորից կցեք ֆայլը',
  },
  'queue.failedPicture': {
    ru: 'Не отправлено: картинка «{name}» не подошла. Уберите сообщение и приложите её заново',
    en: 'Not sent: the picture “{name}” does not fit. Remove the message and attach the picture again',
    hy: 'Չի ուղարկվել. «{name}» նկարը չի համապատասխանում։ Հեռացրեք հաղորդագրությունը և նորից կցեք նկարը',
  },
  'queue.failedNoSpace': {
    ru: 'Не отправлено: на диске нет места для вложений',
    en: 'Not sent: no disk space for the attachments',
    hy: 'Չի ուղարկվել. սկավառակում տեղ չկա կցված ֆայլերի համար',
  },
  'queue.failedSettings': {
    ru: 'Не отправлено: в папке codex-home-codex среди данных VARNOLT лежат чужие настройки',
    en: 'Not sent: the folder codex-home-codex in VARNOLT’s data holds foreign settings',
    hy: 'Չի ուղարկվել. VARNOLT-ի տվյալների codex-home-codex պանակում օտար կարգավորումներ կան',
  },
  'queue.failedTurn': {
    ru: 'Ответ прервался. Отправить ещё раз?',
    en: 'The answer broke off. Send again?',
    hy: 'Պատասխանն ընդհատվեց։ Ուղարկե՞լ նորից',
  },
  'queue.failedNoAnswer': {
    ru: 'Ответа не было. Отправить ещё раз?',
    en: 'No answer came. Send again?',
    hy: 'Պատասխան չեղավ։ Ուղարկե՞լ նորից',
  },
  'queue.restartCut': {
    ru: 'Работу прервал перезапуск. Продолжить?',
    en: 'A restart cut the work off. Continue?',
    hy: 'Վերագործարկումն ընդհատեց աշխատանքը։ Շարունակե՞լ',
  },
  'queue.needsDecision': {
    ru: 'Неизвестно, дошло ли сообщение. Отправить ещё раз?',
    en: 'It is unknown whether the message arrived. Send again?',
    hy: 'Հայտնի չէ՝ հաղորդագրությունը հասե՞լ է։ Ուղարկե՞լ նորից',
  },
  'queue.restartUnsent': {
    ru: 'Не отправлено: VARNOLT перезапускался',
    en: 'Not sent: VARNOLT was restarted',
    hy: 'Չի ուղարկվել. VARNOLT-ը վերագործարկվել է',
  },
  'queue.behindHeld': {
    ru: 'Ждёт: сначала отправьте или уберите сообщение выше',
    en: 'Waiting: first send or remove the message above',
    hy: 'Սպասում է․ նախ ուղարկեք կամ հեռացրեք վերևի հաղորդագրությունը',
  },
  'queue.startRefused': {
    ru: 'Не отправлено: {why}',
    en: 'Not sent: {why}',
    hy: 'Չի ուղարկվել. {why}',
  },
  'queue.why.journal': {
    ru: 'вопрос не записался в чат. Возможно, диск заполнен: освободите место, и оно уйдёт само',
    en: 'the question could not be saved. The disk may be full: free some space, and it goes by itself',
    hy: 'հարցը չպահպանվեց զրույցում։ Հնարավոր է՝ սկավառակը լի է. տեղ ազատեք, և այն ինքնուրույն կուղարկվի',
  },
  'queue.why.disk': {
    ru: 'диск заполнен или закрыт для записи. Освободите место, и оно уйдёт само',
    en: 'the disk is full or can’t be written to. Free some space, and it goes by itself',
    hy: 'սկավառակը լի է կամ փակ է գրելու համար։ Տեղ ազատեք, և այն ինքնուրույն կուղարկվի',
  },
  'queue.why.tooManyChats': {
    ru: 'у агента слишком много чатов. Сначала удалите старые',
    en: 'the agent has too many chats. Delete some old ones first',
    hy: 'գործակալի զրույցները չափազանց շատ են։ Նախ ջնջեք հները',
  },
  'queue.why.notReady': {
    ru: 'агент ещё запускается',
    en: 'the agent is still starting',
    hy: 'գործակալը դեռ մեկնարկում է',
  },
  'queue.why.brain': {
    ru: 'не удалось собрать правила для агента',
    en: 'the rules for the agent could not be put together',
    hy: 'չհաջողվեց հավաքել գործակալի կանոնները',
  },
  'queue.why.diskSilent': {
    ru: 'диск проекта не отвечает. Проверьте диск или сеть',
    en: "the project's disk doesn't answer. Check the disk or the network",
    hy: 'նախագծի սկավառակը չի պատասխանում։ Ստուգեք սկավառակը կամ ցանցը',
  },
  'queue.why.ownFiles': {
    ru: 'в одном из проектов лежат и файлы самого VARNOLT, как в домашней папке. Уберите этот проект из списка и добавьте только папку, в которой работаете',
    en: 'one of your projects also holds VARNOLT’s own files, as the home folder does. Remove it from the list, and add just the folder you work in',
    hy: 'նախագծերից մեկում կան նաև VARNOLT-ի սեփական ֆայլերը, ինչպես տնային պանակում։ Հանեք այն ցանկից և ավելացրեք միայն այն պանակը, որում աշխատում եք',
  },
  // The connection of the tools is a temporary file, and the system may keep those in memory.
  'queue.why.taskHostUnavailable': {
    ru: 'инструменты агента не запустились. Возможно, заполнен диск или папка временных файлов: освободите место или перезагрузите компьютер',
    en: 'the agent’s tools did not start. The disk or the folder for temporary files may be full: free some space, or restart the computer',
    hy: 'գործակալի գործիքները չմեկնարկեցին։ Հնարավոր է՝ լի է սկավառակը կամ ժամանակավոր ֆայլերի պանակը. տեղ ազատեք կամ վերագործարկեք համակարգիչը',
  },
  'queue.why.other': {
    ru: 'агент не запустился',
    en: 'the agent did not start',
    hy: 'գործակալը չմեկնարկեց',
  },
  'queue.blockedMode': {
    ru: 'Права агента изменились. Отправить?',
    en: 'The agent’s rights have changed. Send?',
    hy: 'Գործակալի իրավունքները փոխվել են։ Ուղարկե՞լ',
  },
  'queue.waitingAcct': {
    ru: 'Ждёт аккаунта, из которого написано',
    en: 'Waiting for the account it was written from',
    hy: 'Սպասում է այն հաշվին, որից գրվել է',
  },
  'queue.savePending': {
    ru: 'Пока не сохранено: возможно, диск заполнен. Освободите место, и всё сохранится само',
    en: 'Not saved yet: the disk may be full. Free some space, and it saves itself',
    hy: 'Դեռ պահպանված չէ. հնարավոր է՝ սկավառակը լի է։ Տեղ ազատեք, և ամեն ինչ ինքն իրեն կպահպանվի',
  },
  'queue.submitNoSpace': {
    ru: 'Не отправлено: диск заполнен или закрыт для записи',
    en: 'Not sent: the disk is full or can’t be written to',
    hy: 'Չի ուղարկվել. սկավառակը լի է կամ փակ է գրելու համար',
  },
  'queue.submitFailed': {
    ru: 'Не отправлено. Попробуйте ещё раз',
    en: 'Not sent. Please try again',
    hy: 'Չի ուղարկվել։ Փորձեք նորից',
  },
  'queue.submitTooLong': {
    ru: 'Не отправлено: сообщение слишком длинное. Сохраните длинный текст в файл и приложите его: «+», «Файл»',
    en: 'Not sent: the message is too long. Save the long text as a file and attach it: “+”, “File”',
    hy: 'Չի ուղարկվել. հաղորդագրությունը չափազանց երկար է։ Պահեք երկար տեքստը ֆայլում և կցեք այն՝ «+», «Ֆայլ»',
  },
  'queue.attachFailed': {
    ru: 'Очередь сообщений этого чата пока не отвечает',
    en: 'This chat’s message queue is not answering yet',
    hy: 'Այս զրույցի հաղորդագրությունների հերթը դեռ չի պատասխանում',
  },
  'queue.journalDamaged': {
    ru: 'Журнал очереди повреждён. Новые сообщения сохраняются, но уйдут только после перезапуска VARNOLT',
    en: 'The queue’s journal is damaged. New messages are kept, but will be sent only after VARNOLT is restarted',
    hy: 'Հերթի մատյանը վնասված է։ Նոր հաղորդագրությունները պահպանվում են, բայց կուղարկվեն միայն VARNOLT-ը վերագործարկելուց հետո',
  },
  'queue.decideFailed': {
    ru: 'Решение не сохранилось. Нажмите ещё раз',
    en: 'Your decision was not saved. Please press again',
    hy: 'Որոշումը չպահպանվեց։ Սեղմեք նորից',
  },
  'queue.turnEmpty': {
    ru: 'Агент закончил и ничего не написал',
    en: 'The agent finished without writing anything',
    hy: 'Գործակալն ավարտեց և ոչինչ չգրեց',
  },
  'chat.fallbackAttachment': { ru: 'Вложение', en: 'Attachment', hy: 'Կցված ֆայլ' },
  'stop.cancelNotSaved': {
    ru: 'Отмена ждущих сообщений пока не записана на диск. Они всё равно не уйдут',
    en: 'Canceling the waiting messages is not on disk yet. They will not be sent in any case',
    hy: 'Սպասող հաղորդագրությունների չեղարկումը դեռ գրված չէ սկավառակում։ Դրանք միևնույն է չեն ուղարկվի',
  },
  'stop.stopping': {
    ru: 'Останавливается: агент ещё заканчивает начатый шаг',
    en: 'Stopping: the agent is still finishing the step it began',
    hy: 'Կանգ է առնում. գործակալը դեռ ավարտում է սկսած քայլը',
  },
  'stop.terminalTimeout': {
    ru: 'Агент не подтвердил остановку, поэтому VARNOLT завершил ответ сам',
    en: 'The agent did not confirm the stop, so VARNOLT ended the answer itself',
    hy: 'Գործակալը չհաստատեց կանգառը, ուստի VARNOLT-ն ինքն ավարտեց պատասխանը',
  },
  'queue.canceledSwitched': {
    ru: 'Не отправлено: открыт другой чат',
    en: 'Not sent: another chat is open',
    hy: 'Չի ուղարկվել. բացված է այլ զրույց',
  },
  'run.stopped': { ru: 'Остановлено', en: 'Stopped', hy: 'Կանգնեցված է' },
  'cutWork.note': {
    ru: 'На последний вопрос нет полного ответа.',
    en: 'The last question has no full answer.',
    hy: 'Վերջին հարցը լրիվ պատասխան չունի։',
  },
  'cutWork.answerAsk': {
    ru: 'Ответ не пришёл. Ответь, пожалуйста, на моё последнее сообщение.',
    en: 'No answer arrived. Please answer my last message.',
    hy: 'Պատասխանը չհասավ։ Խնդրում եմ, պատասխանիր իմ վերջին հաղորդագրությանը։',
  },
  'cutWork.continueAsk': {
    ru: 'Ответ прервался. Продолжи с того места, где остановился.',
    en: 'The answer was cut off. Please continue from where you stopped.',
    hy: 'Պատասխանն ընդհատվեց։ Շարունակիր այնտեղից, որտեղ կանգ առար։',
  },
  'branch.notYet': {
    ru: 'Эта ветка ещё не начата: напишите в ней первое сообщение',
    en: 'This branch has not begun yet: write its first message',
    hy: 'Այս ճյուղը դեռ չի սկսվել. գրեք դրա առաջին հաղորդագրությունը',
  },
  'compact.busy': {
    ru: 'Сжать память можно, когда агент закончит',
    en: 'The memory can be compacted when the agent has finished',
    hy: 'Հիշողությունը կարելի է սեղմել, երբ գործակալն ավարտի',
  },
  'compact.compacting': {
    ru: 'Сжимаю память чата…',
    en: 'Compacting the chat’s memory…',
    hy: 'Սեղմում եմ զրույցի հիշողությունը…',
  },
  'compact.failed': {
    ru: 'Сжать память чата не удалось: {err}',
    en: 'The chat’s memory could not be compacted: {err}',
    hy: 'Զրույցի հիշողությունը չհաջողվեց սեղմել. {err}',
  },
  'compact.nothingEmpty': {
    ru: 'Сжимать пока нечего: в чате нет ответов',
    en: 'Nothing to compact yet: the chat has no answers',
    hy: 'Դեռ սեղմելու բան չկա. զրույցում պատասխաններ չկան',
  },
  'compact.stopped': {
    ru: 'Сжатие памяти остановлено',
    en: 'Compacting was stopped',
    hy: 'Հիշողության սեղմումը կանգնեցված է',
  },
  'conn.claudeDown': {
    ru: 'Claude сейчас недоступен',
    en: 'Claude is not available now',
    hy: 'Claude-ն այժմ հասանելի չէ',
  },
  'compact.autoStart': {
    ru: 'Память чата занята на {pct} %. Сжимаю старую часть',
    en: 'The chat’s memory is {pct}% full. Compacting its older part',
    hy: 'Զրույցի հիշողությունը զբաղված է {pct} %-ով։ Սեղմում եմ հին մասը',
  },
  'compact.contextPrefix': {
    ru: 'Кратко о начале разговора:',
    en: 'The beginning of our conversation in short:',
    hy: 'Մեր զրույցի սկիզբը՝ համառոտ.',
  },
  'compact.contextAccepted': {
    ru: 'Понял, помню.',
    en: 'Understood, I remember.',
    hy: 'Հասկացա, հիշում եմ։',
  },
  'compact.contextUser': { ru: 'Человек', en: 'Person', hy: 'Մարդ' },
  'compact.contextAgent': { ru: 'Агент', en: 'Agent', hy: 'Գործակալ' },
  'chat.fallbackMessage': { ru: 'Сообщение', en: 'Message', hy: 'Հաղորդագրություն' },
};
