// A montage job comes from the window: every field is checked, and files are taken only from this studio.
// A clip whose file is away keeps its time in the film, black and silent: all behind it stays in step.
import { AUDIO_RE, IMG_RE } from '../../../shared/media/names.ts';
import { cutFrame } from '../../../shared/montage/layout.ts';
import {
  CUT_FPS,
  CUT_MAX,
  CUT_MIN_SEC,
  CUT_PHOTO_MAX,
  CUT_PHOTO_SEC,
  CUT_RES,
  CUT_TRANS,
  FADE_MAX,
} from '../../../shared/montage/limits.ts';
import { cutFxNorm } from '../../../shared/montage/normalize.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { clamp, oneOf, readNumber } from '../../../shared/video/numbers.ts';
import { type MediaInfo, VIDEO_RE } from '../../../shared/video/video-library.ts';
import { speedNum, speedRamp } from '../../../shared/video/video-speed.ts';
import { textAnim } from '../../../shared/video/video-textfx.ts';
import { fewAtOnce } from '../../core/few-at-once.ts';
import { isImageBytes } from '../../core/img.ts';
import { info } from '../media/media-ffmpeg.ts';
import { num } from '../media/media-util.ts';
import { lutFile as lutFileOf } from './media-video-grade.ts';
import { movingSeconds } from './render/film.ts';
import type {
  RenderCaption,
  RenderClip,
  RenderLayer,
  RenderPicture,
  RenderSound,
  RenderSource,
  RenderSpec,
} from './render/render-spec.ts';
import { fileIn, type VideoDirs } from './video-folders.ts';

type Raw = Readonly<Record<string, unknown>>;

/**
 * In seconds, so two hours; it bounds the places and cuts of all pieces.
 */
const TIME_MAX = 7200;
const CAPTION_MAX_BYTES = 8 * 2 ** 20;

const time = (value: unknown) => readNumber(value, 0, TIME_MAX, 0);

/** A file that was saved anew may be shorter than its piece: then its last frame stands. */
function spanOf(raw: Raw, length = 0): { from: number; to: number } {
  const from = time(raw.from);
  // Without an end the piece runs to the end of the file: from 3 in a file of 10 seconds gives 3
  // to 10. The end always lies at least CUT_MIN_SEC after the start, even when the start is past
  // the end of the file.
  return { from, to: Math.max(from + CUT_MIN_SEC, time(raw.to) || length) };
}

function transitionOf(value: unknown): RenderClip['tr'] {
  const { type, dur } = recordOf(value);
  // An unknown type gives null, so the clip has no transition at all, whatever its dur says.
  const known = oneOf<string>(CUT_TRANS, type, '');
  return known ? { type: known, dur: readNumber(dur, 0.2, 2, 0.2) } : null;
}

const placeOf = (raw: Raw) => ({ gap: time(raw.gap), tr: transitionOf(raw.tr) });

function captionOf(raw: Raw): RenderCaption | null {
  // Node's base64 decoder skips characters it doesn't know and doesn't throw, so broken input
  // shows only in the bytes. That is why size and PNG form are checked after decoding.
  const png = Buffer.from(textOf(raw.png), 'base64');
  if (png.length > CAPTION_MAX_BYTES || !isImageBytes(png, '.png')) return null;
  return {
    png,
    at: time(raw.at),
    dur: readNumber(raw.dur, 0.2, TIME_MAX, 0.2),
    anim: textAnim(raw.anim),
    out: textAnim(raw.out),
    cx: readNumber(raw.cx, 0, 1, 0.5),
    cy: readNumber(raw.cy, 0, 1, 0.5),
  };
}

function frameOf({ ratio, res }: Raw): { w: number; h: number } {
  // '9:16' becomes [9, 16] and is kept. '16:0', 'wide' or '1:2:3' fail the test below and fall
  // back to 16:9.
  const sides = textOf(ratio).split(':').map(Number);
  const isRatio = sides.length === 2 && sides.every((side) => Number.isFinite(side) && side > 0);
  const [w, h] = cutFrame({
    ratio: isRatio ? sides.join(':') : '16:9',
    res: oneOf<string>(CUT_RES, res, '1080p'),
  });
  return { w, h };
}

