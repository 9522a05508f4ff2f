import { invoke } from './contract.ts';

export type TranscribeResult =
  | { readonly ok: true; readonly text: string }
  /** `noEngine`: nothing that is installed can serve this language. */
  | { readonly ok: false; readonly error: string; readonly noEngine?: true };

export const voiceBridge = {
  micAccess: invoke<[], 'granted' | 'denied'>('voice:micAccess', { foreign: 'denied' }),
  /** The samples are mono at 16 kHz; the terms are the person's own words, as hints. */
  transcribe: invoke<[samples: Float32Array, lang: string, terms: readonly string[]], TranscribeResult>(
    'voice:transcribe',
  ),
};
