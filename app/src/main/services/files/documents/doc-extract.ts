// The text of a PDF, a Word or Excel file, a mail or a notebook, for models that can't read the disk or the format. Each
// document gets a process of its own, which is killed at its first outcome: a hanging or hungry file can't stall the workspace.
import { basename, extname } from 'node:path';
import type { Refusal } from '../../../../shared/channels/files.ts';
import { codeOf } from '../../../../shared/errors.ts';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { attempt } from '../../../core/attempt.ts';
import { awakeLimit } from '../../../core/awake-limit.ts';
import { t } from '../../../core/i18n.ts';
import { warn } from '../../../core/log.ts';
import { statSync } from '../../../core/safe/patient-fs.ts';
import type { Workers } from '../../../core/workers.ts';
import { type ChangedLines, newLines } from '../changes/changed-words.ts';
import type { DocumentChange } from '../changes/document-change.ts';
import type { FileStates, HandEdit, HandWork } from '../changes/hand-edits.ts';
import { DOC_MAX_BYTES, DOC_TEXT_MAX_CHARS, DOC_TEXT_RETURN_MAX_CHARS, type DocJob } from './doc-limits.ts';

const DOC_PARSE_TIMEOUT_MS = 30_000;
/** The person's card waits for it. */
const COMPARE_TIMEOUT_MS = 20_000;
const DOC_WORKER_MEMORY_MAX_MB = 768;
const DOC_WORKER_MEM_POLL_MS = 100;
const ATTACH_DOC_EXT = ['.pdf', '.docx', '.odt', '.rtf', '.eml', '.ipynb'];
/** An agent that opens files finds the whole text beside each of these. */
const PLACED_DOC_EXT = [...ATTACH_DOC_EXT, '.xlsx', '.ods', '.pptx', '.odp'];
/** Documents that the person can pick, but that are not read. */
const DOC_UNSUPPORTED = new Map([
  ['.doc', 'main.doc.oldWord'],
  ['.pages', 'main.doc.convertFirst'],
]);
/** Any other reason reads as a damaged file. */
const REFUSALS = new Map([
  ['src-too-big', 'main.doc.overLimit'],
  ['text-too-big', 'main.doc.textTooBig'],
  ['locked', 'main.doc.locked'],
  ['timeout', 'main.doc.timeout'],
  ['memory', 'main.doc.memory'],
  ['crashed', 'main.doc.crashed'],
]);

type Outcome =
  | { readonly text: string; readonly change?: DocumentChange; readonly work?: HandWork }
  | { readonly reason: string };

/** With macros in it, it reads like any other. */
const kindOf = (path: string): string =>
  extname(path)
    .toLowerCase()
    .replace(/^(\.(?:doc|ppt|xls))m$/, '$1x');

export const hasPlacedText = (ext: string): boolean => PLACED_DOC_EXT.includes(ext);
export const isDocExt = (ext: string): boolean => ATTACH_DOC_EXT.includes(ext) || DOC_UNSUPPORTED.has(ext);

function outcomeOf(message: unknown, maxChars: number): Outcome {
  const { ok, text, kind, change, work } = recordOf(message);
  if (ok !== true || typeof text !== 'string') return { reason: textOf(kind) || 'no reason' };
  if (text.length > maxChars) return { reason: 'text-too-big' };
  return {
    text,
    ...(change !== undefined && { change: change as DocumentChange }),
    ...(work !== undefined && { work: work as HandWork }),
  };
}

async function extractInWorker(workers: Workers, job: DocJob, timeoutMs: number): Promise<Outcome> {
  const worker = workers.fork('doc-extract-worker.mjs', { serviceName: 'varnolt-document', env: {} });
  const timers: NodeJS.Timeout[] = [];
  let hasWarned = false;

  function isTooHungry(): boolean {
    try {
      return worker.pid !== undefined && workers.memoryMB(worker.pid) > DOC_WORKER_MEMORY_MAX_MB;
    } catch {
      if (!hasWarned) warn('[doc-extract]', "the worker's memory can't be measured");
      hasWarned = true;
      return false;
    }
  }

  const outcome = await new Promise<Outcome>((settle) => {
    timers.push(
      awakeLimit(() => settle({ reason: 'timeout' }), timeoutMs),
      setInterval(() => isTooHungry() && settle({ reason: 'memory' }), DOC_WORKER_MEM_POLL_MS).unref(),
    );
    worker.on('message', (message) => settle(outcomeOf(message, job.maxChars)));
    worker.on('exit', () => settle({ reason: 'crashed' }));
    worker.on('error', () => settle({ reason: 'crashed' }));
    worker.send(job);
  }).catch(() => ({ reason: 'crashed' }));
  for (const timer of timers) clearTimeout(timer);
  attempt('[doc-extract] kill', () => worker.kill());
  return outcome;
}

