import { invoke } from './contract.ts';

export type Translation =
  | {
      readonly ok: true;
      readonly text: string;
      /** The language of the source, where the service knows it. */
      readonly src: string;
      readonly tl: string;
    }
  | { readonly ok: false; readonly error: string };

export const translateBridge = {
  translate: invoke<[text: string], Translation>('translate'),
};
