import type { Strings } from './entry.ts';

export const gitStrings: Strings = {
  'main.git.timeout': {
    ru: 'Git не ответил за {min} мин и был остановлен.',
    en: 'Git did not answer within {min} min and was stopped.',
    hy: 'Git-ը {min} րոպեում չպատասխանեց և կանգնեցվեց։',
  },
  'main.git.statusErr': {
    ru: 'Не удалось узнать, что изменилось в проекте.',
    en: 'Could not find out what changed in the project.',
    hy: 'Չհաջողվեց պարզել, թե ինչ է փոխվել նախագծում։',
  },
};
