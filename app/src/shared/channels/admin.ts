import { BARE_NO, invoke } from './contract.ts';

export type OwnerLevel = 'owner' | 'tester';

export interface Release {
  readonly version: string;
  readonly date: string;
  readonly items: readonly string[];
}

export interface Releases {
  readonly ok: true;
  readonly version: string;
  /** What the update server offers now; empty when it doesn't answer. */
  readonly served: string;
  readonly build: { readonly builtAt?: string; readonly hash?: string } | null;
  /** Newest first. */
  readonly list: readonly Release[];
}

/** What publishing answered; a refusal without `error` means that the caller is not the owner. */
export type Published =
  | { readonly ok: true; readonly version: string }
  | {
      readonly ok: false;
      readonly error?: string;
      readonly detail?: string;
      readonly version?: string;
      readonly got?: string | undefined;
    };

/** A foreign page is answered as a tester is. */
export const adminBridge = {
  adminLevel: invoke<[], { readonly level: OwnerLevel }>('admin:level', { foreign: { level: 'tester' } }),
  adminReleases: invoke<[op?: 'publish'], Releases | Published>('admin:releases', BARE_NO),
  adminFeedbackPath: invoke<[], { readonly path: string; readonly exists: boolean }>('admin:feedback-path', {
    foreign: { path: '', exists: false },
  }),
};
