import { invoke } from './contract.ts';

export interface DocsStatusEntry {
  /** Relative to the root, with "/"; "." is the root itself. */
  readonly path: string;
  readonly level: 'error' | 'warn';
  readonly reason: string;
  /** Only where a program acts on it: "plan-missing" says that the check does not apply. */
  readonly code?: string;
}

export interface DocsStatus {
  /** There is no finding. */
  readonly ok: boolean;
  readonly root?: string;
  readonly entries: readonly DocsStatusEntry[];
  /** The check itself failed. */
  readonly error?: string;
}

export const docsBridge = {
  docsStatus: invoke<[], DocsStatus>('docs:status', { foreign: { ok: false, entries: [] } }),
};
