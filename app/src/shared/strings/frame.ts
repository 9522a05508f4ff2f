/*
 * Supplies the texts for the top bar, the folder and agent panels, and the form that creates or
 * edits a project. The form's two uses share most texts but differ in title and button:
 * `createTitle` goes with `create`, and `editTitle` with `save`. The texts are fixed and take no
 * values, so they can be shown as they stand. The module only exports data and keeps no state.
 */
import type { Strings } from './entry.ts';

/**
 * `folderNewName` and `folderNewFail` rest on one rule: a new folder takes its name from the
 * project, so the name must come first and a name that fails for the folder has to be changed.
 * `exists` covers a folder that is a project already, and `dropNotFolder` a dropped item that is
 * not a folder. English apostrophes here are the curly kind, which don't end a single-quoted
 * string; a straight one would need escaping or double quotes.
 */
export const frameStrings: Strings = {
  'topbar.folders': { ru: 'Папки проекта', en: 'Project folders', hy: 'Նախագծի պանակներ' },
  'topbar.agents': { ru: 'Помощники агентов', en: 'The agents’ helpers', hy: 'Գործակալների օգնականները' },
  'folders.title': { ru: 'Папки', en: 'Folders', hy: 'Պանակներ' },
  'folders.empty': {
    ru: 'Здесь будут файлы проекта. Сначала добавьте проект слева.',
    en: 'A project’s files appear here. First add a project on the left.',
    hy: 'Այստեղ կլինեն նախագծի ֆայլերը։ Նախ ձախում ավելացրեք նախագիծ։',
  },
  'agents.drawerTitle': { ru: 'Агенты', en: 'Agents', hy: 'Գործակալներ' },
  'proj.toggleChats': {
    ru: 'Свернуть или развернуть чаты',
    en: 'Fold or unfold the chats',
    hy: 'Ծալել կամ բացել զրույցները',
  },
  'projEd.createTitle': { ru: 'Новый проект', en: 'New project', hy: 'Նոր նախագիծ' },
  'projEd.editTitle': { ru: 'Настройки проекта', en: 'Edit project', hy: 'Նախագծի կարգավորումներ' },
  'projEd.icon': { ru: 'Значок и цвет', en: 'Icon and colour', hy: 'Պատկերակ և գույն' },
  'projEd.namePh': { ru: 'Название проекта', en: 'Project name', hy: 'Նախագծի անունը' },
  'projEd.folder': {
    ru: 'Папка на этом компьютере',
    en: 'Folder on this computer',
    hy: 'Պանակն այս համակարգչում',
  },
  'projEd.folderHint': {
    ru: 'Выберите папку с файлами проекта или создайте пустую.',
    en: 'Choose the folder that holds the project’s files, or create an empty one.',
    hy: 'Ընտրեք նախագծի ֆայլերով պանակը կամ ստեղծեք դատարկը։',
  },
  'projEd.folderAdd': { ru: 'Выбрать папку…', en: 'Choose a folder…', hy: 'Ընտրել պանակ…' },
  'projEd.folderChange': { ru: 'Выбрать другую…', en: 'Choose another…', hy: 'Ընտրել ուրիշը…' },
  'projEd.folderNew': { ru: 'Создать новую', en: 'Create a new one', hy: 'Ստեղծել նորը' },
  'projEd.folderNewName': {
    ru: 'Сначала введите название: так будет называться и папка',
    en: 'Enter a name first: the folder is named after it',
    hy: 'Նախ մուտքագրեք անունը. պանակը կկոչվի նույն կերպ',
  },
  'projEd.folderNewFail': {
    ru: 'Не удалось создать папку. Попробуйте другое название или выберите готовую',
    en: 'The folder could not be created. Try another name, or choose an existing folder',
    hy: 'Չհաջողվեց ստեղծել պանակը։ Փորձեք այլ անուն կամ ընտրեք եղած պանակ',
  },
  'projEd.access': {
    ru: 'Агенты могут работать с файлами этой папки',
    en: 'Agents may work with the files in this folder',
    hy: 'Գործակալները կարող են աշխատել այս պանակի ֆայլերի հետ',
  },
  'projEd.save': { ru: 'Сохранить', en: 'Save', hy: 'Պահպանել' },
  'projEd.create': { ru: 'Создать проект', en: 'Create project', hy: 'Ստեղծել նախագիծ' },
  'projEd.exists': {
    ru: 'Эта папка уже есть в списке проектов',
    en: 'This folder is a project already',
    hy: 'Այս պանակն արդեն նախագծերի ցանկում է',
  },
  'projEd.dropNotFolder': {
    ru: 'Проектом может стать только папка. Перетащите сюда папку',
    en: 'Only a folder can become a project. Drop a folder here',
    hy: 'Նախագիծ կարող է դառնալ միայն պանակը։ Քաշեք այստեղ պանակ',
  },
};
