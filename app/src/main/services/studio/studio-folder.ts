// A studio's folder: its name, and its documents in the order in which they appeared.
import { constants } from 'node:fs';
import { join } from 'node:path';
import type { StudioDoc } from '../../../shared/channels/studio.ts';
import { STUDIO_ORDER_FILE } from '../../../shared/file-types.ts';
import { kindOf } from '../../../shared/studio-docs.ts';
import { listOf, textOf } from '../../../shared/values.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { disk } from '../../core/safe/disk.ts';
import {
  closeSync,
  lstatSync,
  openSync,
  readdirSync,
  readFileSync,
  writeSync,
} from '../../core/safe/patient-fs.ts';

const STUDIO_MAX_DOCS = 200;
const FOLDER_MAX = 40;
const NUMBERS = 99;
/** The order file lies in the project, where a link may have been put in its place. */
const NO_LINK = constants.O_WRONLY | constants.O_CREAT | constants.O_TRUNC | constants.O_NOFOLLOW;

export function folderName(name: unknown): string {
  const words = textOf(name)
    .normalize()
    // "Let's plan" gives "Lets plan": a quote in a path would break the commands of agents.
    .replace(/(?<=\p{L})['’](?=\p{L})/gu, '')
    .replace(/[^\p{L}\p{N} _-]+/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  const letters = [...words];
  const cut = letters.slice(0, FOLDER_MAX).join('');
  // A short word at the end belongs to what is cut off.
  const short = letters.length > FOLDER_MAX ? cut.replace(/(?:\s+\p{L}{1,2})*\s+\S*$/u, '') || cut : words;
  return short.replace(/[ _-]+$/, '') || 'Чат';
}

function statusOf(path: string) {
  try {
    return lstatSync(path);
  } catch {
    return undefined;
  }
}

/** The first of "name", "name 2" … "name 99" whose path doesn't exist. */
export function freeTitle(name: unknown, pathOf: (title: string) => string): string | undefined {
  const base = folderName(name);
  const titles = Array.from({ length: NUMBERS }, (_, at) => (at ? `${base} ${at + 1}` : base));
  return titles.find((title) => !statusOf(pathOf(title)));
}

/** Stands before the first list or object of a house or a design system, which may be megabytes long. */
const OWN_NAME = /^\s*\{[^[{]*?"name"\s*:\s*("(?:[^"\\]|\\.)*")/;
const HEAD_BYTES = 1024;

function ownName(path: string): string | undefined {
  try {
    const [, name] = OWN_NAME.exec(disk().head(path, HEAD_BYTES).toString()) ?? [];
    return name && JSON.parse(name).trim();
  } catch {
    return undefined;
  }
}

/** The document of this name, or none. */
export function docAt(dir: string, name: string): StudioDoc[] {
  const kind = kindOf(name);
  const path = join(dir, name);
  const status = kind && !name.startsWith('.') ? statusOf(path) : undefined;
  if (!kind || !status?.isFile()) return [];
  const { birthtimeMs, ctimeMs, mtimeMs, size } = status;
  const title = (kind === 'arch' || kind === 'design') && ownName(path);
  return [{ name, path, kind, born: birthtimeMs || ctimeMs, mtimeMs, size, ...(title && { title }) }];
}

/** The project's own Prettier then changes nothing below this file, and its check passes. */
const UNFORMATTED = `# Documents, designs and media of VARNOLT are no code: Prettier leaves them as they are.
rangeEnd: 0
`;

/** In a project whose own check would fail over what lies in this studio. */
export function keepUnformatted(dir: string): void {
  const rules = join(dir, '..', '.prettierrc.yaml');
  const project = orElse(() => readFileSync(join(dir, '..', '..', 'package.json'), 'utf8'), '');
  if (!project.includes('prettier') || statusOf(rules) || readdirSync(dir).length === 0) return;
  attempt('[studio] keeping the formatter out', () => {
    const fd = openSync(rules, 'wx');
    try {
      writeSync(fd, UNFORMATTED);
    } finally {
      closeSync(fd);
    }
  });
}

/** One text with all names: no formatter breaks that into lines, so it passes a project's own check. It was a list once. */
const orderText = (names: readonly string[]) => `${JSON.stringify(names.join('/'))}\n`;

function storedOrder(file: string): string[] {
  try {
    if (!lstatSync(file).isFile()) return [];
    const stored: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return typeof stored === 'string'
      ? stored.split('/')
      : listOf(stored).filter((name) => typeof name === 'string');
  } catch {
    return [];
  }
}

/** Nothing when the folder can't be read. A save gives a file a new birth time, so the stored order numbers them. */
export function listDocs(dir: string): StudioDoc[] | undefined {
  let names: string[];
  try {
    names = readdirSync(dir);
  } catch {
    return undefined;
  }
  const file = join(dir, STUDIO_ORDER_FILE);
  const stored = storedOrder(file);
  const places = new Map(stored.map((name, at) => [name, at]));
  const placeOf = ({ name }: StudioDoc) => places.get(name) ?? stored.length;
  const docs = names
    .flatMap((name) => docAt(dir, name))
    .sort((a, b) => placeOf(a) - placeOf(b) || a.born - b.born || a.name.localeCompare(b.name));
  const order = orderText(docs.map(({ name }) => name));
  try {
    if (order !== orderText(stored) && (statusOf(file)?.nlink ?? 1) === 1) {
      const fd = openSync(file, NO_LINK);
      try {
        writeSync(fd, order);
      } finally {
        closeSync(fd);
      }
    }
  } catch {
    // The next listing tries again.
  }
  return docs.slice(0, STUDIO_MAX_DOCS);
}
