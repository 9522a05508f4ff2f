import type { Strings } from './entry.ts';

export const filesStrings: Strings = {
  'main.dur.unsupported': {
    ru: 'Эта файловая система не даёт закрепить папку на диске, поэтому запись не начата',
    en: 'This file system cannot fix a folder on disk, so nothing was written',
    hy: 'Այս ֆայլային համակարգը չի կարող ամրագրել պանակը սկավառակի վրա, ուստի գրառումը չի սկսվել',
  },
  'main.dur.shortWrite': {
    ru: 'Диск принял не все данные',
    en: 'The disk did not take all the data',
    hy: 'Սկավառակը չընդունեց բոլոր տվյալները',
  },
  'main.files.fileOutOfAccess': {
    ru: 'Файл лежит вне включённых проектов',
    en: 'The file lies outside the enabled projects',
    hy: 'Ֆայլը գտնվում է միացված նախագծերից դուրս',
  },
  'main.files.serviceFolder': {
    ru: 'Это служебная папка, она закрыта',
    en: 'This is a service folder and it is closed',
    hy: 'Սա ծառայողական պանակ է, այն փակ է',
  },
  'main.files.writeSecretDenied': {
    ru: 'В файлы с секретами запись запрещена',
    en: 'Files with secrets may not be written',
    hy: 'Գաղտնիքներ պարունակող ֆայլերում գրելն արգելված է',
  },
  'main.files.writeManyNames': {
    ru: 'У файла есть второе имя, возможно вне проекта, поэтому запись запрещена',
    en: 'The file has a second name, perhaps outside the project, so it may not be written',
    hy: 'Ֆայլն ունի երկրորդ անուն, հնարավոր է՝ նախագծից դուրս, ուստի այնտեղ գրելն արգելված է',
  },
  'main.files.projectOff': {
    ru: 'Проект выключен. Включите его на панели проектов',
    en: 'The project is off. Turn it on in the projects panel',
    hy: 'Նախագիծն անջատված է։ Միացրեք այն նախագծերի վահանակում',
  },
  'main.files.destOutside': {
    ru: 'Папка назначения лежит вне включённых проектов',
    en: 'The target folder lies outside the enabled projects',
    hy: 'Նպատակային պանակը գտնվում է միացված նախագծերից դուրս',
  },
  'main.files.tmpBusy': {
    ru: 'Не удалось создать временный файл: его имя занято',
    en: 'Could not create a temporary file: its name is taken',
    hy: 'Չհաջողվեց ստեղծել ժամանակավոր ֆայլ․ դրա անունը զբաղված է',
  },
  'main.files.tmpSwapped': {
    ru: 'Временный файл подменён другой программой, запись отменена',
    en: 'Another program replaced the temporary file, so the write was cancelled',
    hy: 'Ժամանակավոր ֆայլը փոխարինվել է այլ ծրագրի կողմից, գրառումը չեղարկվել է',
  },
  'main.files.fileSwapped': {
    ru: 'Сразу после записи файл подменён другой программой',
    en: 'Another program replaced the file right after it was written',
    hy: 'Գրելուց անմիջապես հետո ֆայլը փոխարինվել է այլ ծրագրի կողմից',
  },
};
