// Both processes have it; their type libraries don't share it.
declare const URL: new (
  address: string,
) => Readonly<
  Record<'protocol' | 'pathname' | 'search' | 'hash' | 'username' | 'password' | 'origin', string>
>;

export const OLLAMA_SERVER_DEFAULT = 'http://127.0.0.1:11434';
export const OLLAMA_CHAT_PATH = '/v1/chat/completions';

/** The base address of a local model server, or null. Only scheme, host and port pass: nothing can ride along. */
export function normalizeOllamaServer(raw: unknown): string | null {
  if (typeof raw !== 'string') return null;
  try {
    const { protocol, pathname, search, hash, username, password, origin } = new URL(raw.trim());
    const isWeb = protocol === 'http:' || protocol === 'https:';
    return isWeb && pathname === '/' && !(search || hash || username || password) ? origin : null;
  } catch {
    return null;
  }
}

export { normalizeOllamaServer as ollamaBaseUrl };
