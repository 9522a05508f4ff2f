/*
 * Holds what is said around a turn run by Claude: the descriptions of its models and their use of
 * the limit, the reasons a turn failed or stopped, and the notes about its helpers. Most failure
 * texts name the cause and then the next step for the person. A few entries are instead written to
 * Claude itself, to make it go on after a break or to turn down another helper. Like the other
 * areas it is plain data merged into the shared dictionary, and the values in braces are filled in
 * at lookup.
 */
import type { Strings } from './entry.ts';

/**
 * 'main.limitReset' and 'main.claude.limitTail' begin with a space so that they can follow
 * 'main.claude.limitBase' directly: "…is used up." + " It resets at 18:00." + " Send the message
 * again…". Trimming them would run the sentences together. 'main.claude.connLost' tells the person
 * about a break, while 'main.claude.connLostContinue' is the order to Claude to resume;
 * 'subCapNote' and 'subCapDeny' divide the same way. A prefix does not tell the area:
 * 'main.brain.requiredUnavailable' stands here, so it must not be added to the brain table as
 * well. {err}, {code} and {model} need the same spelling in each language.
 */
export const claudeStrings: Strings = {
  'agent.claudeModel.fable': {
    ru: 'Самая сильная: для того, с чем не справились другие',
    en: 'The strongest: for what the others could not do',
    hy: 'Ամենաուժեղը՝ այն գործերի համար, որոնք մյուսները չկարողացան անել',
  },
  'agent.claudeLimit.fable': {
    ru: 'Расходует лимит примерно вдвое быстрее, чем Opus',
    en: 'Uses the limit about twice as fast as Opus',
    hy: 'Սահմանաչափը սպառում է Opus-ից մոտ երկու անգամ արագ',
  },
  'agent.claudeModel.opus': {
    ru: 'Для трудных и долгих задач',
    en: 'For hard and long work',
    hy: 'Նախատեսված է դժվար և երկար գործերի համար',
  },
  'agent.claudeModel.sonnet': {
    ru: 'Для повседневной работы с кодом и текстом',
    en: 'For everyday work with code and text',
    hy: 'Կոդի և տեքստի ամենօրյա աշխատանքի համար',
  },
  'agent.claudeModel.haiku': {
    ru: 'Самая быстрая: для коротких вопросов',
    en: 'The fastest: for short questions',
    hy: 'Ամենաարագը՝ կարճ հարցերի համար',
  },
  'agent.claudeLimit.opus': {
    ru: 'Быстро расходует лимит подписки',
    en: 'Uses up the subscription limit quickly',
    hy: 'Արագ է սպառում բաժանորդագրության սահմանաչափը',
  },
  'agent.claudeLimit.sonnet': {
    ru: 'Умеренно расходует лимит подписки',
    en: 'Uses the subscription limit moderately',
    hy: 'Չափավոր է սպառում բաժանորդագրության սահմանաչափը',
  },
  'agent.claudeLimit.haiku': {
    ru: 'Почти не расходует лимит подписки',
    en: 'Hardly uses the subscription limit',
    hy: 'Գրեթե չի սպառում բաժանորդագրության սահմանաչափը',
  },
  'main.claude.limitBase': {
    ru: 'Лимит подписки Claude исчерпан.',
    en: 'The Claude subscription limit is used up.',
    hy: 'Claude-ի բաժանորդագրության սահմանաչափը սպառվել է։',
  },
  'main.limitReset': {
    ru: ' Он обновится в {when}.',
    en: ' It resets at {when}.',
    hy: ' Այն կթարմանա {when}-ին։',
  },
  'main.claude.limitTail': {
    ru: ' Сообщение можно отправить снова, когда лимит обновится, или выбрать другого агента.',
    en: ' Send the message again after the reset, or choose another agent.',
    hy: ' Ուղարկեք հաղորդագրությունը նորից, երբ սահմանաչափը թարմանա, կամ ընտրեք այլ գործակալ։',
  },
  'main.claude.reloginNeeded': {
    ru: 'Вход в Claude не выполнен или устарел. Войдите в настройках, в разделе «Подключения».',
    en: 'Claude is not signed in, or the login has expired. Open Connections in the settings and sign in.',
    hy: 'Claude-ի մուտքը կատարված չէ կամ հնացել է։ Մուտք գործեք կարգավորումների «Միացումներ» բաժնում։',
  },
  'main.claude.renewNoAnswer': {
    ru: 'Сервис Claude не принял вход, а продлить его не удалось: нет ответа. Проверьте связь и отправьте сообщение ещё раз.',
    en: "Claude's service refused the login, and it could not be renewed: there was no answer. Check the connection and send the message again.",
    hy: 'Claude-ի ծառայությունը մերժեց մուտքը, իսկ այն երկարաձգել չհաջողվեց. պատասխան չկա։ Ստուգեք կապը և նորից ուղարկեք հաղորդագրությունը։',
  },
  'main.claude.offline': {
    ru: 'Нет связи с Claude. Проверьте интернет и отправьте сообщение ещё раз.',
    en: 'Claude cannot be reached. Check the internet connection, then send the message again.',
    hy: 'Claude-ի հետ կապ չկա։ Ստուգեք ինտերնետը և նորից ուղարկեք հաղորդագրությունը։',
  },
  'main.claude.otherAnswers': {
    ru: 'Вместо Claude отвечает сама сеть. В гостевом Wi-Fi откройте любую страницу в браузере и войдите в сеть, затем отправьте сообщение ещё раз.',
    en: 'This network answers in place of Claude. On a guest Wi-Fi, open any page in the browser and sign in to the network, then send the message again.',
    hy: 'Claude-ի փոխարեն պատասխանում է ինքը՝ ցանցը։ Հյուրերի Wi-Fi-ում դիտարկիչով բացեք որևէ էջ և մուտք գործեք ցանց, ապա նորից ուղարկեք հաղորդագրությունը։',
  },
  'main.claude.connLost': {
    ru: 'Связь с Claude прервалась посреди ответа. Показанная часть сохранена; напишите «продолжай», и Claude закончит.',
    en: 'The connection to Claude broke in mid-answer. The part shown is saved; write "continue" and Claude will finish.',
    hy: 'Claude-ի հետ կապը խզվեց պատասխանի կեսին։ Ցուցադրված մասը պահպանված է․ գրեք «շարունակիր», և Claude-ը կավարտի։',
  },
  'main.claude.tooMany': {
    ru: 'Сервис Claude сейчас не принимает новые запросы. Это не лимит подписки: отправьте сообщение ещё раз через минуту.',
    en: "Claude's service takes no more requests just now. This is not the subscription limit: send the message again in a minute.",
    hy: 'Claude-ի ծառայությունն այս պահին նոր հարցումներ չի ընդունում։ Սա բաժանորդագրության սահմանաչափը չէ. նորից ուղարկեք հաղորդագրությունը մեկ րոպեից։',
  },
  'main.claude.noAccess': {
    ru: 'Сервис Claude отказал в доступе этому аккаунту или этой стране. ({err})',
    en: "Claude's service gives this account or this country no access. ({err})",
    hy: 'Claude-ի ծառայությունը մերժեց այս հաշվի կամ այս երկրի մուտքը։ ({err})',
  },
  'main.claude.declined': {
    ru: 'Правила Claude не позволяют ответить на это. Начните новый чат и спросите иначе.',
    en: "Claude's rules don't let it answer this. Begin a new chat and ask in other words.",
    hy: 'Claude-ի կանոնները թույլ չեն տալիս պատասխանել սրան։ Սկսեք նոր զրույց և հարցրեք այլ կերպ։',
  },
  'main.claude.tooLong': {
    ru: 'Чат вместе с файлами и картинками слишком велик для Claude. Сожмите его или начните новый и приложите меньше.',
    en: 'The chat with its files and pictures is too large for Claude. Compact it, or begin a new one and attach less.',
    hy: 'Զրույցն իր ֆայլերով և նկարներով չափազանց մեծ է Claude-ի համար։ Սեղմեք այն կամ սկսեք նորը և կցեք ավելի քիչ։',
  },
  'main.claude.noCredit': {
    ru: 'На счёте Claude закончились деньги. Пополните его на сайте сервиса или выберите другого агента.',
    en: "The balance of the Claude account has run out. Top it up on the service's site, or choose another agent.",
    hy: 'Claude-ի հաշվի գումարը սպառվել է։ Համալրեք այն ծառայության կայքում կամ ընտրեք այլ գործակալ։',
  },
  'main.claude.noModel': {
    ru: 'Этому аккаунту Claude модель {model} недоступна. Выберите другую модель и отправьте сообщение снова.',
    en: 'This Claude account has no access to the model {model}. Choose another model and send the message again.',
    hy: 'Claude-ի այս հաշվին {model} մոդելը հասանելի չէ։ Ընտրեք այլ մոդել և նորից ուղարկեք հաղորդագրությունը։',
  },
  'main.claude.apiError': {
    ru: 'Сервис Claude ответил ошибкой. Отправьте сообщение ещё раз. Если ошибка та же, начните новый чат. ({err})',
    en: "Claude's service answered with an error. Send the message again. If the error stays, begin a new chat. ({err})",
    hy: 'Claude-ի ծառայությունը սխալով պատասխանեց։ Նորից ուղարկեք հաղորդագրությունը։ Եթե սխալը նույնն է, սկսեք նոր զրույց։ ({err})',
  },
  'main.claude.startFail': {
    ru: 'Не удалось запустить Claude: {err}',
    en: 'Claude could not be started: {err}',
    hy: 'Չհաջողվեց գործարկել Claude-ը՝ {err}',
  },
  'main.claude.notInstalled': {
    ru: 'Программа Claude Code не установлена. Откройте «Подключения» в настройках, нажмите «Установить», затем отправьте сообщение снова.',
    en: 'The Claude Code program is not installed. Open Connections in the settings, press Install, then send the message again.',
    hy: 'Claude Code ծրագիրը տեղադրված չէ։ Կարգավորումներում բացեք «Միացումներ» բաժինը, սեղմեք «Տեղադրել», ապա նորից ուղարկեք հաղորդագրությունը։',
  },
  'main.claude.noCage': {
    ru: 'Claude работает только под защитой, а программы для неё нет. Установите её командой sudo apt-get install bubblewrap и отправьте сообщение снова.',
    en: 'Claude runs only in its cage, and the program for that is missing. Install it with sudo apt-get install bubblewrap and send the message again.',
    hy: 'Claude-ն աշխատում է միայն պաշտպանության ներքո, իսկ դրա ծրագիրը չկա։ Տեղադրեք այն sudo apt-get install bubblewrap հրամանով և նորից ուղարկեք հաղորդագրությունը։',
  },
  'main.claude.cageRefused': {
    ru: 'Claude работает только под защитой, а система не даёт её создать. Запустите VARNOLT в терминале командой npm start: она скажет, как это разрешить. ({err})',
    en: 'Claude runs only in its cage, and the system lets nobody make one. Start VARNOLT in a terminal with npm start: it says how to allow it. ({err})',
    hy: 'Claude-ն աշխատում է միայն պաշտպանության ներքո, իսկ համակարգը թույլ չի տալիս ստեղծել այն։ Գործարկեք VARNOLT-ը տերմինալում npm start հրամանով. այն կասի, թե ինչպես թույլատրել։ ({err})',
  },
  'main.claude.settingsFail': {
    ru: 'Не удалось записать правила защиты и вход для Claude, поэтому он не запущен. Проверьте, есть ли место на диске.',
    en: 'The protection rules and the login for Claude could not be written, so it was not started. Check that there is space on the disk.',
    hy: 'Չհաջողվեց գրել Claude-ի պաշտպանության կանոններն ու մուտքը, ուստի այն չի գործարկվել։ Ստուգեք՝ սկավառակում տեղ կա՞։',
  },
  'main.claude.endless': {
    ru: 'Ответ Claude не кончался, и ход остановлен. Конец показанного сохранён.',
    en: 'Claude’s answer had no end, so the turn was stopped. The end of what was shown is saved.',
    hy: 'Claude-ի պատասխանը վերջ չուներ, և քայլը կանգնեցվեց։ Ցուցադրվածի վերջը պահպանված է։',
  },
  'main.claude.idle': {
    ru: 'Claude слишком долго молчал, и ход остановлен. Показанная часть ответа сохранена.',
    en: 'Claude was silent for too long, so the turn was stopped. The part of the answer shown is saved.',
    hy: 'Claude-ը չափազանց երկար լռեց, և քայլը կանգնեցվեց։ Պատասխանի ցուցադրված մասը պահպանված է։',
  },
  'main.claude.exited': {
    ru: 'Claude завершился, не закончив ответ (код {code}). Отправьте сообщение ещё раз.',
    en: 'Claude ended before it had finished the answer (code {code}). Send the message again.',
    hy: 'Claude-ը փակվեց՝ չավարտելով պատասխանը (կոդ {code})։ Ուղարկեք հաղորդագրությունը նորից։',
  },
  'main.claude.killed': {
    ru: 'Система закрыла Claude посреди ответа: скорее всего, не хватило памяти. Закройте лишние программы и отправьте сообщение ещё раз.',
    en: "The system ended Claude in mid-answer, most likely for lack of memory. Close programs that you don't need, then send the message again.",
    hy: 'Համակարգը փակեց Claude-ը պատասխանի կեսին. ամենայն հավանականությամբ հիշողությունը չհերիքեց։ Փակեք ավելորդ ծրագրերը և նորից ուղարկեք հաղորդագրությունը։',
  },
  'main.claude.noReason': {
    ru: 'Claude сообщил об ошибке, но не назвал причину. Отправьте сообщение ещё раз.',
    en: 'Claude reported an error but gave no reason. Send the message again.',
    hy: 'Claude-ը հայտնեց սխալի մասին, բայց չնշեց պատճառը։ Ուղարկեք հաղորդագրությունը նորից։',
  },
  'main.claude.image.tooBig': {
    ru: 'Картинка «{name}» слишком большая для Claude. Уменьшите её и отправьте снова.',
    en: 'The picture “{name}” is too large for Claude. Make it smaller and send it again.',
    hy: '«{name}» նկարը չափազանց մեծ է Claude-ի համար։ Փոքրացրեք այն և նորից ուղարկեք։',
  },
  'main.claude.image.unreadable': {
    ru: 'Картинку «{name}» не удалось прочитать. Приложите её заново.',
    en: 'The picture “{name}” could not be read. Attach it again.',
    hy: '«{name}» նկարը չհաջողվեց կարդալ։ Կցեք այն նորից։',
  },
  'main.claude.compactBusy': {
    ru: 'Claude сейчас отвечает. Сожмите чат, когда ответ закончится.',
    en: 'Claude is answering. Compact the chat when the answer is finished.',
    hy: 'Claude-ը հիմա պատասխանում է։ Սեղմեք զրույցը, երբ պատասխանն ավարտվի։',
  },
  'main.claude.connLostContinue': {
    ru: 'Связь прервалась посреди твоего ответа. Продолжи ровно с того места, где он оборвался, ничего не повторяя.',
    en: 'The connection broke while you were answering, and the person sees your words up to that point. Go on exactly where they break off: repeat nothing, do no finished step again, and do not mention the break. If you had not begun yet, answer the last message now.',
    hy: 'Կապը խզվեց քո պատասխանի կեսին։ Շարունակիր հենց այնտեղից, որտեղ այն ընդհատվեց՝ ոչինչ չկրկնելով։',
  },
  'main.claude.subReasonStopPressed': {
    ru: 'Вы остановили ход.',
    en: 'You stopped the turn.',
    hy: 'Դուք կանգնեցրիք քայլը։',
  },
  'main.claude.subReasonAppClosing': {
    ru: 'VARNOLT закрывается, или вы вышли из подписки Claude.',
    en: 'The workspace is closing, or you signed out of the Claude subscription.',
    hy: 'Աշխատատեղը փակվում է, կամ դուք դուրս եք եկել Claude-ի բաժանորդագրությունից։',
  },
  'main.claude.subReasonNewTurn': {
    ru: 'В этом окне начался новый ход.',
    en: 'A new turn began in this window.',
    hy: 'Այս պատուհանում սկսվեց նոր քայլ։',
  },
  'main.claude.subReasonRetry': {
    ru: 'Ход начат заново, а фоновая работа этого не переживает.',
    en: 'The turn was started again, and background work does not outlive that.',
    hy: 'Քայլը սկսվեց նորից, իսկ ֆոնային աշխատանքը դա չի վերապրում։',
  },
  'main.claude.subReasonSubagentSilent': {
    ru: 'Помощник слишком долго молчал.',
    en: 'The helper was silent for too long.',
    hy: 'Օգնականը չափազանց երկար լռեց։',
  },
  'main.claude.subReasonCeiling': {
    ru: 'Claude закончил ответ, не дожидаясь этого помощника.',
    en: 'Claude finished the answer without waiting for this helper.',
    hy: 'Claude-ն ավարտեց պատասխանը՝ չսպասելով այս օգնականին։',
  },
  'main.claude.subReasonEnded': {
    ru: 'Ход закончился раньше, чем помощник завершил работу.',
    en: 'The turn ended before the helper had finished.',
    hy: 'Քայլն ավարտվեց նախքան օգնականը կվերջացներ աշխատանքը։',
  },
  'main.claude.subReasonAgent': {
    ru: 'Claude сам остановил этого помощника.',
    en: 'Claude itself stopped this helper.',
    hy: 'Claude-ն ինքը կանգնեցրեց այս օգնականին։',
  },
  'main.claude.subReasonDenied': {
    ru: 'Вы не разрешили запустить этого помощника.',
    en: 'You did not allow this helper to start.',
    hy: 'Դուք թույլ չտվեցիք գործարկել այս օգնականին։',
  },
  'main.claude.subReportedContinue': {
    ru: 'Все помощники закончили, Claude продолжает с их результатами.',
    en: 'Every helper has reported; Claude goes on with what they found.',
    hy: 'Բոլոր օգնականներն ավարտեցին, Claude-ը շարունակում է նրանց արդյունքներով։',
  },
  'main.claude.subWaitTimedOut': {
    ru: 'Помощники долго молчали, поэтому ход закончен без них.',
    en: 'The helpers were silent for long, so the turn was ended without them.',
    hy: 'Օգնականները երկար լռեցին, ուստի քայլն ավարտվեց առանց նրանց։',
  },
  'main.claude.subContinuePush': {
    ru: 'Все фоновые агенты закончили работу. Продолжи ответ с учётом их результатов.',
    en: 'Every background agent has finished. Go on with your answer, using what they found.',
    hy: 'Բոլոր ֆոնային գործակալներն ավարտեցին աշխատանքը։ Շարունակիր պատասխանը՝ հաշվի առնելով նրանց արդյունքները։',
  },
  'main.claude.subCapNote': {
    ru: 'Claude запустил слишком много помощников за один ход; новые не запускаются.',
    en: 'Claude has started too many helpers in one turn; no more will start.',
    hy: 'Claude-ը մեկ քայլում չափազանց շատ օգնական է գործարկել․ նորերը չեն գործարկվի։',
  },
  'main.claude.subCapDeny': {
    ru: 'За один ход можно запустить не больше {n} субагентов. Сделай остальное сам.',
    en: 'No more than {n} sub-agents may start in one turn, and that many have. Do the rest yourself, or use the ones that are running.',
    hy: 'Մեկ քայլում կարելի է գործարկել ոչ ավելի, քան {n} ենթագործակալ։ Մնացածն արա ինքդ։',
  },
  'main.claude.turnOver': {
    ru: 'Ход уже закончился, поэтому шаг не выполнен.',
    en: 'The turn is over, so this step was not carried out.',
    hy: 'Քայլն արդեն ավարտվել է, ուստի այս գործողությունը չի կատարվել։',
  },
  'main.brain.requiredUnavailable': {
    ru: 'Обязательные правила агентов не загрузились, поэтому ход не начат: {reason}',
    en: 'The mandatory rules for agents could not be loaded, so the turn was not started: {reason}',
    hy: 'Գործակալների պարտադիր կանոնները չբեռնվեցին, ուստի քայլը չի սկսվել՝ {reason}',
  },
  'main.control.stepCheckFailed': {
    ru: 'VARNOLT не смог проверить этот шаг, поэтому он не выполнен.',
    en: 'The workspace could not check this step, so it was not carried out. Do not try it again; go on without it, or tell the person what you need.',
    hy: 'Աշխատատեղը չկարողացավ ստուգել այս քայլը, ուստի այն չի կատարվել։',
  },
};
