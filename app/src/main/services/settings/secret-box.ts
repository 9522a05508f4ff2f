/*
 * Seals secrets with AES-256-GCM under a key file in the user data folder and moves older secrets
 * into that form. `box` tells its own blobs by their magic and hands others to the legacy store
 * given to `configure`, which therefore has to run before `migrateLegacy`. Key and folder are
 * remembered in the module after their first successful use. The mark file ends the migration and
 * lets `avoidKeychainIfMigrated` add its switch.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';
import { codeOf, isMissing } from '../../../shared/errors.ts';
import { userDataDir } from '../../core/user-data.ts';
import { type AtomicWriteOptions, writeFileAtomic } from '../files/index.ts';

// A blob: magic, 12 bytes initialisation vector, 16 bytes tag, ciphertext.
const MAGIC = Buffer.from('VNTB1');
/**
 * With 5 bytes of magic, the vector fills bytes 5 to 16, the tag 17 to 32, and the text begins at
 * 33. Changing these sizes makes stored blobs unreadable.
 */
const TAG_AT = MAGIC.length + 12;
const TEXT_AT = TAG_AT + 16;
const CIPHER = 'aes-256-gcm';
const KEY_BYTES = 32;
const MODE = 0o600;

const MARK = 'secret-box.migrated';
const TRIES = 'secret-box.migrated.tries';
const UNREADABLE = 'legacy-keychain-unreadable';
const MAX_TRIES = 3;

export interface SecretBox {
  isEncryptionAvailable(): boolean;
  getSelectedStorageBackend(): string;
  encryptString(value: unknown): Buffer;
  decryptString(blob: Buffer): string;
}

/** Reads what earlier builds stored through the desktop shell. */
type LegacyDecryption = Pick<SecretBox, 'decryptString'>;

/**
 * Throws rather than returning something empty, so that the migration counts the file as failed
 * and keeps it.
 */
const noLegacy: LegacyDecryption = {
  decryptString() {
    throw new Error('SECRET_BOX_NO_LEGACY_STORE');
  },
};

let legacy = noLegacy;
let folder: string | undefined;
let key: Buffer | undefined;

export function configure(deps: { safeStorage?: LegacyDecryption | undefined }): void {
  legacy = deps.safeStorage ?? noLegacy;
}

/** Keeps every stored secret, under a key of the workspace's own: the system's keychain is never asked. */
export const box: SecretBox = Object.freeze({
  isEncryptionAvailable() {
    try {
      // Asking has an effect: on a first start `loadKey` creates the key file here.
      return loadKey().length === KEY_BYTES;
    } catch {
      return false;
    }
  },
  getSelectedStorageBackend: () => 'varnolt_secret_box',
  encryptString(value: unknown) {
    // Never reuse a vector under the same key: in GCM that exposes the texts and allows forged
    // tags.
    const iv = randomBytes(TAG_AT - MAGIC.length);
    const cipher = createCipheriv(CIPHER, loadKey(), iv);
    const text = Buffer.concat([cipher.update(String(value), 'utf8'), cipher.final()]);
    return Buffer.concat([MAGIC, iv, cipher.getAuthTag(), text]);
  },
  decryptString(blob: Buffer) {
    // Lets secrets that aren't migrated yet still be read through the legacy store.
    if (!isOwnBlob(blob)) return legacy.decryptString(blob);
    const decipher = createDecipheriv(CIPHER, loadKey(), blob.subarray(MAGIC.length, TAG_AT), {
      authTagLength: TEXT_AT - TAG_AT,
    });
    // The tag has to be set before `final`, which throws if key, vector, tag or text don't match;
    // no altered text is returned.
    decipher.setAuthTag(blob.subarray(TAG_AT, TEXT_AT));
    return Buffer.concat([decipher.update(blob.subarray(TEXT_AT)), decipher.final()]).toString('utf8');
  },
});

const isOwnBlob = (bytes: unknown): boolean =>
  Buffer.isBuffer(bytes) && bytes.length > TEXT_AT && bytes.subarray(0, MAGIC.length).equals(MAGIC);

function inFolder(name: string): string {
  folder ??= userDataDir();
  return join(folder, name);
}

