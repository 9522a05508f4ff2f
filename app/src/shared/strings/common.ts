/*
 * Holds short texts in three languages that are not tied to one feature: duration units, the
 * refusal of a request from a foreign window, and common button and loading labels. It is data
 * only, read by key and then by language.
 */
import type { Strings } from './entry.ts';

/**
 * The two sets of units differ in spacing and length, so they are not interchangeable. With 5 put
 * directly before the unit, dur.min gives "5м" in Russian and durTurn.min gives "5 мин"; in
 * English both give "5m". The leading spaces are part of the text, and trimming them would join
 * number and unit.
 */
export const commonStrings: Strings = {
  'dur.sec': { ru: 'с', en: 's', hy: 'վ' },
  'dur.min': { ru: 'м', en: 'm', hy: 'ր' },
  'dur.hour': { ru: 'ч', en: 'h', hy: 'ժ' },
  'durTurn.sec': { ru: ' с', en: 's', hy: ' վ' },
  'durTurn.min': { ru: ' мин', en: 'm', hy: ' ր' },
  'durTurn.hour': { ru: ' ч', en: 'h', hy: ' ժ' },
  'main.untrustedWindow': {
    ru: 'Запрос пришёл не из окна VARNOLT и отклонён',
    en: 'The request did not come from a VARNOLT window and was refused',
    hy: 'Հարցումը չի եկել VARNOLT-ի պատուհանից և մերժվել է',
  },
  'common.cancel': { ru: 'Отмена', en: 'Cancel', hy: 'Չեղարկել' },
  'common.close': { ru: 'Закрыть', en: 'Close', hy: 'Փակել' },
  'common.delete': { ru: 'Удалить', en: 'Delete', hy: 'Ջնջել' },
  'common.save': { ru: 'Сохранить', en: 'Save', hy: 'Պահպանել' },
  'common.loading': { ru: 'Загрузка…', en: 'Loading…', hy: 'Բեռնվում է…' },
};
