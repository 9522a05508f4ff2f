/*
 * Supplies the texts for writing and sending feedback, and for the owner's list of what came in
 * from accounts. Each key leads to one plain text in Russian, English and Armenian, and the table
 * has no plural forms. The type import leaves nothing at run time, so the module is pure data: no
 * state, no calls and no order to keep. Several texts say where the feedback and its screenshots
 * end up, so they must stay true to what happens to them.
 */
import type { Strings } from './entry.ts';

/**
 * `thanks` speaks only of saving on this computer, while `thanksSent` says the feedback was sent,
 * so the two can't be swapped. `savedAt` needs a `{path}` and `fbShots` an `{n}`; a renamed
 * placeholder must change in the three languages together. The count stands after a colon, so one
 * form fits each number: 1 gives "screenshots: 1" and 5 gives "screenshots: 5", with no plural
 * entry needed.
 */
export const feedbackStrings: Strings = {
  'appset.feedback.hint': {
    ru: 'Отзыв сохраняется на этом компьютере. Если вы вошли в аккаунт, его текст получат и разработчики; скриншоты остаются у вас.',
    en: 'Feedback is saved on this computer. If you are signed in to an account, its text also goes to the makers; screenshots stay with you.',
    hy: 'Կարծիքը պահպանվում է այս համակարգչում։ Եթե մուտք եք գործել հաշիվ, տեքստը կստանան նաև մշակողները. էկրանապատկերները մնում են ձեզ մոտ։',
  },
  'appset.feedback.kindWish': { ru: 'Пожелание', en: 'Wish', hy: 'Ցանկություն' },
  'appset.feedback.kindIdea': { ru: 'Идея', en: 'Idea', hy: 'Գաղափար' },
  'appset.feedback.kindBug': { ru: 'Ошибка', en: 'Fault', hy: 'Սխալ' },
  'appset.feedback.kindLiked': { ru: 'Понравилось', en: 'Liked', hy: 'Դուր եկավ' },
  'appset.feedback.kindDisliked': { ru: 'Не понравилось', en: 'Disliked', hy: 'Դուր չեկավ' },
  'appset.feedback.placeholder': {
    ru: 'Что случилось или чего не хватает? Скриншот можно вставить прямо сюда.',
    en: 'What happened, or what is missing? You can paste a screenshot right here.',
    hy: 'Ի՞նչ է պատահել կամ ի՞նչն է պակասում։ Էկրանապատկերը կարելի է տեղադրել հենց այստեղ։',
  },
  'appset.feedback.attach': { ru: 'Приложить скриншот', en: 'Attach a screenshot', hy: 'Կցել էկրանապատկեր' },
  'appset.feedback.removeShot': {
    ru: 'Убрать скриншот',
    en: 'Remove the screenshot',
    hy: 'Հեռացնել էկրանապատկերը',
  },
  'appset.feedback.send': { ru: 'Отправить', en: 'Send', hy: 'Ուղարկել' },
  'appset.feedback.empty': {
    ru: 'Напишите хотя бы пару слов.',
    en: 'Write a few words first.',
    hy: 'Գրեք գոնե մի քանի բառ։',
  },
  'appset.feedback.thanks': {
    ru: 'Спасибо! Отзыв сохранён на этом компьютере.',
    en: 'Thank you! Your feedback is saved on this computer.',
    hy: 'Շնորհակալություն։ Կարծիքը պահպանված է այս համակարգչում։',
  },
  'appset.feedback.thanksSent': {
    ru: 'Спасибо! Отзыв отправлен.',
    en: 'Thank you! Your feedback was sent.',
    hy: 'Շնորհակալություն։ Կարծիքն ուղարկված է։',
  },
  'appset.feedback.savedAt': {
    ru: 'Сохранено на этом компьютере: {path}',
    en: 'Saved on this computer: {path}',
    hy: 'Պահպանված է այս համակարգչում՝ {path}',
  },
  'appset.feedback.failed': {
    ru: 'Отзыв не удалось сохранить.',
    en: 'Your feedback could not be saved.',
    hy: 'Կարծիքը չհաջողվեց պահպանել։',
  },
  'appset.owner.fbPeople': {
    ru: 'Отзывы из аккаунтов',
    en: "Feedback from people's accounts",
    hy: 'Կարծիքներ հաշիվներից',
  },
  'appset.owner.fbPeopleOff': {
    ru: 'Список недоступен: нужны связь и вход в аккаунт владельца.',
    en: "The list isn't available: it needs a connection and the owner's account.",
    hy: 'Ցանկը հասանելի չէ. պետք են կապ և սեփականատիրոջ հաշիվ։',
  },
  'appset.owner.fbPeopleNone': {
    ru: 'Никто пока ничего не прислал.',
    en: 'Nobody has sent anything yet.',
    hy: 'Դեռ ոչ ոք ոչինչ չի ուղարկել։',
  },
  'appset.owner.fbShots': { ru: 'скриншотов: {n}', en: 'screenshots: {n}', hy: 'էկրանապատկերներ՝ {n}' },
};
