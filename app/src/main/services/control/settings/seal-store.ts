// The seal's own files in the data folder: its key, its signed record, and the archive of what was moved away.
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { copyFileSync, lstatSync, mkdirSync, renameSync, truncateSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isRecord, parseRecord, textOf } from '../../../../shared/values.ts';
import { readPlainFile } from '../../../core/safe/index.ts';
import { writeFileAtomic } from '../../files/index.ts';
import {
  canonicalForm,
  entryAt,
  holdsSealedPart,
  SEALED,
  type SealEntry,
  type SealedFile,
} from './sealed-files.ts';

/**
 * The key goes to disk as encrypted hex, so these 32 bytes are 64 digits before encryption. Hex
 * decoding stops at the first bad digit without an error, which is why `loadKey` also compares the
 * decoded length with this number.
 */
const KEY_BYTES = 32;
const OWN_ONLY = { mode: 0o600 };

/**
 * Keyed by the `name` of a sealed file, slash included, as in `task-memory/tasks.jsonl`. A name
 * may be missing from a record that was read back; `canonicalForm` then gives `null`, which
 * differs from the form of an entry that says the file is absent.
 */
export type SealFiles = Record<string, SealEntry>;

/**
 * Whatever `encryptString` was given must come back from `decryptString` unchanged, also after a
 * restart. If decrypting throws, `loadKey` makes a new key, and records signed with the former one
 * are then no longer accepted.
 */
export interface KeyKeeper {
  encryptString(text: string): Buffer;
  decryptString(blob: Buffer): string;
}

/**
 * Opening already touches the disk: `loadKey` runs at once and may move an unusable key file away
 * and write a new one.
 */
export function openSealStore(folder: string, secrets: KeyKeeper) {
  // Taken once per opened store, so whatever this store moves away lies together in one folder.
  // Colons are not allowed in Windows file names, so 2030-01-02T03:04:05.678Z becomes
  // 2030-01-02T03-04-05-678Z. The folder is made only when something is first put there.
  const archive = join(folder, 'control-seal-archive', new Date().toISOString().replace(/[:.]/g, '-'));
  const sealFile = join(folder, 'control-seal.json');

  function placeInArchive(name: string): string {
    // The parent of the full target is made, not just the archive itself, because a name can hold
    // a folder of its own, as `task-memory/tasks.jsonl` does.
    mkdirSync(dirname(join(archive, name)), { recursive: true, mode: 0o700 });
    return join(archive, name);
  }

  function moveAway(name: string): void {
    // `lstatSync` does not follow links, so a link is moved as itself, even when its target is
    // gone. Renaming also takes a folder as it is. Where nothing lies at the place, nothing is
    // done and no archive folder is made.
    if (lstatSync(join(folder, name), { throwIfNoEntry: false }))
      renameSync(join(folder, name), placeInArchive(name));
  }

  function loadKey(): Buffer {
    const name = 'control-seal.key';
    try {
      // A missing file, a failed decryption and a key of the wrong length all take the same way:
      // on to a new key below.
      const stored = Buffer.from(secrets.decryptString(readPlainFile(join(folder, name))), 'hex');
      if (stored.length === KEY_BYTES) return stored;
    } catch {
      // With a new key the old seal no longer holds, and the person decides once.
    }
    const made = randomBytes(KEY_BYTES);
    // Encrypting comes before moving, so an error here leaves the old key file at its place.
    const encrypted = secrets.encryptString(made.toString('hex'));
    moveAway(name);
    writeFileAtomic(join(folder, name), encrypted, OWN_ONLY);
    return made;
  }

  const key = loadKey();
  // Goes through `SEALED` and not through the keys of `files`, so the order of names in the stored
  // JSON has no influence, while reordering `SEALED` changes every signature. A name without an
  // entry still adds its line, with `null`. JSON text escapes control characters, so the zero byte
  // and the line feed stay clear borders: an absent `perm-policy.json` gives the name, a zero
  // byte, `[false,false,null,null,null]` and a line feed.
  const macOf = (files: SealFiles) =>
    createHmac('sha256', key)
      .update(SEALED.map(({ name }) => `${name}\0${canonicalForm(files[name])}\n`).join(''))
      .digest('hex');

  return {
    folder,
    // Looks at the disk anew on each call. Files that are not there get an entry too, with
    // `present: false`, so a file that turns up later differs from the snapshot.
    snapshot: (): SealFiles =>
      Object.fromEntries(SEALED.map((file) => [file.name, entryAt(join(folder, file.name), file)])),

    /** Nothing unless the record is signed with this key. */
    read(): SealFiles | undefined {
      try {
        const seal = parseRecord(readPlainFile(sealFile).toString());
        if (seal?.version !== 1 || !isRecord(seal.files)) return undefined;
        // The cast checks nothing. The entries leave this method only after the signature over
        // them has matched.
        const files = seal.files as SealFiles;
        const given = Buffer.from(textOf(seal.mac));
        const own = Buffer.from(macOf(files));
        // `timingSafeEqual` throws on buffers of different length, so the lengths are compared
        // first. Both sides are the hex text of the signature, 64 bytes for the own one.
        return given.length === own.length && timingSafeEqual(given, own) ? files : undefined;
      } catch {
        return undefined;
      }
    },

    // Fields that are `undefined` vanish in the JSON, but `canonicalForm` turns them into `null`
    // before signing, so `read` computes the same signature from the parsed entries.
    write: (files: SealFiles): void =>
      void writeFileAtomic(sealFile, JSON.stringify({ version: 1, files, mac: macOf(files) }), OWN_ONLY),

    /** The foreign version goes into the archive. A journal can be cut back, but never rebuilt. */
    restore(file: SealedFile, target: SealEntry): void {
      const path = join(folder, file.name);
      // Holds only while the journal still has its sealed beginning. Sealed at 500 bytes and now
      // 800 long, with the same line ending at byte 500, it is copied whole to the archive and cut
      // to 500. A shorter journal, one with another line there, or a folder or link at its place
      // goes on to `moveAway`.
      if (file.isJournal && holdsSealedPart(path, entryAt(path, file), target)) {
        // The copy must come before the cut, since the lines behind the sealed length exist
        // nowhere else.
        copyFileSync(path, placeInArchive(file.name));
        truncateSync(path, target.bytes);
        return;
      }
      moveAway(file.name);
      // Compared with `undefined` and not by truthiness, because a sealed file of zero bytes has
      // an empty `content` and must be written back as an empty file. An absent target and a
      // journal's entry have no `content`, so their place stays empty after the move.
      if (target.content !== undefined)
        writeFileAtomic(path, Buffer.from(target.content, 'base64'), OWN_ONLY);
    },
  };
}
