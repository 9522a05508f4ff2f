/*
 * Holds the wording for opening, closing and arranging agents' windows, for choosing one, two or
 * three screens side by side, and for the banner shown while an agent uses the person's screen.
 * The entries are grouped by subject and not by prefix: the chat keys here concern that banner,
 * while viewer.ts has chat keys about searching documents. Since t is given a key without the name
 * of a file, a new key should not repeat one from a neighbouring file.
 */
import type { Strings } from './entry.ts';

/**
 * Armenian joins its case ending to the inserted name with a hyphen, as in {agent}-ին or {name}-ը,
 * so the ending has to stay directly behind the closing brace. The limit of three screens is
 * written out as a word in tabs.maxScreens and shows again in view.one, view.two and view.three. A
 * fourth screen would need a new label and a new sentence in each language. tabs.maxWindows names
 * no number, so it holds for any limit on the windows of one agent.
 */
export const windowsStrings: Strings = {
  'windows.write': { ru: 'Напишите {agent}', en: 'Write to {agent}', hy: 'Գրեք {agent}-ին' },
  'windows.close': { ru: 'Закрыть окно', en: 'Close the window', hy: 'Փակել պատուհանը' },
  'windows.divider': { ru: 'Ширина экранов', en: 'Width of the screens', hy: 'Էկրանների լայնությունը' },
  'agents.emptyHint': {
    ru: 'Выберите агента наверху, и здесь откроется его окно',
    en: 'Choose an agent above, and its window opens here',
    hy: 'Ընտրեք գործակալ վերևում, և այստեղ կբացվի նրա պատուհանը',
  },
  'tabs.addAgentTitle': { ru: 'Открыть агента', en: 'Open an agent', hy: 'Բացել գործակալ' },
  'tabs.hears': { ru: 'Микрофон включён', en: 'The microphone is on', hy: 'Խոսափողը միացված է' },
  'tabs.openAgentHeader': {
    ru: 'Открыть агента в новом окне',
    en: 'Open an agent in a new window',
    hy: 'Բացել գործակալ նոր պատուհանում',
  },
  'tabs.maxWindows': {
    ru: 'Больше окон {agent} не открыть: сначала закройте одно из них',
    en: 'No further window of {agent} can be open: close one of them first',
    hy: '{agent}-ի այլ պատուհան չի բացվի. նախ փակեք դրանցից մեկը',
  },
  'tabs.maxScreens': {
    ru: 'Больше трёх экранов рядом не помещается',
    en: 'No more than three screens fit beside each other',
    hy: 'Կողք կողքի երեք էկրանից ավելի չի տեղավորվում',
  },
  'view.layoutGroup': { ru: 'Экраны', en: 'Screens', hy: 'Էկրաններ' },
  'view.one': { ru: 'Один экран', en: 'One screen', hy: 'Մեկ էկրան' },
  'view.two': { ru: 'Два экрана', en: 'Two screens', hy: 'Երկու էկրան' },
  'view.three': { ru: 'Три экрана', en: 'Three screens', hy: 'Երեք էկրան' },
  'chat.screenBanner': {
    ru: '{name} управляет вашим экраном',
    en: '{name} is using your screen',
    hy: '{name}-ը կառավարում է ձեր էկրանը',
  },
  'chat.screenHide': { ru: 'Скрыть', en: 'Hide', hy: 'Թաքցնել' },
  'chat.screenStop': { ru: 'Остановить', en: 'Stop', hy: 'Կանգնեցնել' },
};
