/*
 * Supplies two kinds of text for choosing a project icon, in Russian, English and Armenian. The
 * first is ordinary interface wording: tab titles, the search prompt and the colour names. The
 * second is a keyword list for each icon, made of related words rather than a sentence, so that an
 * icon can be described by its subject as well as by its picture. None of the entries has a slot
 * in braces, so they can be used exactly as stored. Nothing is split, matched or sorted here; the
 * table only holds the words.
 */
import type { Strings } from './entry.ts';

/**
 * The iconWords values are lower-case words separated by single spaces, with no commas; keep to
 * that form, since the space is the only thing marking where a word ends. The lists are not
 * word-for-word translations: scale has six words in Russian and English but five in Armenian, so
 * positions cannot be compared across languages. A word need not be unique either: "notes" belongs
 * to both music and notebook, so it points to two icons. The Russian list for school holds both
 * "учёба" and "учеба", because the two spellings are different strings and a literal comparison
 * with one would miss the other. The last part of a key identifies the icon and stays the same in
 * every language.
 */
export const iconsStrings: Strings = {
  'icons.tabIcons': { ru: 'Значки', en: 'Icons', hy: 'Պատկերակներ' },
  'icons.tabEmoji': { ru: 'Эмодзи', en: 'Emoji', hy: 'Էմոջի' },
  'icons.search': { ru: 'Найти значок', en: 'Find an icon', hy: 'Գտնել պատկերակ' },
  'icons.color.white': { ru: 'Белый', en: 'White', hy: 'Սպիտակ' },
  'icons.color.red': { ru: 'Красный', en: 'Red', hy: 'Կարմիր' },
  'icons.color.orange': { ru: 'Оранжевый', en: 'Orange', hy: 'Նարնջագույն' },
  'icons.color.yellow': { ru: 'Жёлтый', en: 'Yellow', hy: 'Դեղին' },
  'icons.color.green': { ru: 'Зелёный', en: 'Green', hy: 'Կանաչ' },
  'icons.color.blue': { ru: 'Синий', en: 'Blue', hy: 'Կապույտ' },
  'icons.color.purple': { ru: 'Фиолетовый', en: 'Purple', hy: 'Մանուշակագույն' },
  'icons.color.pink': { ru: 'Розовый', en: 'Pink', hy: 'Վարդագույն' },
  'project.iconWords.folder': {
    ru: 'папка файлы каталог проект документы',
    en: 'folder files directory project documents',
    hy: 'պանակ ֆայլեր թղթապանակ նախագիծ փաստաթղթեր',
  },
  'project.iconWords.money': {
    ru: 'деньги финансы бюджет доллар оплата налоги',
    en: 'money finance budget dollar payment taxes',
    hy: 'փող ֆինանսներ բյուջե դոլար վճարում հարկեր',
  },
  'project.iconWords.book': {
    ru: 'книга чтение роман библиотека учебник',
    en: 'book reading novel library manual',
    hy: 'գիրք ընթերցանություն վեպ գրադարան դասագիրք',
  },
  'project.iconWords.school': {
    ru: 'учёба учеба школа курс университет диплом',
    en: 'school study course university degree',
    hy: 'ուսում դպրոց դասընթաց համալսարան դիպլոմ',
  },
  'project.iconWords.pencil': {
    ru: 'карандаш текст письмо черновик статья блог',
    en: 'pencil writing text draft article blog',
    hy: 'մատիտ տեքստ գրել սևագիր հոդված բլոգ',
  },
  'project.iconWords.code': {
    ru: 'код программа разработка скобки скрипт',
    en: 'code program development braces script',
    hy: 'կոդ ծրագիր մշակում փակագծեր սկրիպտ',
  },
  'project.iconWords.terminal': {
    ru: 'терминал консоль команда сервер оболочка',
    en: 'terminal console command server shell',
    hy: 'տերմինալ վահանակ հրաման սերվեր թաղանթ',
  },
  'project.iconWords.bot': {
    ru: 'робот бот агент автоматизация нейросеть',
    en: 'robot bot agent automation assistant',
    hy: 'ռոբոտ բոտ գործակալ ավտոմատացում օգնական',
  },
  'project.iconWords.music': {
    ru: 'музыка ноты песня звук подкаст',
    en: 'music notes song sound podcast',
    hy: 'երաժշտություն նոտաներ երգ ձայն փոդքասթ',
  },
  'project.iconWords.video': {
    ru: 'видео камера кино фильм съёмка монтаж',
    en: 'video camera film movie shooting editing',
    hy: 'տեսանյութ տեսախցիկ կինո ֆիլմ նկարահանում մոնտաժ',
  },
  'project.iconWords.palette': {
    ru: 'палитра дизайн рисование краски искусство',
    en: 'palette design painting colour art',
    hy: 'ներկապնակ դիզայն նկարչություն գույներ արվեստ',
  },
  'project.iconWords.megaphone': {
    ru: 'рупор реклама маркетинг объявление продвижение',
    en: 'megaphone advertising marketing announcement promotion',
    hy: 'բարձրախոս գովազդ մարքեթինգ հայտարարություն առաջխաղացում',
  },
  'project.iconWords.chart': {
    ru: 'график статистика отчёт аналитика данные',
    en: 'chart statistics report analytics data',
    hy: 'գծապատկեր վիճակագրություն հաշվետվություն վերլուծություն տվյալներ',
  },
  'project.iconWords.briefcase': {
    ru: 'портфель работа бизнес офис клиенты',
    en: 'briefcase work business office clients',
    hy: 'պայուսակ աշխատանք բիզնես գրասենյակ հաճախորդներ',
  },
  'project.iconWords.notebook': {
    ru: 'блокнот заметки дневник тетрадь записи',
    en: 'notebook notes diary journal planner',
    hy: 'նոթատետր նշումներ օրագիր տետր գրառումներ',
  },
  'project.iconWords.scale': {
    ru: 'весы право закон суд договор юрист',
    en: 'scales law legal court contract lawyer',
    hy: 'կշեռք իրավունք օրենք դատարան պայմանագիր',
  },
  'project.iconWords.globe': {
    ru: 'глобус сайт интернет мир языки перевод',
    en: 'globe website internet world languages translation',
    hy: 'գլոբուս կայք համացանց աշխարհ լեզուներ թարգմանություն',
  },
  'project.iconWords.plane': {
    ru: 'самолётик поездка путешествие отправка рассылка',
    en: 'plane trip travel send newsletter',
    hy: 'ինքնաթիռ ուղևորություն ճամփորդություն ուղարկել նամակներ',
  },
  'project.iconWords.rocket': {
    ru: 'ракета запуск стартап космос релиз',
    en: 'rocket launch startup space release',
    hy: 'հրթիռ մեկնարկ ստարտափ տիեզերք թողարկում',
  },
  'project.iconWords.wrench': {
    ru: 'ключ ремонт инструмент настройка мастерская',
    en: 'wrench repair tool setup workshop',
    hy: 'բանալի վերանորոգում գործիք կարգավորում արհեստանոց',
  },
  'project.iconWords.brain': {
    ru: 'мозг идеи мысли знания психология',
    en: 'brain ideas thinking knowledge psychology',
    hy: 'ուղեղ գաղափարներ մտքեր գիտելիք հոգեբանություն',
  },
  'project.iconWords.heart': {
    ru: 'сердце любовь семья личное свадьба',
    en: 'heart love family personal wedding',
    hy: 'սիրտ սեր ընտանիք անձնական հարսանիք',
  },
  'project.iconWords.health': {
    ru: 'здоровье врач медицина стетоскоп клиника',
    en: 'health doctor medicine stethoscope clinic',
    hy: 'առողջություն բժիշկ բժշկություն լսափողակ կլինիկա',
  },
  'project.iconWords.sport': {
    ru: 'спорт гантель фитнес тренировка зал',
    en: 'sport dumbbell fitness workout gym',
    hy: 'սպորտ մարզագունդ ֆիթնես մարզում մարզասրահ',
  },
  'project.iconWords.paw': {
    ru: 'лапа животные собака кошка питомец',
    en: 'paw animals dog cat pet',
    hy: 'թաթ կենդանիներ շուն կատու ընտանի',
  },
  'project.iconWords.plant': {
    ru: 'растение сад цветы дача природа',
    en: 'plant garden flowers growth nature',
    hy: 'բույս այգի ծաղիկներ աճ բնություն',
  },
  'project.iconWords.sun': {
    ru: 'солнце лето отпуск погода энергия',
    en: 'sun summer holiday weather energy',
    hy: 'արև ամառ արձակուրդ եղանակ էներգիա',
  },
  'project.iconWords.star': {
    ru: 'звезда избранное важное оценка лучшее',
    en: 'star favourite important rating best',
    hy: 'աստղ ընտրյալ կարևոր գնահատական լավագույն',
  },
  'project.iconWords.cart': {
    ru: 'корзина магазин покупки заказы товары',
    en: 'cart shop shopping orders goods',
    hy: 'զամբյուղ խանութ գնումներ պատվերներ ապրանքներ',
  },
  'project.iconWords.flask': {
    ru: 'колба наука опыт лаборатория исследование химия',
    en: 'flask science experiment laboratory research chemistry',
    hy: 'փորձանոթ գիտություն փորձ լաբորատորիա հետազոտություն քիմիա',
  },
};
