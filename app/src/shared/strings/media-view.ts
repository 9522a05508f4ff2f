/*
 * Supplies the wording of a media generation screen in Russian, English and Armenian: prices and
 * cheaper or better models, confirmation of a costly run, stopping, daily spending, and what
 * became of the finished file. The entries are looked up by key and hold no logic, so the choice
 * between similar messages, such as the two stop warnings, is made by whoever reads them. Amounts,
 * model names and file names arrive through slots in braces.
 */
import type { Strings } from './entry.ts';

/**
 * An entry may be a list of word forms in place of one string, as credits is. Russian needs three
 * (1 кредит, 2 кредита, 5 кредитов), English two, and Armenian repeats one word because its noun
 * stays the same after a number. Slots are matched by name, not position, since word order
 * differs: spendHint opens with {threshold} in Armenian only. With {today} as 2 and {daily} as 10,
 * spendShort gives "2 of 10". Keep stopReady and stopPaid apart, as one warns of a lost file and
 * the other of money already spent. Likewise fileTrashed says space returns only after emptying
 * the trash, while fileGone means deletion.
 */
export const mediaViewStrings: Strings = {
  'mstudio.credits': {
    ru: ['кредит', 'кредита', 'кредитов'],
    en: ['credit', 'credits'],
    hy: ['կրեդիտ', 'կրեդիտ'],
  },
  'mstudio.priceN': { ru: '{price} за {n} шт.', en: '{price} for {n}', hy: '{price}՝ {n} հատի համար' },
  'mstudio.do': { ru: 'Сделать', en: 'Do it', hy: 'Կատարել' },
  'mstudio.retry': { ru: 'Повторить', en: 'Try again', hy: 'Կրկնել' },
  'mstudio.retryTitle': {
    ru: 'Задание прервалось',
    en: 'The job was interrupted',
    hy: 'Առաջադրանքն ընդհատվել է',
  },
  'mstudio.aiJob': { ru: 'Агент предлагает', en: 'The agent suggests', hy: 'Գործակալն առաջարկում է' },
  'mstudio.confirm.title': { ru: 'Подтвердите цену', en: 'Confirm the price', hy: 'Հաստատեք գինը' },
  'mstudio.alt.cheaper': {
    ru: 'Дешевле: {model}, {price}',
    en: 'Cheaper: {model}, {price}',
    hy: 'Ավելի էժան՝ {model}, {price}',
  },
  'mstudio.alt.better': {
    ru: 'Лучше: {model}, {price}',
    en: 'Better: {model}, {price}',
    hy: 'Ավելի լավ՝ {model}, {price}',
  },
  'mstudio.stop': { ru: 'Стоп', en: 'Stop', hy: 'Կանգ' },
  'mstudio.stopHint': { ru: 'Остановить работу', en: 'Stop the work', hy: 'Կանգնեցնել աշխատանքը' },
  'mstudio.stopReady': {
    ru: 'Готовый файл пропадёт. Остановить?',
    en: 'The finished file will be lost. Stop?',
    hy: 'Պատրաստի ֆայլը կկորչի։ Կանգնեցնե՞լ',
  },
  'mstudio.stopPaid': {
    ru: 'Уже оплачено. Остановить?',
    en: 'Already paid for. Stop?',
    hy: 'Արդեն վճարված է։ Կանգնեցնե՞լ',
  },
  'mstudio.wide': { ru: 'На всё окно', en: 'Over the whole window', hy: 'Ամբողջ պատուհանով' },
  'mstudio.spendShort': { ru: '{today} из {daily}', en: '{today} of {daily}', hy: '{today} / {daily}' },
  'mstudio.spend': {
    ru: 'Закупка за сегодня: {today} при дневном лимите {daily}',
    en: 'Bought today: {today}, of a daily limit of {daily}',
    hy: 'Այսօրվա գնումները՝ {today}, օրական սահմանաչափը՝ {daily}',
  },
  'mstudio.spendHint': {
    ru: 'Запуск дороже {threshold} требует подтверждения',
    en: 'A run above {threshold} asks first',
    hy: '{threshold}-ից թանկ գործարկումը հաստատում է պահանջում',
  },
  'mstudio.model': { ru: 'Модель', en: 'Model', hy: 'Մոդել' },
  'mstudio.start.noKey': {
    ru: 'Для генерации добавьте ключ WaveSpeed в настройках, в «Подключениях», или войдите в аккаунт.',
    en: 'To generate, add a WaveSpeed key in the settings under Connections, or sign in to your account.',
    hy: 'Գեներացման համար ավելացրեք WaveSpeed բանալին կարգավորումների «Միացումներ» բաժնում կամ մուտք գործեք հաշիվ։',
  },
  'mstudio.saved': { ru: 'Файл сохранён', en: 'The file is saved', hy: 'Ֆայլը պահված է' },
  'mstudio.fileTrashed': {
    ru: 'Файл в корзине системы, под именем {name}. Место освободится, когда вы её очистите',
    en: 'The file is in the system’s trash, as {name}. Emptying that frees its space',
    hy: 'Ֆայլը համակարգի աղբարկղում է՝ {name} անունով։ Տեղը կազատվի, երբ այն դատարկեք',
  },
  'mstudio.fileGone': { ru: 'Файл удалён', en: 'The file is deleted', hy: 'Ֆայլը ջնջված է' },
  'mstudio.saveFail': {
    ru: 'Не удалось сохранить файл',
    en: 'The file could not be saved',
    hy: 'Չհաջողվեց պահպանել ֆայլը',
  },
};
