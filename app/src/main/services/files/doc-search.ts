import type { Dirent } from 'node:fs';
import { readdir, readFile, stat } from 'node:fs/promises';
import { dirname, extname, join, relative } from 'node:path';
import type { DocSearchAnswer, DocSearchHit } from '../../../shared/channels/files.ts';

const MAX_ENTRIES = 20_000;
const MAX_DEPTH = 12;
const MAX_HITS = 40;
const MAX_FILE_BYTES = 512 * 1024;
const MAX_READ_BYTES = 24 * 1024 * 1024;
const MAX_MS = 2_500;
const SNIPPET_SIDE = 60;
const QUERY_MIN = 2;
const QUERY_MAX = 200;

interface DocSearchDeps {
  readonly roots: readonly string[];
  readonly isSkippedName: (name: string) => boolean;
  readonly isOpenable: (path: string) => boolean;
  readonly textExt: readonly string[];
}

/** Finds files by name, then by text. It stops at its budgets and says so with `more`. */
export async function search(query: unknown, deps: DocSearchDeps): Promise<DocSearchAnswer> {
  const wanted = normal(typeof query === 'string' ? query.trim().slice(0, QUERY_MAX) : '');
  if (wanted.length < QUERY_MIN) return { ok: true, hits: [], more: false };

  const byName: DocSearchHit[] = [];
  const byText: DocSearchHit[] = [];
  const end = Date.now() + MAX_MS;
  let entriesLeft = MAX_ENTRIES;
  let bytesLeft = MAX_READ_BYTES;
  const answer = (more: boolean): DocSearchAnswer => ({
    ok: true,
    hits: [...byName, ...byText].slice(0, MAX_HITS),
    more,
  });

  const queue = deps.roots.map((root) => ({ folder: root, root, depth: 0 }));
  for (const { folder, root, depth } of queue) {
    for (const entry of await entriesOf(folder)) {
      if (entriesLeft <= 0 || byName.length + byText.length >= MAX_HITS || Date.now() > end)
        return answer(true);
      entriesLeft -= 1;
      const { name } = entry;
      if (name.startsWith('.') || deps.isSkippedName(name)) continue;
      const path = join(folder, name);
      if (entry.isDirectory()) {
        if (depth < MAX_DEPTH) queue.push({ folder: path, root, depth: depth + 1 });
        continue;
      }
      const hit = { path, name, rel: relative(dirname(root), path) };
      if (normal(name).includes(wanted)) {
        if (deps.isOpenable(path)) byName.push({ ...hit, snippet: '' });
      } else if (bytesLeft > 0 && deps.textExt.includes(extname(name).toLowerCase())) {
        const text = await textOf(path, deps.isOpenable);
        bytesLeft -= Buffer.byteLength(text);
        const snippet = snippetOf(text, wanted);
        if (snippet !== undefined) byText.push({ ...hit, snippet });
      }
    }
  }
  return answer(false);
}

/** macOS stores names with their accents apart. */
function normal(text: string): string {
  return text.normalize('NFC').toLowerCase();
}

async function entriesOf(folder: string): Promise<Dirent[]> {
  try {
    return await readdir(folder, { withFileTypes: true });
  } catch {
    return [];
  }
}

async function textOf(path: string, isOpenable: (path: string) => boolean): Promise<string> {
  try {
    const { size } = await stat(path);
    return size <= MAX_FILE_BYTES && isOpenable(path) ? await readFile(path, 'utf8') : '';
  } catch {
    return '';
  }
}

function snippetOf(text: string, wanted: string): string | undefined {
  const at = normal(text).indexOf(wanted);
  if (at < 0) return undefined;
  const from = Math.max(0, at - SNIPPET_SIDE);
  const to = Math.min(text.length, at + wanted.length + SNIPPET_SIDE);
  const line = text.slice(from, to).replace(/\s+/g, ' ').trim();
  return `${from > 0 ? '…' : ''}${line}${to < text.length ? '…' : ''}`;
}
