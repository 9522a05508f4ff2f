import type { Strings } from './entry.ts';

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
  'main.prov.quotaWait': {
    ru: 'У {name} исчерпан лимит в минуту, жду {sec} с и продолжаю…',
    en: 'The per-minute quota of {name} is used up; waiting {sec} s, then going on…',
    hy: '{name}-ի րոպեական սահմանաչափը սպառվել է, սպասում եմ {sec} վ և շարունակում…',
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
};
