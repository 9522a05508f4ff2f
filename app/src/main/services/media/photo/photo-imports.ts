// The person's own pictures: references of a face, and photos to work on. They are copied, never moved.
import { basename, extname } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { PHOTOS } from '../../../../shared/media/names.ts';
import { type MediaItemMeta, RATIOS, REFS_MAX } from '../../../../shared/media/photo.ts';
import type { Imported, LibraryFile, MediaAnswer } from '../../../../shared/media/runs.ts';
import { titleOfAttached } from '../../../../shared/telling-name.ts';
import { t } from '../../../core/i18n.ts';
import { whyNotSaved } from '../../../core/not-saved.ts';
import { wholeOfUpload } from '../../files/index.ts';
import { sniffImage } from '../file-types.ts';
import { CANCELED, type Desk } from '../media-desk.ts';
import { newPath, readChosen, saveFile } from '../media-files.ts';
import { changeIndex } from '../media-index.ts';
import { MIB } from '../media-net.ts';
import { pictureSize } from '../media-picture.ts';
import { nearestRatio } from '../media-video-models.ts';
import { IMPORT_MAX, notTaken } from '../not-taken.ts';
import { REF_MAX_BYTES } from './photo-inputs.ts';
import { listImages, type PhotoDirs } from './photo-plan.ts';

/**
 * Larger than the limit for references, since an imported photo is stored as it is; `readInput`
 * applies its own limit when the photo goes to a model.
 */
const IMPORT_MAX_BYTES = 40 * MIB;

const pictureFilter = () => ({ name: t('main.files.imgFilter'), extensions: PHOTOS });

/** Each path that was chosen with its copy. What is no picture, or too big, is skipped. */
async function copyPictures(
  chosen: readonly string[],
  folder: string,
  maxBytes: number,
  onFailure?: (error: unknown) => void,
): Promise<[string, string][]> {
  // Pairs of source and copy, because the callers need the source too: for the title, and to tell
  // which files were not taken.
  const copies: [string, string][] = [];
  for (const [index, file] of chosen.entries()) {
    // The window answers also while hundreds come.
    await nextTurn();
    // An attached photo was made smaller for the agents, and is worked on in its full size.
    const whole = readChosen(wholeOfUpload(file) ?? file, maxBytes);
    // A string in place of bytes is the reason why reading failed. If the full picture is missing
    // or above `maxBytes`, the smaller attached one is taken instead of nothing.
    const bytes = typeof whole === 'string' ? readChosen(file, maxBytes) : whole;
    // The type comes from the bytes and also gives the copy its extension, so a JPEG named `a.png`
    // is not stored as a PNG.
    const type = typeof bytes === 'string' ? null : sniffImage(bytes);
    // The number is the place in the choice, not a count of copies: when the second of three is
    // skipped, the others still end in 1 and 3. It keeps names apart that fall in the same
    // millisecond.
    const copy = type && newPath(folder, `-${index + 1}.${type.ext}`, String(Date.now()));
    // A failed save reaches `onFailure` and the loop goes on, so one bad file does not stop the
    // rest.
    if (copy && saveFile(copy, bytes, onFailure)) copies.push([file, copy]);
  }
  return copies;
}

export async function addRefs(
  desk: Desk,
  d: PhotoDirs,
): Promise<MediaAnswer<{ refs: LibraryFile[]; skipped: number }>> {
  // A function and not a number, because the folder is counted again after the dialog, which may
  // stay open while references come or go.
  const room = () => REFS_MAX - listImages(d.refs, REFS_MAX).length;
  if (room() === 0) return { ok: false, error: t('main.mstudio.refsFull', { n: REFS_MAX }) };
  const chosen = await desk.chooseFiles(pictureFilter());
  if (!chosen) return CANCELED;
  let why = '';
  const copies = await copyPictures(chosen.slice(0, room()), d.refs, REF_MAX_BYTES, (error) => {
    why = whyNotSaved(error);
  });
  // A failed save is an error only if nothing was copied. Otherwise it shows in the count: with
  // room for two and five chosen, `skipped` is 3.
  if (why && copies.length === 0) return { ok: false, error: why };
  return { ok: true, refs: listImages(d.refs, REFS_MAX), skipped: chosen.length - copies.length };
}

/**
 * Takes the dropped paths or asks for files, copies them into the library and then writes their
 * index entries. Files beyond `IMPORT_MAX` are not copied, but `notTaken` is given the full
 * choice.
 */
export async function importPhotos(desk: Desk, d: PhotoDirs, dropped: unknown): Promise<Imported> {
  const chosen = await desk.droppedOrChosen(dropped, pictureFilter());
  if (!chosen) return CANCELED;
  let why = '';
  const copies = await copyPictures(chosen.slice(0, IMPORT_MAX), d.media, IMPORT_MAX_BYTES, (error) => {
    why = whyNotSaved(error);
  });
  const files = copies.map(([, copy]) => copy);
  // Without a failed save, `why` is empty, and the answer says that none of the files could be
  // imported.
  if (files.length === 0) return { ok: false, error: why || t('main.mstudio.importNone') };
  // A change of the photo keeps its shape.
  const named = await Promise.all(
    copies.map(async ([source, file]) => ({
      name: basename(file),
      title: titleOfAttached(basename(source, extname(source))),
      ratio: nearestRatio(RATIOS, await pictureSize(file)),
    })),
  );
  // The sizes are measured before this, so the change of the index itself waits for nothing.
  // `planPhoto` later reads `ratio` from these entries, and the price of 0 marks that the picture
  // was not paid for.
  changeIndex<MediaItemMeta>(d.index, ({ items }) => {
    for (const { name, title, ratio } of named)
      items[name] = { kind: 'import', title, prompt: '', ratio, model: '', price: 0, at: Date.now() };
  });
  return {
    ok: true,
    files,
    ...notTaken(
      chosen,
      copies.map(([file]) => file),
      'PNG, JPEG, WebP',
      why,
    ),
  };
}
