// An answer's sound and pictures, saved to a file by the main process.
import { BARE_NO, invoke } from './contract.ts';

export type MediaSaved =
  | { readonly ok: true; readonly path: string }
  | { readonly ok: false; readonly canceled?: true; readonly error?: string };

export const answersBridge = {
  elevenSaveAudio: invoke<[audio: { dataBase64: string; music: boolean }], MediaSaved>(
    'elevenlabs:saveAudio',
    BARE_NO,
  ),
  falSaveMedia: invoke<[media: { dataBase64: string; mediaKind: string; mime: string }], MediaSaved>(
    'fal:saveMedia',
    BARE_NO,
  ),
};
