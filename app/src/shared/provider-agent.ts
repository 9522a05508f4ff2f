/** The agent that a provider serves: its settings and its mode are kept under this id. */
export const providerAgent = (providerId: unknown): string =>
  providerId === 'openai' ? 'gpt' : String(providerId ?? '');