/** The pieces of one job. Each file is probed once, however often it is cut. */
function piecesIn(d: VideoDirs, stop: AbortSignal) {
  // Filled while the pieces are checked, so it is complete only when all of them are done. As a
  // Set it names a file once, however many pieces use it.
  const missing = new Set<string>();
  const inTurn = fewAtOnce(4);
  // Holds the promises, not the results: two pieces of one file that are checked at the same
  // moment then share a single probe.
  const probes = new Map<string, Promise<MediaInfo | null>>();

  async function factsOf(file: string): Promise<MediaInfo | null> {
    if (file && !probes.has(file))
      probes.set(
        file,
        inTurn(() => info(file, stop)),
      );
    const facts = await probes.get(file);
    // A file that can't be read or has no duration counts as away, as there would be nothing to
    // cut from.
    return facts?.duration ? facts : null;
  }

  // Gives null so that a caller can note the name and return in one step. A piece without a name
  // is not noted.
  const lacks = (name: unknown) => {
    if (textOf(name)) missing.add(textOf(name));
    return null;
  };

  async function source(
    name: unknown,
    image: unknown,
  ): Promise<(RenderSource & { video: MediaInfo | null }) | null> {
    // Only videos are probed; an image just has to be found in the media folder. A video file
    // without a picture in it is treated as missing too.
    const file = image === true ? fileIn(d.media, name, IMG_RE) : fileIn(d.video, name, VIDEO_RE);
    if (image === true) return file ? { file, video: null } : lacks(name);
    const video = await factsOf(file);
    return video?.video ? { file, video } : lacks(name);
  }

  async function picture(raw: Raw): Promise<RenderPicture | null> {
    const found = await source(raw.name, raw.image);
    if (!found) return null;
    const fx = cutFxNorm(raw.fx);
    // A photo has no time of its own, so only the length counts: 2 to 7 is shown as 0 to 5. Equal
    // ends give CUT_PHOTO_SEC, and the result stays within the limits even when the ends are
    // reversed.
    const still = clamp(num(raw.to) - num(raw.from) || CUT_PHOTO_SEC, CUT_MIN_SEC, CUT_PHOTO_MAX);
    const lutFile = fx.lut && lutFileOf(d, fx.lut);
    if (!found.video) return { ...found, from: 0, to: still, vol: 0, fx, lutFile };
    const span = spanOf(raw, found.video.duration);
    // A piece that starts at or behind the end of its file has only a standing frame, so its sound
    // is switched off. With a file of 10 seconds that holds for a start of 12.
    const video = { ...found.video, audio: found.video.audio && span.from < found.video.duration };
    return { ...found, video, ...span, vol: readNumber(raw.vol ?? 100, 0, 200, 0), fx, lutFile };
  }

  /** The black in place of a clip. */
  function blackFor(raw: Raw): RenderClip {
    const fx = cutFxNorm(raw.fx);
    const speed = raw.image === true ? 1 : speedNum(raw.speed);
    // The length is worked out with speed and ramp, and the black clip then gets it as a plain
    // span at speed 1. Passing the speed on as well would count it twice, and all that follows
    // would shift.
    const moving = movingSeconds({ ...spanOf(raw), speed, ramp: speedRamp(raw.ramp, speed) });
    const to = Math.max(CUT_MIN_SEC, moving) + (raw.image === true ? 0 : fx.hold);
    return { file: '', video: null, from: 0, to, vol: 0, fx, speed: 1, ramp: 0, ...placeOf(raw), off: true };
  }

  return {
    /** The names of the files that were asked for in vain. */
    missing,
    async clip(raw: Raw): Promise<RenderClip | null> {
      const shown = await picture(raw);
      // Only a clip that names a file gets black in its place; one without a name is dropped and
      // takes no time.
      if (!shown) return textOf(raw.name) ? blackFor(raw) : null;
      const speed = shown.video ? speedNum(raw.speed) : 1;
      // A missing inset picture doesn't cost the clip: pip becomes undefined, and source has
      // already noted the name.
      const { pip } = shown.fx;
      return {
        ...shown,
        speed,
        ramp: shown.video ? speedRamp(raw.ramp, speed) : 0,
        ...placeOf(raw),
        off: raw.off === true,
        pip: (pip && (await source(pip.name, pip.image))) ?? undefined,
      };
    },
    async layer(raw: Raw): Promise<RenderLayer | null> {
      const shown = await picture(raw);
      // No black is needed here, since a layer has its own place in time and leaving it out moves
      // nothing else.
      return shown && { ...shown, at: time(raw.at) };
    },
    async sound(raw: Raw): Promise<RenderSound | null> {
      const file =
        raw.src === 'video' ? fileIn(d.video, raw.name, VIDEO_RE) : fileIn(d.sound, raw.name, AUDIO_RE);
      const facts = await factsOf(file);
      if (!facts) return lacks(raw.name);
      const span = spanOf(raw, facts.duration);
      // The file is there but has nothing to be heard at this point, so the piece is dropped
      // without being called missing.
      if (!facts.audio || span.from >= facts.duration) return null;
      const [fi, fo] = [readNumber(raw.fi, 0, FADE_MAX, 0), readNumber(raw.fo, 0, FADE_MAX, 0)];
      return {
        file,
        at: time(raw.at),
        ...span,
        vol: readNumber(raw.vol, 0, 200, 0),
        fi,
        fo,
      };
    },
  };
}

async function checked<Piece>(
  list: unknown,
  most: number,
  check: (raw: Raw) => Promise<Piece | null> | Piece | null,
): Promise<Piece[]> {
  // The list is cut to its limit before the checks, so what is over it is never probed.
  // Promise.all keeps the order of the list, whichever check ends first, and the clips depend on
  // that.
  const pieces = await Promise.all(
    listOf(list)
      .slice(0, most)
      .map((raw) => check(recordOf(raw))),
  );
  return pieces.filter((piece) => piece !== null);
}

/** All that the render needs, and the names of the files that are away. */
export async function specOf(
  d: VideoDirs,
  job: Raw,
  stop: AbortSignal,
): Promise<RenderSpec & { readonly missing: readonly string[] }> {
  // These methods are passed on as bare functions, which works because they use the closure and
  // not this.
  const { missing, clip, layer, sound } = piecesIn(d, stop);
  const range = recordOf(job.range);
  // The lists are checked one after another, each with its pieces side by side. A range holds only
  // when b is greater than a: 5 to 12 is kept, while equal or missing ends give null.
  const spec = {
    ...frameOf(job),
    fps: oneOf<number>(CUT_FPS, job.fps, 30),
    clips: await checked(job.clips, CUT_MAX.clips, clip),
    over: await checked(job.over, CUT_MAX.over, layer),
    overlays: await checked(job.overlays, CUT_MAX.texts, captionOf),
    voice: await checked(job.voice, CUT_MAX.voice, sound),
    music: await checked(job.music, CUT_MAX.music, sound),
    extra: await checked(job.extra, CUT_MAX.tracks * CUT_MAX.voice, sound),
    hideV: job.hideV === true,
    duck: job.duck !== false,
    loud: job.loud === true,
    range: num(range.b) > num(range.a) ? { a: time(range.a), b: time(range.b) } : null,
  };
  // Copied only now, when every list has been awaited and no more names can be added.
  return { ...spec, missing: [...missing] };
}
