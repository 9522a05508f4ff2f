/*
 * Holds the Russian, English and Armenian texts that present a catalog of MCP servers to the user.
 * Keys have three parts, and the last one is the id of a server. The mcp.n entries are short
 * display names, while the mcp.d entries are sentences saying what a person can get done with that
 * server. The two groups meet through the id: mcp.n.files and mcp.d.files belong to the same
 * server. The table is plain data with no placeholders, so each text can be shown exactly as it is
 * written.
 */
import type { Strings } from './entry.ts';

/**
 * Five ids have a name entry, and each has a description too; the rest, such as github, have a
 * description alone, so a lookup of mcp.n.github finds nothing in this table. Ids must match
 * exactly: figma works from a design's link, while figma-app works on the frame selected in the
 * desktop app. Some descriptions also carry a condition to keep in all three languages when
 * rewording: heroku needs its CLI, blender an add-on and uv, figma-app its MCP server switched on,
 * mongodb a connection string as the key, and desktop warns of very wide access.
 */
export const mcpCatalogStrings: Strings = {
  'mcp.n.atlassian': { ru: 'Jira и Confluence', en: 'Jira and Confluence', hy: 'Jira և Confluence' },
  'mcp.n.figma-app': { ru: 'Figma на компьютере', en: 'Figma desktop app', hy: 'Figma համակարգչում' },
  'mcp.n.memory': { ru: 'Граф знаний', en: 'Knowledge graph', hy: 'Գիտելիքների գրաֆ' },
  'mcp.n.thinking': {
    ru: 'Рассуждение по шагам',
    en: 'Step-by-step thinking',
    hy: 'Քայլ առ քայլ դատողություն',
  },
  'mcp.n.files': { ru: 'Своя папка', en: 'Your own folder', hy: 'Ձեր պանակը' },
  'mcp.d.github': {
    ru: 'Разобрать задачи и пул-реквесты, найти код в репозиториях, узнать, почему упала сборка.',
    en: 'Go through issues and pull requests, find code in your repositories, see why a build failed.',
    hy: 'Վերլուծել խնդիրներն ու pull request-ները, գտնել կոդ պահոցներում, պարզել՝ ինչու ձախողվեց կառուցումը։',
  },
  'mcp.d.context7': {
    ru: 'Получить свежую документацию и примеры для той версии библиотеки, что стоит у вас.',
    en: 'Get current documentation and examples for the library version that you use.',
    hy: 'Ստանալ թարմ փաստաթղթեր և օրինակներ գրադարանի ձեր օգտագործած տարբերակի համար։',
  },
  'mcp.d.deepwiki': {
    ru: 'Спросить, как устроен любой открытый репозиторий на GitHub.',
    en: 'Ask how any public GitHub repository is built.',
    hy: 'Հարցնել, թե ինչպես է կառուցված GitHub-ի ցանկացած բաց պահոց։',
  },
  'mcp.d.sentry': {
    ru: 'Посмотреть ошибки у пользователей и найти причину по стеку вызовов.',
    en: "Look at your users' errors and trace one to its cause.",
    hy: 'Տեսնել օգտատերերի սխալները և գտնել դրանց պատճառը։',
  },
  'mcp.d.linear': {
    ru: 'Найти, завести или обновить задачи и узнать, что осталось в цикле.',
    en: 'Find, file or update issues, and see what is left in the cycle.',
    hy: 'Գտնել, ստեղծել կամ թարմացնել առաջադրանքներ և տեսնել, թե ինչ է մնացել ցիկլում։',
  },
  'mcp.d.atlassian': {
    ru: 'Найти и завести задачи в Jira, прочитать или написать страницу в Confluence.',
    en: 'Find and file Jira issues, read or write a Confluence page.',
    hy: 'Գտնել և ստեղծել Jira առաջադրանքներ, կարդալ կամ գրել Confluence էջ։',
  },
  'mcp.d.supabase': {
    ru: 'Посмотреть таблицы, выполнить SQL, применить миграцию и прочитать журналы проекта.',
    en: "Look at tables, run SQL, apply a migration and read a project's logs.",
    hy: 'Դիտել աղյուսակները, կատարել SQL, կիրառել միգրացիա և կարդալ նախագծի մատյանները։',
  },
  'mcp.d.neon': {
    ru: 'Создать базу Postgres или её ветку и проверить на ней запрос или миграцию.',
    en: 'Create a Postgres database or a branch of one, and try a query or migration there.',
    hy: 'Ստեղծել Postgres բազա կամ դրա ճյուղ և այնտեղ փորձել հարցում կամ միգրացիա։',
  },
  'mcp.d.mongodb': {
    ru: 'Найти документы, собрать агрегацию и проверить индексы; ключом служит строка подключения.',
    en: 'Find documents, build an aggregation and check indexes; the key is your connection string.',
    hy: 'Գտնել փաստաթղթեր, կազմել ագրեգացիա և ստուգել ինդեքսները․ բանալին միացման տողն է։',
  },
  'mcp.d.heroku': {
    ru: 'Прочитать журналы приложения, перезапустить или масштабировать его; нужен Heroku CLI.',
    en: "Read an app's logs, restart it or scale it; the Heroku CLI must be installed.",
    hy: 'Կարդալ հավելվածի մատյանները, վերագործարկել կամ մասշտաբավորել այն․ պետք է Heroku CLI։',
  },
  'mcp.d.cloudflare': {
    ru: 'Найти в документации Cloudflare ответ о Workers, DNS или кеше.',
    en: "Find answers on Workers, DNS or caching in Cloudflare's documentation.",
    hy: 'Cloudflare-ի փաստաթղթերում գտնել պատասխան Workers-ի, DNS-ի կամ քեշի մասին։',
  },
  'mcp.d.figma-app': {
    ru: 'Сверстать фрейм, выделенный в приложении Figma; сначала включите в нём сервер MCP.',
    en: 'Turn the frame selected in the Figma app into code; first switch on its MCP server.',
    hy: 'Կոդի վերածել Figma հավելվածում ընտրված շրջանակը․ նախ այնտեղ միացրեք MCP սերվերը։',
  },
  'mcp.d.figma': {
    ru: 'Взять по ссылке на макет размеры, цвета и компоненты и сверстать по ним экран.',
    en: "Take sizes, colours and components from a design's link, and build the screen from them.",
    hy: 'Մակետի հղումից վերցնել չափերը, գույներն ու բաղադրիչները և դրանցով կառուցել էկրանը։',
  },
  'mcp.d.canva': {
    ru: 'Создать презентацию или пост, найти свой дизайн и выгрузить его в файл.',
    en: 'Make a presentation or a post, find one of your designs and export it.',
    hy: 'Ստեղծել ներկայացում կամ գրառում, գտնել ձեր դիզայնը և արտահանել այն։',
  },
  'mcp.d.miro': {
    ru: 'Пересказать, что лежит на доске, или нарисовать на ней схему.',
    en: 'Sum up what is on a board, or draw a diagram on it.',
    hy: 'Ամփոփել գրատախտակի բովանդակությունը կամ դրա վրա գծել սխեմա։',
  },
  'mcp.d.magic': {
    ru: 'Получить готовый компонент интерфейса на React по описанию словами.',
    en: 'Get a finished React interface component from a description in words.',
    hy: 'Բառերով նկարագրությունից ստանալ պատրաստի React բաղադրիչ։',
  },
  'mcp.d.notion': {
    ru: 'Найти страницу, написать новую или обновить строки в базе.',
    en: 'Find a page, write a new one or update rows of a database.',
    hy: 'Գտնել էջ, գրել նորը կամ թարմացնել բազայի տողերը։',
  },
  'mcp.d.airtable': {
    ru: 'Найти записи в своих базах, добавить или исправить их.',
    en: 'Find records in your bases, add some or correct them.',
    hy: 'Գտնել գրառումներ ձեր բազաներում, ավելացնել կամ ուղղել դրանք։',
  },
  'mcp.d.memory': {
    ru: 'Вести заметки о людях, вещах и связях между ними и потом искать по ним.',
    en: 'Keep notes on people, things and how they relate, and search them later.',
    hy: 'Նշումներ պահել մարդկանց, իրերի և նրանց կապերի մասին ու հետո որոնել դրանցում։',
  },
  'mcp.d.thinking': {
    ru: 'Разобрать трудную задачу по шагам, возвращаясь к прежним выводам.',
    en: 'Work through a hard problem in steps, going back over earlier conclusions.',
    hy: 'Բարդ խնդիրը քննել քայլերով՝ վերադառնալով նախորդ եզրակացություններին։',
  },
  'mcp.d.brave': {
    ru: 'Поискать в интернете страницы, новости, картинки и места рядом.',
    en: 'Search the web for pages, news, pictures and places nearby.',
    hy: 'Համացանցում որոնել էջեր, նորություններ, նկարներ և մոտակա վայրեր։',
  },
  'mcp.d.exa': {
    ru: 'Найти по смыслу статьи, компании и примеры кода.',
    en: 'Find articles, companies and code examples by their meaning.',
    hy: 'Իմաստով գտնել հոդվածներ, ընկերություններ և կոդի օրինակներ։',
  },
  'mcp.d.tavily': {
    ru: 'Собрать свежие источники по теме и вытащить из них текст.',
    en: 'Gather recent sources on a topic and pull out their text.',
    hy: 'Հավաքել թեմայի թարմ աղբյուրները և դուրս բերել դրանց տեքստը։',
  },
  'mcp.d.firecrawl': {
    ru: 'Превратить страницу или целый сайт в чистый текст или таблицу данных.',
    en: 'Turn a page or a whole site into clean text or structured data.',
    hy: 'Էջը կամ ամբողջ կայքը վերածել մաքուր տեքստի կամ կառուցված տվյալների։',
  },
  'mcp.d.playwright': {
    ru: 'Открыть сайт в браузере, пройти по нему, заполнить форму и сделать снимок.',
    en: 'Open a site in a browser, click through it, fill in a form and take a screenshot.',
    hy: 'Բացել կայքը դիտարկիչում, անցնել դրանով, լրացնել ձև և նկարել էկրանը։',
  },
  'mcp.d.chrome': {
    ru: 'Узнать, почему страница тормозит или ломается: консоль, сеть и замеры скорости в Chrome.',
    en: 'Find out why a page is slow or broken: console, network and traces in Chrome.',
    hy: 'Պարզել՝ ինչու է էջը դանդաղ կամ խափանված․ վահանակ, ցանց և չափումներ Chrome-ում։',
  },
  'mcp.d.apify': {
    ru: 'Собрать готовыми сборщиками данные с карт, из магазинов и соцсетей.',
    en: 'Collect data from maps, shops and social networks with ready-made scrapers.',
    hy: 'Պատրաստի գործիքներով տվյալներ հավաքել քարտեզներից, խանութներից և սոցցանցերից։',
  },
  'mcp.d.huggingface': {
    ru: 'Подобрать под задачу модель, набор данных или научную статью.',
    en: 'Find a model, a data set or a paper that fits your task.',
    hy: 'Խնդրի համար ընտրել մոդել, տվյալների հավաքածու կամ գիտական հոդված։',
  },
  'mcp.d.elevenlabs': {
    ru: 'Озвучить текст, создать звуковой эффект или расшифровать запись.',
    en: 'Have a text spoken, make a sound effect or transcribe a recording.',
    hy: 'Ձայնավորել տեքստը, ստեղծել ձայնային էֆեկտ կամ վերծանել ձայնագրությունը։',
  },
  'mcp.d.replicate': {
    ru: 'Найти и запустить модель, которая делает картинки, видео или звук.',
    en: 'Find and run a model that makes pictures, video or sound.',
    hy: 'Գտնել և գործարկել նկար, տեսանյութ կամ ձայն ստեղծող մոդել։',
  },
  'mcp.d.blender': {
    ru: 'Построить сцену в открытом Blender: объекты, материалы и свет; нужны дополнение сервера и uv.',
    en: "Build a scene in the open Blender: objects, materials and light; needs the server's add-on and uv.",
    hy: 'Բաց Blender-ում կառուցել տեսարան՝ օբյեկտներ, նյութեր և լույս․ պետք են սերվերի հավելումը և uv։',
  },
  'mcp.d.mapbox': {
    ru: 'Найти адрес, посчитать время в пути и получить карту участка.',
    en: 'Look up an address, work out travel times and get a map of a site.',
    hy: 'Գտնել հասցե, հաշվել ճանապարհի տևողությունը և ստանալ տեղանքի քարտեզը։',
  },
  'mcp.d.shadcn': {
    ru: 'Найти готовый компонент с примерами и команду, которая его установит.',
    en: 'Find a ready component with examples, and the command that installs it.',
    hy: 'Գտնել պատրաստի բաղադրիչ՝ օրինակներով և այն տեղադրող հրամանով։',
  },
  'mcp.d.vercel': {
    ru: 'Посмотреть публикации сайта и узнать из журналов, почему одна не собралась.',
    en: "Look at a site's deployments and learn from the logs why one failed.",
    hy: 'Դիտել կայքի հրապարակումները և մատյաններից պարզել ձախողման պատճառը։',
  },
  'mcp.d.netlify': {
    ru: 'Создать сайт, опубликовать его, поправить переменные окружения и формы.',
    en: 'Create a site, deploy it, and change its environment variables and forms.',
    hy: 'Ստեղծել կայք, հրապարակել այն, փոխել դրա միջավայրի փոփոխականներն ու ձևերը։',
  },
  'mcp.d.webflow': {
    ru: 'Поправить страницы и записи CMS своего сайта и опубликовать его.',
    en: "Edit your site's pages and CMS items, and publish it.",
    hy: 'Խմբագրել ձեր կայքի էջերն ու CMS գրառումները և հրապարակել այն։',
  },
  'mcp.d.wix': {
    ru: 'Изменить товары, записи на услуги и блог своего сайта.',
    en: "Change your site's products, bookings and blog.",
    hy: 'Փոխել ձեր կայքի ապրանքները, ամրագրումները և բլոգը։',
  },
  'mcp.d.shopify': {
    ru: 'Найти ответ в документации для разработчиков, проверить запрос к API или тему магазина.',
    en: "Search the developer documentation, and check an API query or a shop's theme.",
    hy: 'Որոնել մշակողների փաստաթղթերում, ստուգել API հարցումը կամ խանութի թեման։',
  },
  'mcp.d.stripe': {
    ru: 'Найти платёж или клиента, создать товар, счёт или ссылку на оплату.',
    en: 'Find a payment or a customer, create a product, an invoice or a payment link.',
    hy: 'Գտնել վճարում կամ հաճախորդ, ստեղծել ապրանք, հաշիվ կամ վճարման հղում։',
  },
  'mcp.d.paypal': {
    ru: 'Выставить счёт, посмотреть операции и разобрать споры.',
    en: 'Send an invoice, look at transactions and go through disputes.',
    hy: 'Ուղարկել հաշիվ, դիտել գործարքները և քննել վեճերը։',
  },
  'mcp.d.asana': {
    ru: 'Узнать, что просрочено, завести задачи и назначить исполнителей.',
    en: 'See what is overdue, create tasks and assign them.',
    hy: 'Տեսնել ժամկետանցը, ստեղծել առաջադրանքներ և նշանակել կատարողներ։',
  },
  'mcp.d.hubspot': {
    ru: 'Найти контакты, компании и сделки и получить сводку по воронке.',
    en: 'Find contacts, companies and deals, and get a summary of the pipeline.',
    hy: 'Գտնել կոնտակտներ, ընկերություններ և գործարքներ ու ստանալ վաճառքի ամփոփում։',
  },
  'mcp.d.intercom': {
    ru: 'Найти разговоры с клиентами и узнать, о чём спрашивают чаще всего.',
    en: 'Find conversations with customers and see what they ask most.',
    hy: 'Գտնել հաճախորդների հետ զրույցները և տեսնել, թե ինչ են ամենից շատ հարցնում։',
  },
  'mcp.d.files': {
    ru: 'Дать агентам ещё одну папку, чтобы искать и читать в ней файлы.',
    en: 'Give the agents one more folder in which to search and read files.',
    hy: 'Գործակալներին տալ ևս մեկ պանակ՝ ֆայլեր որոնելու և կարդալու համար։',
  },
  'mcp.d.desktop': {
    ru: 'Запускать команды и работать с файлами по всему компьютеру; это очень широкий доступ.',
    en: 'Run commands and work with files anywhere on this computer; this is very wide access.',
    hy: 'Գործարկել հրամաններ և աշխատել ֆայլերի հետ ամբողջ համակարգչում․ սա շատ լայն հասանելիություն է։',
  },
};
