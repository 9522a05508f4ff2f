/*
 * Holds the texts of the studio in Russian, English and Armenian: reasons it can't open, tools for
 * reading and editing a document, saving and archiving, and quotes that point at an item or page
 * element. Each key gives one object with ru, en and hy, and the texts are plain strings with no
 * plural lists. Braced names are literal marks for values, and each text uses the same set of them
 * in all three languages. Some texts take a whole phrase as their value, so the punctuation around
 * the mark matters as much as the words. The starter design system's description and two media
 * texts share the table.
 */
import type { Strings } from './entry.ts';

/**
 * In savedLater the full stop after {why} is part of the text, so the reason must come without
 * one: notSaved fits and gives "The document could not be saved. Your edit stays in the
 * document…". With {n} 2 and {m} 5, pos reads "2 of 5", or "2 / 5" in Armenian. The two line
 * breaks in awayHint set the path apart and show only where line breaks are kept. The angle
 * brackets around {tag} in pickQuote are literal, so unescaped HTML would swallow them as a tag.
 * The 50 MB in zipBig is fixed text: a new limit needs three edits.
 */
export const studioStrings: Strings = {
  'main.design.starterDescription': {
    ru: 'Стартовая дизайн-система, построенная из одного фирменного цвета.',
    en: 'A starter design system, built from one brand colour.',
    hy: 'Մեկնարկային դիզայն-համակարգ՝ կառուցված մեկ ֆիրմային գույնից։',
  },
  'studio.title': { ru: 'Студия', en: 'Studio', hy: 'Ստուդիա' },
  'studio.needChat': {
    ru: 'Сначала напишите агенту: студия появляется у начатого чата',
    en: 'Write to the agent first: a chat gets its studio once it has begun',
    hy: 'Նախ գրեք գործակալին․ ստուդիան հայտնվում է սկսված զրույցում',
  },
  'studio.needProject': {
    ru: 'Студия хранится в папке проекта. Добавьте или выберите проект слева, а начатый чат перенесите туда через его меню',
    en: 'A studio is kept in a project. Add or choose one on the left; a chat that has begun moves there by its menu',
    hy: 'Ստուդիան պահվում է նախագծի պանակում։ Ավելացրեք կամ ընտրեք նախագիծ ձախից, իսկ սկսված զրույցը տեղափոխեք այնտեղ իր ընտրացանկից',
  },
  'studio.projectOff': {
    ru: 'Доступ к проекту выключен. Включите его в списке проектов, а если его там нет, добавьте его папку снова',
    en: 'Access to the project is off. Turn it on in the list of projects, or add its folder there again',
    hy: 'Նախագծի հասանելիությունն անջատված է։ Միացրեք այն նախագծերի ցանկում, իսկ եթե այնտեղ չկա, նորից ավելացրեք նրա պանակը',
  },
  'studio.createFail': {
    ru: 'Не удалось создать папку студии',
    en: "The studio's folder could not be made",
    hy: 'Չհաջողվեց ստեղծել ստուդիայի պանակը',
  },
  'studio.away': {
    ru: 'Папка этого чата не найдена',
    en: "This chat's folder was not found",
    hy: 'Այս զրույցի պանակը չի գտնվել',
  },
  'studio.awayHint': {
    ru: '{path}\n\nЕё переименовали, переместили или удалили. Верните её на место, и документы и фильм чата снова откроются здесь. Если она больше не нужна, создайте новую.',
    en: "{path}\n\nIt was renamed, moved or deleted. Put it back, and the chat's documents and film open here again. If it is no longer needed, make a new one.",
    hy: '{path}\n\nԱյն վերանվանել են, տեղափոխել կամ ջնջել։ Վերադարձրեք այն իր տեղը, և զրույցի փաստաթղթերն ու ֆիլմը կրկին կբացվեն այստեղ։ Եթե այն այլևս պետք չէ, ստեղծեք նորը։',
  },
  'studio.anew': { ru: 'Создать новую', en: 'Make a new one', hy: 'Ստեղծել նորը' },
  'studio.pos': { ru: '{n} из {m}', en: '{n} of {m}', hy: '{n} / {m}' },
  'studio.otherHouse': {
    ru: 'Теперь открыт новый дом: «{name}»',
    en: 'Now open: the new house “{name}”',
    hy: 'Այժմ բաց է նոր տունը՝ «{name}»',
  },
  'studio.prev': { ru: 'Предыдущий документ', en: 'Previous document', hy: 'Նախորդ փաստաթուղթը' },
  'studio.next': { ru: 'Следующий документ', en: 'Next document', hy: 'Հաջորդ փաստաթուղթը' },
  'studio.edit': { ru: 'Править текст', en: 'Edit the text', hy: 'Խմբագրել տեքստը' },
  'studio.view': { ru: 'Вернуться к просмотру', en: 'Back to reading', hy: 'Վերադառնալ դիտմանը' },
  'studio.pick': {
    ru: 'Указать место на странице',
    en: 'Point at a place on the page',
    hy: 'Նշել տեղն էջում',
  },
  'studio.phone': { ru: 'Вид на телефоне', en: 'Phone view', hy: 'Տեսքը հեռախոսում' },
  'studio.desktop': { ru: 'Вид на компьютере', en: 'Computer view', hy: 'Տեսքը համակարգչում' },
  'studio.undo': {
    ru: 'Вернуть прежнюю версию',
    en: 'Bring back the version before',
    hy: 'Վերադարձնել նախորդ տարբերակը',
  },
  'studio.undone': {
    ru: 'Возвращена прежняя версия. Отменённое вернёт {keys}',
    en: 'The version before is back. {keys} brings back what was undone',
    hy: 'Նախորդ տարբերակը վերադարձված է։ Հետարկվածը կվերադարձնի {keys}',
  },
  'studio.undoneWords': {
    ru: 'Отменено: «{words}». Вернёт {keys}',
    en: 'Undone: “{words}”. {keys} brings it back',
    hy: 'Հետարկված է՝ «{words}»։ Կվերադարձնի {keys}',
  },
  'studio.wide': {
    ru: 'Документ на всё окно',
    en: 'Document over the whole window',
    hy: 'Փաստաթուղթն ամբողջ պատուհանով',
  },
  'studio.narrow': {
    ru: 'Показать чат рядом',
    en: 'Show the chat beside it',
    hy: 'Ցույց տալ զրույցը կողքին',
  },
  'studio.dl.file': { ru: 'Сохранить документ', en: 'Save the document', hy: 'Պահպանել փաստաթուղթը' },
  'studio.dl.arch': { ru: 'Сохранить файл дома', en: 'Save the house file', hy: 'Պահպանել տան ֆայլը' },
  'studio.print': { ru: 'Печать или PDF', en: 'Print or PDF', hy: 'Տպել կամ PDF' },
  'studio.copy': { ru: 'Скопировать текст', en: 'Copy the text', hy: 'Պատճենել տեքստը' },
  'studio.copied': { ru: 'Текст скопирован', en: 'Text copied', hy: 'Տեքստը պատճենված է' },
  'studio.zip': {
    ru: 'Все документы архивом',
    en: 'All documents as an archive',
    hy: 'Բոլոր փաստաթղթերն արխիվով',
  },
  'studio.zipFail': {
    ru: 'Не удалось собрать архив',
    en: 'The archive could not be made',
    hy: 'Չհաջողվեց ստեղծել արխիվը',
  },
  'studio.zipBig': {
    ru: 'Вместе документы больше 50 МБ. Сохраните их по одному или скопируйте папку: «Показать в папке»',
    en: 'Together the documents are over 50 MB. Save them one by one, or copy their folder: "Show in the folder"',
    hy: 'Փաստաթղթերը միասին 50 ՄԲ-ից մեծ են։ Պահպանեք դրանք մեկ առ մեկ կամ պատճենեք պանակը՝ «Ցույց տալ պանակում»',
  },
  'studio.savedWithout': {
    ru: 'Сохранено, но без этих файлов: {names}. Попросите агента вставить их в документ и сохраните ещё раз.',
    en: 'Saved, but without {names}. Ask the agent to put what is missing into the document, then save again.',
    hy: 'Պահպանված է, բայց առանց այս ֆայլերի՝ {names}։ Խնդրեք գործակալին դրանք դնել փաստաթղթի մեջ և նորից պահպանեք։',
  },
  'studio.cut': {
    ru: 'Файл слишком большой: здесь только его начало. Целиком он есть в архиве и в папке',
    en: 'The file is too large: only its beginning is here. The archive and the folder have all of it',
    hy: 'Ֆայլը չափազանց մեծ է․ այստեղ միայն սկիզբն է։ Ամբողջությամբ այն կա արխիվում և պանակում',
  },
  'studio.drag': {
    ru: 'Перетащите в окно агента, чтобы приложить к сообщению',
    en: "Drag into an agent's window to attach it to a message",
    hy: 'Քաշեք գործակալի պատուհան՝ հաղորդագրությանը կցելու համար',
  },
  'studio.unreadable': {
    ru: 'Этот документ не удалось прочитать',
    en: 'This document could not be read',
    hy: 'Չհաջողվեց կարդալ այս փաստաթուղթը',
  },
  'studio.emptyTitle': {
    ru: 'Здесь появятся документы чата',
    en: "The chat's documents will be here",
    hy: 'Այստեղ կհայտնվեն զրույցի փաստաթղթերը',
  },
  'studio.emptyHint': {
    ru: 'Попросите агента составить план, написать текст или сверстать страницу.',
    en: 'Ask the agent for a plan, a text or a page.',
    hy: 'Խնդրեք գործակալին կազմել պլան, գրել տեքստ կամ պատրաստել էջ։',
  },
  'studio.inOther': {
    ru: 'Документ «{name}» лежит в студии чата «{chat}».',
    en: 'The document “{name}” lies in the Studio of the chat “{chat}”.',
    hy: '«{name}» փաստաթուղթը «{chat}» զրույցի ստուդիայում է։',
  },
  'studio.changedOutside': {
    ru: 'Документ изменился на диске. Вашу правку вернёт кнопка отмены',
    en: 'The document changed on disk. Undo brings your edit back',
    hy: 'Փաստաթուղթը փոխվել է սկավառակում։ Ձեր խմբագրումը կվերադարձնի հետարկման կոճակը',
  },
  'studio.notSaved': {
    ru: 'Не удалось сохранить документ',
    en: 'The document could not be saved',
    hy: 'Չհաջողվեց պահպանել փաստաթուղթը',
  },
  'studio.savedLater': {
    ru: '{why}. Ваша правка остаётся в документе и запишется, как только получится',
    en: '{why}. Your edit stays in the document and is saved as soon as it can be',
    hy: '{why}։ Ձեր խմբագրումը մնում է փաստաթղթում և կպահպանվի, հենց որ հնարավոր լինի',
  },
  'studio.waiting': { ru: 'Не сохранено', en: 'Not saved', hy: 'Պահպանված չէ' },
  'studio.itemDelete': { ru: 'Удалить пункт', en: 'Delete the item', hy: 'Ջնջել կետը' },
  'studio.itemQuote': {
    ru: 'Документ «{doc}», пункт «{item}»',
    en: 'Document "{doc}", item "{item}"',
    hy: '«{doc}» փաստաթուղթ, «{item}» կետ',
  },
  'studio.addItem': { ru: 'Добавить пункт', en: 'Add an item', hy: 'Ավելացնել կետ' },
  'studio.cardTag': {
    ru: 'Студия · документ {n}',
    en: 'Studio · document {n}',
    hy: 'Ստուդիա · ֆայլ {n}',
  },
  'studio.pickPh': { ru: 'Что здесь изменить?', en: 'What should change here?', hy: 'Ի՞նչ փոխել այստեղ' },
  'studio.pickQuote': {
    ru: 'Страница «{doc}», элемент <{tag}>: «{text}»',
    en: 'Page "{doc}", element <{tag}>: "{text}"',
    hy: '«{doc}» էջ, <{tag}> տարր՝ «{text}»',
  },
  'media.name': { ru: 'Медиа', en: 'Media', hy: 'Մեդիա' },
  'media.open': {
    ru: 'Открыть студию: документы, дизайн, дома, фото, видео и звук',
    en: 'Open the studio: documents, design, houses, photo, video and sound',
    hy: 'Բացել ստուդիան՝ փաստաթղթեր, դիզայն, տներ, լուսանկար, տեսանյութ և ձայն',
  },
};
