// The films are played in each language of the window, and the demo in Russian, too. What people say and make there is
// invented, and translated here.
import { STRINGS } from '../../src/shared/strings-dict.ts';
import type { UiLang } from '../../src/shared/ui-lang.ts';

/** English, Russian, Armenian. A shorter phrase may stand inside a longer one. */
const WORDS: readonly (readonly [en: string, ru: string, hy: string])[] = [
  // The workshop and its files
  ['Anna', 'Анна', 'Աննա'],
  ['Glina pottery', 'Гончарня «Глина»', '«Գլինա» խեցեգործարան'],
  ['The site of our workshop.', 'Сайт нашей мастерской.', 'Մեր արհեստանոցի կայքը։'],
  ['<h1>Glina</h1>', '<h1>Глина</h1>', '<h1>Գլինա</h1>'],
  ['Open Monday', 'Открыто с понедельника', 'Բաց է երկուշաբթիից'],
  ['to Friday', 'по пятницу', 'ուրբաթ'],
  ['to Saturday', 'по субботу', 'շաբաթ'],
  ['item,price', 'изделие,цена', 'ապրանք,գին'],
  ['Green vase', 'Зелёная ваза', 'Կանաչ ծաղկաման'],
  ['Red vase', 'Красная ваза', 'Կարմիր ծաղկաման'],
  ['Blue vase', 'Синяя ваза', 'Կապույտ ծաղկաման'],
  ['Tall vase', 'Высокая ваза', 'Բարձր ծաղկաման'],
  ['Vase', 'Ваза', 'Ծաղկաման'],
  ['Cup', 'Чашка', 'Բաժակ'],
  ['Bowl', 'Миска', 'Թաս'],
  ['Morning', 'Утро', 'Առավոտ'],

  // The plan of the fair
  ['Spring fair', 'Весенняя ярмарка', 'Գարնանային տոնավաճառ'],
  [
    'Saturday, 10:00 to 18:00, in the old market hall. We bring forty pieces and a wheel.',
    'Суббота, с 10:00 до 18:00, в старых торговых рядах. Везём сорок изделий и гончарный круг.',
    'Շաբաթ, 10:00-ից 18:00, հին շուկայի սրահում։ Տանում ենք քառասուն իր և դուրգ։',
  ],
  ['Before the fair', 'До ярмарки', 'Տոնավաճառից առաջ'],
  ['Book the stall', 'Забронировать место', 'Ամրագրել տեղը'],
  ['Fire the last vases', 'Обжечь последние вазы', 'Թրծել վերջին ծաղկամանները'],
  ['Print the price tags', 'Напечатать ценники', 'Տպել գնապիտակները'],
  ['Ask Boris for the van', 'Попросить у Бориса фургон', 'Բորիսից խնդրել ֆուրգոնը'],
  ['What we bring', 'Что везём', 'Ինչ ենք տանում'],
  ['| Piece | Count | Price |', '| Изделие | Штук | Цена |', '| Իր | Քանակ | Գին |'],
  ['Pack the wheel', 'Упаковать круг', 'Փաթեթավորել դուրգը'],

  // What is said in the chats
  [
    'Come to the spring fair this Saturday! We bring new vases and cups, still warm from the kiln.',
    'Приходите в субботу на весеннюю ярмарку! Привезём новые вазы и чашки, ещё тёплые после печи.',
    'Այս շաբաթ եկեք գարնանային տոնավաճառ։ Կբերենք նոր ծաղկամաններ և բաժակներ, դեռ տաք՝ հնոցից։',
  ],
  [
    'The task stays open until you accept the result.',
    'Задача открыта, пока вы не примете результат.',
    'Առաջադրանքը բաց է, քանի դեռ չեք ընդունել արդյունքը։',
  ],
  ['Dear friends!', 'Дорогие друзья!', 'Սիրելի՛ ընկերներ։'],
  ['Write an invitation to the fair', 'Напиши приглашение на ярмарку', 'Գրիր տոնավաճառի հրավեր'],
  ['What is missing in our invitation?', 'Чего не хватает в приглашении?', 'Ի՞նչ է պակասում հրավերում։'],
  ['invitation', 'приглашение', 'հրավեր'],
  [
    'The text is clear. I would add the address of the hall and say that children may try the wheel.',
    'Текст понятный. Я бы добавил адрес рядов и то, что детям дадут попробовать гончарный круг.',
    'Տեքստը հասկանալի է։ Կավելացնեի սրահի հասցեն և այն, որ երեխաները կարող են փորձել դուրգը։',
  ],
  [
    'please tell our customers that we are open on saturday',
    'Расскажи покупателям, что мы открыты и в субботу.',
    'Պատմիր գնորդներին, որ բաց ենք նաև շաբաթ օրը։',
  ],
  ['What should a large bowl cost?', 'Сколько должна стоить большая миска?', 'Ի՞նչ պիտի արժենա մեծ թասը։'],
  [
    'A cup is $14 and a vase $48. With its clay and its firing, **$26** is fair for a bowl.',
    'Чашка стоит $14, ваза $48. С глиной и обжигом честная цена миски **$26**.',
    'Բաժակն արժե $14, ծաղկամանը՝ $48։ Կավով և թրծումով թասի ազնիվ գինը **$26** է։',
  ],
  [
    'Answer briefly. Give prices in dollars.',
    'Отвечай кратко. Цены в долларах.',
    'Պատասխանիր կարճ։ Գները՝ դոլարով։',
  ],
  ['Which files belong to the site?', 'Какие файлы относятся к сайту?', 'Ո՞ր ֆայլերն են կայքինը։'],
  [
    'The page is index.html, its look is in styles/site.css, and prices.csv holds the prices.',
    'Страница в index.html, её вид в styles/site.css, цены в prices.csv.',
    'Էջը index.html-ն է, տեսքը՝ styles/site.css-ում, գները՝ prices.csv-ում։',
  ],
  [
    'Say on the site that we open on Saturdays too',
    'Напиши на сайте, что мы открыты и в субботу',
    'Կայքում գրիր, որ բաց ենք նաև շաբաթ օրը',
  ],
  ['The page names Saturday', 'На странице есть суббота', 'Էջում կա շաբաթ օրը'],
  ['It says “Monday to Saturday”', 'Написано «с понедельника по субботу»', 'Գրված է «երկուշաբթիից շաբաթ»'],
  ['It says “Monday to Friday”.', 'Там «с понедельника по пятницу».', 'Այնտեղ «երկուշաբթիից ուրբաթ» է։'],
  [
    'Add Saturday to the opening days',
    'Добавить субботу к дням работы',
    'Աշխատանքային օրերին ավելացնել շաբաթը',
  ],
  ['Read the page', 'Прочитать страницу', 'Կարդալ էջը'],
  [
    'The opening days are in index.html.',
    'Дни работы в index.html.',
    'Աշխատանքային օրերը index.html-ում են։',
  ],
  ['Here is my plan.', 'Вот мой план.', 'Ահա իմ պլանը։'],
  ['One line changes.', 'Меняется одна строка.', 'Փոխվում է մեկ տող։'],
  [
    'The page now says **Open Monday to Saturday**. Please have a look at it.',
    'Теперь на странице **Открыто с понедельника по субботу**. Посмотрите, пожалуйста.',
    'Հիմա էջում գրված է **Բաց է երկուշաբթիից շաբաթ**։ Խնդրում եմ, նայեք։',
  ],

  // What is said beside the studios
  [
    'Plan our stall at the spring fair',
    'Спланируй наше место на ярмарке',
    'Պլանավորիր մեր տեղը տոնավաճառում',
  ],
  [
    'The plan is in the studio: what to do before Saturday, and what to bring.',
    'План в студии: что сделать до субботы и что взять с собой.',
    'Պլանը ստուդիայում է՝ ինչ անել մինչև շաբաթ և ինչ տանել։',
  ],
  ['We need a look for our site', 'Нашему сайту нужен свой стиль', 'Մեր կայքին ոճ է պետք'],
  [
    'Start a design system from your brand colour, and I will make every page by it.',
    'Начните дизайн-систему с фирменного цвета, и все страницы я сделаю по ней.',
    'Դիզայն-համակարգը սկսեք ֆիրմային գույնից, և բոլոր էջերը կանեմ դրանով։',
  ],
  ['Draw a house with a workshop', 'Нарисуй дом с мастерской', 'Նկարիր արհեստանոցով տուն'],
  [
    'Here are two floors by the orchard. Move any wall, and the estimate follows.',
    'Вот два этажа у сада. Подвиньте любую стену, и смета пересчитается.',
    'Ահա երկու հարկ այգու մոտ։ Շարժեք ցանկացած պատ, և նախահաշիվը կփոխվի։',
  ],
  ['We need a picture for the poster', 'Нужна картинка для афиши', 'Պաստառի համար նկար է պետք'],
  [
    'Describe it in the studio. You see the price before anything is made.',
    'Опишите её в студии. Цену видно до начала работы.',
    'Նկարագրեք ստուդիայում։ Գինը երևում է նախօրոք։',
  ],
  [
    'A glazed vase with a branch, morning sun',
    'Глазурованная ваза с веткой, утреннее солнце',
    'Ջնարակած ծաղկաման՝ ճյուղով, առավոտյան արև',
  ],
  ['Let us cut a film for the fair', 'Давай смонтируем ролик для ярмарки', 'Արի տոնավաճառի ֆիլմ հավաքենք'],
  [
    'Your three clips are on the timeline, with a title and music.',
    'Три ваших клипа на ленте, с заголовком и музыкой.',
    'Ձեր երեք հոլովակը ժապավենին են՝ վերնագրով և երաժշտությամբ։',
  ],
  [
    'Can we have a song for the fair?',
    'А можно песню для ярмарки?',
    'Կարո՞ղ ենք երգ ունենալ տոնավաճառի համար։',
  ],
  [
    'Yes. Choose a style and write the words; any line can be sung again later.',
    'Да. Выберите стиль и напишите слова; любую строку потом можно перепеть.',
    'Այո։ Ընտրեք ոճը և գրեք բառերը. ցանկացած տող հետո կարելի է նորից երգել։',
  ],
  ['Clay is warm between my hands', 'Глина тёплая в руках', 'Կավը տաք է ձեռքերիս մեջ'],
  [
    'Round and round the wheel\n\n[Chorus]\nShape the morning, shape the light\nFire makes it real',
    'Кружится гончарный круг\n\n[Chorus]\nЛепит утро, лепит свет\nИ огонь не врёт',
    'Պտտվում է դուրգը\n\n[Chorus]\nԿերտիր լույսը, կերտիր այգը\nԿրակն է ճիշտը',
  ],

  // The house
  ['House by the orchard', 'Дом у сада', 'Տուն այգու մոտ'],
  ['Ground floor', 'Первый этаж', 'Առաջին հարկ'],
  ['Upper floor', 'Второй этаж', 'Երկրորդ հարկ'],
  ['Kitchen and living room', 'Кухня-гостиная', 'Խոհանոց-հյուրասենյակ'],
  ['Hall', 'Прихожая', 'Նախասրահ'],
  ['Study', 'Кабинет', 'Աշխատասենյակ'],
  ['Shower', 'Душевая', 'Լոգարան'],
  ['Boiler room', 'Котельная', 'Կաթսայատուն'],
  ['Bedroom', 'Спальня', 'Ննջասենյակ'],
  ['Nursery', 'Детская', 'Մանկասենյակ'],
  ['Landing', 'Холл', 'Սրահ'],
  ['Bathroom', 'Ванная', 'Լոգասենյակ'],
  ['Guest room', 'Гостевая', 'Հյուրերի սենյակ'],
  ['Tver region', 'Тверская область', 'Տվերի մարզ'],
  ['Sample price', 'Цена для примера', 'Գինը՝ օրինակի համար'],
];

const quoted = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** `tell` translates every known phrase in a text; `label` finds what an English label of the window is there. */
export function inLanguage(lang: UiLang) {
  const column = { en: 0, ru: 1, hy: 2 }[lang];
  const byLength = WORDS.toSorted(([a], [b]) => b.length - a.length);
  const known = new RegExp(byLength.map(([en]) => quoted(en)).join('|'), 'g');
  const tell = (text: string): string =>
    text.replace(known, (found) => WORDS.find(([en]) => en === found)?.[column] ?? found);

  function label(text: string, isWhole = false): RegExp {
    const same = Object.values(STRINGS).flatMap(({ en, [lang]: own }) =>
      [en].flat().includes(text) ? [own ?? []].flat() : [],
    );
    const any = [...new Set([tell(text), ...same])].map(quoted).join('|');
    return new RegExp(isWhole ? `^(?:\\+ )?(?:${any})$` : any);
  }
  return { tell, label };
}
