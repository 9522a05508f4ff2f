/*
 * Holds the Russian, English and Armenian texts shown around paid generation of pictures, video
 * and sound. The main.ws group words the outcomes of talking to the generation service,
 * main.mstudio covers spending limits, job state and library files, main.msound covers songs and
 * voices, and mprices.sound names three sound operations. Several texts are templates: the strings
 * are ordinary quoted literals, so a part like {code} stays as typed until a caller replaces it.
 * Placeholder names are the same in all three languages of an entry, which lets one set of values
 * fill whichever language is chosen.
 */
import type { Strings } from './entry.ts';

/**
 * Similar messages differ in what they promise about money, so choose a key by what happened to
 * the charge: jobNotMarked says nothing was sent, unsure and atWork count the price as spent,
 * interrupted warns that a retry is paid anew, and taken says a retry only fetches the result.
 * With section Photo, spent 4 and daily 5, sectionLimit reads "4 of 5 dollars are spent"; the
 * currency is in the text, so pass bare numbers. In notTaken, {why} follows a full stop and must
 * be a whole sentence. Sizes such as 15 MB are typed into each language and change by hand.
 */
export const mediaRunsStrings: Strings = {
  'main.ws.noMoney': {
    ru: 'У сервиса генерации не хватает денег на эту работу. Пополните баланс.',
    en: 'The generation service has too little money for this job. Top up the balance.',
    hy: 'Գեներացման ծառայության հաշվին այս աշխատանքի համար գումարը չի բավականացնում։ Լիցքավորեք հաշիվը։',
  },
  'main.ws.badKey': {
    ru: 'Сервис генерации не принял ключ. Проверьте его в настройках.',
    en: 'The generation service did not accept the key. Check it in the settings.',
    hy: 'Գեներացման ծառայությունը չընդունեց բանալին։ Ստուգեք այն կարգավորումներում։',
  },
  'main.ws.content': {
    ru: 'Модель отклонила запрос из-за содержания. Измените описание или исходный файл.',
    en: 'The model refused the request for its content. Change the description or the source file.',
    hy: 'Մոդելը մերժեց հարցումը բովանդակության պատճառով։ Փոխեք նկարագրությունը կամ սկզբնական ֆայլը։',
  },
  'main.ws.busy': {
    ru: 'Сервис генерации перегружен. Попробуйте через минуту.',
    en: 'The generation service is busy. Try again in a minute.',
    hy: 'Գեներացման ծառայությունը ծանրաբեռնված է։ Փորձեք մեկ րոպեից։',
  },
  'main.ws.media': {
    ru: 'Сервис не смог прочитать исходный файл. Попробуйте другой.',
    en: 'The service could not read the source file. Try another one.',
    hy: 'Ծառայությունը չկարողացավ կարդալ սկզբնական ֆայլը։ Փորձեք ուրիշը։',
  },
  'main.ws.code': {
    ru: 'Сервис генерации ответил ошибкой {code}',
    en: 'The generation service answered with error {code}',
    hy: 'Գեներացման ծառայությունը պատասխանեց {code} սխալով',
  },
  'main.ws.failed': {
    ru: 'Сервис генерации взял работу, но не справился с ней',
    en: 'The generation service took the job but could not do it',
    hy: 'Գեներացման ծառայությունն ընդունեց աշխատանքը, բայց չկարողացավ կատարել',
  },
  'main.ws.noTask': {
    ru: 'Сервис ответил, но не назвал номер задачи. Результата не будет.',
    en: 'The service answered but named no task. There will be no result.',
    hy: 'Ծառայությունը պատասխանեց, բայց առաջադրանքի համարը չնշեց։ Արդյունք չի լինի։',
  },
  'main.ws.timeout': {
    ru: 'Сервис генерации не ответил вовремя.',
    en: 'The generation service did not answer in time.',
    hy: 'Գեներացման ծառայությունը ժամանակին չպատասխանեց։',
  },
  'main.ws.atWork': {
    ru: 'Сервис принял работу, но не закончил её вовремя. Её цена учтена в расходах.',
    en: 'The service took the job but did not finish it in time. Its price counts as spent.',
    hy: 'Ծառայությունն ընդունեց աշխատանքը, բայց ժամանակին չավարտեց։ Դրա գինը հաշվվել է ծախսերում։',
  },
  'main.ws.gone': {
    ru: 'Работа готова, но сервис больше не отдаёт её файл. Её цена учтена в расходах.',
    en: 'The job is done, but the service no longer gives out its file. Its price counts as spent.',
    hy: 'Աշխատանքը պատրաստ է, բայց ծառայությունն այլևս չի տալիս դրա ֆայլը։ Դրա գինը հաշվվել է ծախսերում։',
  },
  'main.ws.offline': {
    ru: 'Нет связи с сервисом генерации. Проверьте интернет.',
    en: 'No connection to the generation service. Check the internet.',
    hy: 'Գեներացման ծառայության հետ կապ չկա։ Ստուգեք ինտերնետը։',
  },
  'main.ws.unsure': {
    ru: 'Ответ не пришёл. Сервис мог принять работу: она не отправлена повторно, а её цена учтена в расходах.',
    en: 'No answer came. The service may have taken the job, so it was not sent again and its price counts as spent.',
    hy: 'Պատասխան չեկավ։ Աշխատանքը գուցե ընդունվել է. այն կրկին չի ուղարկվել, իսկ գինը հաշվվել է ծախսերում։',
  },
  'main.ws.empty': {
    ru: 'Сервис закончил работу, но не вернул результат.',
    en: 'The service finished but returned no result.',
    hy: 'Ծառայությունն ավարտեց աշխատանքը, բայց արդյունք չվերադարձրեց։',
  },
  'main.ws.tooBig': {
    ru: 'Результат слишком большой, получить его не удалось.',
    en: 'The result is too big to be received.',
    hy: 'Արդյունքը չափազանց մեծ է, չհաջողվեց ստանալ այն։',
  },
  'main.ws.notImage': {
    ru: 'Сервис вернул файл, который не является картинкой.',
    en: 'The service returned a file that is not a picture.',
    hy: 'Ծառայությունը վերադարձրեց ֆայլ, որը նկար չէ։',
  },
  'main.ws.notAudio': {
    ru: 'Это не звуковой файл, или он слишком большой. Подходят MP3, WAV и FLAC.',
    en: 'This is not a sound file, or it is too big. MP3, WAV and FLAC will do.',
    hy: 'Սա ձայնային ֆայլ չէ կամ չափազանց մեծ է։ Հարմար են MP3, WAV և FLAC։',
  },
  'main.ws.audioBig': {
    ru: 'Готовый файл слишком большой, скачать его не удалось.',
    en: 'The finished file is too big to be downloaded.',
    hy: 'Պատրաստի ֆայլը չափազանց մեծ է, չհաջողվեց ներբեռնել այն։',
  },
  'main.ws.upload': {
    ru: 'Не удалось передать исходный файл сервису. Попробуйте ещё раз.',
    en: 'The source file could not be sent to the service. Try again.',
    hy: 'Չհաջողվեց սկզբնական ֆայլը փոխանցել ծառայությանը։ Փորձեք կրկին։',
  },
  'main.ws.vntBalance': {
    ru: 'На вашем счёте не хватает средств на эту работу.',
    en: 'Your account does not cover this job.',
    hy: 'Ձեր հաշվի միջոցները չեն բավականացնում այս աշխատանքի համար։',
  },
  'main.ws.vntAuth': {
    ru: 'Вход в аккаунт устарел. Войдите снова.',
    en: 'Your sign-in has expired. Sign in again.',
    hy: 'Հաշվի մուտքը հնացել է։ Մուտք գործեք կրկին։',
  },
  'main.ws.vntOff': {
    ru: 'Эта генерация через аккаунт сейчас недоступна. Попробуйте позже или выберите другую модель.',
    en: 'This generation is not available through the account now. Try later or choose another model.',
    hy: 'Այս գեներացումը հաշվի միջոցով այժմ հասանելի չէ։ Փորձեք ավելի ուշ կամ ընտրեք այլ մոդել։',
  },
  'main.mstudio.dayLimit': {
    ru: 'Работа не помещается в дневной лимит: потрачено {spent} $ из {daily} $. Выберите что-то дешевле или закажите завтра.',
    en: 'The job does not fit the daily limit: {spent} of {daily} dollars are spent. Choose something cheaper, or order it tomorrow.',
    hy: 'Աշխատանքը չի տեղավորվում օրական սահմանաչափում․ ծախսվել է {spent} $՝ {daily} $-ից։ Ընտրեք ավելի էժան տարբերակ կամ պատվիրեք վաղը։',
  },
  'main.mstudio.sectionLimit': {
    ru: 'Работа не помещается в дневной лимит раздела «{section}»: потрачено {spent} $ из {daily} $. Выберите что-то дешевле или закажите завтра.',
    en: 'The job does not fit the daily limit of the {section} section: {spent} of {daily} dollars are spent. Choose something cheaper, or order it tomorrow.',
    hy: 'Աշխատանքը չի տեղավորվում «{section}» բաժնի օրական սահմանաչափում․ ծախսվել է {spent} $՝ {daily} $-ից։ Ընտրեք ավելի էժան տարբերակ կամ պատվիրեք վաղը։',
  },
  'main.mstudio.section.photo': { ru: 'Фото', en: 'Photo', hy: 'Լուսանկար' },
  'main.mstudio.section.video': { ru: 'Видео', en: 'Video', hy: 'Տեսանյութ' },
  'main.mstudio.section.sound': { ru: 'Звук', en: 'Sound', hy: 'Ձայն' },
  'main.mstudio.badPrice': {
    ru: 'Цену этой работы узнать не удалось, поэтому она не запущена.',
    en: 'The price of this job could not be told, so it was not started.',
    hy: 'Այս աշխատանքի գինը չհաջողվեց պարզել, ուստի այն չի սկսվել։',
  },
  'main.mstudio.noKey': {
    ru: 'Для генерации войдите в аккаунт или вставьте свой ключ в настройках.',
    en: 'To generate, sign in to your account or paste your own key in the settings.',
    hy: 'Գեներացման համար մուտք գործեք հաշիվ կամ տեղադրեք ձեր բանալին կարգավորումներում։',
  },
  'main.mstudio.badJob': {
    ru: 'Файл задания не читается. Попросите агента записать его заново.',
    en: 'The job file cannot be read. Ask the agent to write it again.',
    hy: 'Առաջադրանքի ֆայլը չի կարդացվում։ Խնդրեք գործակալին գրել այն նորից։',
  },
  'main.mstudio.jobTaken': {
    ru: 'Это задание уже выполняется или закончено.',
    en: 'This job is already running or finished.',
    hy: 'Այս առաջադրանքն արդեն կատարվում է կամ ավարտված է։',
  },
  'main.mstudio.jobNotMarked': {
    ru: 'Ничего не отправлено и не списано: на диске нет места для записи о заказе. Освободите место и повторите.',
    en: 'Nothing was sent or charged: the disk has no room for a note of the order. Make room there and try again.',
    hy: 'Ոչինչ չի ուղարկվել և չի գանձվել. սկավառակին տեղ չկա պատվերի գրառման համար։ Ազատեք տեղ և կրկնեք։',
  },
  'main.mstudio.interrupted': {
    ru: 'Задание прервалось: VARNOLT закрылся во время работы. За первую попытку могли списать деньги, повтор оплачивается заново.',
    en: 'The job was interrupted: the workspace closed while it ran. The first try may have been charged, and a retry is paid anew.',
    hy: 'Առաջադրանքն ընդհատվեց․ ծրագիրը փակվեց աշխատանքի ընթացքում։ Առաջին փորձի համար գումար կարող էր գանձվել, կրկնությունը վճարվում է նորից։',
  },
  'main.mstudio.taken': {
    ru: 'Сервис принял это задание, но результата здесь ещё нет. Оно уже оплачено, повтор только заберёт готовое.',
    en: 'The service has taken this job, but its result is not here yet. It is paid for, so a retry only fetches it.',
    hy: 'Ծառայությունն ընդունել է այս առաջադրանքը, բայց արդյունքը դեռ այստեղ չէ։ Այն արդեն վճարված է, կրկնությունը միայն կբերի արդյունքը։',
  },
  'main.mstudio.otherPayer': {
    ru: 'Это оплачено с другим ключом или аккаунтом. Верните тот ключ в «Настройки → Подключения» или войдите в тот аккаунт и повторите: второй раз платить не придётся.',
    en: 'This was paid for under another key or account. Put that key back in Settings → Connections, or sign in to that account, and try again: you pay nothing more.',
    hy: 'Սա վճարվել է այլ բանալիով կամ հաշվով։ Վերադարձրեք այդ բանալին «Կարգավորումներ → Միացումներ» բաժնում կամ մուտք գործեք այդ հաշիվ և կրկնեք. երկրորդ անգամ չեք վճարի։',
  },
  'main.mstudio.notEnlarged': {
    ru: 'Увеличить до 4K не удалось, поэтому картинка сохранена в 2K.',
    en: 'It could not be enlarged to 4K, so the picture was saved in 2K.',
    hy: 'Չհաջողվեց մեծացնել մինչև 4K, ուստի նկարը պահպանվել է 2K-ով։',
  },
  'main.mstudio.saveFail': {
    ru: 'Результат готов, но сохранить его не удалось. Проверьте место на диске и включён ли проект.',
    en: 'The result is ready but could not be saved. Check the disk space and that the project is switched on.',
    hy: 'Արդյունքը պատրաստ է, բայց չհաջողվեց պահպանել այն։ Ստուգեք սկավառակի ազատ տեղը և արդյոք նախագիծը միացված է։',
  },
  'main.mstudio.trashFull': {
    ru: 'Диск заполнен, и корзина ничего не принимает. Удалить файл насовсем?',
    en: 'The disk is full, and its trash takes nothing. Delete the file for good?',
    hy: 'Սկավառակը լի է, և աղբարկղը ոչինչ չի ընդունում։ Ընդմիշտ ջնջե՞լ ֆայլը',
  },
  'main.mstudio.trashFullDetail': {
    ru: 'Место освободится сразу. Вернуть файл будет нельзя.',
    en: 'Its space is free at once. You can’t get the file back.',
    hy: 'Տեղն անմիջապես կազատվի։ Ֆայլը հետ բերել հնարավոր չի լինի։',
  },
  'main.mstudio.notCopied': {
    ru: 'Копирование «{name}» прервалось, когда VARNOLT закрылся, и закончить его не удалось.',
    en: 'The copy “{name}” was cut off when VARNOLT closed, and could not be finished.',
    hy: '«{name}» պատճենումն ընդհատվեց, երբ VARNOLT-ը փակվեց, և այն ավարտել չհաջողվեց։',
  },
  'main.mstudio.noSource': {
    ru: 'Исходной картинки нет в медиатеке проекта.',
    en: "The source picture is not in the project's library.",
    hy: 'Սկզբնական նկարը նախագծի մեդիադարանում չկա։',
  },
  'main.mstudio.noPrompt': {
    ru: 'Опишите, что должно быть на картинке.',
    en: 'Describe what the picture should show.',
    hy: 'Նկարագրեք, թե ինչ պետք է լինի նկարում։',
  },
  'main.mstudio.noRefs': {
    ru: 'Чтобы сохранить лицо, добавьте хотя бы одно фото-образец.',
    en: 'To keep a face, add at least one reference photo.',
    hy: 'Դեմքը պահպանելու համար ավելացրեք առնվազն մեկ նմուշ լուսանկար։',
  },
  'main.mstudio.noGarment': {
    ru: 'Для примерки выберите в медиатеке от одной до трёх картинок с одеждой.',
    en: 'For a try-on, choose one to three pictures of clothes from the library.',
    hy: 'Փորձարկման համար մեդիադարանից ընտրեք հագուստի մեկից երեք նկար։',
  },
  'main.mstudio.notImage': {
    ru: 'Файл не является картинкой PNG, JPEG или WebP.',
    en: 'The file is not a PNG, JPEG or WebP picture.',
    hy: 'Ֆայլը PNG, JPEG կամ WebP նկար չէ։',
  },
  'main.mstudio.refTooBig': {
    ru: 'Картинка больше 15 МБ, модель её не примет. Уменьшите её.',
    en: 'The picture is larger than 15 MB, and the model will not take it. Make it smaller.',
    hy: 'Նկարը 15 ՄԲ-ից մեծ է, մոդելը չի ընդունի այն։ Փոքրացրեք այն։',
  },
  'main.mstudio.refsFull': {
    ru: 'Образцов уже {n}. Уберите один, чтобы добавить новый.',
    en: 'There are {n} references already. Remove one to add another.',
    hy: 'Արդեն կա {n} նմուշ։ Հեռացրեք մեկը՝ նորն ավելացնելու համար։',
  },
  'main.mstudio.inDocument': {
    ru: 'Этот файл стоит в документе «{name}». Сначала уберите его оттуда',
    en: 'The document “{name}” shows this file. Take it out of there first',
    hy: 'Այս ֆայլը կա «{name}» փաստաթղթում։ Նախ հանեք այն այնտեղից',
  },
  'main.mstudio.importNone': {
    ru: 'Ничего не добавлено: нужны картинки PNG, JPEG или WebP до 40 МБ.',
    en: 'Nothing was added: pictures must be PNG, JPEG or WebP of up to 40 MB.',
    hy: 'Ոչինչ չավելացվեց․ անհրաժեշտ են PNG, JPEG կամ WebP նկարներ՝ մինչև 40 ՄԲ։',
  },
  'main.mstudio.notTaken': {
    ru: 'Не добавлены: {names}. {why}',
    en: 'Not added: {names}. {why}',
    hy: 'Չեն ավելացվել՝ {names}։ {why}',
  },
  'main.mstudio.unfit': {
    ru: 'Эти файлы повреждены, слишком велики или другого вида. Подходят {kinds}.',
    en: 'These files are damaged, too large or of another kind. {kinds} will do.',
    hy: 'Այս ֆայլերը վնասված են, չափազանց մեծ են կամ այլ տեսակի։ Հարմար են՝ {kinds}։',
  },
  'main.mstudio.cutOff': {
    ru: 'Файл оборван, добавлено только его начало: {names}. Если есть целый, добавьте его.',
    en: 'Cut off, so only the beginning was added: {names}. If you have the whole file, add that one.',
    hy: 'Ֆայլն ընդհատված է, ավելացվել է միայն սկիզբը՝ {names}։ Եթե ունեք ամբողջականը, ավելացրեք այն։',
  },
  'main.mstudio.atOnce': {
    ru: 'За один раз добавляется {n} файлов. Осталось добавить: {rest}.',
    en: '{n} files are added at once. Left to add: {rest}.',
    hy: 'Միանգամից ավելացվում է {n} ֆայլ։ Մնաց ավելացնել՝ {rest}։',
  },
  'main.msound.otherKind': {
    ru: 'Подходят {kinds}. Звук другого вида сначала сохраните как MP3 в программе для звука.',
    en: '{kinds} will do. First save a sound of another kind as MP3 in a sound program.',
    hy: 'Հարմար են՝ {kinds}։ Այլ տեսակի ձայնը նախ պահպանեք որպես MP3 ձայնային ծրագրում։',
  },
  'main.msound.song': { ru: 'Песня', en: 'Song', hy: 'Երգ' },
  'main.msound.noWords': { ru: 'Музыка без слов', en: 'Instrumental', hy: 'Երաժշտություն առանց խոսքի' },
  'main.msound.badFile': {
    ru: 'Это не звуковой файл, или он слишком большой. Подходят MP3, WAV, FLAC и M4A.',
    en: 'This is not a sound file, or it is too big. MP3, WAV, FLAC and M4A will do.',
    hy: 'Սա ձայնային ֆայլ չէ կամ չափազանց մեծ է։ Հարմար են MP3, WAV, FLAC և M4A։',
  },
  'main.msound.noSong': {
    ru: 'Этой песни нет в медиатеке проекта.',
    en: "This song is not in the project's library.",
    hy: 'Այս երգը նախագծի մեդիադարանում չկա։',
  },
  'main.msound.noOwnVoice': {
    ru: 'Сначала запишите или выберите образец своего голоса.',
    en: 'Record or choose a sample of your voice first.',
    hy: 'Նախ ձայնագրեք կամ ընտրեք ձեր ձայնի նմուշը։',
  },
  'main.msound.needLyrics': {
    ru: 'Этой модели нужны слова песни.',
    en: "This model needs the song's lyrics.",
    hy: 'Այս մոդելին անհրաժեշտ են երգի բառերը։',
  },
  'main.msound.needText': {
    ru: 'Напишите текст, который нужно озвучить.',
    en: 'Write the text to be spoken.',
    hy: 'Գրեք տեքստը, որը պետք է հնչեցնել։',
  },
  'main.msound.needSound': {
    ru: 'Опишите звук, который нужен.',
    en: 'Describe the sound you need.',
    hy: 'Նկարագրեք անհրաժեշտ ձայնը։',
  },
  'main.msound.ownShort': {
    ru: 'Запись слишком короткая: нужно не меньше {n} секунд речи.',
    en: 'The recording is too short: at least {n} seconds of speech are needed.',
    hy: 'Ձայնագրությունը չափազանց կարճ է․ անհրաժեշտ է առնվազն {n} վայրկյան խոսք։',
  },
  'main.msound.audioFiles': { ru: 'Звуковые файлы', en: 'Sound files', hy: 'Ձայնային ֆայլեր' },
  'main.msound.voiceFiles': { ru: 'Записи голоса', en: 'Voice recordings', hy: 'Ձայնագրություններ' },
  'main.msound.stem.vocals': { ru: 'вокал', en: 'vocals', hy: 'վոկալ' },
  'main.msound.unjoined': {
    ru: 'новые слова без склейки',
    en: 'new words, not joined',
    hy: 'նոր բառեր՝ առանց միացման',
  },
  'main.msound.stem.music': { ru: 'музыка', en: 'music', hy: 'երաժշտություն' },
  'mprices.sound.cover': {
    ru: 'Песня на мелодию образца',
    en: "A song on a sample's melody",
    hy: 'Երգ նմուշի մեղեդիով',
  },
  'mprices.sound.edit': { ru: 'Правка песни', en: 'Editing a song', hy: 'Երգի խմբագրում' },
  'mprices.sound.stems': {
    ru: 'Разделение на вокал и музыку',
    en: 'Splitting into vocals and music',
    hy: 'Բաժանում վոկալի և երաժշտության',
  },
};