/** Never throws. A refusal is worded to stand after the file's name and a colon. */
export async function extractDocText(
  workers: Workers,
  fp: string,
  { isWhole = false, timeoutMs = DOC_PARSE_TIMEOUT_MS, oldPath = '' } = {},
): Promise<{ readonly ok: true; readonly content: string; readonly change?: DocumentChange } | Refusal> {
  const ext = kindOf(fp);
  const refuse = (key: string): Refusal => ({
    ok: false,
    error: t(key, { fmt: `${ext.slice(1).toUpperCase()}.`, mb: DOC_MAX_BYTES / 1024 / 1024 }),
  });
  if (!(isWhole ? PLACED_DOC_EXT : ATTACH_DOC_EXT).includes(ext))
    return refuse(DOC_UNSUPPORTED.get(ext) ?? 'main.doc.badFormat');
  const maxChars = isWhole ? DOC_TEXT_MAX_CHARS : DOC_TEXT_RETURN_MAX_CHARS;
  let outcome: Outcome;
  try {
    const isTooBig = statSync(fp).size > DOC_MAX_BYTES;
    outcome = isTooBig
      ? { reason: 'src-too-big' }
      : await extractInWorker(workers, { fp, ext, maxChars, oldPath }, timeoutMs);
  } catch (error) {
    // Its message would hold the whole path.
    outcome = { reason: codeOf(error) };
  }
  if ('reason' in outcome) {
    warn('[doc-extract]', basename(fp), outcome.reason);
    return refuse(REFUSALS.get(outcome.reason) ?? 'main.doc.corrupt');
  }
  const { text, ...more } = outcome;
  const content = text.trim();
  return content
    ? { ok: true, content, ...more }
    : refuse(ext === '.pdf' ? 'main.doc.pdfNoText' : 'main.doc.noText');
}

let readers: Workers | undefined;
export const configureDocReaders = (workers: Workers): void => {
  readers = workers;
};

/** What differs between two states of a document. Nothing where that can't be told. */
export async function documentChange(oldPath: string, newPath: string): Promise<DocumentChange | undefined> {
  const options = { isWhole: true, timeoutMs: COMPARE_TIMEOUT_MS, oldPath };
  const read = readers && (await extractDocText(readers, newPath, options));
  return read?.ok ? read.change : undefined;
}

/** Which cells of a text table are others now, where it is too long to be looked through here. Nothing where that can't be told. */
export async function changedInLongTable(
  oldPath: string,
  newPath: string,
): Promise<readonly string[] | undefined> {
  const job = { fp: newPath, ext: '.csv', maxChars: 0, oldPath };
  const outcome = readers && (await extractInWorker(readers, job, DOC_PARSE_TIMEOUT_MS));
  return outcome && 'change' in outcome ? outcome.change?.cells : undefined;
}

/** What becomes of the work that somebody has done in a document by hand. Nothing where that can't be told. */
export async function documentWork(
  name: string,
  { mine, next, ...before }: FileStates<string>,
  earlier: readonly HandEdit[],
  isRun: boolean,
  line = '',
): Promise<HandWork | undefined> {
  if (!readers) return undefined;
  const ext = kindOf(name);
  const hands = { ...before, earlier, isRun, line };
  const job = { fp: next, ext, maxChars: DOC_TEXT_MAX_CHARS, oldPath: mine, hands };
  const outcome = await extractInWorker(readers, job, COMPARE_TIMEOUT_MS).catch(() => undefined);
  return outcome && 'work' in outcome ? outcome.work : undefined;
}

/** The words of a new document. Nothing where it has none, or they can't be read. */
export async function documentLines(path: string): Promise<ChangedLines | undefined> {
  const read =
    readers && (await extractDocText(readers, path, { isWhole: true, timeoutMs: COMPARE_TIMEOUT_MS }));
  return read?.ok ? newLines(read.content) : undefined;
}
