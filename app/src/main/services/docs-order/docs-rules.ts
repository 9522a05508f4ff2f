/** An id, the stable part of its findings' text, and what it is about. */
const ROWS = [
  ['plan-missing', 'файл плана не найден', 'the board file 00_ПЛАН.md is missing'],
  ['plan-sections', 'нет раздела', 'a required board section is missing'],
  ['plan-green-misplaced', 'зелёное только в', '🟢 outside the done section'],
  ['plan-numbering', 'нумерация сбита', 'item numbering broken'],
  ['plan-code-dup', 'уже занят', 'a permanent item number used twice'],
  ['plan-status-section', 'но строка помечена', "a row's own mark contradicts its status section"],
  ['plan-unverified-done', 'непроверенное в «Сделано»', 'unverified work in the done section'],
  ['plan-item-too-long', 'пункт длиннее мерки', 'a board row longer than the measure'],
  ['detail-link', 'нет на доске', 'a detailed-plan section without a board item'],
  ['urgent-undescribed', 'помечен срочным', 'an urgent 🔴 item without a detailed-plan section'],
  ['archive-single', 'архив', 'a second archive in the root, no archive, or no archive index'],
  ['archive-index', 'индексе архива', 'an archive thing without an index row, or a 📦 row without a thing'],
  ['root-md', 'Лишний .md в корне', 'an extra Markdown file in the root'],
  [
    'root-standard-link',
    'нет ссылки на главный стандарт',
    'a root entry file does not lead to the main standard',
  ],
  ['dir-map', 'Новая папка', 'a folder outside the folder map'],
  ['doc-placement', 'не на своём месте', 'a document outside its home folder'],
  ['doc-duplicates', 'одним заголовком', 'two documents with one title'],
  ['detail-missing', 'ни одним файлом', 'no detailed plan in any file'],
  ['detail-dup', 'описан дважды', "one number's section in two places of the detailed plan"],
  [
    'detail-folder-name',
    'Чужое имя в папке детального плана',
    'a file with a foreign name in the detailed-plan folder',
  ],
  [
    'detail-file-mismatch',
    'не содержит раздела своего номера',
    "a task-number file without its own number's section",
  ],
  ['detail-map-link', 'не назван картой', 'a task-number file not linked from the map 00_КАРТА.md'],
] as const;

/** Every rule of the check, for programs that match findings to rules. */
export const RULES = ROWS.map(([id, signature, about]) => ({
  id,
  level: 'error' as const,
  signature,
  about,
}));
