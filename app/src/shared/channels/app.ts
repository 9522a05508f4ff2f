import { event, invoke, send } from './contract.ts';
import type { Refusal } from './files.ts';

export interface MeasureState {
  readonly ok: true;
  /** The folder shown in the settings. */
  readonly dir: string;
  /** The person chose it; only then there is something to reset. */
  readonly isCustom: boolean;
  readonly canceled?: true;
}

export const appBridge = {
  /** The window reports its language at its start and at each choice. */
  setUiLang: invoke<[lang: string], unknown>('ui:lang'),
  /** The window reports its theme likewise: the next start begins in it. */
  setTheme: invoke<[theme: string], unknown>('ui:theme'),
  /** The unit of length on the plans of houses, likewise. */
  setPlanUnit: send<[unit: string]>('ui:planUnit'),
  /** The enabled folders, and every folder of the window's list. */
  setProjects: invoke<
    [paths: readonly string[], allPaths?: readonly string[]],
    { readonly ok: true; readonly projectDir: string; readonly extra: readonly string[] } | Refusal
  >('projects:set'),
  cleanText: invoke<[raw: string, mode?: string], { readonly ok: true; readonly text: string } | Refusal>(
    'clean:text',
  ),
  copyText: invoke<[text: string], { readonly ok: true } | Refusal>('app:copyText'),
  measureDir: invoke<[], MeasureState | Refusal>('measure:get'),
  resetMeasureDir: invoke<[], MeasureState | Refusal>('measure:reset'),
  chooseMeasureDir: invoke<[], MeasureState | Refusal>('measure:choose'),
  /** One entry of the page's storage, or null for one that is gone, and how often the page has written with it. */
  keepStored: send<[key: string, value: string | null, writes?: string]>('stored:keep'),
  /**
   * All that was kept, for a page whose own storage was lost or holds fewer writes; null for words that are gone.
   * No answer but null when the page holds more writes: it sends all that it has.
   */
  keptStored: invoke<[writes: number], Readonly<Record<string, string | null>> | null>('stored:kept', {
    foreign: {},
  }),
  /** The full disk takes none of the words that the person is writing; false once they are saved. */
  onWordsUnsaved: event<[isUnsaved: boolean]>('stored:unsaved'),
  /** The page writes the edits that still wait for their pause, and says when it has. */
  onQuitting: event<[]>('app:quitting'),
  lastEditsSaved: send<[]>('app:lastEditsSaved'),
  /** From the page's context menu. */
  onMenuFixWord: event<[selection: { readonly text: string }]>('menu:fixword'),
  onMenuTranslate:
    event<[selection: { readonly text: string; readonly x: number; readonly y: number }]>('menu:translate'),
};
