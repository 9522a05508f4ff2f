/*
 * Holds the texts for letting an agent see and operate the VARNOLT window: the settings switch,
 * the labels shown while a tool works, the tool descriptions, and the results and refusals. The
 * entries follow the path of one call: a desc text explains the tool, a main.tool.computer label
 * names the step, and a result or refusal text reports how it went. The wording sets an order of
 * calls, with a screenshot before any other tool, because coordinates are pixels of the last one,
 * and another after each action. The table only states these rules; it does not carry them out.
 */
import type { Strings } from './entry.ts';

/**
 * In the main.computer entries the English text is mostly the fullest, written as instructions to
 * the agent: the click count of 1 to 3, the default left button and the list of cmd shortcuts
 * stand only there, so a changed rule must reach the English text first. The five tools share
 * suffixes across main.tool.computer and main.computer.desc, and the English unknownTool text
 * lists them again, so a new tool touches all three places. For a point 1300, 400 on a shot 1200
 * wide, the outside text reads "The point 1300, 400 lies outside the last screenshot." The areas
 * closed to agents are listed in both appset.computer.sub and personOnly, which should agree.
 */
export const computerStrings: Strings = {
  'appset.computer.title': {
    ru: 'Агенты могут управлять окном',
    en: 'Agents may work in this window',
    hy: 'Գործակալները կարող են կառավարել պատուհանը',
  },
  'appset.computer.sub': {
    ru: 'Агент без вопросов и без проверок делает снимки окна VARNOLT, нажимает и печатает в нём. Другие программы, карточки, терминал, настройки, уровни доступа, отправка сообщений и «Медиа» ему недоступны. На уровне «Планирование» не действует.',
    en: 'Unasked and unchecked, an agent takes screenshots of the VARNOLT window, clicks and types in it. Other programs, cards, the terminal, settings, access levels, sending messages and Media are closed to it. Not at the Planning level.',
    hy: 'Գործակալն առանց հարցնելու և առանց ստուգումների նկարում է VARNOLT-ի պատուհանը, սեղմում և տպում դրանում։ Այլ ծրագրերը, քարտերը, տերմինալը, կարգավորումները, հասանելիության մակարդակները, հաղորդագրություններ ուղարկելը և «Մեդիան» նրան հասանելի չեն։ «Պլանավորում» մակարդակում չի գործում։',
  },
  'appset.computer.fail': {
    ru: 'Не удалось переключить. Попробуйте ещё раз.',
    en: 'It could not be switched. Try again.',
    hy: 'Չհաջողվեց փոխարկել։ Կրկին փորձեք։',
  },
  'main.tool.computer.screenshot': {
    ru: 'Делает снимок окна',
    en: 'Takes a screenshot',
    hy: 'Նկարում է պատուհանը',
  },
  'main.tool.computer.click': {
    ru: 'Нажимает в окне',
    en: 'Clicks in the window',
    hy: 'Սեղմում է պատուհանում',
  },
  'main.tool.computer.type': { ru: 'Печатает текст', en: 'Types text', hy: 'Տպում է տեքստ' },
  'main.tool.computer.key': { ru: 'Нажимает клавиши', en: 'Presses keys', hy: 'Սեղմում է ստեղներ' },
  'main.tool.computer.scroll': {
    ru: 'Прокручивает окно',
    en: 'Scrolls the window',
    hy: 'Ոլորում է պատուհանը',
  },
  'main.computer.desc.screenshot': {
    ru: 'Снимок окна VARNOLT. Других программ на нём нет. Нужен перед любым действием и после него.',
    en: 'Take a screenshot of the VARNOLT window in which you run. It shows no other program. Take one before any other computer tool, and again after each action to see what it did.',
    hy: 'VARNOLT-ի պատուհանի պատկերը։ Այլ ծրագրեր չեն երևում։ Պետք է ամեն գործողությունից առաջ և հետո։',
  },
  'main.computer.desc.click': {
    ru: 'Нажатие в окне VARNOLT; x и y — пиксели последнего снимка.',
    en: 'Click in the VARNOLT window. x and y are pixels of the last screenshot. button is left (default) or right; count is 1 (default) to 3. Permission cards and the terminal are refused.',
    hy: 'Սեղմում VARNOLT-ի պատուհանում․ x-ը և y-ը վերջին պատկերի պիքսելներն են։',
  },
  'main.computer.desc.type': {
    ru: 'Ввод текста в поле, которое сейчас в фокусе.',
    en: 'Type text into the focused field of the VARNOLT window. Click the field first.',
    hy: 'Տեքստի մուտքագրում ակտիվ դաշտում։',
  },
  'main.computer.desc.key': {
    ru: 'Нажатие клавиши или сочетания, например enter или cmd+a.',
    en: 'Press one key or combination in the VARNOLT window, such as enter, escape, tab, down, f2, shift+tab or cmd+a. With cmd: a selects all, c copies, x cuts, v pastes, z undoes, shift+z redoes.',
    hy: 'Ստեղնի կամ համադրության սեղմում, օրինակ՝ enter կամ cmd+a։',
  },
  'main.computer.desc.scroll': {
    ru: 'Прокрутка в точке x, y; положительное число — вниз.',
    en: 'Turn the mouse wheel at x, y (pixels of the last screenshot). A positive amount scrolls down, a negative one up; one unit is about two lines.',
    hy: 'Ոլորում x, y կետում․ դրական թիվը՝ ներքև։',
  },
  'main.computer.shotDone': {
    ru: 'Снимок окна VARNOLT, {w} на {h} пикселей.',
    en: 'Screenshot of the VARNOLT window, {w} by {h} pixels. Give coordinates in these pixels.',
    hy: 'VARNOLT-ի պատուհանի պատկեր՝ {w} × {h} պիքսել։',
  },
  'main.computer.clicked': {
    ru: 'Нажато в точке {x}, {y}.',
    en: 'Clicked at {x}, {y}.',
    hy: 'Սեղմված է {x}, {y} կետում։',
  },
  'main.computer.typed': { ru: 'Текст введён.', en: 'The text was typed.', hy: 'Տեքստը մուտքագրված է։' },
  'main.computer.pressed': { ru: 'Нажато: {keys}.', en: 'Pressed {keys}.', hy: 'Սեղմված է՝ {keys}։' },
  'main.computer.scrolled': { ru: 'Прокручено.', en: 'Scrolled.', hy: 'Ոլորված է։' },
  'main.computer.off': {
    ru: 'Управление окном выключено.',
    en: 'Computer control is switched off. Only the user can switch it on, in Settings, General.',
    hy: 'Պատուհանի կառավարումն անջատված է։',
  },
  'main.computer.shotFirst': {
    ru: 'Сначала нужен снимок окна.',
    en: 'Take a screenshot first: coordinates and input refer to it.',
    hy: 'Նախ պետք է պատուհանի պատկերը։',
  },
  'main.computer.noWindow': {
    ru: 'Окно VARNOLT закрыто, скрыто или свёрнуто.',
    en: 'The VARNOLT window is closed, hidden or minimised. Ask the user to show it, then take a new screenshot.',
    hy: 'VARNOLT-ի պատուհանը փակ է, թաքցված կամ ծալված։',
  },
  'main.computer.shotFailed': {
    ru: 'Снимок вышел пустым.',
    en: 'The screenshot came back empty. Take it again.',
    hy: 'Պատկերը դատարկ է ստացվել։',
  },
  'main.computer.outside': {
    ru: 'Точка {x}, {y} лежит вне последнего снимка.',
    en: 'The point {x}, {y} lies outside the last screenshot. Choose one inside it.',
    hy: '{x}, {y} կետը վերջին պատկերից դուրս է։',
  },
  'main.computer.unknownKey': {
    ru: 'Сочетание «{keys}» неизвестно.',
    en: 'The key combination "{keys}" is not known. Use one key such as enter, tab, escape, up, f5, a letter or a digit, after any of cmd+, ctrl+, alt+ and shift+.',
    hy: '«{keys}» համադրությունն անհայտ է։',
  },
  'main.computer.unknownTool': {
    ru: 'Инструмента «{name}» нет.',
    en: 'There is no tool "{name}". The tools are screenshot, click, type, key and scroll.',
    hy: '«{name}» գործիք չկա։',
  },
  'main.computer.personOnly': {
    ru: 'Карточками, терминалом, настройками, доступом, отправкой и «Медиа» пользуется только человек.',
    en: 'Refused: that point or the keyboard focus is in something that only the user may use: a card, the terminal, settings, access rights, sending, publishing or the paid Media view. Do not try another way to reach it.',
    hy: 'Քարտերից, տերմինալից, կարգավորումներից, հասանելիությունից, ուղարկումից և «Մեդիայից» օգտվում է միայն մարդը։',
  },
  'main.computer.personSends': {
    ru: 'Отправляет написанное только человек.',
    en: 'Refused: Enter in a text field would send it in the name of the user. Leave the text for the user to send; for a new line, type a line break.',
    hy: 'Գրվածն ուղարկում է միայն մարդը։',
  },
  'main.computer.failed': {
    ru: 'Инструмент не сработал: {error}',
    en: 'The tool failed: {error}',
    hy: 'Գործիքը չաշխատեց՝ {error}',
  },
};
