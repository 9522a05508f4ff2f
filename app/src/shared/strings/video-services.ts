/*
 * Collects the messages that video processing and file export report to the user, in Russian,
 * English and Armenian. Most explain why a job can't go on and, where possible, what to do next; a
 * few are plain titles, such as the one for a montage. Keys beginning 'main.mvideo.' and
 * 'main.mexport.' share one table, and the notice about missing ffmpeg is written once and used
 * under both. Some texts contain names in braces, which the code that shows them has to replace
 * with real values.
 */
import type { Strings } from './entry.ts';

/**
 * Both noFfmpeg keys refer to this same object, so an edit to the wording reaches video work and
 * export together, and a change made to it at run time would show under both as well. It has to
 * stand above the table, because the table reads it while the module loads and a const can't be
 * read before its own line has run. It carries no type annotation; its shape is checked against
 * Strings where the table uses it. The install commands are the same in all three languages and
 * should be left untranslated.
 */
const NO_FFMPEG = {
  ru: 'Для этого нужна программа ffmpeg, а она не установлена. Установите её командой «sudo apt-get install ffmpeg» (на macOS — «brew install ffmpeg») и повторите.',
  en: 'This needs ffmpeg, which is not installed. Install it with "sudo apt-get install ffmpeg" (on macOS, "brew install ffmpeg") and try again.',
  hy: 'Դրա համար պետք է ffmpeg ծրագիրը, որը տեղադրված չէ։ Տեղադրեք այն «sudo apt-get install ffmpeg» հրամանով (macOS-ում՝ «brew install ffmpeg») և կրկին փորձեք։',
};

/**
 * Braced names are ordinary characters here, since these are not template literals, and must be
 * spelled alike in ru, en and hy: {kinds}, {error}, {n}, {file} and {title}. With n = 3 the
 * montage title becomes "Montage (clips: 3)"; the number after a colon needs no plural form, so 1
 * reads just as well. The limits of 60 seconds for removing a background and one second of voice
 * are only words in these texts and must be kept equal to the checks that lead to them. English
 * texts with a straight apostrophe are in double quotes, which saves escaping it.
 */
