interface SecretStore {
  isEncryptionAvailable(): boolean;
  getSelectedStorageBackend?(): string;
}

/** Whether a secret may be saved in this store. On Linux one may call itself available and keep everything readable. */
export function encryptionTrusted(
  store: SecretStore | null | undefined,
  platform: string = process.platform,
): boolean {
  if (!store?.isEncryptionAvailable()) return false;
  if (platform !== 'linux') return true;
  try {
    const backend = store.getSelectedStorageBackend?.();
    return backend !== undefined && backend !== 'basic_text';
  } catch {
    return false;
  }
}
