// Everything that sounds in the film, each as a stretch of samples at its place.
import { musicTail } from '../../../../shared/montage/music-tail.ts';
import { kfExpr } from '../../../../shared/video/video-kf.ts';
import { speedRate } from '../../../../shared/video/video-speed.ts';
import { FULL_STEREO, input } from '../../media/media-ffmpeg.ts';
import { type Film, isReversed, lengthOf, meets, type Placed, type Span } from './film.ts';
import { n } from './graph.ts';
import { fadesOf } from './main-lane.ts';
import type { RenderClip, RenderPicture, RenderSound } from './render-spec.ts';

export const RATE = 48_000;
/** The first frames after a seek lack what came before them, so decoding starts a little earlier. */
const RUN_UP = 0.2;

/** `start` and `end` count samples. */
export interface Sounding extends Span {
  readonly input: readonly string[];
  readonly filters: readonly string[];
}

export const samplesOf = ({ start, end }: Span, fps: number): Span => ({
  start: Math.round((start * RATE) / fps),
  end: Math.round((end * RATE) / fps),
});

const placeOf = ({ at, from, to }: RenderSound): Span => samplesOf({ start: at, end: at + to - from }, 1);

function reading(
  { file, from, to }: Pick<RenderSound, 'file' | 'from' | 'to'>,
  place: Span,
  effects: string[],
): Sounding {
  const seek = Math.max(0, from - RUN_UP);
  return {
    start: place.start,
    end: place.end,
    input: ['-vn', ...(seek ? ['-ss', n(seek)] : []), '-t', n(to - seek + 0.5), ...input(file)],
    filters: [
      // Sound that starts after the picture gets its silence in front.
      `aresample=${RATE}:async=1:first_pts=0`,
      FULL_STEREO,
      `atrim=start=${n(from - seek)}:end=${n(to - seek)}`,
      'asetpts=N/SR/TB',
      ...effects,
    ],
  };
}

/** `atempo` takes factors from 0.5 to 2. */
function tempo(rate: number): string[] {
  if (rate < 0.5) return ['atempo=0.5', ...tempo(rate * 2)];
  if (rate > 2) return ['atempo=2', ...tempo(rate / 2)];
  return Math.abs(rate - 1) > 0.001 ? [`atempo=${n(rate)}`] : [];
}

function volume({ vol, fx }: Pick<RenderPicture, 'vol'> & Partial<RenderPicture>): string[] {
  const keys = fx?.kf.vol;
  if (keys) return ['asetnsamples=480:p=0', `volume='(${kfExpr(keys)})/100':eval=frame`];
  return vol === 100 ? [] : [`volume=${n(vol / 100)}`];
}

const isHeard = ({ video, vol, fx }: RenderPicture) => !!video?.audio && (vol > 0 || !!fx.kf.vol);
const soundFades = (fades: string[]) => fades.map((fade) => `afade=${fade}`);

function clipSound({ clips, fps }: Film, piece: Placed<RenderClip>, i: number): Sounding {
  const clip = piece.item;
  const seconds = lengthOf(piece) / fps;
  const passingIn = Math.max(0, (clips[i - 1]?.end ?? 0) - piece.start) / fps;
  const passingOut = Math.max(0, piece.end - (clips[i + 1]?.start ?? piece.end)) / fps;
  return reading(clip, samplesOf(piece, fps), [
    ...(isReversed(clip) ? [`apad=whole_dur=${n(clip.to - clip.from)}`, 'areverse'] : []),
    // A ramp shapes only the picture: the sound goes by the mean speed.
    ...tempo(speedRate(clip)),
    'asetpts=N/SR/TB',
    ...volume(clip),
    ...soundFades(fadesOf(clip.fx.fadeIn, clip.fx.fadeOut, seconds)),
    ...soundFades(fadesOf(passingIn, passingOut, seconds)),
  ]);
}

function pieceSound(piece: RenderSound, tail = 0): Sounding {
  const seconds = piece.to - piece.from;
  const fades = fadesOf(piece.fi, piece.fo, seconds);
  const last = Math.min(tail, seconds);
  if (last && !piece.fo) fades.push(`t=out:st=${n(seconds - last)}:d=${n(last)}`);
  return reading(piece, placeOf(piece), [...volume(piece), ...soundFades(fades)]);
}

/** The music stands apart, because it is lowered during the samples of `voiced`. */
export function soundingsOf(film: Film): { music: Sounding[]; rest: Sounding[]; voiced: Span[] } {
  const { voice = [], music = [], extra = [], duck } = film.spec;
  const wanted = samplesOf(film.wanted, film.fps);
  const heard = (list: Sounding[]) => list.filter((sounding) => meets(sounding, wanted));
  const ending = (film.clips.at(-1)?.end ?? 0) / film.fps;
  // A song is mostly longer than the film. It ends with it, by its fade, instead of breaking off.
  const audible = (pieces: readonly RenderSound[]) =>
    pieces
      .filter((piece) => piece.vol > 0)
      .map((piece) => ({
        ...piece,
        to: Math.min(piece.to, piece.from + Math.max(0, ending - piece.at)),
      }));
  const songs = audible(music).map((piece) => ({ ...piece, len: piece.to - piece.from }));
  return {
    music: heard(songs.map((piece) => pieceSound(piece, musicTail(piece, songs)))),
    rest: heard([
      ...film.clips.flatMap((piece, i) =>
        isHeard(piece.item) && !piece.item.off ? [clipSound(film, piece, i)] : [],
      ),
      ...film.layers
        .filter(({ item }) => isHeard(item))
        .map((layer) => reading(layer.item, samplesOf(layer, film.fps), volume(layer.item))),
      ...audible([...voice, ...extra]).map((piece) => pieceSound(piece)),
    ]),
    voiced: duck ? voice.map(placeOf) : [],
  };
}
