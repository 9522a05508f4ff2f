/*
 * Supplies the three-language texts for translating and for quoting selected text. The main.tr.*
 * entries each name one cause of a failed translation, while translate.failed gives no cause.
 */
import type { Strings } from './entry.ts';

/**
 * The names translateHost and services.json stay the same in all three languages, because the
 * reader has to find them literally in the configuration.
 */
export const selectionStrings: Strings = {
  'main.tr.empty': {
    ru: 'Нечего переводить',
    en: 'There is nothing to translate',
    hy: 'Թարգմանելու բան չկա',
  },
  'main.tr.timeout': {
    ru: 'Переводчик не ответил вовремя',
    en: 'The translator did not answer in time',
    hy: 'Թարգմանիչը ժամանակին չպատասխանեց',
  },
  'main.tr.notSet': {
    ru: 'Не задан адрес переводчика (translateHost в services.json)',
    en: 'The translator’s address is not set (translateHost in services.json)',
    hy: 'Թարգմանչի հասցեն նշված չէ (translateHost՝ services.json-ում)',
  },
  'translate.translating': { ru: 'Перевожу…', en: 'Translating…', hy: 'Թարգմանում եմ…' },
  'translate.failed': { ru: 'Не удалось перевести', en: 'Could not translate', hy: 'Չհաջողվեց թարգմանել' },
  'quote.addBtn': { ru: 'Процитировать', en: 'Quote', hy: 'Մեջբերել' },
  'quote.addAria': {
    ru: 'Добавить выделенное к сообщению как цитату',
    en: 'Add the selection to your message as a quote',
    hy: 'Ավելացնել նշվածը հաղորդագրությանը որպես մեջբերում',
  },
};
