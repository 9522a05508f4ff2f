// What the buttons and pictures of an answer ask of the main process.
import type { BrainState } from '../brain-state.ts';
import { BARE_NO, invoke, REJECTS } from './contract.ts';

export type VerifyAnswer =
  | { readonly status: 'ok'; readonly improved: string; readonly checklistSize: number }
  | { readonly status: 'skip'; readonly reason?: string }
  | { readonly status: 'error'; readonly error: string };

export type MediaSaved =
  | { readonly ok: true; readonly path: string }
  | { readonly ok: false; readonly canceled?: true; readonly error?: string };

type Judged = { readonly agent: string; readonly state?: BrainState };

export const answersBridge = {
  brainHasAcceptance: invoke<[request: Judged], { readonly count: number }>('brain:hasAcceptance', REJECTS),
  brainVerify: invoke<[request: Judged & { task: string; solution: string }], VerifyAnswer>(
    'brain:verify',
    REJECTS,
  ),
  elevenSaveAudio: invoke<[audio: { dataBase64: string; music: boolean }], MediaSaved>(
    'elevenlabs:saveAudio',
    BARE_NO,
  ),
  falSaveMedia: invoke<[media: { dataBase64: string; mediaKind: string; mime: string }], MediaSaved>(
    'fal:saveMedia',
    BARE_NO,
  ),
};
