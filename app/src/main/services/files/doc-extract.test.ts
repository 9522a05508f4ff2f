/*
 * Puts documents, real and broken, through `extractDocText` and compares the text or the
 * translated refusal that comes back. No process starts: an event emitter stands in for the
 * worker, and a `Conduct` decides what it does once a job is sent. One table lets it do the job in
 * this process, the other makes it fail.
 */
import { EventEmitter } from 'node:events';
import { truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { t } from '../../core/i18n.ts';
import { extractDocText } from './doc-extract.ts';
import { handleJob } from './doc-job.ts';
import { DOC_MAX_BYTES, DOC_TEXT_MAX_CHARS, DOC_TEXT_RETURN_MAX_CHARS } from './doc-limits.ts';
import { docxWith, pdfWith } from './testing/documents.ts';

type Conduct = (worker: EventEmitter, job: { fp: string; ext: string }) => unknown;

const refusal = (key: string, fmt = '') => ({ ok: false, error: t(`main.doc.${key}`, { fmt, mb: 25 }) });
const doesItsJob: Conduct = async (worker, { fp, ext }) => {
  worker.emit('message', await handleJob(fp, ext));
  worker.emit('exit', 0);
};

async function extract(
  name: string,
  bytes: Uint8Array | string,
  conduct = doesItsJob,
  { mb = 0, ms = 200_000 } = {},
) {
  const path = join(tempFolder(), name);
  writeFileSync(path, bytes);
  const kill = vi.fn();
  const worker = Object.assign(new EventEmitter(), {
    pid: 1,
    kill,
    // A conduct may emit before `send` returns, so its outcome is seen only if the listeners are
    // attached before the job is sent.
    send: (job: never) => void conduct(worker, job),
  });
  const fork = vi.fn(() => worker as never);
  const answer = await extractDocText({ fork, memoryMB: () => mb }, path, ms);
  // As many kills as forks: a worker that has answered and then exits must not be killed twice,
  // and a file refused before any fork needs no kill.
  expect(kill.mock.calls.length).toBe(fork.mock.calls.length);
  return answer;
}

/**
 * One short of the limit. The emoji in `long.docx` takes two UTF-16 units, so a cut at the limit
 * would halve it, and it has to go whole.
 */
const longest = 'a'.repeat(DOC_TEXT_RETURN_MAX_CHARS - 1);

test.each([
  ['Счёт.PDF', () => pdfWith('Счёт за глину'), { ok: true, content: 'Счёт за глину' }],
  ['letter.docx', () => docxWith(' Բարև '), { ok: true, content: 'Բարև' }],
  ['long.docx', () => docxWith(`${longest}🙂`), { ok: true, content: longest }],
  ['bomb.docx', () => docxWith('a'.repeat(DOC_TEXT_MAX_CHARS + 1)), refusal('textTooBig')],
  ['scan.pdf', () => pdfWith(''), refusal('pdfNoText')],
  ['blank.docx', () => docxWith(' '), refusal('noText')],
  ['locked.pdf', () => pdfWith('secret', { isLocked: true }), refusal('locked')],
  ['false.pdf', () => 'no document', refusal('corrupt', 'PDF.')],
  ['false.docx', () => 'no document', refusal('corrupt', 'DOCX.')],
  ['old.doc', () => '', refusal('oldWord')],
  ['plain.txt', () => '', refusal('badFormat')],
])('%s gives its text or says why not', async (name, make, answer) => {
  expect(await extract(name, await make())).toEqual(answer);
});

test.each<[string, Conduct, { mb?: number; ms?: number }]>([
  ['timeout', () => {}, { ms: 10 }],
  ['memory', () => {}, { mb: 5000 }],
  ['crashed', (worker) => worker.emit('exit', 1), {}],
  ['textTooBig', (worker) => worker.emit('message', { ok: true, text: `${longest}aa` }), {}],
  [
    'overLimit',
    (worker, job) => {
      // The file was empty when the job was sent and grows only now, so the size check within the
      // job has to catch it.
      truncateSync(job.fp, DOC_MAX_BYTES + 1);
      return doesItsJob(worker, job);
    },
    {},
  ],
])('a worker is killed at its first outcome: %s', async (key, conduct, limits) => {
  expect(await extract('a.pdf', '', conduct, limits)).toEqual(refusal(key));
});
