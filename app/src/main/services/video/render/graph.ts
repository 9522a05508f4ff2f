// One ffmpeg run in the making: its inputs and its filter graph. No text from outside enters the graph:
// what a filter must read lies under a plain name in the run's working folder.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { printed } from '../../../../shared/video/numbers.ts';
import { disk } from '../../../core/safe/index.ts';
import { graphFileOption } from '../../media/media-ffmpeg.ts';

/** Every decoder thread keeps frames of its own, which many inputs multiply into gigabytes. */
const INPUTS_WITH_THREADS = 8;

export const n = (value: number): string => printed(value, 6);

/** Filters that still wait for their output: the streams they read, then the filters in their order. */
export interface Chain {
  readonly from: readonly string[];
  readonly filters: readonly string[];
}

export const through = (chain: Chain, ...filters: string[]): Chain => ({
  from: chain.from,
  filters: [...chain.filters, ...filters],
});

/** A chain that begins with a source filter. */
export const generated = (...filters: string[]): Chain => ({ from: [], filters });

export type Graph = ReturnType<typeof createGraph>;

export function createGraph(folder: string) {
  const inputs: (readonly string[])[] = [];
  const lines: string[] = [];
  const copies = new Map<string, string>();
  let count = 0;
  const fresh = (word: string) => `${word}${count++}`;

  function end({ from, filters }: Chain, labels: readonly string[]): void {
    const list = (names: readonly string[]) => names.map((name) => `[${name}]`).join('');
    lines.push(list(from) + (filters.join(',') || 'null') + list(labels));
  }

  function label(chain: Chain): string {
    const name = fresh('s');
    end(chain, [name]);
    return name;
  }

  function file(ext: string, content: string | Buffer): string {
    const name = `${fresh('file')}.${ext}`;
    writeFileSync(join(folder, name), content);
    return name;
  }

  return {
    /** A name that no other filter of this graph has, by which commands find it. */
    fresh,
    label,
    file,
    path: (name: string) => join(folder, name),
    input(args: readonly string[], stream: 'v' | 'a'): Chain {
      inputs.push(args);
      return { from: [`${inputs.length - 1}:${stream}:0`], filters: [] };
    },
    /** Several chains go into one filter. */
    join: (chains: readonly Chain[], filter: string): Chain => ({
      from: chains.map(label),
      filters: [filter],
    }),
    split(chain: Chain): [Chain, Chain] {
      const [first, second] = [fresh('s'), fresh('s')];
      end(through(chain, 'split'), [first, second]);
      return [
        { from: [first], filters: [] },
        { from: [second], filters: [] },
      ];
    },
    /** The plain name of a copy of a LUT; empty when it can't be copied. */
    lut(source: string): string {
      const name = copies.get(source) ?? `${fresh('file')}.cube`;
      try {
        if (!copies.has(source)) writeFileSync(join(folder, name), disk().bytes(source));
      } catch {
        return '';
      }
      copies.set(source, name);
      return name;
    },
    /** The arguments up to the output's own. The graph goes by a file: one argument ends at 128 KiB. */
    async args(outputs: readonly Chain[]): Promise<string[]> {
      const stream = (chain: Chain) => (chain.filters.length ? `[${label(chain)}]` : chain.from.join());
      const maps = outputs.flatMap((chain) => ['-map', stream(chain)]);
      const videos = inputs.filter((args) => !args.includes('-vn')).length;
      const threads = videos > INPUTS_WITH_THREADS ? ['-threads', '1'] : [];
      const script = lines.length ? [await graphFileOption(), file('txt', lines.join(';\n'))] : [];
      return [...inputs.flatMap((args) => [...threads, ...args]), ...script, ...maps];
    },
  };
}
