// Where the speech server and its model lie. `npm run voice` puts them there.
import { readdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { orElse } from '../../core/attempt.ts';

const SYSTEM = process.platform === 'darwin' ? process.arch : `${process.platform}-${process.arch}`;
const DEFAULT_MODEL = 'large-v3-turbo';

/** Within the application's files. In a command line it also marks a server as ours. */
export const ENGINE_REL = `engines/whisper-${SYSTEM}/whisper-server`;

/** The model that the environment names; else the default one, or the only one that is there. */
export function modelPath(dataFolder: string, env: NodeJS.ProcessEnv = process.env): string {
  if (env.PLV_WHISPER_MODEL) return resolve(env.PLV_WHISPER_MODEL);
  const folder = resolve(dataFolder, 'models');
  const named = (name: string) => join(folder, `ggml-${name}.bin`);
  if (env.PLV_WHISPER_MODEL_NAME) return named(env.PLV_WHISPER_MODEL_NAME);
  const [only, another] = orElse(() => readdirSync(folder), []).filter((file) => /^ggml-.+\.bin$/.test(file));
  return only && !another ? join(folder, only) : named(DEFAULT_MODEL);
}
