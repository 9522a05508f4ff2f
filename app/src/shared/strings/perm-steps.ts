/*
 * Supplies short trilingual phrases that put shell work into everyday words. Keys under perm.step
 * say what one part of a command does, and keys under perm.prog say what a given program is good
 * for. The same last word can appear in both groups with different meanings: perm.step.git is the
 * act of working with project versions, while perm.prog.git describes the tool itself. Nothing
 * here reads a command; the code that looks up a key has to have classified it first, then fill
 * slots such as {prog}, {by} and {names}.
 */
import type { Strings } from './entry.ts';

/**
 * Step phrases start in lower case and carry no final stop, and apart from the bracketed nested
 * note the Russian ones are infinitives, so new ones should keep that form to read well in a list.
 * Some wordings cover two effects on purpose of accuracy: echo is "print or write text" and sed
 * "process or change text", so neither promises that files stay untouched. Keep install apart from
 * installed, which only looks. Armenian attaches case endings to slots, so pass a bare name: prog
 * = node gives "run a program with node" and "գործարկել ծրագիր node-ով". The nested text sends the
 * reader to the full command, since the listed steps do not cover everything inside it.
 */
export const permStepsStrings: Strings = {
  'perm.step.cd': {
    ru: 'перейти в папку «{name}»',
    en: 'go to the folder “{name}”',
    hy: 'անցնել «{name}» պանակ',
  },
  'perm.step.pwd': {
    ru: 'узнать, какая папка сейчас открыта',
    en: 'see which folder is open',
    hy: 'իմանալ, թե որ պանակն է բաց',
  },
  'perm.step.ls': { ru: 'посмотреть список файлов', en: 'list files', hy: 'դիտել ֆայլերի ցանկը' },
  'perm.step.cat': { ru: 'прочитать файл', en: 'read a file', hy: 'կարդալ ֆայլը' },
  'perm.step.write': { ru: 'записать файл', en: 'write a file', hy: 'գրել ֆայլը' },
  'perm.step.part': { ru: 'взять часть текста', en: 'take part of a text', hy: 'վերցնել տեքստի մի մասը' },
  'perm.step.grep': { ru: 'поискать в тексте', en: 'search in text', hy: 'որոնել տեքստում' },
  'perm.step.find': { ru: 'найти файлы', en: 'find files', hy: 'գտնել ֆայլեր' },
  'perm.step.facts': {
    ru: 'узнать размер, дату или вид файлов',
    en: 'look up the size, date or kind of files',
    hy: 'իմանալ ֆայլերի չափը, ամսաթիվը կամ տեսակը',
  },
  'perm.step.room': {
    ru: 'узнать, сколько места на диске',
    en: 'see how much room the disk has',
    hy: 'իմանալ, թե որքան տեղ կա սկավառակում',
  },
  'perm.step.json': {
    ru: 'выбрать данные из JSON',
    en: 'pick data out of JSON',
    hy: 'ընտրել տվյալներ JSON-ից',
  },
  'perm.step.rm': {
    ru: 'удалить файлы или папки',
    en: 'delete files or folders',
    hy: 'ջնջել ֆայլեր կամ պանակներ',
  },
  'perm.step.mkdir': { ru: 'создать папку', en: 'create a folder', hy: 'ստեղծել պանակ' },
  'perm.step.cp': { ru: 'скопировать файлы', en: 'copy files', hy: 'պատճենել ֆայլեր' },
  'perm.step.mv': {
    ru: 'переместить или переименовать файлы',
    en: 'move or rename files',
    hy: 'տեղափոխել կամ վերանվանել ֆայլեր',
  },
  'perm.step.echo': {
    ru: 'вывести или записать текст',
    en: 'print or write text',
    hy: 'արտածել կամ գրել տեքստ',
  },
  'perm.step.sed': {
    ru: 'обработать или изменить текст',
    en: 'process or change text',
    hy: 'մշակել կամ փոխել տեքստը',
  },
  'perm.step.net': { ru: 'обратиться в интернет', en: 'connect to the internet', hy: 'դիմել համացանցին' },
  'perm.step.local': {
    ru: 'обратиться к программе на этом компьютере',
    en: 'ask a program on this computer',
    hy: 'դիմել այս համակարգչի ծրագրին',
  },
  'perm.step.git': {
    ru: 'поработать с версиями проекта ({prog})',
    en: 'work with the project’s versions ({prog})',
    hy: 'աշխատել նախագծի տարբերակների հետ ({prog})',
  },
  'perm.step.gh': { ru: 'обратиться к GitHub', en: 'connect to GitHub', hy: 'դիմել GitHub-ին' },
  'perm.step.node': {
    ru: 'запустить программу через {prog}',
    en: 'run a program with {prog}',
    hy: 'գործարկել ծրագիր {prog}-ով',
  },
  'perm.step.python': {
    ru: 'запустить программу на Python ({prog})',
    en: 'run a Python program ({prog})',
    hy: 'գործարկել Python ծրագիր ({prog})',
  },
  'perm.step.open': {
    ru: 'открыть файл, сайт или приложение',
    en: 'open a file, site or app',
    hy: 'բացել ֆայլ, կայք կամ հավելված',
  },
  'perm.step.chmod': {
    ru: 'изменить права доступа к файлам',
    en: 'change who may use files',
    hy: 'փոխել ֆայլերի հասանելիության իրավունքները',
  },
  'perm.step.touch': {
    ru: 'создать пустой файл или обновить его дату',
    en: 'create an empty file or update its date',
    hy: 'ստեղծել դատարկ ֆայլ կամ թարմացնել ամսաթիվը',
  },
  'perm.step.wc': {
    ru: 'посчитать строки или слова',
    en: 'count lines or words',
    hy: 'հաշվել տողերը կամ բառերը',
  },
  'perm.step.sort': { ru: 'отсортировать строки', en: 'sort lines', hy: 'դասավորել տողերը' },
  'perm.step.uniq': {
    ru: 'убрать или посчитать повторы строк',
    en: 'drop or count repeated lines',
    hy: 'հանել կամ հաշվել կրկնվող տողերը',
  },
  'perm.step.diff': { ru: 'сравнить файлы', en: 'compare files', hy: 'համեմատել ֆայլերը' },
  'perm.step.archive': {
    ru: 'упаковать или распаковать архив',
    en: 'pack or unpack an archive',
    hy: 'փաթեթավորել կամ բացել արխիվ',
  },
  'perm.step.running': {
    ru: 'посмотреть, какие программы работают',
    en: 'see which programs are running',
    hy: 'տեսնել, թե որ ծրագրերն են աշխատում',
  },
  'perm.step.kill': {
    ru: 'остановить работающую программу',
    en: 'stop a running program',
    hy: 'կանգնեցնել աշխատող ծրագիրը',
  },
  'perm.step.sleep': { ru: 'подождать', en: 'wait', hy: 'սպասել' },
  'perm.step.loop': {
    ru: 'повторить для каждого из списка',
    en: 'repeat for each item of a list',
    hy: 'կրկնել ցանկի յուրաքանչյուր տարրի համար',
  },
  'perm.step.which': {
    ru: 'проверить, установлена ли программа',
    en: 'check whether a program is installed',
    hy: 'ստուգել՝ արդյոք ծրագիրը տեղադրված է',
  },
  'perm.step.installed': {
    ru: 'узнать, что установлено через {by}',
    en: 'see what is installed through {by}',
    hy: 'տեսնել, թե ինչ է տեղադրված {by}-ով',
  },
  'perm.step.install': {
    ru: 'установить {names} через {by}',
    en: 'install {names} through {by}',
    hy: 'տեղադրել {names} {by}-ով',
  },
  'perm.step.nested': {
    ru: '(внутри есть и другие команды: посмотрите команду целиком)',
    en: '(there are more commands inside: look at the whole command)',
    hy: '(ներսում կան նաև այլ հրամաններ. նայեք ամբողջ հրամանը)',
  },
  'perm.prog.aspell': {
    ru: 'проверяет орфографию в текстах',
    en: 'checks the spelling of texts',
    hy: 'ստուգում է տեքստերի ուղղագրությունը',
  },
  'perm.prog.aspellRu': {
    ru: 'русский словарь для проверки орфографии',
    en: 'the Russian dictionary for spell checking',
    hy: 'ռուսերեն բառարան ուղղագրության ստուգման համար',
  },
  'perm.prog.hunspell': {
    ru: 'проверяет орфографию с учётом форм слов',
    en: 'checks spelling, word forms included',
    hy: 'ստուգում է ուղղագրությունը՝ հաշվի առնելով բառաձևերը',
  },
  'perm.prog.ffmpeg': {
    ru: 'режет, склеивает и преобразует видео и звук',
    en: 'cuts, joins and converts video and sound',
    hy: 'կտրում, միացնում և փոխակերպում է տեսանյութ և ձայն',
  },
  'perm.prog.imagemagick': {
    ru: 'меняет размер и формат картинок',
    en: 'resizes and converts pictures',
    hy: 'փոխում է նկարների չափը և ձևաչափը',
  },
  'perm.prog.pandoc': {
    ru: 'переводит документы из одного формата в другой',
    en: 'converts documents from one format to another',
    hy: 'փաստաթղթերը փոխակերպում է մի ձևաչափից մյուսը',
  },
  'perm.prog.tesseract': {
    ru: 'распознаёт текст на сканах и фотографиях',
    en: 'reads the text in scans and photos',
    hy: 'ճանաչում է տեքստը սկաներում և լուսանկարներում',
  },
  'perm.prog.tesseractLang': {
    ru: 'добавляет языки для распознавания текста',
    en: 'adds languages for reading text in pictures',
    hy: 'ավելացնում է լեզուներ տեքստի ճանաչման համար',
  },
  'perm.prog.poppler': {
    ru: 'достаёт текст и картинки из PDF',
    en: 'takes text and pictures out of PDF files',
    hy: 'PDF-ից հանում է տեքստը և նկարները',
  },
  'perm.prog.ghostscript': {
    ru: 'сжимает и преобразует PDF',
    en: 'shrinks and converts PDF files',
    hy: 'սեղմում և փոխակերպում է PDF ֆայլերը',
  },
  'perm.prog.graphviz': {
    ru: 'рисует схемы по текстовому описанию',
    en: 'draws diagrams from a written description',
    hy: 'գծում է սխեմաներ ըստ տեքստային նկարագրության',
  },
  'perm.prog.jq': {
    ru: 'выбирает нужные данные из файлов JSON',
    en: 'picks data out of JSON files',
    hy: 'JSON ֆայլերից ընտրում է անհրաժեշտ տվյալները',
  },
  'perm.prog.wget': {
    ru: 'скачивает файлы из интернета',
    en: 'downloads files from the internet',
    hy: 'ներբեռնում է ֆայլեր համացանցից',
  },
  'perm.prog.ytdlp': {
    ru: 'скачивает видео и звук с сайтов',
    en: 'downloads video and sound from websites',
    hy: 'կայքերից ներբեռնում է տեսանյութ և ձայն',
  },
  'perm.prog.sox': {
    ru: 'записывает и обрабатывает звук',
    en: 'records and edits sound',
    hy: 'ձայնագրում և մշակում է ձայնը',
  },
  'perm.prog.git': {
    ru: 'хранит версии файлов проекта',
    en: 'keeps the versions of a project’s files',
    hy: 'պահում է նախագծի ֆայլերի տարբերակները',
  },
  'perm.prog.node': {
    ru: 'запускает программы на языке JavaScript',
    en: 'runs programs written in JavaScript',
    hy: 'գործարկում է JavaScript լեզվով ծրագրեր',
  },
  'perm.prog.python': {
    ru: 'запускает программы на языке Python',
    en: 'runs programs written in Python',
    hy: 'գործարկում է Python լեզվով ծրագրեր',
  },
};
