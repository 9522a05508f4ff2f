import { invoke } from './contract.ts';

export const appBridge = {
  /** The window reports its language at its start and at each choice. */
  setUiLang: invoke<[lang: string], unknown>('ui:lang'),
};
