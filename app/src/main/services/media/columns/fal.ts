// The client of fal: one picture from a description, for its agent window and as the photo section's last fallback.
import { isIP } from 'node:net';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { readJsonCapped } from '../../../core/net.ts';
import { outsideAddress } from '../../../core/outside-services.ts';
import { PROVIDERS } from '../../providers/contract.ts';
import {
  failure,
  fetchAllowed,
  MIB,
  type Result,
  reconnecting,
  type Transport,
  tailOf,
} from '../media-net.ts';
import { num } from '../media-util.ts';
import { isRefusal, pauseAfter } from '../provider-tasks.ts';
import { callOnce, fileOf, refusalText } from './direct-call.ts';

type FalKind = 'image' | 'video';

/**
 * `fileOf` refuses a body above these sizes, and `tooBig` puts the limit into the message in whole
 * MiB.
 */
export const FAL_MEDIA_MAX_BYTES = { image: 10 * MIB, video: 100 * MIB };
/** Raster pictures only: a vector one could carry a script into the window. */
const FAL_MEDIA_MIME = {
  image: ['image/jpeg', 'image/png', 'image/webp', 'image/gif'],
  video: ['video/mp4', 'video/webm'],
};
const FAL_IMAGE_SIZES = [
  'square_hd',
  'square',
  'portrait_4_3',
  'portrait_16_9',
  'landscape_4_3',
  'landscape_16_9',
];
/**
 * Two minutes for the drawing, and below one minute for each try of the download, not for all
 * tries together.
 */
const DRAWING = { ms: 120_000, timeout: 'main.media.imageTimeout', generic: 'main.media.falGeneric' };
const DOWNLOAD = { ms: 60_000, timeout: 'main.media.downloadTimeout', generic: 'main.media.downloadGeneric' };

interface FalFile {
  readonly mime: string;
  readonly dataBase64: string;
}

interface ImageOptions {
  readonly imageSize?: unknown;
}

/**
 * The size comes from the window unchecked. An unknown one, such as 'huge', is drawn as
 * 'square_hd' instead of failing the turn.
 */
const resolveFalImageSize = (size: unknown): string =>
  FAL_IMAGE_SIZES.find((known) => known === size) ?? 'square_hd';

/** A window's text becomes part of an address only when the registry lists it. */
export const resolveFalModel = (chosen: unknown): string =>
  PROVIDERS.fal.imageModels.find(({ id }) => id === chosen)?.id ?? PROVIDERS.fal.imageModel;

const buildFalImageBody = (prompt: unknown, { imageSize }: ImageOptions) => ({
  prompt: textOf(prompt),
  image_size: resolveFalImageSize(imageSize),
  num_images: 1,
});

/**
 * An empty text stands for an address that can't be parsed, so callers compare hosts without
 * catching errors.
 */
const hostOf = (address: string): string => (URL.canParse(address) ? new URL(address).hostname : '');

/** The address comes from the provider's answer, and must not lead a request into the person's own network. */
function isAllowedFalUrl(address: string): boolean {
  const host = hostOf(address);
  // The empty host is tested first, because `new URL` would throw on such an address. `isIP`
  // doesn't recognise an IPv6 address in brackets, hence the separate test for '['.
  if (!host || new URL(address).protocol !== 'https:' || isIP(host) || host.startsWith('[')) return false;
  const mediaHost = hostOf(outsideAddress('falMediaHost', '/'));
  // The leading dots make the match end at a whole label: for a media host 'm.x', both 'm.x' and
  // 'a.m.x' pass, but 'bm.x' does not. An empty media host must be ruled out first.
  return host === hostOf(PROVIDERS.fal.syncUrl) || (mediaHost !== '' && `.${host}`.endsWith(`.${mediaHost}`));
}

