import type { Strings } from './entry.ts';

export const shellStrings: Strings = {
  'main.errnet.userMessage': {
    ru: 'В программе произошла ошибка. Чаты и сообщения сохранены. Лучше перезапустить VARNOLT; пока вы не ответили, новая работа не начинается.',
    en: 'Something went wrong in the program. Your chats and messages are saved. It is best to restart VARNOLT; no new work begins until you answer.',
    hy: 'Ծրագրում սխալ է տեղի ունեցել։ Զրույցներն ու հաղորդագրությունները պահպանված են։ Լավ է վերագործարկել VARNOLT-ը․ քանի դեռ չեք պատասխանել, նոր աշխատանք չի սկսվում։',
  },
  'main.errnet.hold': {
    ru: 'После ошибки программа ждёт вашего ответа: перезапустить или продолжить. До этого новая работа не начинается.',
    en: 'After an error the program waits for your answer: restart or continue. No new work begins before that.',
    hy: 'Սխալից հետո ծրագիրը սպասում է ձեր պատասխանին՝ վերագործարկել կամ շարունակել։ Մինչ այդ նոր աշխատանք չի սկսվում։',
  },
  'main.errnet.restart': { ru: 'Перезапустить', en: 'Restart', hy: 'Վերագործարկել' },
  'main.errnet.continue': { ru: 'Продолжить', en: 'Continue', hy: 'Շարունակել' },
  'main.app.empty': { ru: 'Текста нет', en: 'There is no text', hy: 'Տեքստ չկա' },
  'main.app.noCleaner': {
    ru: 'Улучшать текст пока нечем: не подключена модель по ключу',
    en: 'Nothing can improve the text yet: no model with a key is connected',
    hy: 'Տեքստը բարելավելու միջոց դեռ չկա․ բանալիով մոդել միացված չէ',
  },
};
