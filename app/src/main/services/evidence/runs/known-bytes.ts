// Nobody can judge the bytes of a font or an archive. What lies in the project already brings nothing new, though: neither
// as a copy, nor packed into a ZIP, nor unpacked from one.
import { basename, extname, join } from 'node:path';
import { orElse } from '../../../core/attempt.ts';
import { isSecretFile, readPlainFile } from '../../../core/safe/index.ts';
import { zipEntries } from '../../../core/zip-entries.ts';
import { isBinaryName } from '../../files/index.ts';
import { CLONE_BYTES_MAX, fileState, haveSameBytes, projectFiles } from './project-files.ts';

const isZipName = (path: string) => extname(path).toLowerCase() === '.zip';
const entriesOf = (zip: Buffer) => orElse(() => [...zipEntries(zip)], undefined);
type Entry = NonNullable<ReturnType<typeof entriesOf>>[number];
/** A small archive may claim to hold gigabytes. */
const unpacked = ({ size, read }: Entry) =>
  size <= CLONE_BYTES_MAX ? orElse(() => read(size), undefined) : undefined;

export interface Places {
  readonly project: string;
  /** Where the files that a command wrote lie, by the same names as in the project. */
  readonly folder: string;
  readonly files: readonly string[];
  /** What the person sent along in the chat. */
  readonly attached?: readonly string[];
  /** Throws when the caller's turn has ended. */
  alive(): void;
}

export function knownBytes({ project, folder, files: written, attached = [], alive }: Places) {
  let listing: Promise<string[]> | undefined;
  let sizing: Promise<Map<number, string[]>> | undefined;
  let packing: Promise<Entry[]> | undefined;

  function files(): Promise<string[]> {
    listing ??= projectFiles(project).then(({ names }) =>
      [...names.map((name) => join(project, name)), ...attached].filter((path) => !isSecretFile(path)),
    );
    return listing;
  }

  /** A build may write thousands of such files, and each is looked for among them. */
  async function filesBySize(): Promise<Map<number, string[]>> {
    const found = new Map<number, string[]>();
    for (const path of (await files()).filter(isBinaryName)) {
      const { size = -1 } = (await fileState(path)) ?? {};
      found.set(size, [...(found.get(size) ?? []), path]);
    }
    return found;
  }

  async function packedFiles(): Promise<Entry[]> {
    const entries: Entry[] = [];
    for (const zip of (await files()).filter(isZipName)) {
      const size = (await fileState(zip))?.size ?? 0;
      if (size <= CLONE_BYTES_MAX) entries.push(...(entriesOf(readPlainFile(zip)) ?? []));
    }
    return entries;
  }

  return {
    /** The first file in a ZIP that lies nowhere else. */
    async strangerIn(path: string): Promise<string | undefined> {
      if (!isZipName(path)) return undefined;
      const entries = entriesOf(readPlainFile(path));
      if (!entries) return 'a damaged entry';
      const names = new Set(entries.map(({ name }) => basename(name)));
      const known = [...(await files()), ...written.map((name) => join(folder, name))].filter((each) =>
        names.has(basename(each)),
      );
      for (const entry of entries) {
        alive();
        const bytes = unpacked(entry);
        // Folders, and the files that are closed to commands.
        let isKnown = bytes?.length === 0;
        for (const file of known.filter((each) => basename(each) === basename(entry.name)))
          isKnown ||=
            (await fileState(file))?.size === entry.size && bytes?.equals(readPlainFile(file)) === true;
        if (!isKnown) return entry.name;
      }
      return undefined;
    },

    async isCopy(path: string, size: number): Promise<boolean> {
      alive();
      sizing ??= filesBySize();
      for (const file of (await sizing).get(size) ?? []) if (await haveSameBytes(path, file)) return true;
      packing ??= packedFiles();
      return (await packing).some(
        (entry) =>
          basename(entry.name) === basename(path) &&
          entry.size === size &&
          unpacked(entry)?.equals(readPlainFile(path)),
      );
    },
  };
}

export type KnownBytes = ReturnType<typeof knownBytes>;
