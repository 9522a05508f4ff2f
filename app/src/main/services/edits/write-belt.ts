// What an agent may change at all, and the text that a target holds now.
import { isUtf8 } from 'node:buffer';
import { constants } from 'node:fs';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { codeOf, isNoSpace, messageOf } from '../../../shared/errors.ts';
import type { Params } from '../../../shared/strings/entry.ts';
import { textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { agent } from '../../core/i18n.ts';
import { isReadOnly } from '../../core/not-saved.ts';
import { disk, resolveSafe, withExact } from '../../core/safe/index.ts';
import { readFileSync } from '../../core/safe/patient-fs.ts';
import {
  isBinaryName,
  MADE_MAX_BYTES,
  textMaxBytes,
  type WriteDenyReason,
  writeDenyReason,
} from '../files/index.ts';
import { isMeasureRecord } from '../task-policy/file-line-measure.ts';

const BINARY_HEAD_BYTES = 1_000;
const BELT_KEYS: Readonly<Record<WriteDenyReason, string>> = {
  'main.files.fileOutOfAccess': 'main.pe.outside',
  'main.files.serviceFolder': 'main.pe.serviceFolder',
  'main.files.writeSecretDenied': 'main.pe.secret',
  'main.files.writeManyNames': 'main.pe.hardlink',
};

export interface Refused {
  readonly ok: false;
  readonly error: string;
}

/** A refusal that only agents read. */
export const refused = (key: string, params?: Params): Refused => ({ ok: false, error: agent(key, params) });

/** Signs that Windows allows in no name. A stick or a share refuses them, too. */
const NOT_IN_NAMES = /[\\:*?"<>|]/;

/** What the person or the agent itself can do about it. On a full disk, and where they may not write, only the person can help. */
export function whatToMend(error: unknown): string | undefined {
  if (isNoSpace(error)) return agent('main.pe.diskFull');
  if (isReadOnly(error)) return agent('main.pe.readOnly');
  // On a network disk another process has met the error, and told only its words.
  const [, name = ''] = /([^/]*)'$/.exec(messageOf(error)) ?? [];
  const isRefusedName = ['EINVAL', 'ENOENT'].includes(codeOf(error)) && NOT_IN_NAMES.test(name);
  return isRefusedName ? agent('main.pe.badName') : undefined;
}

export const notWritten = (error: unknown): Refused =>
  refused('main.pe.applyFailed', { err: whatToMend(error) ?? messageOf(error) });

export function checkPath(
  given: unknown,
  isNoText = false,
): { readonly ok: true; readonly real: string } | Refused {
  const path = textOf(given).trim();
  if (!path) return refused('main.pe.needPath');
  const reason = writeDenyReason(path);
  if (reason) return refused(BELT_KEYS[reason]);
  if (isMeasureRecord(path)) return refused('main.pe.measureRecord');
  const real = resolveSafe(path);
  const isBinary = !isNoText && isBinaryName(real);
  return isBinary ? refused('main.pe.textOnly') : { ok: true, real };
}

/**
 * Bytes that aren't UTF-8 count as binary: writing them back would change them outside the edited piece. A picture or a
 * document has no text, and only its digest tells what it is; so it is with what is replaced as a whole.
 */
export function readCurrent(
  real: string,
  isWhole = false,
): { readonly ok: true; readonly content: string; readonly hash: string } | Refused {
  const stat = orElse(() => disk().stat(real), undefined);
  if (!stat) return refused('main.pe.noFile');
  if (stat.isDirectory()) return refused('main.pe.isDir');
  if (!stat.isFile()) return refused('main.pe.binary');
  const hasNoText = isWhole || isBinaryName(real);
  if (stat.size > (hasNoText ? MADE_MAX_BYTES : textMaxBytes(real))) return refused('main.pe.tooBig');
  const bytes = withExact(real, constants.O_RDONLY, (fd) => readFileSync(fd));
  if (hasNoText) return { ok: true, content: '', hash: sha256Hex(bytes) };
  if (bytes.subarray(0, BINARY_HEAD_BYTES).includes(0) || !isUtf8(bytes)) return refused('main.pe.binary');
  return { ok: true, content: bytes.toString(), hash: sha256Hex(bytes) };
}
