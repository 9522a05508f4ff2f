import { isUtf8 } from 'node:buffer';
import type { Stats } from 'node:fs';
import { basename, dirname } from 'node:path';
import type { FileView, SaveAnswer } from '../../../shared/channels/files.ts';
import { codeOf, isMissing, messageOf } from '../../../shared/errors.ts';
import { archIsHouseFile } from '../../../shared/house/model.ts';
import { t } from '../../core/i18n.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { isThere, isWithinAny, resolveSafe } from '../../core/safe/index.ts';
import { readFileSync, statSync } from '../../core/safe/patient-fs.ts';
import { writeFileAtomic } from './atomic-write.ts';
import { isAllowedPath, writeDenyReason } from './path-belt.ts';
import {
  isChatAttachment,
  isDesignStore,
  isInUploads,
  isOldVersion,
  missingProject,
  projectRoots,
} from './places.ts';
import { imageMime, isStudioPage, openTextFile, PAGE_MAX_BYTES, readableText } from './text-file.ts';

export const VIEW_IMG_MAX_BYTES = 20 * 1024 * 1024;
const VIEW_TEXT_MAX = 200_000;

const NOTES = {
  secret: 'main.files.secretHidden',
  manyNames: 'main.files.manyNames',
  tooBig: 'main.files.tooBigView',
  binary: 'main.files.binaryFile',
} as const;

/** Its words, and files that are attached to it, are pages of signs. The person's mail program shows it. */
const ENCODED_MAIL = /^Content-Transfer-Encoding: *(?:base64|quoted-printable)/im;

/** A file as the person sees it: unmasked, since it is their own. `ownerMayRead` admits the owner's own files. */
export function viewFile(path: string, ownerMayRead: (path: string) => boolean): FileView {
  const note = (key: string) => ({ ok: true, kind: 'binary', name: basename(path), note: t(key) }) as const;
  const places = [isAllowedPath, ownerMayRead, isChatAttachment, isInUploads, isOldVersion, isDesignStore];
  try {
    if (!places.some((admits) => admits(path))) return outOfAccess(path);
    const isPage = isStudioPage(path);
    // Nobody can work on the beginning of a house or of a page.
    const isWhole = isPage || archIsHouseFile(path);
    const file = openTextFile(path, { headBytes: isWhole ? 0 : VIEW_TEXT_MAX });
    if (file.closed === 'serviceFolder') return refuse('main.files.serviceFolder');
    if (file.closed === 'folder') return refuse('main.files.isDir');
    if (file.closed === 'image') {
      if (file.stat.size > VIEW_IMG_MAX_BYTES) return note('main.files.tooBigView');
      const dataUrl = `data:${imageMime(path)};base64,${readFileSync(path).toString('base64')}`;
      return { ok: true, kind: 'image', name: basename(path), dataUrl };
    }
    if (file.closed === 'tooBig' && isPage) return note('main.files.tooBigPage');
    if (file.closed) return note(NOTES[file.closed]);
    const text = readableText(file.bytes);
    // Contacts and dates belong into the person's own address book and calendar.
    const isForOthers = /\.(?:vcf|ics)$/i.test(path) || (/\.eml$/i.test(path) && ENCODED_MAIL.test(text));
    if (isForOthers) return note('main.files.binaryFile');
    const most = isWhole ? text.length : VIEW_TEXT_MAX;
    return {
      ok: true,
      kind: 'text',
      name: basename(path),
      content: text.slice(0, most),
      truncated: text.length > most || file.bytes.length < file.stat.size,
      ...(!isUtf8(file.bytes) && { notUtf8: true }),
      ...((isInUploads(path) || isOldVersion(path)) && { attached: true }),
      mtimeMs: file.stat.mtimeMs,
    };
  } catch (error) {
    if (isMissing(error)) return refuse(path.includes('\ufffd') ? 'main.files.oldName' : 'main.files.gone');
    return codeOf(error) === 'EACCES' ? refuse('main.files.noRight') : { ok: false, error: messageOf(error) };
  }
}

/** Puts the old bytes of a file where an agent finds them when the person wants them back. */
export type KeepOld = (path: string, bytes: Uint8Array) => void;

/** Saves over the file only if it is still the one that was read; without a mark, over whatever is there. */
export function saveFile(
  path: string,
  content: string,
  expectedMtimeMs?: number | null,
  keepOld?: KeepOld,
): SaveAnswer {
  try {
    // Through a link to the file behind it: a rename onto the link would cut it off.
    const target = resolveSafe(path);
    const inStore = isDesignStore(path);
    const reason = inStore ? '' : writeDenyReason(path) || writeDenyReason(target);
    // What is saved was opened from a project, which the person has taken off the list since.
    if (reason === 'main.files.fileOutOfAccess')
      return outOfAccess(path, target === path ? 'studio.projectOff' : reason);
    if (reason) return refuse(reason);

    const before = statSync(target, { throwIfNoEntry: false });
    if (expectedMtimeMs != null && before?.mtimeMs !== expectedMtimeMs) {
      const folder = dirname(target);
      // Its disk may be unplugged: nobody has changed the file.
      if (!isThere(folder)) return { ok: false, error: t('files.pathMissing', { path: folder }) };
      return { ...refuse('main.files.writeConflict'), conflict: true };
    }
    if (before && !holdsText(target, before)) return refuse('main.files.notUtf8');
    if (before) keepOld?.(target, readFileSync(target));
    const mtimeMs = writeFileAtomic(target, String(content), {
      mode: before?.mode,
      checkParent: inStore ? isDesignStore : true,
    });
    return { ok: true, mtimeMs };
  } catch (error) {
    return { ok: false, error: whyNotSaved(error) };
  }
}

/** The viewer shows foreign bytes as replacement characters: saving those would spoil every letter. */
function holdsText(path: string, stat: Stats): boolean {
  return !stat.isFile() || stat.size > PAGE_MAX_BYTES || isUtf8(readFileSync(path));
}

function outOfAccess(path: string, why = 'main.files.fileOutOfAccess'): { ok: false; error: string } {
  const away = missingProject(path);
  if (away) return { ok: false, error: t('files.pathMissing', { path: away }) };
  const real = resolveSafe(path);
  const isOff = isWithinAny(real, projectRoots());
  return refuse(isOff ? 'main.files.projectOff' : why);
}

function refuse(key: string): { ok: false; error: string } {
  return { ok: false, error: t(key) };
}
