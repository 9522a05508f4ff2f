// There is one archive, and its index matches its content both ways.

export const ARCHIVE_DIR = '06_АРХИВ';
const INDEX_NAME = '00_ИНДЕКС.md';
export const ARCHIVE_INDEX_REL = `${ARCHIVE_DIR}/${INDEX_NAME}`;

const KEEP = '📦';
const ROW = /^-\s*(📦|🗑)\s(.*)/u;

/**
 * The name is searched in upper case and anywhere within it, so `old-archive` in the root counts
 * as a second archive. The index is only asked for once the folder exists.
 */
export function checkArchives(dirNames: readonly string[], indexExists: boolean): string[] {
  const messages = dirNames
    .filter((name) => name !== ARCHIVE_DIR && /АРХИВ|ARCHIVE/.test(name.toUpperCase()))
    .map(
      (name) =>
        `Лишний архив в корне: «${name}» — архив один (${ARCHIVE_DIR}/). Старое переносить туда, второй не заводить.`,
    );
  if (!dirNames.includes(ARCHIVE_DIR)) messages.push(`Нет папки архива ${ARCHIVE_DIR}/.`);
  else if (!indexExists)
    messages.push(`Нет ${ARCHIVE_INDEX_REL} — индекс архива обязателен (легенда 🗑/📦, что где лежит).`);
  return messages;
}

export function checkArchiveIndex(entryNames: readonly string[], indexText: string): string[] {
  // The index doesn't have to list itself, nor hidden entries.
  const things = entryNames.filter((name) => name !== '' && !name.startsWith('.') && name !== INDEX_NAME);
  // One line can name several things, and each becomes a row of its own with the same mark.
  const rows = indexText.split('\n').flatMap(rowsOf);
  const unlisted = things.filter((name) => !rows.some(({ key }) => covers(key, name)));
  // What a 🗑 row names may be deleted; the row stays as a trace.
  const lost = rows.filter(({ mark, key }) => mark === KEEP && !things.some((name) => covers(key, name)));
  return [
    ...unlisted.map(
      (name) =>
        `${ARCHIVE_DIR}/${name}: лежит в архиве, а своей строки в индексе архива нет — у каждой вещи архива своя строка «- 📦» или «- 🗑» в ${INDEX_NAME} (точное имя или шаблон со звёздочкой в обратных кавычках).`,
    ),
    ...lost.map(
      ({ raw }) =>
        `${ARCHIVE_INDEX_REL}: «${raw}» назван строкой 📦, а в архиве такой вещи нет — поправь строку в индексе архива или верни вещь.`,
    ),
  ];
}

/** Only what stands before the first spaced dash names things; a nested name counts by its first part. */
function rowsOf(line: string) {
  // A line that isn't a row leaves `rest` empty and so yields no names.
  const [, mark, rest = ''] = ROW.exec(line) ?? [];
  const [naming = ''] = rest.split(/\s[—–-]\s/, 1);
  // From "- 📦 `old/a.md`, `b*` — see `c`" come the keys `old` and `b*`; `c` stands after the dash
  // and is ignored. The full `raw` text is kept for the message.
  return [...naming.matchAll(/`([^`]+)`/g)].map(([, raw = '']) => ({
    mark,
    raw,
    key: raw.split('/', 1)[0] ?? '',
  }));
}

/**
 * For `a*b*c` and the name `a-b-c`, the search starts at 1, finds `b` at 2 and goes on from 3,
 * where the rest `-c` ends in `c`. Because the end is sought only in that rest, parts can't
 * overlap: `ab*b` doesn't cover `ab`. Without an asterisk the names must be equal.
 */
function covers(key: string, name: string): boolean {
  const [start = '', ...pieces] = key.split('*');
  const end = pieces.pop();
  if (end === undefined) return key === name;
  let at = start.length;
  for (const piece of pieces) {
    const found = name.indexOf(piece, at);
    if (found < 0) return false;
    at = found + piece.length;
  }
  return name.startsWith(start) && name.slice(at).endsWith(end);
}
