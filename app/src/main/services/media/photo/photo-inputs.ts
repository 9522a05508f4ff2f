// The pictures that a model is given, in the order that its instructions rely on: source, mask, references, garments.

import { relative } from 'node:path';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { statSync } from '../../../core/safe/patient-fs.ts';
import { writeDenyReason } from '../../files/index.ts';
import { dataUri } from '../apimart.ts';
import { sniffImage } from '../file-types.ts';
import { ownKey } from '../media-account.ts';
import { readInput } from '../media-files.ts';
import { changeIndex, readIndex } from '../media-index.ts';
import { failure, MIB, type Result } from '../media-net.ts';
import { wsKey } from '../media-route.ts';
import { num } from '../media-util.ts';
import type { Run } from '../paid-runs.ts';
import { NOT_SENT, onlyFetches } from '../taken-tasks.ts';
import { wsUpload } from '../wavespeed.ts';
import type { PhotoDirs, PhotoPlan } from './photo-plan.ts';

/**
 * Also the limit at which references are copied in, so a reference that was accepted can be sent
 * later.
 */
export const REF_MAX_BYTES = 15 * MIB;
/** The provider keeps an upload for seven days. */
const UPLOAD_TTL_MS = 6 * 24 * 3_600_000;

type Address = Result<{ url: string }>;

/**
 * Sends bytes that have no file in the library, such as the mask, and serves `uploadOnce` for
 * those that have one. The type is read from the bytes; what is no picture fails before the
 * upload.
 */
export async function uploadPicture(bytes: Buffer, ac: AbortController): Promise<Address> {
  if (onlyFetches(ac)) return NOT_SENT;
  const type = sniffImage(bytes);
  return type ? wsUpload(wsKey('photo'), bytes, type, ac) : failure('main.mstudio.notImage');
}

/** Each version of a file is uploaded once, for as long as the provider keeps it. */
async function uploadOnce(d: PhotoDirs, file: string, ac: AbortController): Promise<Address> {
  // Uploads are remembered by the path relative to the media folder, so a reference and a photo of
  // the same name stay apart.
  const name = relative(d.media, file);
  const mtimeMs = orElse(() => statSync(file).mtimeMs, undefined);
  // A path that may not be written is refused here too, before it is read. It gets the same answer
  // as a missing file.
  if (mtimeMs === undefined || writeDenyReason(file)) return failure('main.mstudio.noSource');
  const known = recordOf(recordOf(readIndex(d.index).uploads)[name]);
  const url = textOf(known.url);
  // All three must hold: an address, the same time of change, and an age below six days. The day
  // left over keeps an address from running out while a job still needs it.
  if (url && known.mtimeMs === mtimeMs && Date.now() - num(known.at) < UPLOAD_TTL_MS)
    return { ok: true, url };

  const bytes = readInput(file, REF_MAX_BYTES);
  if (typeof bytes === 'string')
    return failure(bytes === 'tooBig' ? 'main.mstudio.refTooBig' : 'main.mstudio.noSource');
  const sent = await uploadPicture(bytes, ac);
  if (sent.ok)
    changeIndex(d.index, (index) => {
      // The other uploads are taken from the index as it is at this moment, not from the reading
      // above, which is older than the upload.
      index.uploads = { ...recordOf(index.uploads), [name]: { mtimeMs, url: sent.url, at: Date.now() } };
    });
  return sent;
}

/** With an own key APIMart takes a picture inside the request. */
function inline(file: string): Address {
  const bytes = readInput(file, REF_MAX_BYTES);
  const url = typeof bytes === 'string' ? '' : dataUri(bytes);
  return url
    ? { ok: true, url }
    : failure(bytes === 'tooBig' ? 'main.mstudio.refTooBig' : 'main.mstudio.notImage');
}

/**
 * Turns the pictures of a plan into addresses or data URIs. Their order is part of the contract,
 * because `composePrompt` speaks of the first and the second image.
 */
export async function inputPictures({
  plan,
  ac,
  tell,
}: Run<PhotoPlan>): Promise<Result<{ images: string[] }>> {
  // A run that may only fetch has no request to build, so nothing is read or uploaded.
  if (onlyFetches(ac)) return { ok: true, images: [] };
  const { job, d, source, refs, garments, provider } = plan;
  // What follows the first comma of the data URL is the base64 part. An empty mask stays an empty
  // string, which the filter below drops.
  const mask = job.mask && Buffer.from(job.mask.slice(job.mask.indexOf(',') + 1), 'base64');
  const inputs = [source, mask, ...refs, ...garments].filter((input) => input !== '');
  const goInline = provider === 'apimart' && ownKey('apimart') !== '';
  const addressOf = (input: string | Buffer) => {
    // The mask has no file and so no time of change to compare; it is uploaded anew whenever it is
    // sent.
    if (typeof input !== 'string') return uploadPicture(input, ac);
    return goInline ? inline(input) : uploadOnce(d, input, ac);
  };

  if (inputs.length > 0 && !goInline) tell({ type: 'stage', stage: 'upload' });
  const images: string[] = [];
  // One after the other, so `images` keeps the order of `inputs`. The first failure ends the job,
  // since a gap would shift the roles of the pictures behind it.
  for (const input of inputs) {
    const address = await addressOf(input);
    if (!address.ok) return address;
    images.push(address.url);
  }
  return { ok: true, images };
}
