/*
 * Gives the settings window its title, its way back to the chats, its tab names and two short
 * notices, in Russian, English and Armenian. Like a dictionary, it only maps a key and a language
 * to a text and keeps no state.
 */
import type { Strings } from './entry.ts';

/**
 * The last part of a tab key is an identifier, not the visible name: cabinet shows as 'Account',
 * pult as 'Remote' and skills as 'Admin'. Rewording a tab therefore means changing the texts and
 * leaving the key alone. The placeholder in appset.partFailed is {error}, and it has to stay the
 * same in each language.
 */
export const settingsWindowStrings: Strings = {
  'appset.title': { ru: 'Настройки', en: 'Settings', hy: 'Կարգավորումներ' },
  'appset.back': { ru: 'К чатам', en: 'Back to chats', hy: 'Դեպի զրույցներ' },
  'appset.partFailed': {
    ru: 'Эту часть настроек не удалось показать: {error}',
    en: 'This part of the settings could not be shown: {error}',
    hy: 'Կարգավորումների այս մասը չհաջողվեց ցույց տալ՝ {error}',
  },
  'appset.tab.cabinet': { ru: 'Кабинет', en: 'Account', hy: 'Հաշիվ' },
  'appset.tab.common': { ru: 'Общие', en: 'General', hy: 'Ընդհանուր' },
  'appset.tab.memory': { ru: 'Память', en: 'Memory', hy: 'Հիշողություն' },
  'appset.tab.voice': { ru: 'Голос', en: 'Voice', hy: 'Ձայն' },
  'appset.tab.ai': { ru: 'ИИ', en: 'AI', hy: 'ԱԲ' },
  'appset.tab.pult': { ru: 'Пульт', en: 'Remote', hy: 'Հեռակառավարում' },
  'appset.tab.specialists': { ru: 'Специалисты', en: 'Specialists', hy: 'Մասնագետներ' },
  'appset.tab.schedule': { ru: 'Расписание', en: 'Schedule', hy: 'Ժամանակացույց' },
  'appset.tab.feedback': { ru: 'Обратная связь', en: 'Feedback', hy: 'Հետադարձ կապ' },
  'appset.tab.skills': { ru: 'Управление', en: 'Admin', hy: 'Կառավարում' },
  'appset.alwaysOn': { ru: 'Всегда включено', en: 'Always on', hy: 'Միշտ միացված է' },
};
