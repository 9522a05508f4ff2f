/*
 * Gives the reasons why a document or picture could not be attached or read, in Russian, English
 * and Armenian. The texts fall into refusals before reading (format, size, number, folder),
 * failures during reading (password, time, memory, damage) and documents that turn out to hold no
 * text. Most also tell the person what to do next, and that advice is what sets apart entries that
 * look alike. Values such as a size limit come in through names in braces, which have to be the
 * same in all three languages or one of them would show the bare placeholder.
 */
import type { Strings } from './entry.ts';

/**
 * The Russian and English texts start in lower case, so they read on after a lead-in such as a
 * file name and a colon. Three size limits differ in their way out: overQuota is about one batch,
 * so attaching the file separately helps; overLimit is about a single file, so it points to the
 * project's folder instead; pictureTooBig applies once shrinking has failed. In atOnce, {n} is the
 * cap and {rest} what remains: 10 and 4 read "at most 10 files are added at once. Left to add: 4."
 * The corrupt entry ends on {fmt} without a full stop, unlike the others.
 */
export const documentsStrings: Strings = {
  'main.doc.badFormat': {
    ru: 'этот формат не поддерживается.',
    en: 'this format is not supported.',
    hy: 'այս ձևաչափը չի աջակցվում։',
  },
  'main.doc.oldWord': {
    ru: 'старый формат Word не читается, сохраните документ как DOCX или PDF.',
    en: "the old Word format can't be read; save the document as DOCX or PDF.",
    hy: 'Word-ի հին ձևաչափը չի կարդացվում․ պահպանեք որպես DOCX կամ PDF։',
  },
  'main.doc.convertFirst': {
    ru: 'этот формат не читается, сохраните документ как DOCX или PDF.',
    en: "this format can't be read; save the document as DOCX or PDF.",
    hy: 'այս ձևաչափը չի կարդացվում․ պահպանեք որպես DOCX կամ PDF։',
  },
  'main.doc.overQuota': {
    ru: 'за один раз можно приложить не больше {mb} МБ. Приложите его отдельно.',
    en: 'at most {mb} MB can be attached at once. Attach it separately.',
    hy: 'միանգամից կարելի է կցել առավելագույնը {mb} ՄԲ։ Կցեք այն առանձին։',
  },
  'main.doc.atOnce': {
    ru: 'за один раз добавляется не больше {n} файлов. Осталось добавить: {rest}.',
    en: 'at most {n} files are added at once. Left to add: {rest}.',
    hy: 'միանգամից ավելացվում է առավելագույնը {n} ֆայլ։ Մնաց ավելացնել՝ {rest}։',
  },
  'main.doc.folder': {
    ru: 'это папка. Приложите файлы из неё.',
    en: 'this is a folder. Attach the files in it.',
    hy: 'սա պանակ է։ Կցեք դրա միջի ֆայլերը։',
  },
  'main.doc.notAttached': {
    ru: 'не удалось прочитать или скопировать файл. Проверьте права на него и место на диске.',
    en: 'the file could not be read or copied. Check its permissions and the free disk space.',
    hy: 'չհաջողվեց կարդալ կամ պատճենել ֆայլը։ Ստուգեք դրա թույլտվություններն ու սկավառակի ազատ տեղը։',
  },
  'main.doc.notUtf8': {
    ru: 'текст не в кодировке UTF-8 и не читается. Сохраните его в UTF-8 и приложите снова.',
    en: "the text is not in UTF-8 and can't be read. Save it as UTF-8 and attach it again.",
    hy: 'տեքստը UTF-8 կոդավորմամբ չէ և չի կարդացվում։ Պահպանեք UTF-8-ով և կրկին կցեք։',
  },
  'main.doc.overLimit': {
    ru: 'файл больше {mb} МБ. Положите его в папку проекта и приложите оттуда.',
    en: "the file is larger than {mb} MB. Put it into the project's folder, and attach it from there.",
    hy: 'ֆայլը մեծ է {mb} ՄԲ-ից։ Տեղադրեք այն նախագծի պանակում և կցեք այնտեղից։',
  },
  'main.doc.notPicture': {
    ru: 'это не картинка, хотя так названо, или файл повреждён. Откройте его в программе просмотра и сохраните заново.',
    en: 'it is named like a picture but holds none, or it is damaged. Open it in a picture viewer and save it again.',
    hy: 'ֆայլը կոչվում է որպես նկար, բայց նկար չէ կամ վնասված է։ Բացեք այն դիտման ծրագրում և նորից պահպանեք։',
  },
  'main.doc.pictureTooBig': {
    ru: 'картинка больше {mb} МБ, а уменьшить её не удалось. Сохраните её меньшей и приложите снова.',
    en: 'the picture is larger than {mb} MB and could not be made smaller. Save a smaller one and attach that.',
    hy: 'նկարը մեծ է {mb} ՄԲ-ից, և չհաջողվեց փոքրացնել այն։ Պահպանեք ավելի փոքրը և կցեք այն։',
  },
  'main.doc.textTooBig': {
    ru: 'в документе слишком много текста.',
    en: 'the document holds too much text.',
    hy: 'փաստաթղթում չափազանց շատ տեքստ կա։',
  },
  'main.doc.locked': {
    ru: 'документ защищён паролем.',
    en: 'the document is locked with a password.',
    hy: 'փաստաթուղթը պաշտպանված է գաղտնաբառով։',
  },
  'main.doc.timeout': {
    ru: 'чтение заняло слишком много времени и остановлено.',
    en: 'reading it took too long and was stopped.',
    hy: 'կարդալը չափազանց երկար տևեց և կանգնեցվեց։',
  },
  'main.doc.memory': {
    ru: 'для чтения нужно слишком много памяти.',
    en: 'reading it needs too much memory.',
    hy: 'կարդալու համար չափազանց շատ հիշողություն է պետք։',
  },
  'main.doc.crashed': {
    ru: 'чтение неожиданно прервалось.',
    en: 'reading it stopped unexpectedly.',
    hy: 'կարդալն անսպասելիորեն ընդհատվեց։',
  },
  'main.doc.corrupt': {
    ru: 'файл повреждён или это не настоящий {fmt}',
    en: 'the file is damaged or is not a real {fmt}',
    hy: 'ֆայլը վնասված է կամ իրական չէ որպես {fmt}',
  },
  'main.doc.pdfNoText': {
    ru: 'в этом PDF нет текста: похоже, это скан.',
    en: 'this PDF has no text: it seems to be a scan.',
    hy: 'այս PDF-ում տեքստ չկա․ կարծես սկան է։',
  },
  'main.doc.noText': {
    ru: 'в документе нет текста.',
    en: 'the document has no text.',
    hy: 'փաստաթղթում տեքստ չկա։',
  },
};
