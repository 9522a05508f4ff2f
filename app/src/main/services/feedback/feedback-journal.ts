// Where feedback is kept: in the folder for measurements, and in Documents when that one can't be reached.
import { existsSync, mkdirSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import { warn } from '../../core/log.ts';
import { writeFileAtomic } from '../files/index.ts';
import * as measureDir from '../usage/measure-dir.ts';
import { MEASURE_SUBFOLDER } from '../usage/usage-log.ts';
import { insertFeedbackEntry } from './feedback-entries.ts';

const JOURNAL = 'Обратная связь.md';
const SHOTS = 'Скриншоты';

function writeInto(folder: string, entry: string): string {
  const path = join(folder, JOURNAL);
  const known = statSync(path, { throwIfNoEntry: false });
  const text = insertFeedbackEntry(known ? readFileSync(path) : Buffer.alloc(0), entry);
  // A journal that the person has linked elsewhere, or closed to others, stays so.
  writeFileAtomic(known ? realpathSync(path) : path, text, { mode: known?.mode });
  return path;
}

/** Never with its parents: a chosen folder that is gone may be a disk that isn't plugged in. */
function makeShotsDir(folder: string): string {
  const path = join(folder, SHOTS);
  if (!existsSync(path)) mkdirSync(path);
  return path;
}

export function createJournal(documents: () => string) {
  function atEitherPlace(what: string, work: (folder: string) => string): string {
    const current = measureDir.writeRoot(documents());
    try {
      return work(current);
    } catch (error) {
      const usual = join(documents(), MEASURE_SUBFOLDER);
      if (usual === current) throw error;
      warn(`[feedback] кастомная папка недоступна, ${what} в Документы: ${messageOf(error)}`);
      mkdirSync(usual, { recursive: true });
      return work(usual);
    }
  }

  return {
    /** While the chosen folder is gone, it is the file that takes the entries meanwhile. */
    feedbackFilePath() {
      const chosen = measureDir.get();
      return join(chosen && existsSync(chosen) ? chosen : documents(), MEASURE_SUBFOLDER, JOURNAL);
    },
    /** Answers the file that was written; throws when both places fail. */
    appendFeedbackEntry: (entry: string) => atEitherPlace('пишу отзыв', (folder) => writeInto(folder, entry)),
    feedbackShotsDirEnsured: () => atEitherPlace('скрины', makeShotsDir),
  };
}
