// The order of the test files: the long ones begin first, and the many short ones keep every core busy to the end.
import { readFileSync } from 'node:fs';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** What a file that takes long names, from the longest down. */
const LONG = [
  /playWorkday|playBadDay/,
  /film-studio|house-sheet|timeline-hands/,
  // A page's many modules all come from one process, which is quick enough only while most workers do something else.
  /@vitest-environment/,
  /agents-at-work/,
  /workspace\.ts|open-shell/,
  /clips\.ts|MayRun/,
];
/** Among the files that share a process those begin first that start programs or try much. */
const SLOW_UNIT = /execFileSync|spawnSync|useRealWorker|buildChild|from 'esbuild'|random edits/;

export class LongFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const weighed = files.map((file) => {
      const text = readFileSync(file.moduleId, 'utf8');
      const place = [...LONG, /./].findIndex((sign) => sign.test(text));
      // Files that share a process can do so only one right after the other.
      const isUnit = file.project.name === 'unit';
      const rank = isUnit ? LONG.length + (SLOW_UNIT.test(text) ? 1 : 2) : place;
      return { file, rank, size: text.length };
    });
    return weighed.sort((a, b) => a.rank - b.rank || b.size - a.size).map(({ file }) => file);
  }
}