/** The body decides first: fal reports an empty balance as 403 too. */
export function falErrorRu(status: number, body: string, kind: FalKind): string {
  if (status === 402 || /insufficient|exhausted|balance|out of credit|no credit|payment required/i.test(body))
    return t('main.media.falNoMoney');
  // Each of these three statuses has a text of its own, whose key is built from the number. A
  // status added to the list needs such a text.
  if ([401, 403, 429].includes(status)) return t(`main.media.fal${status}`);
  if (status === 422) return t(kind === 'video' ? 'main.media.reject422Video' : 'main.media.reject422Image');
  return t('main.media.falCodeTail', { status }) + tailOf(body);
}

export const falImageOnce = (
  key: string,
  model: string,
  prompt: unknown,
  options: ImageOptions,
  controller: AbortController,
  transport: Transport = fetch,
): Promise<Result<{ url: string; mime: string; width: number; height: number }>> =>
  callOnce(controller, DRAWING, key, async (signal) => {
    // Redirects aren't followed, so the key and the prompt go to this address alone. A 302 comes
    // back as a response that is not ok and is reported as a failure.
    const response = await reconnecting(transport)(PROVIDERS.fal.syncUrl + model, {
      signal,
      redirect: 'manual',
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Key ${key}` },
      body: JSON.stringify(buildFalImageBody(prompt, options)),
    });
    if (!response.ok)
      return {
        ok: false,
        error: falErrorRu(response.status, await refusalText(response, key, '[fal-key]***'), 'image'),
      };
    // Each layer of the answer is narrowed before it is read, so a missing or empty `images` ends
    // in the 'noImage' failure below instead of an exception.
    const image = recordOf(listOf(recordOf(await readJsonCapped(response, MIB)).images)[0]);
    if (typeof image.url !== 'string') return failure('main.media.noImage');
    return {
      ok: true,
      url: image.url,
      mime: textOf(image.content_type),
      width: num(image.width),
      height: num(image.height),
    };
  });

async function fileFrom(response: Response, kind: FalKind): Promise<Result<FalFile>> {
  if (!response.ok) return failure('main.media.downloadFail', { status: response.status });
  // Parameters and letter case are removed before the comparison: 'Image/PNG; q=1' becomes
  // 'image/png'. A missing header gives an empty text, which is in neither list.
  const mime = response.headers.get('content-type')?.split(';')[0]?.trim().toLowerCase() ?? '';
  // The type is checked before the body is read, so a wrong file costs no download.
  if (!FAL_MEDIA_MIME[kind].includes(mime))
    return failure(kind === 'video' ? 'main.media.wrongTypeVideo' : 'main.media.wrongTypeImage');
  return fileOf(response, mime, FAL_MEDIA_MAX_BYTES[kind], 'main.media.emptyFile');
}

/** The file is paid for: a fault of the line or the server is followed by another try, until an answer or a Stop. */
export async function downloadMedia(
  address: string,
  kind: FalKind,
  controller: AbortController,
  transport?: Transport,
): Promise<Result<FalFile>> {
  // The first address is checked here, and the same test goes to `fetchAllowed` for the request
  // itself.
  if (!isAllowedFalUrl(address)) return failure('main.media.badUrl');
  for (let tries = 1; ; tries++) {
    // Set anew for each try. It turns true only after `fileFrom` has finished, so a line that
    // breaks halfway through the body leaves it false and leads to another try.
    let isAnswered = false;
    const got = await callOnce(controller, DOWNLOAD, '', async (signal) => {
      const response = await fetchAllowed(address, isAllowedFalUrl, signal, transport);
      const file = await fileFrom(response, kind);
      isAnswered = response.ok || isRefusal(response.status);
      return file;
    });
    // A wrong type, an empty file or one that is too big arrives with an ok response, so it counts
    // as answered: asking again would bring the same file. A passed deadline does not count, and
    // is tried again.
    if (got.ok || got.stopped || isAnswered) return got;
    await pauseAfter(tries, controller);
  }
}
