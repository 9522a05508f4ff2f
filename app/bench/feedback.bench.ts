/*
 * Times adding one rating to a journal of 5 MB against reading that file and writing it back
 * whole.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { feedbackRatingEntry } from '../src/main/services/feedback/feedback-entries.ts';
import { createJournal } from '../src/main/services/feedback/feedback-journal.ts';
import { writeFileAtomic } from '../src/main/services/files/index.ts';
import { figure, median } from './figure.ts';

const folder = mkdtempSync(join(tmpdir(), 'varnolt-bench-'));
process.env.VARNOLT_USER_DATA = folder;
const { appendFeedbackEntry } = createJournal(() => folder);
const entry = () =>
  feedbackRatingEntry('up', 'Хороший ответ', 'Слова ответа. '.repeat(28), '26.12.2026, 12:00:00');
/**
 * The first entry is appended to learn the journal's path. The file is then overwritten with as
 * many whole entries as fit into 5,000,000 bytes; the length is taken in bytes, since Cyrillic
 * letters need two each.
 */
const path = appendFeedbackEntry(entry());
writeFileSync(path, entry().repeat(5e6 / Buffer.byteLength(entry())));
figure(
  'a rating in a journal of 5 MB (bare: read and rewritten)',
  await median(15, () => appendFeedbackEntry(entry())),
  await median(15, () => writeFileAtomic(path, readFileSync(path))),
);
rmSync(folder, { recursive: true });
