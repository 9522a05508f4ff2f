// Where documents belong. Every list here is a person's decision, never the disk's listing: nothing allows itself.
import { existsSync, readFileSync } from 'node:fs';
import { join, posix } from 'node:path';
import knownSubdirs from '../../../../data/docs-known-subdirs.json' with { type: 'json' };
import { ARCHIVE_DIR } from './archive-law.ts';
import { DETAIL_DIR_REL, entriesOf, isMarkdownFile } from './detail-plan-files.ts';
import { TASK_ID_CORE } from './task-id-format.ts';

export * from './archive-law.ts';

interface Doc {
  readonly rel: string;
  readonly name: string;
  /** The first heading of the first level; empty without one. */
  readonly title: string;
}

interface NewSubfolder {
  readonly parent: string;
  readonly name: string;
}

export const BUILD_STANDARD_REL = '04_КАК_СТРОИМ_ПРИЛОЖЕНИЕ/00_КАК_СТРОИМ_И_ПИШЕМ_КОД.md';
export const ROOT_MD_WHITELIST: readonly string[] = Object.freeze([
  '00_СТАРТ.md',
  'AGENTS.md',
  'CLAUDE.md',
  'CODEX.md',
]);
/**
 * `source` carries no flags, so `u` is given again here. The anchors make the whole name count:
 * ОКН-2.md fits, ОКН-2_черновик.md does not. Without a `g` flag the expression keeps no position
 * between calls, so the modules that share it can call `test` in loops.
 */
export const DETAIL_TASK_FILE_RE = new RegExp(`^${TASK_ID_CORE.source}\\.md$`, 'u');
/**
 * Entries are compared whole with paths such as 02_ПЛАН/ДЕТАЛЬНЫЙ_ПЛАН, so each one has to be
 * relative to the root, with forward slashes and no slash at the end.
 */
const KNOWN_SUBDIRS: readonly string[] = Object.freeze([...knownSubdirs, DETAIL_DIR_REL]);

/** Only these are walked. Folders of code grow as the work needs, and the archive keeps what it is given. */
const DOC_DIRS = new Map([
  ['01_ПРАВИЛА_РАБОТЫ', 'правила работы и протоколы'],
  ['01_СИСТЕМНАЯ_РАБОТА', 'рабочая память: журналы, найденные баги'],
  ['02_ПЛАН', 'доска и детальный план'],
  ['04_КАК_СТРОИМ_ПРИЛОЖЕНИЕ', 'стандарт кода и приёмки'],
  ['05_ОБСУЖДЕНИЯ_И_РЕШЕНИЯ', 'принятые решения пользователя'],
  ['07_ЗАМЕРЫ', 'замеры и отчёты измерений'],
]);

/**
 * Spreading DOC_DIRS keeps each walked folder allowed in the root as well. The descriptions also
 * reach the user: checkDirMap puts the parent's one into its message about a new subfolder.
 */
const DIR_MAP: ReadonlyMap<string, string> = new Map([
  ...DOC_DIRS,
  [ARCHIVE_DIR, 'единственный архив'],
  ['08_OVREL_БОТ', 'дом телеграм-бота агентов'],
  ['09_СЧЁТ_VARNOLT', 'дом службы учётных записей'],
  ['assets', 'картинки, иконки, шрифты приложения'],
  ['data', 'данные приложения, включая мозг'],
  ['engines', 'наши движки'],
  ['graphify-out', 'выгрузка карты знаний'],
  ['scripts', 'вспомогательные скрипты сборки'],
  ['src', 'код приложения'],
  ['test', 'пробы'],
  ['tools', 'инструменты проекта'],
]);

/**
 * Names allowed in the detailed plan's folder besides those that DETAIL_TASK_FILE_RE accepts. The
 * comparison is exact, including case.
 */
const DETAIL_FOLDER_NAMES = ['00_КАРТА.md', 'ЯРУС_1_МЕЛКИЕ.md', 'ЯРУС_2.md', 'ЯРУС_3.md', 'СПРАВКИ.md'];

/** The first rule that a name matches decides; any other document may live in any folder of documents. */
const DOC_PLACEMENT = Object.freeze([
  { name: /^00_ПЛАН\.md$/, dir: '02_ПЛАН', about: 'доска' },
  { name: DETAIL_TASK_FILE_RE, dir: DETAIL_DIR_REL, about: 'файл раздела детального плана' },
  {
    name: /^(?:ACTIVE_TASK_WORKLOG|НАЙДЕННЫЕ_БАГИ_К_ИСПРАВЛЕНИЮ)\.md$/,
    dir: '01_СИСТЕМНАЯ_РАБОТА/ПАМЯТЬ',
    about: 'рабочая память',
  },
  { name: /^ИСТОРИЯ_СДЕЛАННОГО\.md$/, dir: ARCHIVE_DIR, about: 'история принятого' },
  {
    name: /^\d\d_(?:ЗАКОН|ПРОТОКОЛ|ПОРЯДОК|СКИЛЛЫ|ГЛАВНОЕ)/,
    dir: '01_ПРАВИЛА_РАБОТЫ',
    about: 'правило работы',
  },
  { name: /^ARCHIVE_|ИСТОРИЯ_ДО_/, dir: ARCHIVE_DIR, about: 'закрытый журнал' },
]);

export const checkRootMd = (mdNames: readonly string[]): string[] =>
  mdNames
    .filter((name) => !ROOT_MD_WHITELIST.includes(name))
    .map(
      (name) =>
        `Лишний .md в корне: «${name}» — в корне держим только ${ROOT_MD_WHITELIST.join(', ')}. Остальное — в свою папку, не плодить.`,
    );