export const videoServicesStrings: Strings = {
  'main.mvideo.noFfmpeg': NO_FFMPEG,
  'main.mvideo.noImage': {
    ru: 'Нужно фото из медиатеки: оно не выбрано или не найдено.',
    en: 'A photo from the library is needed: none is chosen, or it is gone.',
    hy: 'Պետք է լուսանկար մեդիադարանից․ այն ընտրված չէ կամ չի գտնվել։',
  },
  'main.mvideo.noAudio': {
    ru: 'Нужен отрывок с голосом не короче секунды: песня не найдена или в отрывке нет голоса.',
    en: 'At least a second of voice is needed: the song is gone, or this piece has no voice.',
    hy: 'Պետք է առնվազն մեկ վայրկյան ձայն․ երգը չի գտնվել, կամ այս հատվածում ձայն չկա։',
  },
  'main.mvideo.noVideo': {
    ru: 'Исходный файл не найден или не читается.',
    en: "The source file is gone or can't be read.",
    hy: 'Սկզբնական ֆայլը չի գտնվել կամ չի կարդացվում։',
  },
  'main.mvideo.nobgLong': {
    ru: 'Фон можно убрать из видео не длиннее 60 секунд. Сначала обрежьте его.',
    en: 'The background can be removed from a video of up to 60 seconds. Trim it first.',
    hy: 'Ֆոնը կարելի է հեռացնել մինչև 60 վայրկյան տևող տեսանյութից։ Նախ կրճատեք այն։',
  },
  'main.mvideo.needPrompt': {
    ru: 'Опишите, что должно быть в видео.',
    en: 'Describe what the video should show.',
    hy: 'Նկարագրեք, թե ինչ պետք է լինի տեսանյութում։',
  },
  'main.mvideo.badFile': {
    ru: 'Файл не подходит: он повреждён, слишком велик или это не MP4, MOV или MTS.',
    en: "This file can't be used: it is damaged, too large, or no MP4, MOV or MTS.",
    hy: 'Ֆայլը հարմար չէ․ այն վնասված է, չափազանց մեծ է կամ MP4, MOV կամ MTS չէ։',
  },
  'main.mvideo.otherKind': {
    ru: 'Подходят {kinds}. Видео другого вида сначала сохраните как MP4 в программе для видео.',
    en: '{kinds} will do. First save a video of another kind as MP4 in a video program.',
    hy: 'Հարմար են՝ {kinds}։ Այլ տեսակի տեսանյութը նախ պահպանեք որպես MP4 տեսանյութերի ծրագրում։',
  },
  'main.mvideo.folder': {
    ru: 'Папку целиком добавить нельзя. Откройте её и перетащите сами видео.',
    en: "A whole folder can't be added. Open it, and drop the videos that are in it.",
    hy: 'Ամբողջ պանակը հնարավոր չէ ավելացնել։ Բացեք այն և քաշեք հենց տեսանյութերը։',
  },
  'main.mvideo.gone': {
    ru: 'Исходных файлов больше нет на месте. Подключите телефон или карту и добавьте их снова.',
    en: 'The original files are no longer there. Connect the phone or card, and add them again.',
    hy: 'Սկզբնական ֆայլերն այլևս տեղում չեն։ Միացրեք հեռախոսը կամ քարտը և նորից ավելացրեք դրանք։',
  },
  'main.mvideo.underWay': {
    ru: 'Эти видео уже копируются.',
    en: 'These videos are being copied already.',
    hy: 'Այս տեսանյութերն արդեն պատճենվում են։',
  },
  'main.mvideo.ffFail': {
    ru: 'Не удалось обработать видео: {error}',
    en: 'The video could not be made: {error}',
    hy: 'Չհաջողվեց մշակել տեսանյութը՝ {error}',
  },
  'main.mvideo.noSpeech': {
    ru: 'В этом видео не нашлось речи.',
    en: 'No speech was found in this video.',
    hy: 'Այս տեսանյութում խոսք չգտնվեց։',
  },
  'main.mvideo.noClips': {
    ru: 'На основной дорожке нет ни одного доступного клипа.',
    en: 'The main track holds no clip that can be used.',
    hy: 'Հիմնական շերտում ոչ մի հասանելի հոլովակ չկա։',
  },
  'main.mvideo.badRatio': {
    ru: 'Кадр с такими пропорциями собрать нельзя. Выберите другой формат.',
    en: "A frame of this shape can't be made. Choose another ratio.",
    hy: 'Այս համամասնությամբ կադր հնարավոր չէ ստեղծել։ Ընտրեք այլ ձևաչափ։',
  },
  'main.mvideo.emptyRange': {
    ru: 'Отмеченный отрезок лежит за концом фильма.',
    en: 'The marked range lies behind the end of the film.',
    hy: 'Նշված հատվածը ֆիլմի ավարտից հետո է։',
  },
  'main.mvideo.montageTitle': {
    ru: 'Монтаж (клипов: {n})',
    en: 'Montage (clips: {n})',
    hy: 'Մոնտաժ ({n} հոլովակ)',
  },
  'main.mvideo.filmFiles': {
    ru: 'Видео и фото',
    en: 'Videos and photos',
    hy: 'Տեսանյութեր և լուսանկարներ',
  },
  'main.mvideo.recKept': {
    ru: 'Не удалось перевести запись в MP4. Она не потеряна: файл {file} лежит в папке видео.',
    en: 'The recording could not be turned into an MP4. It is not lost: {file} is in the video folder.',
    hy: 'Չհաջողվեց տեսագրությունը դարձնել MP4։ Այն չի կորել․ {file} ֆայլը տեսանյութերի պանակում է։',
  },
  'main.mvideo.recFound': {
    ru: 'Прерванная запись',
    en: 'Interrupted recording',
    hy: 'Ընդհատված տեսագրություն',
  },
  'main.mvideo.soundKept': {
    ru: 'Звук не удалось наложить на видео, но он не потерян: «{title}» лежит в разделе «Звук».',
    en: 'The sound could not be laid under the video, but it is not lost: “{title}” is in the Sound section.',
    hy: 'Ձայնը չհաջողվեց դնել տեսանյութի վրա, բայց այն չի կորել․ «{title}»-ը «Ձայն» բաժնում է։',
  },
  'main.mvideo.fixNoAudio': {
    ru: 'В этом файле нет звука.',
    en: 'This file has no sound.',
    hy: 'Այս ֆայլում ձայն չկա։',
  },
  'main.mexport.noFfmpeg': NO_FFMPEG,
  'main.mexport.badSubs': {
    ru: 'Файл .srt рядом с видео не читается как субтитры.',
    en: "The .srt file beside the video can't be read as subtitles.",
    hy: 'Տեսանյութի կողքի .srt ֆայլը չի կարդացվում որպես ենթագրեր։',
  },
  'main.mexport.badFile': {
    ru: 'Файл не читается, или в нём нет нужного изображения или звука.',
    en: "The file can't be read, or it lacks the picture or the sound that is asked for.",
    hy: 'Ֆայլը չի կարդացվում, կամ դրանում չկա պահանջվող պատկերը կամ ձայնը։',
  },
  'main.mexport.noWrite': {
    ru: 'В эту папку сохранить нельзя. Выберите другую.',
    en: 'Nothing can be saved in this folder. Choose another one.',
    hy: 'Այս պանակում հնարավոր չէ պահպանել։ Ընտրեք մեկ ուրիշը։',
  },
  'main.mexport.fail': {
    ru: 'Не удалось сохранить файл.',
    en: 'The file could not be exported.',
    hy: 'Չհաջողվեց արտահանել ֆայլը։',
  },
};
