import { invoke } from './contract.ts';

export interface CodexModelRow {
  readonly id: string;
  readonly name: string;
  /** Dictionary keys: what the model is good at, and its limits. */
  readonly ru: string;
  readonly lim: string;
  readonly contextWindow: number;
  /** The usable share of the window. */
  readonly effectiveContextPercent: number;
  /** The group of limits the model counts against; without it the common one. */
  readonly limitId?: string;
  readonly vision?: boolean;
}

export type CustomKind = 'agent' | 'skill';

/** An agent or a skill that the person added to an engine. */
export interface CustomItem {
  readonly kind: CustomKind;
  readonly name: string;
  readonly description: string;
  /** A ready skill from the packaged catalogue. */
  readonly catalog?: true;
}

/** What an add asks for: an own item, or the id of a ready skill. */
export interface CustomRequest {
  readonly kind?: unknown;
  readonly name?: unknown;
  readonly description?: unknown;
  readonly text?: unknown;
  readonly catalog?: unknown;
}

export type CustomDone = { ok: true } | { ok: false; error: string };
export type CustomList = { ok: true; items: CustomItem[] } | { ok: false; error: string };

export const enginesBridge = {
  customList: invoke<[engine: string], CustomList>('custom:list'),
  customAdd: invoke<[engine: string, item: CustomRequest], CustomDone>('custom:add'),
  customRemove: invoke<[engine: string, kind: string, name: string], CustomDone>('custom:remove'),
};