function loadKey(): Buffer {
  if (key) return key;
  const file = inFolder('secret-box.key');
  // Only a missing file leads to a new key. A damaged one decodes to the wrong length and is
  // refused below, never overwritten.
  const found = readKey(file) ?? makeKey(file);
  // Not remembered: a mended file works without a restart.
  if (found.length !== KEY_BYTES) throw new Error('SECRET_BOX_KEY_DAMAGED');
  key = found;
  return key;
}

function readKey(file: string): Buffer | undefined {
  try {
    return Buffer.from(readFileSync(file, 'utf8').trim(), 'hex');
  } catch (error) {
    if (isMissing(error)) return undefined;
    // An unreadable file is not a missing one: taking it for that would start a new key while the
    // old secrets still need theirs.
    throw error;
  }
}

/** On disk, whole, before the first secret is sealed with it: a lost key would lose them all. */
function makeKey(file: string): Buffer {
  const fresh = randomBytes(KEY_BYTES);
  try {
    // `createOnly` keeps two processes from replacing each other's key; the one that comes second
    // gets EEXIST and takes the key already there.
    writeFileAtomic(file, fresh.toString('hex'), { mode: MODE, createOnly: true });
    return fresh;
  } catch (error) {
    const others = codeOf(error) === 'EEXIST' && readKey(file);
    if (others) return others;
    throw error;
  }
}

type Writer = (file: string, data: Buffer, options: AtomicWriteOptions) => void;

type Migration =
  { state: 'DONE' } | { state: 'PARTIAL'; failed: string[] } | { state: 'MIGRATED'; archived?: string[] };

/** Moves secrets of earlier builds into the box, once. What can't be read on three starts is set aside. */
export function migrateLegacy(write: Writer): Migration {
  if (existsSync(inFolder(MARK))) return { state: 'DONE' };
  const tries = readTries() + 1;
  const failed = legacyBlobs().filter((file) => !moveIntoBox(file, write));
  const names = failed.map((file) => basename(file));
  // Starts 1 and 2 save their count and leave the failed files in place; start 3 goes on to set
  // them aside.
  if (failed.length > 0 && tries < MAX_TRIES) {
    write(inFolder(TRIES), Buffer.from(String(tries)), { mode: MODE });
    return { state: 'PARTIAL', failed: names };
  }
  if (failed.length > 0) {
    mkdirSync(inFolder(UNREADABLE), { recursive: true, mode: 0o700 });
    // The listing covers only the top level of the data folder, so files moved here aren't tried
    // again.
    for (const file of failed) renameSync(file, join(inFolder(UNREADABLE), basename(file)));
  }
  // Written only after the files are dealt with: a start broken off earlier repeats the work, and
  // blobs already moved are skipped by their magic.
  write(inFolder(MARK), Buffer.from(new Date().toISOString()), { mode: MODE });
  rmSync(inFolder(TRIES), { force: true });
  return failed.length > 0 ? { state: 'MIGRATED', archived: names } : { state: 'MIGRATED' };
}

function readTries(): number {
  try {
    // A count that doesn't parse gives NaN and is taken as 0, so the tries begin again.
    return Number.parseInt(readFileSync(inFolder(TRIES), 'utf8'), 10) || 0;
  } catch {
    return 0;
  }
}

const legacyBlobs = (): string[] =>
  readdirSync(inFolder('.'))
    .filter((name) => name.endsWith('.enc') || name === 'control-seal.key')
    .map(inFolder)
    .filter((file) => statSync(file, { throwIfNoEntry: false })?.isFile() && !isOwnBlob(readFileSync(file)));

function moveIntoBox(file: string, write: Writer): boolean {
  try {
    // Decrypting and sealing finish before `write` is called, so a secret that can't be read
    // leaves its file untouched.
    write(file, box.encryptString(legacy.decryptString(readFileSync(file))), { mode: MODE });
    return true;
  } catch {
    return false;
  }
}

/** Before the shell is ready: its browser engine then keeps its own data away from the keychain too. */
export function avoidKeychainIfMigrated(app: { commandLine: { appendSwitch(name: string): void } }): void {
  try {
    // Not before the mark exists: until then the legacy store may still need the real keychain to
    // read old secrets.
    if (existsSync(inFolder(MARK))) app.commandLine.appendSwitch('use-mock-keychain');
  } catch {}
}
