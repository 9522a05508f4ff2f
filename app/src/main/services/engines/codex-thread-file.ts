import { renameSync } from 'node:fs';
import { join } from 'node:path';
import { isMissing } from '../../../shared/errors.ts';
import { readPlainFile } from '../../core/safe/index.ts';
import { writeFileAtomic } from '../files/index.ts';
import { codexHomeDir } from './engine-homes.ts';

/** A small file of the Codex home that keeps one fact for each thread, in the order in which they came. */
export function createThreadFile<Fact>(name: string) {
  let facts: Map<string, Fact> | undefined;
  const file = () => join(codexHomeDir(), name);
  return {
    /** Read once; an unreadable file counts as empty. */
    read(): Map<string, Fact> {
      facts ??= stored<Fact>(file());
      return facts;
    },
    write(): boolean {
      try {
        writeFileAtomic(file(), JSON.stringify(Object.fromEntries(facts ?? [])), { mode: 0o600 });
        return true;
      } catch {
        return false;
      }
    },
  };
}

function stored<Fact>(file: string): Map<string, Fact> {
  try {
    const facts = JSON.parse(readPlainFile(file).toString()) as Record<string, Fact> | null;
    return new Map(Object.entries(facts ?? {}));
  } catch (error) {
    if (!isMissing(error)) setAside(file);
    return new Map();
  }
}

function setAside(file: string): void {
  try {
    renameSync(file, `${file}.unreadable`);
  } catch {
    // It stays where it is until the next write.
  }
}
