// No guard sees what is done to the protection settings while the workspace is closed. The seal does.
import { join } from 'node:path';
import { isNoSpace, messageOf } from '../../../shared/errors.ts';
import { attempt } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { encryptionTrusted, redactSecrets } from '../../core/safe/index.ts';
import type { ConfirmDangerous, DangerousQuestion } from '../access/native-confirm.ts';
import { closeGap, type UnfinishedAppend } from './settings/journal-gap.ts';
import { type KeyKeeper, openSealStore, type SealFiles } from './settings/seal-store.ts';
import { ABSENT, entryAt, matches, SEALED, type SealedFile } from './settings/sealed-files.ts';

interface SealDeps {
  getUserDataDir(): string;
  secrets: KeyKeeper & { isEncryptionAvailable(): boolean; getSelectedStorageBackend?(): string };
  confirm: ConfirmDangerous;
  /** What the task journal's crash marker announces. */
  unfinishedAppend?(): UnfinishedAppend | undefined;
}

type StartCheck =
  | { state: 'UNAVAILABLE' | 'INTACT' | 'FIRST' | 'ERROR' }
  | { state: 'ACCEPTED' | 'RESTORED'; changed: string[] };

export function createFileSeal() {
  /** Nothing while the seal is down: then every file counts as intact. */
  let up: { store: ReturnType<typeof openSealStore>; files: SealFiles } | undefined;
  /** As it was before the last stamp. */
  let before: SealFiles = {};
  const sealedAt = (path: string) => SEALED.find(({ name }) => up && join(up.store.folder, name) === path);

  async function check({
    getUserDataDir,
    secrets,
    confirm,
    unfinishedAppend,
  }: SealDeps): Promise<StartCheck> {
    if (!encryptionTrusted(secrets)) {
      warn('[control-seal] OS encryption is not trusted: protection settings stay unsealed');
      return { state: 'UNAVAILABLE' };
    }
    const store = openSealStore(getUserDataDir(), secrets);
    const sealed = store.read();
    const found = store.snapshot();
    const changed = SEALED.filter(({ name }) => !matches(found[name] ?? ABSENT, sealed?.[name]));
    if (changed.length === 0) {
      up = { store, files: found };
      if (!sealed) store.write(found);
      return { state: sealed ? 'INTACT' : 'FIRST' };
    }
    const only = changed.length === 1 ? changed[0] : undefined;
    const isOwnGap =
      sealed &&
      only?.isJournal &&
      closeGap(join(store.folder, only.name), only, sealed[only.name] ?? ABSENT, unfinishedAppend?.());
    if (isOwnGap) {
      up = { store, files: store.snapshot() };
      store.write(up.files);
      return { state: 'INTACT' };
    }
    const isAccepted = (await confirm(dialogOf(changed, sealed !== undefined))) === true;
    if (!isAccepted) {
      for (const file of changed) store.restore(file, (sealed ? sealed[file.name] : file.safe) ?? ABSENT);
    }
    up = { store, files: store.snapshot() };
    store.write(up.files);
    return { state: isAccepted ? 'ACCEPTED' : 'RESTORED', changed: changed.map(({ name }) => name) };
  }

  return {
    /** Before the first window, and before any store reads its file. */
    verifyAtStart: (deps: SealDeps): Promise<StartCheck> =>
      check(deps).catch((error) => {
        warn(`[control-seal] seal check failed: ${redactSecrets(messageOf(error))}`);
        return { state: 'ERROR' };
      }),

    intact(path: string): boolean {
      const file = sealedAt(path);
      try {
        return !file || matches(entryAt(path, file), up?.files[file.name]);
      } catch {
        return false;
      }
    },

    /**
     * For the workspace's own write: right after it, or before it, of the `coming` content. Answers why it failed. A full
     * disk leaves the seal as it was; after anything else the next start asks the person.
     */
    stamp(path: string, coming = path): unknown {
      const file = sealedAt(path);
      if (!up || !file) return undefined;
      before = up.files;
      try {
        up.files = { ...before, [file.name]: entryAt(coming, file) };
        up.store.write(up.files);
        return undefined;
      } catch (error) {
        warn('[control-seal] seal not updated:', redactSecrets(messageOf(error)));
        if (isNoSpace(error)) up.files = before;
        return error;
      }
    },

    takeBack(): void {
      if (!up) return;
      up.files = before;
      attempt('[control-seal] seal not taken back', () => up?.store.write(before));
    },
  };
}

export const { verifyAtStart, intact, stamp, takeBack } = createFileSeal();

function dialogOf(changed: readonly SealedFile[], hasSeal: boolean): DangerousQuestion {
  const files = [...new Set(changed.map(({ label }) => t(label)))].join(', ');
  return {
    title: t('main.seal.title'),
    message: t(hasSeal ? 'main.seal.ask' : 'main.seal.askNoSeal', { files }),
    detail: t(hasSeal ? 'main.seal.detail' : 'main.seal.detailNoSeal'),
    confirmLabel: t('main.seal.accept'),
    cancelLabel: t(hasSeal ? 'main.seal.restore' : 'main.seal.restoreSafe'),
  };
}
