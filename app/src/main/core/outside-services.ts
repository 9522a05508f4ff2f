import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isMissing, messageOf } from '../../shared/errors.ts';
import { OLLAMA_SERVER_DEFAULT } from '../../shared/ollama-url.ts';
import { warn } from './log.ts';
import { redactSecrets } from './safe/index.ts';
import { userDataDir } from './user-data.ts';

/** The file in the data folder where addresses and ids of outside services stand. */
export const SERVICES_FILE = 'services.json';

/** The public addresses of third parties, so that a pasted key is enough. The file overrides each; the maker's own services have none. */
const DEFAULT_HOSTS: ReadonlyMap<string, string> = new Map([
  ['claudeTokenPrefix', 'sk-ant-oat'],
  ['deepseekHost', 'api.deepseek.com'],
  ['openaiHost', 'api.openai.com'],
  ['geminiHost', 'generativelanguage.googleapis.com'],
  ['xaiHost', 'api.x.ai'],
  ['perplexityHost', 'api.perplexity.ai'],
  ['ollamaHost', OLLAMA_SERVER_DEFAULT],
  ['githubHost', 'github.com'],
  ['githubApiHost', 'api.github.com'],
  ['wavespeedHost', 'api.wavespeed.ai'],
  ['apimartHost', 'api.apimart.ai'],
  ['falHost', 'fal.run'],
  ['falMediaHost', 'fal.media'],
  ['elevenlabsHost', 'api.elevenlabs.io'],
]);

/** One setting of an outside service; the empty text when it isn't set. Read anew, so that a change needs no restart. */
export const outsideService = (name: string): string => storedSetting(name) || DEFAULT_HOSTS.get(name) || '';

function storedSetting(name: string): string {
  try {
    const settings = JSON.parse(readFileSync(join(userDataDir(), SERVICES_FILE), 'utf8'));
    const value: unknown = Object.hasOwn(settings, name) ? settings[name] : '';
    return typeof value === 'string' ? value.trim() : '';
  } catch (error) {
    if (!isMissing(error)) warn(`[${SERVICES_FILE}]`, redactSecrets(messageOf(error)));
    return '';
  }
}

/** One page of an outside service; the empty text while its host isn't set. Only this machine is reached in the clear. */
export function outsideAddress(setting: string, path: string): string {
  const host = outsideService(setting);
  const origin = host.includes('://') ? host : `https://${host}`;
  if (!host || !URL.canParse(origin)) return '';
  const { protocol, hostname } = new URL(origin);
  const isSafe = protocol === 'https:' || (protocol === 'http:' && hostname === '127.0.0.1');
  return isSafe ? new URL(path, origin).href : '';
}
