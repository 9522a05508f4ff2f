/*
 * Holds the Russian, English and Armenian wording shown while pictures, video, speech and music
 * are made through fal and ElevenLabs. The messages cover a job from a missing key, through
 * progress notes and refusals by the service, to a failed download and the names offered when the
 * result is saved. It is plain data without logic: a text is found by its dotted key and then by
 * language code. Keys under main.media speak of fal and the fetched file, while those under
 * main.prov speak of ElevenLabs and of saving. The import is type-only, so it leaves nothing
 * behind at run time.
 */
import type { Strings } from './entry.ts';

/**
 * Names in braces are slots and must be spelled alike in the three languages: with {status} as
 * 500, falCodeTail reads "fal answered with error 500". The CodeTail texts carry no final full
 * stop, unlike the sentences around them. Codes such as 401 or 422 are typed into the text, so
 * those entries fit one status each, whereas elevenQuota takes {status} and can serve several.
 * Waiting times are words too: two minutes for a picture, one for a download or speech, five for
 * music. Changing a time limit therefore means rewording its message here. Only saveImageName
 * leaves the extension open: {ext} as png gives picture.png.
 */
export const mediaTurnsStrings: Strings = {
  'main.media.noKeyFal': {
    ru: 'Нет ключа fal. Вставьте его в настройках.',
    en: 'There is no fal key. Paste it in the settings.',
    hy: 'fal-ի բանալի չկա։ Տեղադրեք այն կարգավորումներում։',
  },
  'main.media.drawing': { ru: 'Рисую картинку…', en: 'Drawing the picture…', hy: 'Նկարում եմ…' },
  'main.media.falNoMoney': {
    ru: 'На счёте fal закончились деньги. Пополните его на сайте fal.',
    en: "The fal account has run out of money. Top it up on fal's site.",
    hy: 'fal-ի հաշվին գումարը վերջացել է։ Լիցքավորեք այն fal-ի կայքում։',
  },
  'main.media.fal401': {
    ru: 'fal не принял ключ (401). Проверьте его в настройках.',
    en: 'fal did not accept the key (401). Check it in the settings.',
    hy: 'fal-ը չընդունեց բանալին (401)։ Ստուգեք այն կարգավորումներում։',
  },
  'main.media.fal403': {
    ru: 'У этого ключа fal нет доступа к модели (403).',
    en: 'This fal key has no access to the model (403).',
    hy: 'fal-ի այս բանալին մոդելին հասանելիություն չունի (403)։',
  },
  'main.media.fal429': {
    ru: 'Слишком много запросов к fal (429). Попробуйте через минуту.',
    en: 'Too many requests to fal (429). Try again in a minute.',
    hy: 'fal-ին չափազանց շատ հարցումներ են ուղարկվել (429)։ Փորձեք մեկ րոպեից։',
  },
  'main.media.reject422Image': {
    ru: 'fal отклонил описание картинки (422). Сформулируйте его иначе.',
    en: "fal refused the picture's description (422). Word it differently.",
    hy: 'fal-ը մերժեց նկարի նկարագրությունը (422)։ Ձևակերպեք այլ կերպ։',
  },
  'main.media.reject422Video': {
    ru: 'fal отклонил описание видео (422). Сформулируйте его иначе.',
    en: "fal refused the video's description (422). Word it differently.",
    hy: 'fal-ը մերժեց տեսանյութի նկարագրությունը (422)։ Ձևակերպեք այլ կերպ։',
  },
  'main.media.falCodeTail': {
    ru: 'fal ответил ошибкой {status}',
    en: 'fal answered with error {status}',
    hy: 'fal-ը պատասխանեց {status} սխալով',
  },
  'main.media.falGeneric': {
    ru: 'Не удалось связаться с fal.',
    en: 'fal could not be reached.',
    hy: 'Չհաջողվեց կապվել fal-ի հետ։',
  },
  'main.media.noImage': {
    ru: 'fal ответил, но картинку не вернул.',
    en: 'fal answered but returned no picture.',
    hy: 'fal-ը պատասխանեց, բայց նկար չվերադարձրեց։',
  },
  'main.media.imageTimeout': {
    ru: 'fal не нарисовал картинку за две минуты. Попробуйте ещё раз.',
    en: 'fal did not draw the picture within two minutes. Try again.',
    hy: 'fal-ը երկու րոպեում չնկարեց նկարը։ Փորձեք կրկին։',
  },
  'main.media.badUrl': {
    ru: 'Файл лежит не на сервере fal, поэтому не скачан.',
    en: 'The file is not on a server of fal, so it was not downloaded.',
    hy: 'Ֆայլը fal-ի սերվերում չէ, ուստի չի ներբեռնվել։',
  },
  'main.media.downloadFail': {
    ru: 'Не удалось скачать готовый файл (ошибка {status}).',
    en: 'The finished file could not be downloaded (error {status}).',
    hy: 'Չհաջողվեց ներբեռնել պատրաստի ֆայլը (սխալ {status})։',
  },
  'main.media.downloadTimeout': {
    ru: 'Готовый файл не скачался за минуту.',
    en: 'The finished file did not download within a minute.',
    hy: 'Պատրաստի ֆայլը մեկ րոպեում չներբեռնվեց։',
  },
  'main.media.downloadGeneric': {
    ru: 'Не удалось скачать готовый файл.',
    en: 'The finished file could not be downloaded.',
    hy: 'Չհաջողվեց ներբեռնել պատրաստի ֆայլը։',
  },
  'main.media.wrongTypeImage': {
    ru: 'Вместо картинки пришёл файл другого типа.',
    en: 'A file of another type came in place of a picture.',
    hy: 'Նկարի փոխարեն եկավ այլ տեսակի ֆայլ։',
  },
  'main.media.wrongTypeVideo': {
    ru: 'Вместо видео пришёл файл другого типа.',
    en: 'A file of another type came in place of a video.',
    hy: 'Տեսանյութի փոխարեն եկավ այլ տեսակի ֆայլ։',
  },
  'main.media.fileTooBig': {
    ru: 'Файл больше {mb} МБ.',
    en: 'The file is larger than {mb} MB.',
    hy: 'Ֆայլը {mb} ՄԲ-ից մեծ է։',
  },
  'main.media.emptyFile': { ru: 'Пришёл пустой файл.', en: 'An empty file came.', hy: 'Եկավ դատարկ ֆայլ։' },
  'main.prov.noKeyEleven': {
    ru: 'Нет ключа ElevenLabs. Вставьте его в настройках.',
    en: 'There is no ElevenLabs key. Paste it in the settings.',
    hy: 'ElevenLabs-ի բանալի չկա։ Տեղադրեք այն կարգավորումներում։',
  },
  'main.prov.noVoices': {
    ru: 'В вашем аккаунте ElevenLabs нет голосов. Добавьте голос на их сайте.',
    en: 'Your ElevenLabs account has no voices. Add one on their site.',
    hy: 'Ձեր ElevenLabs հաշվում ձայներ չկան։ Ավելացրեք ձայն նրանց կայքում։',
  },
  'main.prov.elevenTimeout': {
    ru: 'ElevenLabs не прислал список голосов вовремя.',
    en: 'ElevenLabs did not send the list of voices in time.',
    hy: 'ElevenLabs-ը ձայների ցանկը ժամանակին չուղարկեց։',
  },
  'main.prov.elevenNoConn': {
    ru: 'Нет связи с ElevenLabs. Проверьте интернет.',
    en: 'No connection to ElevenLabs. Check the internet.',
    hy: 'ElevenLabs-ի հետ կապ չկա։ Ստուգեք ինտերնետը։',
  },
  'main.prov.elevenQuota': {
    ru: 'В ElevenLabs закончились кредиты ({status}). Пополните их или дождитесь нового месяца.',
    en: 'Your ElevenLabs credits are spent ({status}). Top them up or wait for the new month.',
    hy: 'ElevenLabs-ի կրեդիտները վերջացել են ({status})։ Լիցքավորեք դրանք կամ սպասեք նոր ամսվան։',
  },
  'main.prov.elevenNoPermMusic': {
    ru: 'У вашего аккаунта ElevenLabs нет доступа к созданию музыки.',
    en: 'Your ElevenLabs account has no access to music generation.',
    hy: 'Ձեր ElevenLabs հաշիվը երաժշտություն ստեղծելու հասանելիություն չունի։',
  },
  'main.prov.elevenNoPermTts': {
    ru: 'У ключа ElevenLabs нет права на озвучку. Включите для него Text to Speech на их сайте.',
    en: 'The ElevenLabs key lacks the right to make speech. Switch on Text to Speech for it on their site.',
    hy: 'ElevenLabs-ի բանալին հնչյունավորման իրավունք չունի։ Միացրեք դրա համար Text to Speech-ը նրանց կայքում։',
  },
  'main.prov.elevenBlocked': {
    ru: 'ElevenLabs закрыл бесплатный тариф из-за необычной активности. Так бывает при работе через VPN.',
    en: 'ElevenLabs blocked the free plan for unusual activity. A VPN can cause this.',
    hy: 'ElevenLabs-ն արգելափակեց անվճար սակագինը անսովոր ակտիվության պատճառով։ Այդպես լինում է VPN-ով աշխատելիս։',
  },
  'main.prov.elevenBadKey401': {
    ru: 'ElevenLabs не принял ключ (401). Проверьте его в настройках.',
    en: 'ElevenLabs did not accept the key (401). Check it in the settings.',
    hy: 'ElevenLabs-ը չընդունեց բանալին (401)։ Ստուգեք այն կարգավորումներում։',
  },
  'main.prov.elevenBadPrompt': {
    ru: 'В описании названы чужие песни, исполнители или слова. Опишите стиль своими словами.',
    en: "The description names other people's music, artists or lyrics. Describe the style in your own words.",
    hy: 'Նկարագրության մեջ նշված են ուրիշների երգեր, կատարողներ կամ բառեր։ Նկարագրեք ոճը ձեր բառերով։',
  },
  'main.prov.elevenReject422': {
    ru: 'ElevenLabs отклонил описание музыки (422). Сформулируйте его иначе.',
    en: 'ElevenLabs refused the description of the music (422). Word it differently.',
    hy: 'ElevenLabs-ը մերժեց երաժշտության նկարագրությունը (422)։ Ձևակերպեք այլ կերպ։',
  },
  'main.prov.eleven429': {
    ru: 'Слишком много запросов к ElevenLabs (429). Попробуйте через минуту.',
    en: 'Too many requests to ElevenLabs (429). Try again in a minute.',
    hy: 'ElevenLabs-ին չափազանց շատ հարցումներ են ուղարկվել (429)։ Փորձեք մեկ րոպեից։',
  },
  'main.prov.elevenCodeTail': {
    ru: 'ElevenLabs ответил ошибкой {status}',
    en: 'ElevenLabs answered with error {status}',
    hy: 'ElevenLabs-ը պատասխանեց {status} սխալով',
  },
  'main.prov.elevenEmptyAudio': {
    ru: 'ElevenLabs вернул пустую запись.',
    en: 'ElevenLabs returned an empty recording.',
    hy: 'ElevenLabs-ը վերադարձրեց դատարկ ձայնագրություն։',
  },
  'main.prov.elevenTtsTimeoutLong': {
    ru: 'ElevenLabs не озвучил текст за минуту. Попробуйте текст покороче.',
    en: 'ElevenLabs did not speak the text within a minute. Try a shorter one.',
    hy: 'ElevenLabs-ը մեկ րոպեում չհնչեցրեց տեքստը։ Փորձեք ավելի կարճ տեքստ։',
  },
  'main.prov.elevenMusicTimeout': {
    ru: 'ElevenLabs не сочинил музыку за пять минут. Попробуйте трек покороче.',
    en: 'ElevenLabs did not compose the music within five minutes. Try a shorter track.',
    hy: 'ElevenLabs-ը հինգ րոպեում չստեղծեց երաժշտությունը։ Փորձեք ավելի կարճ կտոր։',
  },
  'main.prov.elevenGeneric': {
    ru: 'Не удалось связаться с ElevenLabs.',
    en: 'ElevenLabs could not be reached.',
    hy: 'Չհաջողվեց կապվել ElevenLabs-ի հետ։',
  },
  'main.prov.elevenComposing': {
    ru: 'Сочиняю музыку ({len}). Это может занять несколько минут…',
    en: 'Composing the music ({len}). This may take a few minutes…',
    hy: 'Ստեղծում եմ երաժշտությունը ({len})։ Դա կարող է տևել մի քանի րոպե…',
  },
  'main.prov.elevenNoText': {
    ru: 'Нет текста для озвучки.',
    en: 'There is no text to read aloud.',
    hy: 'Հնչեցնելու տեքստ չկա։',
  },
  'main.prov.elevenSpeakFail': {
    ru: 'Не удалось озвучить текст.',
    en: 'The text could not be read aloud.',
    hy: 'Չհաջողվեց հնչեցնել տեքստը։',
  },
  'main.prov.noAudio': {
    ru: 'Нет записи для сохранения.',
    en: 'There is no recording to save.',
    hy: 'Պահպանելու ձայնագրություն չկա։',
  },
  'main.prov.noFile': {
    ru: 'Нет файла для сохранения.',
    en: 'There is no file to save.',
    hy: 'Պահպանելու ֆայլ չկա։',
  },
  'main.prov.saveMusicName': { ru: 'музыка.mp3', en: 'music.mp3', hy: 'երաժշտություն.mp3' },
  'main.prov.saveVoiceName': { ru: 'озвучка.mp3', en: 'voice-over.mp3', hy: 'հնչյունավորում.mp3' },
  'main.prov.saveImageName': { ru: 'картинка.{ext}', en: 'picture.{ext}', hy: 'նկար.{ext}' },
  'main.prov.saveVideoName': { ru: 'видео.mp4', en: 'video.mp4', hy: 'տեսանյութ.mp4' },
  'main.prov.audioFilter': { ru: 'Звук', en: 'Sound', hy: 'Ձայն' },
  'main.prov.imageFilter': { ru: 'Картинки', en: 'Pictures', hy: 'Նկարներ' },
  'main.prov.videoFilter': { ru: 'Видео', en: 'Video', hy: 'Տեսանյութ' },
};
