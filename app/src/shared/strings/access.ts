import type { Strings } from './entry.ts';

export const accessStrings: Strings = {
  'access.plan.name': { ru: 'Планирование', en: 'Planning', hy: 'Պլանավորում' },
  'access.plan.sub': {
    ru: 'Видит всё, кроме паролей и ключей, и ничего не меняет',
    en: 'Sees everything except passwords and keys, and changes nothing',
    hy: 'Տեսնում է ամեն ինչ, բացի գաղտնաբառերից և բանալիներից, և ոչինչ չի փոխում',
  },
  'access.plan.sub.codex': {
    ru: 'Читает файлы, но ничего не меняет',
    en: 'Reads files but changes nothing',
    hy: 'Կարդում է ֆայլերը, բայց ոչինչ չի փոխում',
  },
  'access.folder.name': { ru: 'Работа в папке', en: 'Work in the folder', hy: 'Աշխատանք թղթապանակում' },
  'access.folder.sub': {
    ru: 'Работает в открытых папках; за их пределы выходит и опасное делает только с вашего разрешения',
    en: 'Works in the open folders; leaves them or does anything dangerous only with your permission',
    hy: 'Աշխատում է բաց թղթապանակներում. դրանցից դուրս և վտանգավոր քայլերը՝ միայն ձեր թույլտվությամբ',
  },
  'access.folder.sub.codex': {
    ru: 'Меняет файлы только в открытых папках; об опасном спрашивает',
    en: 'Changes files only in the open folders; asks before anything dangerous',
    hy: 'Փոխում է ֆայլերը միայն բաց թղթապանակներում. վտանգավորից առաջ հարցնում է',
  },
  'access.full.name': { ru: 'Полный доступ', en: 'Full access', hy: 'Լիակատար մուտք' },
  'access.full.sub': {
    ru: 'Действует везде, кроме паролей и ключей; об опасном спрашивает',
    en: 'Acts everywhere except passwords and keys; asks before anything dangerous',
    hy: 'Գործում է ամենուր, բացի գաղտնաբառերից և բանալիներից. վտանգավորից առաջ հարցնում է',
  },
  'access.full.sub.codex': {
    ru: 'Работает без ограничений записи; об опасном спрашивает',
    en: 'Works without write limits; asks before anything dangerous',
    hy: 'Աշխատում է առանց գրելու սահմանափակումների. վտանգավորից առաջ հարցնում է',
  },
  'access.unavailable': {
    ru: 'Список уровней доступа сейчас недоступен',
    en: 'The list of access levels is not available right now',
    hy: 'Մուտքի մակարդակների ցանկն այժմ հասանելի չէ',
  },
};
