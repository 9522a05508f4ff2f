/*
 * Supplies the wording for questions that ask the user to permit an action, such as running a
 * command, changing files, installing something or copying a folder, in Russian, English and
 * Armenian. The module holds plain data and runs no logic: a caller picks a key, picks a language
 * and fills in the slots in braces. Most entries are whole questions, while perm.what.more and
 * perm.what.hereName are fragments meant to sit inside other text. The only import is a type,
 * which is erased when the code is built, so loading this table pulls in nothing at run time.
 */
import type { Strings } from './entry.ts';

/**
 * The key chosen decides how much the user is told they are agreeing to, so a broader action needs
 * its broader key: delete names one item, deleteTree adds everything inside it, and deleteTreeGlob
 * covers a pattern with whole folders. Likewise copyOver says the content of {gone} will be lost,
 * while copyKeeping says the old version is kept; swapping them would misstate the outcome. Slot
 * names must match across the three languages of a key. With n = 3, editMany gives "Change 3
 * files?" in English, but "Изменить файлы (3)?" in Russian, where the brackets spare the noun from
 * agreeing with the number.
 */
export const permPhrasesStrings: Strings = {
  'perm.what.command': {
    ru: 'Выполнить команду на этом компьютере?',
    en: 'Run a command on this computer?',
    hy: 'Կատարե՞լ հրաման այս համակարգչում։',
  },
  'perm.what.purpose': {
    ru: 'Выполнить команду, чтобы {purpose}?',
    en: 'Run a command in order to {purpose}?',
    hy: 'Կատարե՞լ հրաման, որպեսզի {purpose}։',
  },
  'perm.what.tool': {
    ru: 'Разрешить агенту воспользоваться инструментом?',
    en: 'Let the agent use a tool?',
    hy: 'Թույլատրե՞լ գործակալին օգտվել գործիքից։',
  },
  'perm.what.edit': {
    ru: 'Изменить файл «{name}»?',
    en: 'Change the file “{name}”?',
    hy: 'Փոփոխե՞լ «{name}» ֆայլը։',
  },
  'perm.what.create': {
    ru: 'Создать файл «{name}»?',
    en: 'Create the file “{name}”?',
    hy: 'Ստեղծե՞լ «{name}» ֆայլը։',
  },
  'perm.what.order': {
    ru: 'Сделать этот заказ?',
    en: 'Place this order?',
    hy: 'Կատարե՞լ այս պատվերը։',
  },
  'perm.what.editMany': {
    ru: 'Изменить файлы ({n})?',
    en: 'Change {n} files?',
    hy: 'Փոփոխե՞լ {n} ֆայլ։',
  },
  'perm.what.createMany': {
    ru: 'Создать файлы ({n})?',
    en: 'Create {n} files?',
    hy: 'Ստեղծե՞լ {n} ֆայլ։',
  },
  'perm.what.deleteFiles': {
    ru: 'Удалить файлы ({n})?',
    en: 'Delete {n} files?',
    hy: 'Ջնջե՞լ {n} ֆայլ։',
  },
  'perm.what.editAny': { ru: 'Изменить файлы?', en: 'Change files?', hy: 'Փոփոխե՞լ ֆայլերը։' },
  'perm.what.more': { ru: 'и ещё {n}', en: 'and {n} more', hy: 'և ևս {n}' },
  'perm.what.hereName': { ru: 'рабочая папка', en: 'the working folder', hy: 'աշխատանքային պանակ' },
  'perm.what.install': {
    ru: 'Установить на компьютер {names} (через {by})?',
    en: 'Install {names} on this computer (through {by})?',
    hy: 'Տեղադրե՞լ համակարգչում {names} ({by}-ի միջոցով)։',
  },
  'perm.what.list': {
    ru: 'Посмотреть, что лежит в папке «{name}»?',
    en: 'See what is in the folder “{name}”?',
    hy: 'Նայե՞լ, թե ինչ կա «{name}» պանակում։',
  },
  'perm.what.listMany': {
    ru: 'Посмотреть, что лежит в этих папках: {names}?',
    en: 'See what is in these folders: {names}?',
    hy: 'Նայե՞լ, թե ինչ կա այս պանակներում՝ {names}։',
  },
  'perm.what.listGlob': {
    ru: 'Посмотреть список всего, что подходит под образец «{name}»?',
    en: 'List everything that matches the pattern “{name}”?',
    hy: 'Նայե՞լ «{name}» ձևանմուշին համապատասխանող ամեն ինչի ցանկը։',
  },
  'perm.what.listHere': {
    ru: 'Посмотреть, что лежит в рабочей папке?',
    en: 'See what is in the working folder?',
    hy: 'Նայե՞լ, թե ինչ կա աշխատանքային պանակում։',
  },
  'perm.what.listDeep': {
    ru: 'Посмотреть, что лежит в папке «{name}» и во всех вложенных папках?',
    en: 'See what is in the folder “{name}” and in every folder inside it?',
    hy: 'Նայե՞լ, թե ինչ կա «{name}» պանակում և դրա բոլոր ենթապանակներում։',
  },
  'perm.what.listDeepMany': {
    ru: 'Посмотреть, что лежит в этих папках и во всех вложенных: {names}?',
    en: 'See what is in these folders and in every folder inside them: {names}?',
    hy: 'Նայե՞լ այս պանակները և դրանց բոլոր ենթապանակները՝ {names}։',
  },
  'perm.what.listDeepGlob': {
    ru: 'Посмотреть всё, что подходит под образец «{name}», вместе с вложенными папками?',
    en: 'List everything that matches the pattern “{name}”, with every folder inside?',
    hy: 'Նայե՞լ «{name}» ձևանմուշին համապատասխանող ամեն ինչ՝ ենթապանակներով հանդերձ։',
  },
  'perm.what.listHereDeep': {
    ru: 'Посмотреть, что лежит в рабочей папке и во всех вложенных?',
    en: 'See what is in the working folder and in every folder inside it?',
    hy: 'Նայե՞լ, թե ինչ կա աշխատանքային պանակում և դրա բոլոր ենթապանակներում։',
  },
  'perm.what.read': {
    ru: 'Прочитать файл «{name}»?',
    en: 'Read the file “{name}”?',
    hy: 'Կարդա՞լ «{name}» ֆայլը։',
  },
  'perm.what.readMany': {
    ru: 'Прочитать эти файлы: {names}?',
    en: 'Read these files: {names}?',
    hy: 'Կարդա՞լ այս ֆայլերը՝ {names}։',
  },
  'perm.what.readGlob': {
    ru: 'Прочитать все файлы, которые подходят под образец «{name}»?',
    en: 'Read every file that matches the pattern “{name}”?',
    hy: 'Կարդա՞լ «{name}» ձևանմուշին համապատասխանող բոլոր ֆայլերը։',
  },
  'perm.what.searchIn': {
    ru: 'Поискать «{name}» здесь: {where}?',
    en: 'Search for “{name}” here: {where}?',
    hy: 'Որոնե՞լ «{name}» այստեղ՝ {where}։',
  },
  'perm.what.searchDeep': {
    ru: 'Поискать «{name}» во всех файлах и вложенных папках здесь: {where}?',
    en: 'Search for “{name}” in every file and folder here: {where}?',
    hy: 'Որոնե՞լ «{name}» բոլոր ֆայլերում և ենթապանակներում այստեղ՝ {where}։',
  },
  'perm.what.searchHereDeep': {
    ru: 'Поискать «{name}» во всех файлах рабочей папки и вложенных папок?',
    en: 'Search for “{name}” in every file and folder inside the working folder?',
    hy: 'Որոնե՞լ «{name}» աշխատանքային պանակի և ենթապանակների բոլոր ֆայլերում։',
  },
  'perm.what.mkdir': {
    ru: 'Создать папку «{name}»?',
    en: 'Create the folder “{name}”?',
    hy: 'Ստեղծե՞լ «{name}» պանակը։',
  },
  'perm.what.mkdirMany': {
    ru: 'Создать эти папки: {names}?',
    en: 'Create these folders: {names}?',
    hy: 'Ստեղծե՞լ այս պանակները՝ {names}։',
  },
  'perm.what.mkdirPath': {
    ru: 'Создать папку «{name}» и все недостающие папки на пути к ней?',
    en: 'Create the folder “{name}” and any missing folders on the way to it?',
    hy: 'Ստեղծե՞լ «{name}» պանակը և դրա ճանապարհին պակասող բոլոր պանակները։',
  },
  'perm.what.rmdirPath': {
    ru: 'Удалить пустую папку «{name}» и все опустевшие папки над ней?',
    en: 'Delete the empty folder “{name}” and every folder above it that becomes empty?',
    hy: 'Ջնջե՞լ «{name}» դատարկ պանակը և դրանից վեր բոլոր դատարկված պանակները։',
  },
  'perm.what.delete': { ru: 'Удалить «{name}»?', en: 'Delete “{name}”?', hy: 'Ջնջե՞լ «{name}»-ը։' },
  'perm.what.deleteMany': {
    ru: 'Удалить всё это: {names}?',
    en: 'Delete all of these: {names}?',
    hy: 'Ջնջե՞լ այս ամենը՝ {names}։',
  },
  'perm.what.deleteGlob': {
    ru: 'Удалить всё, что подходит под образец «{name}»?',
    en: 'Delete everything that matches the pattern “{name}”?',
    hy: 'Ջնջե՞լ «{name}» ձևանմուշին համապատասխանող ամեն ինչ։',
  },
  'perm.what.deleteTree': {
    ru: 'Удалить папку «{name}» и всё, что в ней лежит?',
    en: 'Delete the folder “{name}” and everything in it?',
    hy: 'Ջնջե՞լ «{name}» պանակը և դրա ամբողջ պարունակությունը։',
  },
  'perm.what.deleteTreeMany': {
    ru: 'Удалить всё это вместе с содержимым: {names}?',
    en: 'Delete all of these and everything in them: {names}?',
    hy: 'Ջնջե՞լ սրանք ամբողջ պարունակությամբ՝ {names}։',
  },
  'perm.what.deleteTreeGlob': {
    ru: 'Удалить всё, что подходит под образец «{name}», включая папки со всем содержимым?',
    en: 'Delete everything that matches the pattern “{name}”, whole folders included?',
    hy: 'Ջնջե՞լ «{name}» ձևանմուշին համապատասխանող ամեն ինչ՝ ներառյալ պանակներն ամբողջ պարունակությամբ։',
  },
  'perm.what.copy': {
    ru: 'Скопировать «{name}» в «{to}»?',
    en: 'Copy “{name}” to “{to}”?',
    hy: 'Պատճենե՞լ «{name}»-ը դեպի «{to}»։',
  },
  'perm.what.copyOver': {
    ru: 'Скопировать «{name}» в «{to}»? То, что сейчас лежит в «{gone}», пропадёт.',
    en: 'Copy “{name}” to “{to}”? What is in “{gone}” now will be lost.',
    hy: 'Պատճենե՞լ «{name}»-ը դեպի «{to}»։ «{gone}»-ի ներկա պարունակությունը կկորչի։',
  },
  'perm.what.copyKeeping': {
    ru: 'Скопировать «{name}» в «{to}»? Новое заменит то, что сейчас в «{gone}»; прежняя версия сохранится.',
    en: 'Copy “{name}” to “{to}”? It replaces what is in “{gone}” now; the old version is kept.',
    hy: 'Պատճենե՞լ «{name}»-ը դեպի «{to}»։ Այն կփոխարինի «{gone}»-ի ներկա պարունակությունը, հին տարբերակը կպահպանվի։',
  },
  'perm.what.move': {
    ru: 'Переместить «{name}» в «{to}»?',
    en: 'Move “{name}” to “{to}”?',
    hy: 'Տեղափոխե՞լ «{name}»-ը դեպի «{to}»։',
  },
  'perm.what.rename': {
    ru: 'Переименовать «{name}» в «{to}»?',
    en: 'Rename “{name}” to “{to}”?',
    hy: 'Վերանվանե՞լ «{name}»-ը «{to}»։',
  },
  'perm.what.moveOver': {
    ru: 'Переместить «{name}» в «{to}»? То, что сейчас лежит в «{gone}», пропадёт.',
    en: 'Move “{name}” to “{to}”? What is in “{gone}” now will be lost.',
    hy: 'Տեղափոխե՞լ «{name}»-ը դեպի «{to}»։ «{gone}»-ի ներկա պարունակությունը կկորչի։',
  },
  'perm.what.moveKeeping': {
    ru: 'Переместить «{name}» в «{to}»? Новое заменит то, что сейчас в «{gone}»; прежняя версия сохранится.',
    en: 'Move “{name}” to “{to}”? It replaces what is in “{gone}” now; the old version is kept.',
    hy: 'Տեղափոխե՞լ «{name}»-ը դեպի «{to}»։ Այն կփոխարինի «{gone}»-ի ներկա պարունակությունը, հին տարբերակը կպահպանվի։',
  },
  'perm.what.script': {
    ru: 'Запустить программу из файла «{name}»?',
    en: 'Run the program in the file “{name}”?',
    hy: 'Գործարկե՞լ «{name}» ֆայլի ծրագիրը։',
  },
};
