import type { Strings } from './entry.ts';

export const enginesStrings: Strings = {
  'main.cxsandbox.allowTitle': {
    ru: 'Полный доступ для Codex',
    en: 'Full access for Codex',
    hy: 'Լիակատար մուտք Codex-ի համար',
  },
  'main.cxsandbox.allowAsk': {
    ru: 'Снять с Codex ограничения на запись?',
    en: 'Lift the write limits of Codex?',
    hy: 'Հանե՞լ Codex-ի գրելու սահմանափակումները։',
  },
  'main.cxsandbox.allowDetail': {
    ru: 'Codex сможет работать и за пределами открытых папок. Об опасном он всё равно спросит, а пароли и ключи останутся закрыты. Вернуть ограничения можно в любой момент.',
    en: 'Codex will be able to work outside the open folders too. It will still ask before anything dangerous, and passwords and keys stay closed. You can bring the limits back at any time.',
    hy: 'Codex-ը կկարողանա աշխատել նաև բաց թղթապանակներից դուրս։ Վտանգավոր քայլից առաջ այն դարձյալ կհարցնի, իսկ գաղտնաբառերն ու բանալիները կմնան փակ։ Սահմանափակումները կարելի է վերադարձնել ցանկացած պահի։',
  },
  'main.cxsandbox.allowConfirm': {
    ru: 'Дать полный доступ',
    en: 'Give full access',
    hy: 'Տալ լիակատար մուտք',
  },
};
