/*
 * Holds the texts of the terminal panel in Russian, English and Armenian: its names, its three
 * positions, the notice about real commands, and the reasons it may fail to open. The two
 * main.term texts are sentence fragments that fit the {err} mark of term.openFailed, which
 * supplies the opening words.
 */
import type { Strings } from './entry.ts';

/**
 * The main.term reasons start in lower case and have no full stop because they read on after a
 * colon: noPty inside openFailed gives "The terminal did not open: the terminal component is not
 * installed on this computer". startFailed has an {err} of its own, so the inner reason must be
 * filled before the result goes into the outer text. The shortcut in terminalHint is written out
 * in each language and must follow any change of the keys. hideTitle promises that hiding leaves
 * the command line running, so hiding must not end the shell.
 */
export const terminalStrings: Strings = {
  'topbar.terminal': { ru: 'Терминал', en: 'Terminal', hy: 'Տերմինալ' },
  'topbar.terminalHint': { ru: 'Терминал (Ctrl + `)', en: 'Terminal (Ctrl + `)', hy: 'Տերմինալ (Ctrl + `)' },
  'term.title': { ru: 'ТЕРМИНАЛ', en: 'TERMINAL', hy: 'ՏԵՐՄԻՆԱԼ' },
  'term.posLeft': { ru: 'Слева', en: 'On the left', hy: 'Ձախում' },
  'term.posBottom': { ru: 'Внизу', en: 'At the bottom', hy: 'Ներքևում' },
  'term.posRight': { ru: 'Справа', en: 'On the right', hy: 'Աջում' },
  'term.hideTitle': {
    ru: 'Скрыть панель: командная строка продолжит работать',
    en: 'Hide the panel; the command line keeps running',
    hy: 'Թաքցնել վահանակը․ հրամանի տողը կշարունակի աշխատել',
  },
  'term.hideAria': { ru: 'Скрыть терминал', en: 'Hide the terminal', hy: 'Թաքցնել տերմինալը' },
  'term.noticeText': {
    ru: 'Это настоящий терминал вашего компьютера. Ограничения и режимы доступа агентов здесь не действуют: каждая команда выполняется сразу и может изменить или удалить файлы. За то, что здесь вводится, отвечаете вы.',
    en: "This is your computer's real terminal. The agents' restrictions and access modes don't apply here: every command runs at once and may change or delete files. You are responsible for what is typed here.",
    hy: 'Սա ձեր համակարգչի իրական տերմինալն է։ Գործակալների սահմանափակումներն ու մուտքի ռեժիմներն այստեղ չեն գործում․ ամեն հրաման կատարվում է անմիջապես և կարող է փոխել կամ ջնջել ֆայլեր։ Մուտքագրվածի համար պատասխանատու եք դուք։',
  },
  'term.noticeOk': { ru: 'Понятно', en: 'Understood', hy: 'Հասկանալի է' },
  'term.unavailableLib': {
    ru: 'Не удалось загрузить терминал',
    en: 'The terminal could not be loaded',
    hy: 'Չհաջողվեց բեռնել տերմինալը',
  },
  'term.openFailed': {
    ru: 'Терминал не открылся: {err}',
    en: 'The terminal did not open: {err}',
    hy: 'Տերմինալը չբացվեց․ {err}',
  },
  'main.term.noPty': {
    ru: 'на этом компьютере не установлен компонент терминала',
    en: 'the terminal component is not installed on this computer',
    hy: 'այս համակարգչում տերմինալի բաղադրիչը տեղադրված չէ',
  },
  'main.term.startFailed': {
    ru: 'не удалось запустить оболочку ({err})',
    en: 'the shell could not be started ({err})',
    hy: 'չհաջողվեց գործարկել թաղանթը ({err})',
  },
};
