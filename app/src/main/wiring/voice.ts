import { voiceBridge } from '../../shared/channels/voice.ts';
import { serve } from '../core/serve.ts';
import type { Workspace } from './workspace.ts';

export function wireVoice({ registry, shell }: Workspace) {
  serve(registry, voiceBridge, { micAccess: () => shell.mediaAccess('microphone') });
}
