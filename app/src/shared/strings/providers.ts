/*
 * Words what the user sees, and sometimes what the model reads, while a request to a model service
 * runs, in Russian, English and Armenian. The texts follow a request through its stages: a missing
 * key or unsuitable picture before sending, waits and retries, refusals by status code, and
 * answers that come back empty, cut off or incomplete. Others name the step a model is taking with
 * files or tools, or report that a file was read only in part. Local Ollama downloads, web search
 * and the built-in assistant have their own failures. Most failure texts end with something the
 * user can do.
 */
import type { Strings } from './entry.ts';

/**
 * Some entries are pieces to be joined, so their edge characters matter. badRequest starts with a
 * colon and follows codeLine directly: status 400 and detail "bad field" give "answered with code
 * 400: bad field (change the request…)". The bracketed hints have no leading space, so the joiner
 * must add one, while searchCheckKey brings its own; summaryHeader ends in a line break to keep
 * the summary off its line. Lower-case noReason fits {detail}, as aFile fits {name} in "Reads a
 * file". Limits written as words, such as 8 pictures and 10 MB including earlier ones, must match
 * the limits actually enforced.
 */
export const providersStrings: Strings = {
  'main.prov.noAccess': { ru: 'Нет доступа', en: 'No access', hy: 'Մուտք չկա' },
  'main.prov.unknownProvider': {
    ru: 'Такого сервиса программа не знает. Выберите другого агента.',
    en: "The workspace doesn't know this service. Choose another agent.",
    hy: 'Ծրագիրը չի ճանաչում այս ծառայությունը։ Ընտրեք այլ գործակալ։',
  },
  'main.prov.osEncFail': {
    ru: 'Шифрование недоступно, ключ не сохранён. Перезапустите программу и вставьте ключ ещё раз.',
    en: 'Encryption is not available, so the key was not saved. Restart the workspace and paste the key again.',
    hy: 'Գաղտնագրումը հասանելի չէ, բանալին չի պահվել։ Վերագործարկեք ծրագիրը և նորից տեղադրեք բանալին։',
  },
  'main.prov.bodyTooBig': {
    ru: 'Сервер прислал больше допустимого ({kb} КБ), чтение остановлено. Попробуйте ещё раз.',
    en: 'The server sent more than is allowed ({kb} KB), so reading was stopped. Try again.',
    hy: 'Սերվերն ուղարկեց թույլատրվածից ավելի ({kb} ԿԲ), ընթերցումը դադարեցվեց։ Փորձեք նորից։',
  },
  'main.prov.retryNote': {
    ru: '{name} не ответил ({status}), пробую ещё раз…',
    en: '{name} did not answer ({status}), trying again…',
    hy: '{name}-ը չպատասխանեց ({status}), նորից եմ փորձում…',
  },
  'main.prov.retryOffline': {
    ru: 'Нет связи с {name}, пробую ещё раз…',
    en: '{name} cannot be reached, trying again…',
    hy: '{name}-ի հետ կապ չկա, նորից եմ փորձում…',
  },
  'main.prov.quotaWait': {
    ru: 'У {name} исчерпан лимит в минуту, жду {sec} с и продолжаю…',
    en: 'The per-minute quota of {name} is used up; waiting {sec} s, then going on…',
    hy: '{name}-ի րոպեական սահմանաչափը սպառվել է, սպասում եմ {sec} վ և շարունակում…',
  },
  'main.prov.serviceDown': {
    ru: 'Сервис {name} сейчас перегружен или неисправен. Попробуйте ещё раз через несколько минут.',
    en: "{name}'s service is overloaded or out of order just now. Try again in a few minutes.",
    hy: '{name}-ի ծառայությունն այս պահին ծանրաբեռնված է կամ անսարք։ Նորից փորձեք մի քանի րոպեից։',
  },
  'main.prov.codeLine': {
    ru: '{name} ответил кодом {status}',
    en: '{name} answered with code {status}',
    hy: '{name}-ը պատասխանեց {status} կոդով',
  },
  'main.prov.badRequest': {
    ru: ': {detail} (измените запрос или выберите другую модель)',
    en: ': {detail} (change the request or choose another model)',
    hy: '՝ {detail} (փոխեք հարցումը կամ ընտրեք այլ մոդել)',
  },
  'main.prov.badKeyParen': {
    ru: '(ключ не принят: проверьте его в настройках, в разделе «Подключения»)',
    en: '(the key was not accepted: check it in Settings, under Connections)',
    hy: '(բանալին չընդունվեց. ստուգեք այն կարգավորումների «Միացումներ» բաժնում)',
  },
  'main.prov.noMoneyParen': {
    ru: '(на счёте закончились деньги: пополните его на сайте сервиса)',
    en: "(the balance has run out: top it up on the service's site)",
    hy: '(հաշվի գումարը սպառվել է. համալրեք այն ծառայության կայքում)',
  },
  'main.prov.waitParen': {
    ru: '(лимит исчерпан: отправьте ещё раз через {min} мин или выберите другую модель)',
    en: '(the limit is used up: send again in {min} min, or choose another model)',
    hy: '(սահմանաչափը սպառվել է. նորից ուղարկեք {min} րոպեից կամ ընտրեք այլ մոդել)',
  },
  'main.prov.tooManyParen': {
    ru: '(слишком много запросов в минуту: подождите и отправьте ещё раз)',
    en: '(too many requests a minute: wait and send again)',
    hy: '(րոպեում չափազանց շատ հարցում. սպասեք և նորից ուղարկեք)',
  },
  'main.prov.forbiddenParen': {
    ru: '(сервер отказал этому ключу: проверьте его права и оплату на сайте сервиса)',
    en: "(the server refused this key: check its rights and billing on the service's site)",
    hy: '(սերվերը մերժեց այս բանալին. ստուգեք դրա իրավունքներն ու վճարումը ծառայության կայքում)',
  },
  'main.prov.laterParen': {
    ru: '(попробуйте позже или выберите другую модель)',
    en: '(try later or choose another model)',
    hy: '(փորձեք ավելի ուշ կամ ընտրեք այլ մոդել)',
  },
  'main.prov.quotaDayParen': {
    ru: 'У бесплатного ключа {name} закончились запросы на сегодня (лимит в день: {limit}). Лимит обновится завтра; пока выберите другую модель.',
    en: "The free key of {name} has used up today's requests (daily limit: {limit}). The limit renews tomorrow; until then choose another model.",
    hy: '{name}-ի անվճար բանալու այսօրվա հարցումները սպառվել են (օրական սահմանաչափ՝ {limit})։ Այն կթարմացվի վաղը, մինչ այդ ընտրեք այլ մոդել։',
  },
  'main.varnolt.closed': {
    ru: 'Помощник недоступен для этого аккаунта. Войдите заново или выберите другого агента.',
    en: 'The assistant is not open to this account. Sign in again or choose another agent.',
    hy: 'Օգնականը հասանելի չէ այս հաշվին։ Նորից մուտք գործեք կամ ընտրեք այլ գործակալ։',
  },
  'main.varnolt.limit': {
    ru: 'Лимит помощника на сегодня исчерпан. Продолжите завтра или выберите другого агента.',
    en: "Today's limit of the assistant is used up. Go on tomorrow or choose another agent.",
    hy: 'Օգնականի այսօրվա սահմանաչափը սպառվել է։ Շարունակեք վաղը կամ ընտրեք այլ գործակալ։',
  },
  'main.varnolt.busy': {
    ru: 'Помощник сейчас перегружен. Отправьте сообщение через минуту.',
    en: 'The assistant is overloaded just now. Send the message again in a minute.',
    hy: 'Օգնականն այս պահին ծանրաբեռնված է։ Ուղարկեք հաղորդագրությունը մեկ րոպեից։',
  },
  'main.varnolt.nokey': {
    ru: 'Помощник ещё не настроен владельцем сервиса. Пока выберите другого агента.',
    en: 'The owner of the service has not set the assistant up yet. Choose another agent for now.',
    hy: 'Ծառայության սեփականատերը դեռ չի կարգավորել օգնականին։ Առայժմ ընտրեք այլ գործակալ։',
  },
  'main.varnolt.elsewhere': {
    ru: 'В этот аккаунт вошли на другом компьютере. Войдите здесь заново.',
    en: 'This account was signed in on another computer. Sign in here again.',
    hy: 'Այս հաշիվ մուտք են գործել այլ համակարգչից։ Նորից մուտք գործեք այստեղ։',
  },
  'main.varnolt.other': {
    ru: 'Помощник не смог ответить. Попробуйте ещё раз чуть позже.',
    en: 'The assistant could not answer. Try again a little later.',
    hy: 'Օգնականը չկարողացավ պատասխանել։ Փորձեք մի փոքր ուշ։',
  },
  'main.prov.ollamaDown': {
    ru: 'Ollama не запущена. Запустите её или проверьте адрес сервера в настройках.',
    en: "Ollama is not running. Start it, or check the server's address in Settings.",
    hy: 'Ollama-ն գործարկված չէ։ Գործարկեք այն կամ ստուգեք սերվերի հասցեն կարգավորումներում։',
  },
  'main.prov.ollamaRunningNoModels': {
    ru: 'Ollama работает, но в ней нет ни одной модели. Скачайте модель в настройках.',
    en: 'Ollama is running but has no model. Download one in Settings.',
    hy: 'Ollama-ն աշխատում է, բայց ոչ մի մոդել չունի։ Ներբեռնեք մոդել կարգավորումներում։',
  },
  'main.prov.ollamaBadName': {
    ru: 'Это не имя модели. Напишите его как в каталоге Ollama, например gemma3:4b.',
    en: "This is no model name. Write it as Ollama's library does, such as gemma3:4b.",
    hy: 'Սա մոդելի անուն չէ։ Գրեք այն ինչպես Ollama-ի գրացուցակում, օրինակ՝ gemma3:4b։',
  },
  'main.prov.ollamaCodeShort': { ru: 'код {status}', en: 'code {status}', hy: 'կոդ {status}' },
  'main.prov.ollamaCanceled': {
    ru: 'Загрузка отменена.',
    en: 'The download was cancelled.',
    hy: 'Ներբեռնումը չեղարկվեց։',
  },
  'main.prov.ollamaDownloadGeneric': {
    ru: 'загрузка оборвалась',
    en: 'the download broke off',
    hy: 'ներբեռնումն ընդհատվեց',
  },
  'main.prov.ollamaNoSpace': {
    ru: 'На диске нет места для модели. Освободите место и повторите загрузку.',
    en: 'There is no room for the model on the disk. Free some and download again.',
    hy: 'Սկավառակի վրա մոդելի համար տեղ չկա։ Տեղ ազատեք և նորից ներբեռնեք։',
  },
  'main.prov.ollamaNotFound': {
    ru: 'Такой модели нет. Сверьте имя с каталогом Ollama.',
    en: "There is no such model. Check the name against Ollama's library.",
    hy: 'Այդպիսի մոդել չկա։ Համեմատեք անունը Ollama-ի գրացուցակի հետ։',
  },
  'main.prov.ollamaNetwork': {
    ru: 'Ollama не может выйти в сеть. Проверьте подключение и повторите загрузку.',
    en: "Ollama can't reach the network. Check the connection and download again.",
    hy: 'Ollama-ն չի կարողանում միանալ ցանցին։ Ստուգեք կապը և նորից ներբեռնեք։',
  },
  'main.prov.ollamaDownloadFail': {
    ru: 'Не удалось скачать модель: {err}. Повторите загрузку.',
    en: 'The model could not be downloaded: {err}. Try again.',
    hy: 'Չհաջողվեց ներբեռնել մոդելը՝ {err}։ Փորձեք նորից։',
  },
  'main.prov.noKey': {
    ru: 'Нет ключа {name}. Вставьте его в настройках, в разделе «Подключения».',
    en: 'There is no key for {name}. Paste it in Settings, under Connections.',
    hy: '{name}-ի բանալի չկա։ Տեղադրեք այն կարգավորումների «Միացումներ» բաժնում։',
  },
  'main.prov.badKeyText': {
    ru: 'В ключе {name} есть лишние знаки. Скопируйте его заново и вставьте в настройках, в разделе «Подключения».',
    en: 'The key of {name} has stray characters in it. Copy it anew and paste it in Settings, under Connections.',
    hy: '{name}-ի բանալիում ավելորդ նշաններ կան։ Նորից պատճենեք և տեղադրեք այն կարգավորումների «Միացումներ» բաժնում։',
  },
  'main.prov.badHost': {
    ru: 'Адрес {name} в services.json не подходит: нужен https. Исправьте или уберите его.',
    en: "The address of {name} in services.json won't do: it must be https. Correct or remove it.",
    hy: '{name}-ի հասցեն services.json-ում չի համապատասխանում. պետք է https։ Ուղղեք կամ հեռացրեք այն։',
  },
  'main.varnolt.unset': {
    ru: 'У этой копии нет сервиса аккаунтов. Ваши собственные входы и ключи работают без него.',
    en: 'This copy has no account service. Your own logins and keys work without it.',
    hy: 'Այս օրինակը հաշիվների ծառայություն չունի։ Ձեր սեփական մուտքերն ու բանալիներն աշխատում են առանց դրա։',
  },
  'main.varnolt.signIn': {
    ru: 'Чтобы говорить с помощником, войдите в аккаунт в настройках.',
    en: 'To talk to the assistant, sign in to your account in Settings.',
    hy: 'Օգնականի հետ խոսելու համար մուտք գործեք հաշիվ կարգավորումներում։',
  },
  'main.prov.idleTimeout': {
    ru: '{name} слишком долго молчит, ожидание прервано. Продолжите или отправьте сообщение ещё раз.',
    en: '{name} was silent for too long, so the wait was ended. Continue, or send the message again.',
    hy: '{name}-ը չափազանց երկար լռեց, սպասումն ընդհատվեց։ Շարունակեք կամ նորից ուղարկեք հաղորդագրությունը։',
  },
  'main.prov.streamBroken': {
    ru: 'Связь с {name} оборвалась, ответ не закончен. Продолжите или отправьте сообщение ещё раз.',
    en: 'The connection to {name} broke before the answer was complete. Continue, or send the message again.',
    hy: '{name}-ի հետ կապն ընդհատվեց, պատասխանն ավարտված չէ։ Շարունակեք կամ նորից ուղարկեք հաղորդագրությունը։',
  },
  'main.prov.unreachable': {
    ru: 'Не удалось связаться с {name}. Проверьте интернет и отправьте сообщение ещё раз.',
    en: '{name} could not be reached. Check the internet connection and send the message again.',
    hy: 'Չհաջողվեց կապվել {name}-ի հետ։ Ստուգեք համացանցը և նորից ուղարկեք հաղորդագրությունը։',
  },
  'main.prov.failed': {
    ru: '{name} не смог ответить: {detail}. Отправьте сообщение ещё раз или выберите другую модель.',
    en: '{name} could not answer: {detail}. Send the message again or choose another model.',
    hy: '{name}-ը չկարողացավ պատասխանել՝ {detail}։ Նորից ուղարկեք հաղորդագրությունը կամ ընտրեք այլ մոդել։',
  },
  'main.prov.noReason': { ru: 'причина не названа', en: 'no reason was given', hy: 'պատճառը նշված չէ' },
  'main.prov.emptyAnswer': {
    ru: 'Модель ничего не ответила. Отправьте сообщение ещё раз или скажите иначе.',
    en: 'The model gave no answer. Send the message again or word it differently.',
    hy: 'Մոդելը ոչինչ չպատասխանեց։ Նորից ուղարկեք հաղորդագրությունը կամ այլ կերպ ձևակերպեք։',
  },
  'main.prov.toolsLeftOut': {
    ru: '{name} принимает не все инструменты сервера {servers}: остальные ему не переданы.',
    en: '{name} does not take every tool of {servers}: the others were left out.',
    hy: '{name}-ը չի ընդունում {servers} սերվերի բոլոր գործիքները. մնացածը նրան չեն տրվել։',
  },
  'main.prov.cutByFilter': {
    ru: '{name} оборвал ответ: сработал фильтр содержания сервиса. Спросите иначе, чтобы получить остальное.',
    en: '{name} cut this answer off: its content filter stepped in. Ask in other words to get the rest.',
    hy: '{name}-ն ընդհատեց պատասխանը. գործեց ծառայության բովանդակության զտիչը։ Հարցրեք այլ կերպ՝ մնացածը ստանալու համար։',
  },
  'main.prov.cutByLimit': {
    ru: 'Ответ достиг предела длины и оборван. Напишите «продолжай», чтобы получить остальное.',
    en: 'The answer reached its length limit and was cut off. Write "go on" to get the rest.',
    hy: 'Պատասխանը հասավ երկարության սահմանին և ընդհատվեց։ Գրեք «շարունակիր»՝ մնացածը ստանալու համար։',
  },
  'main.prov.tooManyRounds': {
    ru: '{name} сделал {n} шагов и не пришёл к ответу. Сделанное сохранено; разбейте задачу на части и продолжите.',
    en: '{name} took {n} steps without coming to an answer. What was done is kept; split the task and go on.',
    hy: '{name}-ը {n} քայլ արեց և պատասխանի չհասավ։ Արվածը պահպանված է. բաժանեք խնդիրը մասերի և շարունակեք։',
  },
  'main.prov.noToolsNote': {
    ru: 'Модель {model} не умеет открывать файлы и отвечает без них. Для работы с проектом выберите модель с поддержкой инструментов.',
    en: "The model {model} can't open files and answers without them. For work on a project choose a model that supports tools.",
    hy: '{model} մոդելը չի կարող բացել ֆայլեր և պատասխանում է առանց դրանց։ Նախագծի հետ աշխատելու համար ընտրեք գործիքներ աջակցող մոդել։',
  },
  'main.prov.imgFallbackName': { ru: 'картинка', en: 'picture', hy: 'նկար' },
  'main.prov.imgNoVision': {
    ru: '{name} не видит картинок. Приложите картинку заново в окне агента, который их видит.',
    en: "{name} can't see pictures. Attach the picture again in the window of an agent that can.",
    hy: '{name}-ը նկարներ չի տեսնում։ Նորից կցեք նկարը այն գործակալի պատուհանում, որը տեսնում է դրանք։',
  },
  'main.prov.imgNotInUploads': {
    ru: 'Картинки «{name}» нет среди вложений. Приложите её заново через «+».',
    en: 'The picture "{name}" is not among the attachments. Attach it again with "+".',
    hy: '«{name}» նկարը կցորդների մեջ չկա։ Նորից կցեք այն «+»-ով։',
  },
  'main.prov.imgSecret': {
    ru: '«{name}» похож на файл с секретами и не отправлен. Уберите это вложение.',
    en: '"{name}" looks like a file of secrets and was not sent. Remove this attachment.',
    hy: '«{name}»-ը նման է գաղտնիքների ֆայլի և չի ուղարկվել։ Հեռացրեք այս կցորդը։',
  },
  'main.prov.imgBadFormat': {
    ru: 'Формат «{name}» не подходит. Сохраните картинку в одном из форматов: {formats}.',
    en: 'The format of "{name}" won\'t do. Save the picture in one of these formats: {formats}.',
    hy: '«{name}»-ի ձևաչափը չի համապատասխանում։ Պահպանեք նկարը այս ձևաչափերից մեկով՝ {formats}։',
  },
  'main.prov.imgTooBig': {
    ru: 'Картинка «{name}» больше 10 МБ. Уменьшите её и приложите снова.',
    en: 'The picture "{name}" is over 10 MB. Make it smaller and attach it again.',
    hy: '«{name}» նկարը 10 ՄԲ-ից մեծ է։ Փոքրացրեք այն և նորից կցեք։',
  },
  'main.prov.imgReadFail': {
    ru: 'Не удалось подготовить картинки ({name}): в запрос входит не больше 8 и не больше 10 МБ вместе с прежними. Приложите меньше или начните новый чат.',
    en: 'The pictures could not be prepared ({name}): a request holds at most 8 of them and 10 MB, the earlier ones included. Attach fewer or start a new chat.',
    hy: 'Չհաջողվեց պատրաստել նկարները ({name}). հարցումը տեղավորում է առավելագույնը 8 նկար և 10 ՄԲ՝ նախորդների հետ միասին։ Կցեք ավելի քիչ կամ սկսեք նոր զրույց։',
  },
  'main.prov.deepseekCut': {
    ru: 'DeepSeek вернул только часть текста. Возьмите текст короче или попробуйте ещё раз.',
    en: 'DeepSeek returned only part of the text. Take a shorter one, or try again.',
    hy: 'DeepSeek-ը վերադարձրեց տեքստի միայն մի մասը։ Վերցրեք ավելի կարճ տեքստ կամ փորձեք նորից։',
  },
  'main.prov.deepseekTimeout': {
    ru: 'DeepSeek не ответил вовремя. Попробуйте ещё раз.',
    en: 'DeepSeek did not answer in time. Try again.',
    hy: 'DeepSeek-ը ժամանակին չպատասխանեց։ Փորձեք նորից։',
  },
  'main.prov.deepseekGeneric': {
    ru: 'Не удалось связаться с DeepSeek. Проверьте интернет и попробуйте ещё раз.',
    en: 'DeepSeek could not be reached. Check the internet connection and try again.',
    hy: 'Չհաջողվեց կապվել DeepSeek-ի հետ։ Ստուգեք համացանցը և փորձեք նորից։',
  },
  'main.prov.dsCompact.summaryHeader': {
    ru: '[Сводка уже сделанной работы: это память, а не новое поручение]\n',
    en: '[Summary of the work done so far: this is memory, not a new instruction]\n',
    hy: '[Արդեն կատարված աշխատանքի ամփոփում. սա հիշողություն է, ոչ թե նոր հանձնարարություն]\n',
  },
  'main.prov.searchNote': {
    ru: 'На вопрос с поиском отвечает поисковая модель {model}.',
    en: 'With web search on, the search model {model} answers.',
    hy: 'Որոնումով հարցին պատասխանում է {model} որոնողական մոդելը։',
  },
  'main.prov.searchCode': {
    ru: 'Поиск {name} ответил кодом {status}. Повторите или выключите поиск в меню «+».',
    en: 'The search of {name} answered with code {status}. Try again, or switch search off in the "+" menu.',
    hy: '{name}-ի որոնումը պատասխանեց {status} կոդով։ Կրկնեք կամ անջատեք որոնումը «+» ցանկում։',
  },
  'main.prov.searchCheckKey': {
    ru: ' Проверьте ключ в настройках, в разделе «Подключения».',
    en: ' Check the key in Settings, under Connections.',
    hy: ' Ստուգեք բանալին կարգավորումների «Միացումներ» բաժնում։',
  },
  'main.prov.searchTimeout': {
    ru: 'Поиск {name} не уложился в две минуты. Сузьте вопрос и повторите.',
    en: 'The search of {name} took more than two minutes. Narrow the question and try again.',
    hy: '{name}-ի որոնումը տևեց երկու րոպեից ավելի։ Նեղացրեք հարցը և կրկնեք։',
  },
  'main.prov.searchGeneric': {
    ru: 'Поиск {name} не удался. Попробуйте ещё раз.',
    en: 'The search of {name} failed. Try again.',
    hy: '{name}-ի որոնումը չհաջողվեց։ Փորձեք նորից։',
  },
  'main.prov.sourcesLabel': { ru: '**Источники:**', en: '**Sources:**', hy: '**Աղբյուրներ՝**' },
  'main.prov.step.read': { ru: 'Читает {name}', en: 'Reads {name}', hy: 'Կարդում է {name}' },
  'main.prov.step.list': {
    ru: 'Просматривает папки: {name}',
    en: 'Looks through folders: {name}',
    hy: 'Դիտում է պանակներ՝ {name}',
  },
  'main.prov.step.edit': { ru: 'Правит {name}', en: 'Edits {name}', hy: 'Խմբագրում է {name}' },
  'main.prov.step.create': { ru: 'Создаёт {name}', en: 'Creates {name}', hy: 'Ստեղծում է {name}' },
  'main.prov.step.tool': { ru: 'Использует {name}', en: 'Uses {name}', hy: 'Օգտագործում է {name}' },
  'main.prov.step.aFile': { ru: 'файл', en: 'a file', hy: 'ֆայլ' },
  'main.prov.step.aTool': { ru: 'инструмент', en: 'a tool', hy: 'գործիք' },
  'main.prov.step.enabledFolders': {
    ru: 'все включённые',
    en: 'all that are enabled',
    hy: 'բոլոր միացվածները',
  },
  'main.prov.partialRead': {
    ru: '⚠ Файл «{name}» прочитан не целиком: {current} знаков из {total}.',
    en: '⚠ The file “{name}” was read only in part: {current} of {total} characters.',
    hy: '⚠ «{name}» ֆայլը կարդացվել է մասամբ՝ {total} նիշից {current}-ը։',
  },
  'main.prov.partialReadMasked': {
    ru: '⚠ В файле «{name}» от модели скрыты секреты: она получила {current} знаков, в файле их {total}.',
    en: '⚠ Secrets in “{name}” were hidden from the model: it got {current} characters, the file has {total}.',
    hy: '⚠ «{name}» ֆայլի գաղտնիքները թաքցվել են մոդելից. այն ստացել է {current} նիշ, ֆայլում կա {total}։',
  },
  'main.prov.readProofFailed': {
    ru: '⚠ Файл «{names}» прочитать не удалось: ответ дан без него.',
    en: '⚠ “{names}” could not be read: the answer was given without it.',
    hy: '⚠ «{names}» ֆայլը չհաջողվեց կարդալ. պատասխանը տրվել է առանց դրա։',
  },
  'main.prov.readProofFailedMany': {
    ru: '⚠ Не удалось прочитать файлов: {n}. Ответ дан без них: {names}.',
    en: '⚠ {n} files could not be read, and the answer was given without them: {names}.',
    hy: '⚠ Չհաջողվեց կարդալ {n} ֆայլ. պատասխանը տրվել է առանց դրանց՝ {names}։',
  },
  'main.prov.treeCut': {
    ru: '… список оборван: файлов больше',
    en: '… the list is cut here: there are more files',
    hy: '… ցանկն ընդհատված է. ֆայլերն ավելի շատ են',
  },
  'main.prov.readBudgetUntilCompact': {
    ru: 'Сейчас для результата нет места. Оно появится после сжатия истории между шагами: повтори чтение тогда.',
    en: 'There is no room for this result just now. Room returns when the history is compacted after this round: repeat the read then.',
    hy: 'Այս պահին արդյունքի համար տեղ չկա։ Այն կազատվի պատմության սեղմումից հետո. կրկնիր ընթերցումն այդ ժամանակ։',
  },
  'main.prov.readBudgetExhausted': {
    ru: 'Окно контекста заполнено, больше ничего прочитать нельзя. Ответь по уже прочитанному и назови, что осталось непрочитанным.',
    en: 'The context window is full, so nothing more can be read. Answer from what you have read, and name what is still unread.',
    hy: 'Համատեքստի պատուհանը լցված է, այլևս ոչինչ կարդալ հնարավոր չէ։ Պատասխանիր կարդացածի հիման վրա և նշիր, թե ինչն է մնացել չկարդացած։',
  },
};
