import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { messageOf } from '../../shared/errors.ts';
import { warn } from '../core/log.ts';
import { userDataDir } from '../core/user-data.ts';
import { createAsrClient } from '../services/voice/asr-client.ts';
import { register } from '../services/voice/voice.ts';
import { createWhisperServer } from '../services/voice/whisper-server.ts';
import type { Workspace } from './workspace.ts';

const PROGRAM = dirname(fileURLToPath(import.meta.url));

export function wireVoice({ registry, shell, isQuitting }: Workspace) {
  const getUserDataDir = () => userDataDir();
  const server = createWhisperServer({ appFolder: dirname(PROGRAM), getUserDataDir });
  const fallback = createAsrClient({ script: join(PROGRAM, 'asr-engine.mjs'), getSafeDir: getUserDataDir });
  register(registry, { server, fallback, mediaAccess: (kind) => shell.mediaAccess(kind) });

  async function warm(): Promise<void> {
    await server.cleanupOrphans().catch((error) => warn('whisper cleanup:', messageOf(error)));
    if (isQuitting()) return;
    if (server.available()) await server.ensure();
    else fallback.ensureAsrEngine();
  }

  return {
    speech: server,
    /** Nothing waits for it. */
    warm: () => void warm().catch((error) => warn('[voice] warm-up:', messageOf(error))),
    killAsrEngine: () => fallback.killAsrEngine(),
    killServer: server.kill,
  };
}
