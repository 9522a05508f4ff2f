// The film's sound: every sounding at its sample, at its own level, summed as the monitor sums them.
import { lengthOf, type Span } from './film.ts';
import { type Chain, type Graph, generated, n, through } from './graph.ts';
import { RATE, type Sounding } from './soundings.ts';

const DUCK = 0.3;
const STEREO = `aformat=sample_fmts=fltp:sample_rates=${RATE}:channel_layouts=stereo`;
const RENUMBER = 'asetpts=N/SR/TB';

export const byStart = <T extends Span>(spans: readonly T[]): T[] =>
  spans.toSorted((a, b) => a.start - b.start);

const sum = (graph: Graph, chains: readonly Chain[]): Chain =>
  graph.join(chains, `amix=inputs=${chains.length}:normalize=0`);

/**
 * Soundings that don't overlap share a lane, where they follow one another. Mixing hundreds of them
 * would add up hundreds of silences for every sample. Sample `origin` is the lanes' first.
 */
function lanesOf(graph: Graph, soundings: readonly Sounding[], origin: number): Chain[] {
  const lanes: { end: number; chains: Chain[] }[] = [];
  for (const sounding of byStart(soundings)) {
    let lane = lanes.find(({ end }) => end <= sounding.start);
    if (!lane) {
      lane = { end: origin, chains: [] };
      lanes.push(lane);
    }
    const length = lengthOf(sounding);
    const pause = sounding.start - lane.end;
    const exact = [STEREO, `apad=whole_len=${length}`, RENUMBER, `atrim=end_sample=${length}`];
    const delay = pause ? [`adelay=${pause}S:all=1`] : [];
    // Where its channels change, ffmpeg would begin all of the film's filters anew.
    const opened = graph.input(['-reinit_filter', '0', ...sounding.input], 'a');
    lane.chains.push(through(opened, ...sounding.filters, ...exact, ...delay));
    lane.end = sounding.end;
  }
  return lanes.map(({ chains }) =>
    through(graph.join(chains, `concat=n=${chains.length}:v=0:a=1`), RENUMBER),
  );
}

/** The soundings summed, from sample `origin` on. */
export const mixOf = (graph: Graph, soundings: readonly Sounding[], origin: number): Chain =>
  sum(graph, lanesOf(graph, soundings, origin));

/** Lowers the music at once where a voice begins, and raises it at once where the last one ends. */
function duckFilters(graph: Graph, voiced: readonly Span[], origin: number): string[] {
  const joined: { start: number; end: number }[] = [];
  for (const { start, end } of byStart(voiced)) {
    const last = joined.at(-1);
    if (last && start <= last.end) last.end = Math.max(last.end, end);
    else if (end > origin) joined.push({ start, end });
  }
  if (!joined.length) return [];
  const order = (sample: number, level: number) =>
    `${n(Math.max(0, sample - origin) / RATE)} volume@duck volume ${level};`;
  const orders = joined.flatMap(({ start, end }) => [order(start, DUCK), order(end, 1)]);
  return ['asetnsamples=480:p=0', `asendcmd=f=${graph.file('txt', orders.join('\n'))}`, 'volume@duck=1'];
}

interface Mix {
  readonly music: readonly Sounding[];
  readonly rest: readonly Sounding[];
  readonly voiced: readonly Span[];
  readonly loud: boolean;
}

/** Exactly the samples `wanted`. */
export function soundOf(graph: Graph, { music, rest, voiced, loud }: Mix, wanted: Span): Chain {
  const length = lengthOf(wanted);
  const origin = Math.min(wanted.start, ...[...music, ...rest].map(({ start }) => start));
  const lanes = lanesOf(graph, rest, origin);
  if (music.length) lanes.push(through(mixOf(graph, music, origin), ...duckFilters(graph, voiced, origin)));
  if (!lanes.length) return generated(`anullsrc=r=${RATE}:cl=stereo`, `atrim=end_sample=${length}`);
  const exact = [STEREO, `apad=whole_len=${length}`, RENUMBER, `atrim=end_sample=${length}`];
  const mixed = through(sum(graph, lanes), `atrim=start_sample=${wanted.start - origin}`, ...exact);
  // loudnorm measures three seconds ahead; of a shorter silence it makes samples that no encoder takes.
  const evenly = ['apad=whole_dur=4', 'loudnorm=I=-16:TP=-1.5:LRA=11', `aresample=${RATE}`, ...exact];
  return loud ? through(mixed, ...evenly) : mixed;
}
