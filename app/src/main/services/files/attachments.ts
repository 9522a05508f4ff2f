import { copyFileSync, existsSync, statSync } from 'node:fs';
import { basename, extname, join } from 'node:path';
import type { AttachmentRecord } from '../../../shared/channels/files.ts';
import { messageOf } from '../../../shared/errors.ts';
import { ATTACH_TEXT_EXT } from '../../../shared/file-types.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { opensSecretFile } from '../../core/safe/index.ts';
import { AI_TEXT_LIMIT, sliceUnicodeChunk } from '../../core/text.ts';
import { ensureUploadsDir } from './places.ts';
import { safeName } from './safe-name.ts';
import { imageMime, readHeadSync } from './text-file.ts';

const COPY_MAX_BYTES = 100 * 1024 * 1024;
const COPY_QUOTA_BYTES = 200 * 1024 * 1024;
/** A character takes at most four bytes, and one more shows that the text goes on. */
const TEXT_READ_MAX_BYTES = AI_TEXT_LIMIT * 4 + 4;
const DOCUMENTS = ['.pdf', '.docx', '.doc'];

/** Turns chosen files into what a message carries: text inside the record, the rest as copies the agents may read. */
export async function attachmentsFromPaths(
  paths: readonly string[],
  extractDocs: boolean,
  tellRefused: (names: readonly string[]) => Promise<unknown>,
): Promise<AttachmentRecord[]> {
  const refused: string[] = [];
  const copy = copier();
  const records = paths.flatMap((path): AttachmentRecord[] => {
    const name = basename(path);
    if (opensSecretFile(path)) {
      refused.push(name);
      return [];
    }
    const extension = extname(path).toLowerCase();
    if (ATTACH_TEXT_EXT.includes(extension)) return textOf(path, name);
    if (extractDocs && DOCUMENTS.includes(extension)) {
      return [{ name, kind: 'doc-error', error: t('main.files.docUnread') }];
    }
    const copied = copy(path, name);
    return copied ? [{ name, kind: imageMime(path) ? 'image' : 'file', path: copied }] : [];
  });
  if (refused.length > 0) await tellRefused(refused);
  return records;
}

function textOf(path: string, name: string): AttachmentRecord[] {
  try {
    const { content, truncated } = sliceUnicodeChunk(
      readHeadSync(path, TEXT_READ_MAX_BYTES),
      0,
      AI_TEXT_LIMIT,
    );
    return [{ name, kind: 'text', content, truncated }];
  } catch (error) {
    warn('attach text:', messageOf(error));
    return [];
  }
}

/** Copies into the uploads folder within one call's quota. */
function copier(): (path: string, name: string) => string | undefined {
  let copies = 0;
  let copiedBytes = 0;
  return (path, name) => {
    try {
      const { size } = statSync(path);
      if (size > COPY_MAX_BYTES || copiedBytes + size > COPY_QUOTA_BYTES) {
        warn('attach copy: file over the size cap or the pick quota is spent —', name);
        return undefined;
      }
      const copyTo = () => join(ensureUploadsDir(), `${Date.now()}_${copies++}_${safeName(name)}`);
      let target = copyTo();
      // Another call of this very moment may have a file of the same name.
      while (existsSync(target)) target = copyTo();
      copyFileSync(path, target);
      copiedBytes += size;
      return target;
    } catch (error) {
      warn('attach copy:', messageOf(error));
      return undefined;
    }
  };
}
