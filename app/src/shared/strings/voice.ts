/*
 * Holds the wording for dictation from the microphone to the recognised text, for correcting a
 * misheard word, for reading answers aloud, and for failures of the recording or the speech
 * engine. Most entries are shown on screen, but a few are words to be spoken, and those follow the
 * voice instead of the language of the interface. Texts with a name in braces need a value from
 * the caller: {min} for the longest dictation, {code} for a server's answer, {dur} for a time
 * limit and {err} for the cause of a failed handover.
 */
import type { Strings } from './entry.ts';

/**
 * The two voice.read samples repeat one sentence under all three languages on purpose: a Russian
 * voice has to be heard reading Russian, and an English one English, whatever the interface
 * speaks. Shell commands inside the messages are also the same in each language, because the
 * person copies them as they stand. voicefix.tooLong spells out its limits, three words and 40
 * characters, so a changed limit means editing three sentences, whereas voice.maxLen takes its
 * minutes through {min}. voice.recognizeFail and voice.noEngine tell the person that the recording
 * is kept; voice.notHeard says nothing of the kind, so don't swap them for one another.
 */
export const voiceStrings: Strings = {
  'voice.micDenied': {
    ru: 'Система не даёт доступа к микрофону. Разрешите его для VARNOLT в настройках конфиденциальности.',
    en: 'The system denies access to the microphone. Allow it for VARNOLT in the privacy settings.',
    hy: 'Համակարգը թույլ չի տալիս օգտվել խոսափողից։ Թույլատրեք այն VARNOLT-ի համար գաղտնիության կարգավորումներում։',
  },
  'voice.micNoAccess': {
    ru: 'Не удалось включить микрофон. Проверьте, подключён ли он и какой выбран в настройках голоса.',
    en: 'The microphone could not be opened. Check that it is plugged in, and which one the voice settings name.',
    hy: 'Չհաջողվեց միացնել խոսափողը։ Ստուգեք՝ արդյոք այն միացված է, և որն է ընտրված ձայնի կարգավորումներում։',
  },
  'composer.speak': { ru: 'Продиктовать', en: 'Dictate', hy: 'Թելադրել' },
  'voice.micStop': { ru: 'Закончить диктовку', en: 'End the dictation', hy: 'Ավարտել թելադրումը' },
  'voice.recording': { ru: 'Говорите… Esc — отменить', en: 'Speak… Esc cancels', hy: 'Խոսեք… Esc՝ չեղարկել' },
  'voice.recognizing': { ru: 'Распознаю речь…', en: 'Recognising the speech…', hy: 'Ճանաչում եմ խոսքը…' },
  'voice.maxLen': {
    ru: 'Диктовка остановлена: за один раз — не больше {min} мин',
    en: 'The dictation was stopped: one lasts {min} min at most',
    hy: 'Թելադրումը կանգնեցվեց․ մեկ անգամում՝ առավելագույնը {min} րոպե',
  },
  'voice.micLost': {
    ru: 'Микрофон отключился. Распознаю то, что успели сказать',
    en: 'The microphone is gone. What you have said is being recognised',
    hy: 'Խոսափողն անջատվեց։ Ճանաչում եմ այն, ինչ հասցրիք ասել',
  },
  'voice.recognizeFail': {
    ru: 'Часть сказанного распознать не удалось. Запись сохранена.',
    en: 'Some of what you said could not be recognised. The recording is kept.',
    hy: 'Ասվածի մի մասը չհաջողվեց ճանաչել։ Ձայնագրությունը պահպանված է։',
  },
  'voice.noEngine': {
    ru: 'Этот язык пока нечем распознать. Выполните npm run voice в папке VARNOLT: команда поставит модель речи. Запись сохранена.',
    en: 'Nothing here can recognise this language yet. Run npm run voice in the VARNOLT folder: it installs a speech model. The recording is kept.',
    hy: 'Այս լեզուն դեռ հնարավոր չէ ճանաչել։ Գործարկեք npm run voice հրամանը VARNOLT-ի պանակում․ այն կտեղադրի խոսքի մոդելը։ Ձայնագրությունը պահպանված է։',
  },
  'voice.notHeard': {
    ru: 'Речи не слышно. Говорите громче или ближе к микрофону.',
    en: 'No speech was heard. Speak louder, or closer to the microphone.',
    hy: 'Խոսք չլսվեց։ Խոսեք ավելի բարձր կամ խոսափողին ավելի մոտ։',
  },
  'voice.retryChip': { ru: 'Распознать ещё раз', en: 'Recognise again', hy: 'Ճանաչել կրկին' },
  'voice.bringBack': { ru: 'Вернуть сказанное', en: 'Bring back what you said', hy: 'Վերադարձնել ասվածը' },
  'voicefix.title': { ru: 'Исправить слово', en: 'Fix the word', hy: 'Ուղղել բառը' },
  'voicefix.hint': {
    ru: 'Напишите, как правильно. Если запомнить, диктовка будет писать так сама.',
    en: 'Type the right spelling. Once it is remembered, dictation writes it so by itself.',
    hy: 'Գրեք ճիշտ ձևը։ Եթե հիշվի, թելադրումն ինքը կգրի այդպես։',
  },
  'voicefix.heardPh': { ru: 'Как распозналось', en: 'What was recognised', hy: 'Ինչպես է ճանաչվել' },
  'voicefix.correctPh': { ru: 'Как правильно', en: 'The right spelling', hy: 'Ճիշտ ձևը' },
  'voicefix.remember': {
    ru: 'Запомнить в «Моих словах»',
    en: 'Remember it in My words',
    hy: 'Հիշել «Իմ բառերում»',
  },
  'voicefix.save': { ru: 'Исправить', en: 'Fix', hy: 'Ուղղել' },
  'voicefix.saved': { ru: 'Исправлено', en: 'Fixed', hy: 'Ուղղված է' },
  'voicefix.savedRemembered': {
    ru: 'Исправлено и запомнено',
    en: 'Fixed and remembered',
    hy: 'Ուղղված է և հիշված',
  },
  'voicefix.needSelection': {
    ru: 'Выделите слово в поле сообщения',
    en: 'Select a word in a message field',
    hy: 'Նշեք բառը հաղորդագրության դաշտում',
  },
  'voicefix.tooLong': {
    ru: 'Выделите в поле сообщения не больше трёх слов и 40 знаков',
    en: 'Select at most three words and 40 characters in a message field',
    hy: 'Հաղորդագրության դաշտում նշեք առավելագույնը երեք բառ և 40 նիշ',
  },
  // These three are spoken by a Russian or an English voice, which can't read Armenian.
  'speech.code': { ru: 'код.', en: 'code.', hy: 'code.' },
  'speech.table': { ru: 'таблица.', en: 'table.', hy: 'table.' },
  'speech.link': { ru: 'ссылка', en: 'link', hy: 'link' },
  'voiceread.elevenFallback': {
    ru: 'ElevenLabs недоступен — читаю системным голосом.',
    en: 'ElevenLabs is not available: reading with the system voice.',
    hy: 'ElevenLabs-ը հասանելի չէ․ կարդում եմ համակարգային ձայնով։',
  },
  'voiceread.noVoices': {
    ru: 'В системе нет голосов для чтения. В Debian и Ubuntu выполните sudo apt-get install speech-dispatcher speech-dispatcher-espeak-ng и перезапустите VARNOLT.',
    en: 'The system has no voices to read with. On Debian and Ubuntu run sudo apt-get install speech-dispatcher speech-dispatcher-espeak-ng, then start VARNOLT again.',
    hy: 'Համակարգում կարդալու ձայներ չկան։ Debian-ում և Ubuntu-ում գործարկեք sudo apt-get install speech-dispatcher speech-dispatcher-espeak-ng և վերագործարկեք VARNOLT-ը։',
  },
  'voiceread.noSound': {
    ru: 'Системный голос не отвечает. Проверьте, работает ли на компьютере звук.',
    en: 'The system voice does not answer. Check that sound works on this computer.',
    hy: 'Համակարգային ձայնը չի պատասխանում։ Ստուգեք՝ արդյոք համակարգչի ձայնն աշխատում է։',
  },
  'voice.read.sampleRu': {
    ru: 'Привет! Я озвучу ваш ответ этим голосом.',
    en: 'Привет! Я озвучу ваш ответ этим голосом.',
    hy: 'Привет! Я озвучу ваш ответ этим голосом.',
  },
  'voice.read.sampleEn': {
    ru: 'Hi! I will read your answers in this voice.',
    en: 'Hi! I will read your answers in this voice.',
    hy: 'Hi! I will read your answers in this voice.',
  },
  'voice.read.elevenPreviewFail': {
    ru: 'ElevenLabs недоступен — образец не проиграть.',
    en: "ElevenLabs is not available: the sample can't be played.",
    hy: 'ElevenLabs-ը հասանելի չէ․ նմուշը հնարավոր չէ նվագարկել։',
  },
  'main.wh.down': {
    ru: 'Сервер распознавания речи не запустился',
    en: 'The speech server did not start',
    hy: 'Խոսքի ճանաչման սերվերը չգործարկվեց',
  },
  'main.wh.badCode': {
    ru: 'Сервер распознавания речи ответил кодом {code}',
    en: 'The speech server answered with the code {code}',
    hy: 'Խոսքի ճանաչման սերվերը պատասխանեց {code} կոդով',
  },
  'main.wh.badAnswer': {
    ru: 'Ответ сервера распознавания речи не удалось прочитать',
    en: "The speech server's answer could not be read",
    hy: 'Խոսքի ճանաչման սերվերի պատասխանը չհաջողվեց կարդալ',
  },
  'main.voice.emptyRec': { ru: 'Запись пуста', en: 'The recording is empty', hy: 'Ձայնագրությունը դատարկ է' },
  'main.voice.audioBadFormat': {
    ru: 'Запись пришла в неизвестном виде',
    en: 'The recording came in an unknown form',
    hy: 'Ձայնագրությունը ստացվել է անհայտ ձևաչափով',
  },
  'main.voice.audioTooBig': {
    ru: 'Запись слишком длинная',
    en: 'The recording is too long',
    hy: 'Ձայնագրությունը չափազանց երկար է',
  },
  'main.voice.asrTimeout': {
    ru: 'Распознавание не закончилось за {dur}',
    en: 'The recognition did not end within {dur}',
    hy: 'Ճանաչումը չավարտվեց {dur} ընթացքում',
  },
  'main.voice.asrFailed': {
    ru: 'Речь не удалось распознать',
    en: 'The speech could not be recognised',
    hy: 'Խոսքը չհաջողվեց ճանաչել',
  },
  'main.voice.asrGone': {
    ru: 'Программа распознавания речи завершилась, не ответив',
    en: 'The speech engine ended without an answer',
    hy: 'Խոսքի ճանաչման ծրագիրն ավարտվեց առանց պատասխանի',
  },
  'main.voice.sendFailed': {
    ru: 'Запись не удалось передать на распознавание: {err}',
    en: 'The recording could not be handed to the speech engine: {err}',
    hy: 'Ձայնագրությունը չհաջողվեց փոխանցել ճանաչման․ {err}',
  },
};
