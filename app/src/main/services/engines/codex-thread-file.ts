import { join } from 'node:path';
import { recordFile, writeInTheEnd } from '../files/index.ts';
import { codexHomeDir } from './engine-homes.ts';

/** A small file of the Codex home that keeps one fact for each thread, in the order in which they came. */
export function createThreadFile<Fact>(name: string) {
  const file = recordFile(() => join(codexHomeDir(), name), { damaged: 'setAside', mode: 0o600 });
  let facts: Map<string, Fact> | undefined;
  return {
    read(): Map<string, Fact> {
      facts ??= new Map(Object.entries(file.read() as Record<string, Fact>));
      return facts;
    },
    write: (): boolean => writeInTheEnd(`[codex] ${name}`, () => file.write(Object.fromEntries(facts ?? []))),
  };
}
