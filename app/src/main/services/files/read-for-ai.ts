import { isUtf8 } from 'node:buffer';
import { createHash } from 'node:crypto';
import { basename } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import { t } from '../../core/i18n.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { AI_TEXT_LIMIT, sliceUnicodeChunk, sourceTextCoverage } from '../../core/text.ts';
import { isAllowedPath } from './path-belt.ts';
import { openTextFile, readableText, textMaxBytes } from './text-file.ts';

export interface AiChunk {
  readonly ok: true;
  readonly name: string;
  /** SHA-256 of the whole file's bytes: two chunks belong together when it is the same. */
  readonly revision: string;
  /** False also where the file is no UTF-8 and its text was translated. */
  readonly contentMatchesSource: boolean;
  readonly hidesSecrets: boolean;
  readonly sourceTotalChars: number | null;
  readonly sourcePrefixEnd: number | null;
  readonly content: string;
  readonly truncated: boolean;
  readonly offset: number;
  readonly nextOffset: number | null;
  readonly totalChars: number;
}

export type AiRead = AiChunk | { readonly ok: false; readonly error: string };

const CLOSED_TEXTS = {
  serviceFolder: 'main.files.serviceFolder',
  secret: 'main.files.secret',
  folder: 'main.files.isDir',
  manyNames: 'main.files.hardlink',
  image: 'main.files.image',
  tooBig: 'main.files.tooBig',
  binary: 'main.files.binary',
} as const;

/** A piece of a project's text file for a model, secrets masked. `outsideOk` may admit a path outside the projects. */
export function readTextForAi(
  path: string,
  offset = 0,
  maxChars = AI_TEXT_LIMIT,
  outsideOk?: (path: string) => boolean,
): AiRead {
  const refuse = (key: string, params?: Record<string, unknown>) =>
    ({ ok: false, error: t(key, params) }) as const;
  try {
    if (typeof path !== 'string' || path === '' || !(isAllowedPath(path) || outsideOk?.(path) === true)) {
      return refuse('main.files.outside');
    }
    if (!Number.isSafeInteger(offset) || offset < 0) return refuse('main.files.badOffset');
    // Two units always hold one whole character.
    const max = textMaxBytes(path);
    if (!Number.isSafeInteger(maxChars) || maxChars < 2 || maxChars > max)
      return refuse('main.files.badChunk', { max });
    const file = openTextFile(path, { drawingAsText: true });
    if (file.closed) return refuse(CLOSED_TEXTS[file.closed]);

    const source = readableText(file.bytes);
    // Masked before it is cut: no offset may point into a secret.
    const masked = redactSecrets(source);
    const {
      content,
      truncated,
      offset: start,
      nextOffset,
      totalChars,
    } = sliceUnicodeChunk(masked, offset, maxChars);
    const coverage = sourceTextCoverage(source, masked, isUtf8(file.bytes));
    return {
      ok: true,
      name: basename(path),
      revision: createHash('sha256').update(file.bytes).digest('hex'),
      contentMatchesSource: coverage.contentMatchesSource,
      hidesSecrets: masked !== source,
      sourceTotalChars: coverage.sourceTotalChars ?? null,
      sourcePrefixEnd: coverage.sourcePrefixEnd ?? null,
      content,
      truncated,
      offset: start,
      nextOffset: nextOffset ?? null,
      totalChars,
    };
  } catch (error) {
    return refuse('main.files.readFailed', { err: messageOf(error) });
  }
}
