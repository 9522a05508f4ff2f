import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, unlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isMissing } from '../../../shared/errors.ts';
import { parseRecord } from '../../../shared/values.ts';

/** The shown text of one running turn, as it lies on disk. */
interface DraftContent {
  readonly agent: string;
  readonly chatId: string;
  readonly appTurnId: string;
  readonly qid: string;
  readonly text: string;
  readonly native: Readonly<Record<string, string>>;
  readonly ts: number;
  readonly earlier?: readonly string[];
  readonly joined?: readonly object[];
  readonly steps?: readonly object[];
}

const ENDING = '.json';
const safe = (id: string): string => id.replace(/[^A-Za-z0-9._-]/g, '_').slice(0, 64) || '_';
const fileOf = (agent: string, appTurnId: string): string => `${safe(agent)}-${safe(appTurnId)}${ENDING}`;

/** A reader at the next start sees the old version whole or the new one. Not synced: it is written all the time. */
export function writeDraft(dir: string, draft: DraftContent): void {
  const path = join(dir, fileOf(draft.agent, draft.appTurnId));
  // Two running copies of the workspace never write the same temporary file.
  const temporary = `${path}.tmp.${process.pid}`;
  mkdirSync(dir, { recursive: true, mode: 0o700 });
  try {
    writeFileSync(temporary, JSON.stringify(draft), { mode: 0o600 });
    renameSync(temporary, path);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

/** A draft that isn't there is gone already. */
export function removeDraft(dir: string, agent: string, appTurnId: string): void {
  removeDraftFile(dir, fileOf(agent, appTurnId));
}

export function removeDraftFile(dir: string, name: string): void {
  try {
    unlinkSync(join(dir, name));
  } catch (error) {
    if (!isMissing(error)) throw error;
  }
}

/** Temporary files of an interrupted write have another ending and stay. */
export function draftNames(dir: string): string[] {
  try {
    return readdirSync(dir).filter((name) => name.endsWith(ENDING));
  } catch (error) {
    if (isMissing(error)) return [];
    throw error;
  }
}

/** What can't be read is thrown: it may be the only copy of an answer. Nothing when it holds no record. */
export function readDraft(
  dir: string,
  name: string,
): Partial<Record<keyof DraftContent, unknown>> | undefined {
  return parseRecord(readFileSync(join(dir, name), 'utf8'));
}