/** Applies only to a project that has the standard. */
export function checkRootStandardLinks(root: string): string[] {
  if (!existsSync(join(root, BUILD_STANDARD_REL))) return [];
  // A file gives at most one finding: either it is absent, or it is there without the standard's
  // path written out in full. The callback returns a bare string or an empty array, and flatMap
  // flattens both.
  return ROOT_MD_WHITELIST.flatMap((file) => {
    if (!existsSync(join(root, file)))
      return `${file}: нет корневого входного файла со ссылкой на главный стандарт ${BUILD_STANDARD_REL}.`;
    const linked = readFileSync(join(root, file), 'utf8').includes(BUILD_STANDARD_REL);
    return linked ? [] : `${file}: нет ссылки на главный стандарт ${BUILD_STANDARD_REL}.`;
  });
}

/** The documents in the folders of documents and one level below, and the folders there that nobody allowed. */
export function scanDocs(
  root: string,
  dirNames: readonly string[],
): { docs: Doc[]; subDirs: NewSubfolder[] } {
  const docs: Doc[] = [];
  const subDirs: NewSubfolder[] = [];
  // Depth is limited by the DOC_DIRS test, not by a counter. From 02_ПЛАН the walk enters the
  // known ДЕТАЛЬНЫЙ_ПЛАН; there the parent is no longer a key of DOC_DIRS, so nothing deeper is
  // entered, though an unlisted folder such as .новое is still reported.
  function walk(parent: string): void {
    for (const entry of entriesOf(join(root, parent))) {
      const { name } = entry;
      const rel = `${parent}/${name}`;
      if (isMarkdownFile(entry)) docs.push({ rel, name, title: titleOf(join(root, rel)) });
      // A symbolic link is neither a file nor a directory to a Dirent, so it is not collected as a
      // document and not followed.
      if (!entry.isDirectory()) continue;
      // An unlisted folder is reported but not entered, so its files cause no findings of their
      // own beside the one for the folder.
      if (!KNOWN_SUBDIRS.includes(rel)) subDirs.push({ parent, name });
      else if (DOC_DIRS.has(parent)) walk(rel);
    }
  }
  for (const name of dirNames) if (DOC_DIRS.has(name)) walk(name);
  return { docs, subDirs };
}

/** Null for a file that can't be read. */
export function readDocument(path: string): string | null {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return null;
  }
}

/**
 * `[^\S\n]` is any whitespace but a line break, so a lone "#" can't take the next line as its
 * title, and "##" does not match at all. "#  СТАНДАРТ " gives "СТАНДАРТ". An unreadable file gives
 * an empty title, which checkDocDuplicates skips.
 */
const titleOf = (path: string) => /^#[^\S\n](.+)/m.exec(readDocument(path) ?? '')?.[1]?.trim() ?? '';

/**
 * The exemption for a leading dot holds in the root only: .github passes there, while .новое
 * inside a folder of documents arrives through `subDirs` and is reported.
 */
export const checkDirMap = (dirNames: readonly string[], subDirs: readonly NewSubfolder[]): string[] => [
  // Hidden folders hold the settings of tools.
  ...dirNames
    .filter((name) => !name.startsWith('.') && !DIR_MAP.has(name))
    .map(
      (name) =>
        `Новая папка в корне: «${name}/» — её нет в карте папок. Для всего есть своё место; нужна новая — сначала решение пользователя и строка в DIR_MAP, а не папка по ходу работы.`,
    ),
  ...subDirs.map(
    ({ parent, name }) =>
      `Новая папка внутри документов: «${parent}/${name}/» — ${DIR_MAP.get(parent) ?? 'документная папка'} не делится на новые разделы без решения пользователя.`,
  ),
];

export const checkDocPlacement = (docs: readonly Doc[]): string[] =>
  docs.flatMap(({ rel, name }) => {
    const folder = posix.dirname(rel);
    // This test comes before the placement rules and returns at once, so a file gets one finding.
    // 00_ПЛАН.md inside the detailed plan's folder is called a foreign name, not a misplaced
    // board.
    if (folder === DETAIL_DIR_REL && !DETAIL_FOLDER_NAMES.includes(name) && !DETAIL_TASK_FILE_RE.test(name))
      return `Чужое имя в папке детального плана: «${rel}» — состав папки закрыт (§7): карта, файлы-номера, кучки ярусов и справки. Дом такого документа другой.`;
    // Order matters, since `find` stops at the first match. ЯД-1.md in 05_ОБСУЖДЕНИЯ_И_РЕШЕНИЯ
    // matches the task-file rule, whose home is another folder, so it is reported; a name that no
    // rule matches passes anywhere.
    const rule = DOC_PLACEMENT.find((one) => one.name.test(name));
    if (!rule || rule.dir === folder) return [];
    return `Документ не на своём месте: «${rel}» — ${rule.about} живёт в ${rule.dir}/. Копия в другой папке разъезжается с оригиналом молча.`;
  });

/**
 * Compares only what scanDocs collected, so a copy in the archive or under src does not count.
 * Titles are compared without case: "Стандарт" and "СТАНДАРТ" share the key "стандарт". Three
 * documents with one title give one message that lists all three paths.
 */
export function checkDocDuplicates(docs: readonly Doc[]): string[] {
  const byTitle = new Map<string, string[]>();
  for (const { rel, title } of docs) {
    const key = title.trim().toLowerCase();
    // Documents without a title are left out, or they would all form one group under the empty
    // key.
    if (key) byTitle.set(key, [...(byTitle.get(key) ?? []), rel]);
  }
  return [...byTitle]
    .filter(([, rels]) => rels.length > 1)
    .map(
      ([title, rels]) =>
        `Два документа с одним заголовком «${title}»: ${rels.join(', ')} — у одного смысла один дом. Лишнее в архив, а не второй копией.`,
    );
}
