// A script that makes its report again from the same figures writes the same document, but for the time in it. Word and
// Excel files are ZIP files, whose list at the end has a checksum of each part.
import { orElse } from '../../../core/attempt.ts';
import { disk } from '../../../core/safe/index.ts';
import { readFileSync } from '../../../core/safe/patient-fs.ts';
import { type ZipEntry, zipEntries } from '../../../core/zip-entries.ts';

/** When and by whom it was written. */
const OWN_FACTS = /^(?:docProps\/|meta\.xml$)/;
/** Each office program has its own words there, and most count those of the document, or name the time. */
const WRITER = /^(?:docProps\/app|meta)\.xml$/;

/** Whether two documents say and look the same. False for what is no Word, Excel or PowerPoint file. */
export const isSameDocument = (one: string, other: string): boolean =>
  isSameIn(one, other, ({ name, checksum }) => (OWN_FACTS.test(name) ? [] : `${name} ${checksum}`));

/** Google Docs has none of these words, but a list of fonts, which scripts keep as well. */
const UNNAMED_WRITER = /^(?:docProps\/app|meta|word\/fontTable)\.xml$/;

const writerIn =
  (parts: RegExp) =>
  ({ name, checksum }: ZipEntry) =>
    parts.test(name) ? `${name} ${checksum}` : [];

/** By the words of the office program in it, which a script keeps that opens a letter to change a day there. */
export const hasSameWriter = (one: string, other: string): boolean =>
  [WRITER, UNNAMED_WRITER].some((parts) => isSameIn(one, other, writerIn(parts))) ||
  hasSameProducer(one, other);

/** A bare script may leave nothing that tells it from others. */
export const namesWriter = (path: string): boolean => hasSameWriter(path, path);

/** Nobody has saved the one in an office program since the script that has made both. */
export const isOfSameRun = (one: string, other: string): boolean =>
  isSameIn(one, other, (part) => (WRITER.test(part.name) ? `${part.checksum} ${part.packing}` : [])) ||
  hasSameProducer(one, other);

const PDF_BYTES = 1_000_000;

/** Of PDF files. Who writes a comment or a signature into one puts a second end below the first. */
function hasSameProducer(...paths: readonly [one: string, other: string]): boolean {
  const [one, other] = paths.map((path) => {
    const text = orElse(() => disk().head(path, PDF_BYTES).toString('latin1'), '') ?? '';
    const isWhole = text.startsWith('%PDF') && text.split('%%EOF').length === 2;
    return isWhole ? /\/Producer\s*(\([^)]*\)|<[^<>]*>)/.exec(text)?.[1] : undefined;
  });
  return one !== undefined && one === other;
}

const PNG_HEAD = 1_000;

/** Whether the program that draws the new chart had drawn the old one, too. Whoever paints on it names another, or none. */
export function hasSamePainter(old: string, now: string): boolean {
  const [one, other] = [old, now].map(
    (path) => /^\x89PNG.*tEXtSoftware\0([ -~]+)/s.exec(disk().head(path, PNG_HEAD).toString('latin1'))?.[1],
  );
  return one !== undefined && one === other;
}

function isSameIn(
  one: string,
  other: string,
  factsOf: (part: ZipEntry) => string | readonly string[],
): boolean {
  const [facts = '', others = ''] = [one, other].map((path) =>
    orElse(() => [...zipEntries(readFileSync(path))], [])
      .flatMap(factsOf)
      .sort()
      .join('\n'),
  );
  return facts !== '' && facts === others;
}
