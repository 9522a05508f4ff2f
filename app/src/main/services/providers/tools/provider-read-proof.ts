// That a file was read whole is proven by the workspace, never by the model's word. What wasn't is said under the answer.
import { existsSync } from 'node:fs';
import { isAbsolute } from 'node:path';
import { parseRecord, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { baseName, redactSecrets, resolveSafe } from '../../../core/safe/index.ts';
import { looksInto } from '../../evidence/reads/file-looks.ts';
import type { ReadProgress } from './tool-types.ts';

/** The files of one turn that were not read to their end, by real path. */
export type UnreadMap = Map<string, ReadProgress>;

const isCompleteReadProgress = ({ fullFile, current, total }: ReadProgress): boolean =>
  fullFile && Number.isSafeInteger(current) && current === total;

export function trackReadProgress(unread: UnreadMap, progress: ReadProgress | undefined): void {
  if (!progress) return;
  if (isCompleteReadProgress(progress)) unread.delete(progress.path);
  else unread.set(progress.path, { ...progress, fullFile: false, readFailed: false });
}

/** A relative path is a malformed call, and where no file is, none was left out: a warning would be false. */
export function trackFailedRead(unread: UnreadMap, toolName: string, argsJson: string): void {
  const asked = toolName === 'read_file' ? textOf(parseRecord(argsJson)?.path).trim() : '';
  const path = isAbsolute(asked) ? resolveSafe(asked) : '';
  if (!existsSync(path)) return;
  unread.set(path, { ...unread.get(path), path, fullFile: false, readFailed: true });
}

/** A table too large for `read_file`, or for the model, is gone through by a command. */
export function trackCommand(unread: UnreadMap, toolName: string, argsJson: string): void {
  if (toolName !== 'varnolt_command') return;
  for (const path of unread.keys()) if (looksInto(path, argsJson)) unread.delete(path);
}

const NAMES_MAX = 5;
const nameOf = ({ path, name }: ReadProgress): string => name || redactSecrets(baseName(path));

export function finalTextWithReadProof(text: string, unread: UnreadMap): string {
  const partial = [...unread.values()].filter(({ readFailed }) => !readFailed);
  const lines = partial.map((progress) => {
    const { masked, current = 0, total = 0 } = progress;
    const key = masked ? 'main.prov.partialReadMasked' : 'main.prov.partialRead';
    return t(key, { name: nameOf(progress), current, total });
  });
  const failed = [...unread.values()].filter(({ readFailed }) => readFailed);
  const n = failed.length;
  const names = failed.slice(0, NAMES_MAX).map(nameOf).join(', ');
  const failedKey = n > 1 ? 'main.prov.readProofFailedMany' : 'main.prov.readProofFailed';
  if (n > 0) lines.push(t(failedKey, { n, names }));
  return lines.length > 0 ? `${text}\n\n${lines.join('\n')}` : text;
}
