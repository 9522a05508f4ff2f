import { event, invoke } from './contract.ts';

export type UpdateError =
  | 'network'
  | 'badFeed'
  | 'noUpdate'
  | 'busy'
  | 'notInstalled'
  | 'noWrite'
  | 'size'
  | 'sha256'
  | 'unzip'
  | 'signature'
  | 'bundleId'
  | 'version'
  | 'currentUnsigned'
  | 'disabled'
  /** An agent works: the person chooses between `now` and `idle`. */
  | 'agentsBusy'
  | 'untrusted'
  /** The update service stands in no setting. */
  | 'notSet';

export interface UpdateRefusal {
  readonly ok: false;
  readonly error: UpdateError;
}

export interface UpdateOffer {
  readonly version: string;
  readonly notes: readonly string[];
  /** Bytes to download. */
  readonly size: number;
}

export type UpdateCheck =
  { readonly ok: true; readonly current: string; readonly available: UpdateOffer | null } | UpdateRefusal;

/** `queued`: it begins by itself once no agent works. */
export type UpdateInstall = { readonly ok: true; readonly queued?: true } | UpdateRefusal;

export interface UpdateProgress {
  readonly stage: 'download' | 'verify' | 'restart';
  readonly pct: number | null;
}

export const updatesBridge = {
  updateCheck: invoke<[], UpdateCheck>('update:check', { foreign: { ok: false, error: 'untrusted' } }),
  updateInstall: invoke<[mode?: string], UpdateInstall>('update:install', {
    foreign: { ok: false, error: 'untrusted' },
  }),
  /** The one that waited for the agents. */
  onUpdateFailed: event<[error: UpdateError]>('update:failed'),
  onUpdateProgress: event<[progress: UpdateProgress]>('update:progress'),
};
