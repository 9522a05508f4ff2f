// Turns a checked montage into one file. Usually that is one run of ffmpeg. A heavy film's picture is made in
// stretches, each encoded once as the film is, which the last run joins unchanged under the whole sound.
import { clamp } from '../../../shared/video/numbers.ts';
import { type FfResult, FULL_STEREO, inWorkFolder, RUN_MS, run } from '../media/media-ffmpeg.ts';
import { BT709_TAGS, FAST_START, libraryEncoding } from './encoding.ts';
import { type Film, filmOf, lengthOf, type Span } from './render/film.ts';
import { type Chain, createGraph, type Graph, n, through } from './render/graph.ts';
import { FILM_TO_RGB } from './render/look.ts';
import { byStart, mixOf, soundOf } from './render/mix.ts';
import { pictureOf } from './render/picture.ts';
import type { FilmFinal, RenderSpec } from './render/render-spec.ts';
import { type Sounding, samplesOf, soundingsOf } from './render/soundings.ts';
import { stretchesOf } from './render/stretches.ts';

/** ffmpeg's work for each sample grows with the number of filters in its graph. */
const SOUNDS_AT_ONCE = 120;
/** Of the progress, when the picture is made in stretches. */
const PICTURE_SHARE = 0.9;

interface Job {
  readonly film: Film;
  readonly folder: string;
  encode(
    graph: Graph,
    outputs: readonly Chain[],
    rest: readonly string[],
    onTime?: OnTime,
  ): Promise<FfResult>;
}
type OnTime = (seconds: number) => void;

/** Encodes the stretches, and answers the list by which ffmpeg reads them as one stream. */
async function makeStretches(job: Job, stretches: readonly Span[], video: readonly string[], onTime: OnTime) {
  const { film } = job;
  const second = (frame: number) => Number(n((frame - film.wanted.start) / film.fps));
  let list = '';
  for (const stretch of stretches) {
    const graph = createGraph(job.folder);
    const name = `stretch${stretch.start}.mp4`;
    const since = second(stretch.start);
    const made = await job.encode(graph, [pictureOf(graph, film, stretch)], [...video, name], (seconds) =>
      onTime(since + seconds),
    );
    if (!made.ok) return made;
    list += `file ${name}\nduration ${n(second(stretch.end) - since)}\n`;
  }
  return list;
}

/** Too many soundings are summed in groups first, without loss. */
async function premixed(job: Job, soundings: readonly Sounding[]): Promise<readonly Sounding[] | FfResult> {
  if (soundings.length <= SOUNDS_AT_ONCE) return soundings;
  const sorted = byStart(soundings);
  const groups: Sounding[] = [];
  while (sorted.length) {
    const group = sorted.splice(0, SOUNDS_AT_ONCE);
    const start = Math.min(...group.map((sounding) => sounding.start));
    const end = Math.max(...group.map((sounding) => sounding.end));
    const graph = createGraph(job.folder);
    const name = `sound${groups.length}.wv`;
    const made = await job.encode(graph, [mixOf(graph, group, start)], ['-c:a', 'wavpack', name]);
    if (!made.ok) return made;
    groups.push({ start, end, input: ['-vn', '-i', name], filters: [] });
  }
  return groups;
}

/**
 * A sound's channels may change on the way, as in a TV recording from stereo to surround. ffmpeg makes such a sound
 * stereo throughout when it is alone, but not within the film.
 */
async function steadied(job: Job, soundings: readonly Sounding[], kind: string): Promise<Sounding[]> {
  const steady: Sounding[] = [];
  for (const sounding of soundings) {
    const graph = createGraph(job.folder);
    const name = `${kind}${steady.length}.mka`;
    const output = ['-af', FULL_STEREO, '-c:a', 'wavpack', name];
    const { ok } = await job.encode(graph, [graph.input(sounding.input, 'a')], output);
    // Sound that starts after the picture still does.
    const input = ['-vn', '-seek_timestamp', '1', '-ss', '0', '-i', name];
    steady.push(ok ? { ...sounding, input } : sounding);
  }
  return steady;
}

/** Writes `out` as it goes: the caller gives the file its name when the answer is ok. */
export async function renderTimeline(
  spec: RenderSpec,
  out: string,
  stop?: AbortSignal,
  onShare: (share: number) => void = () => {},
): Promise<FfResult> {
  const film = filmOf(spec);
  const enc = spec.final?.enc ?? (await libraryEncoding('film', stop));
  const video = enc.video && ['-r', String(film.fps), ...enc.video, ...BT709_TAGS];
  const stretches = video ? stretchesOf(film) : [film.wanted];
  const progress = (from: number, to: number) => (seconds: number) =>
    onShare(from + (to - from) * clamp((seconds * film.fps) / lengthOf(film.wanted), 0, 1));

  return inWorkFolder(async (folder) => {
    const job: Job = {
      film,
      folder,
      async encode(graph, outputs, rest, onTime = () => {}) {
        const args = ['-y', '-v', 'error', ...(await graph.args(outputs)), ...rest];
        return run('ffmpeg', args, stop, RUN_MS, onTime, folder);
      },
    };
    const inOneRun = stretches.length === 1;
    const list =
      !video || inOneRun ? '' : await makeStretches(job, stretches, video, progress(0, PICTURE_SHARE));
    if (typeof list !== 'string') return list;

    const encodeWith = async (soundings: ReturnType<typeof soundingsOf>) => {
      const rest = await premixed(job, enc.audio ? soundings.rest : []);
      if ('ok' in rest) return rest;
      const graph = createGraph(folder);
      const pictureIn = () =>
        inOneRun
          ? pictureOf(graph, film, film.wanted)
          : graph.input(['-f', 'concat', '-i', graph.file('txt', list)], 'v');
      const picture = video ? [pictureIn()] : [];
      const mix = { ...soundings, rest, loud: !!spec.loud };
      const sound = enc.audio ? [soundOf(graph, mix, samplesOf(film.wanted, film.fps))] : [];
      const codecs = video ? [...(inOneRun ? video : ['-c:v', 'copy']), ...FAST_START] : [];
      // Else the film would take the place and the time of filming from its first clip.
      const output = [...codecs, ...(enc.audio ?? []), '-map_metadata', '-1', '-map_chapters', '-1', out];
      return job.encode(graph, [...picture, ...sound], output, progress(inOneRun ? 0 : PICTURE_SHARE, 1));
    };
    const soundings = soundingsOf(film);
    const made = await encodeWith(soundings);
    if (!made.changed) return made;
    const music = await steadied(job, soundings.music, 'music');
    return encodeWith({ ...soundings, music, rest: await steadied(job, soundings.rest, 'rest') });
  });
}

/** One frame of the film as a picture, without the film. */
export function renderFrame(
  spec: RenderSpec,
  { at = 0, enc }: FilmFinal,
  out: string,
  stop: AbortSignal,
): Promise<FfResult> {
  const film = filmOf(spec);
  const start = clamp(Math.floor(at * film.fps + 0.000001), 0, film.wanted.end - 1);
  return inWorkFolder(async (folder) => {
    const graph = createGraph(folder);
    const picture = through(pictureOf(graph, film, { start, end: start + 1 }), ...FILM_TO_RGB);
    const args = ['-y', '-v', 'error', ...(await graph.args([picture])), ...(enc.video ?? []), out];
    return run('ffmpeg', args, stop, RUN_MS, undefined, folder);
  });
}
