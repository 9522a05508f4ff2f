// What the agents remember of the person.
import { invoke, REJECTS } from './contract.ts';

export interface MemoryFact {
  readonly id: string;
  readonly text: string;
  /** When it was learned, or last heard again. */
  readonly ts: number;
  /** Empty when nobody knows which agent proposed it. */
  readonly sourceAgent: string;
}

export interface Learned {
  /** The answer without its markers. */
  readonly clean: string;
  readonly added: readonly MemoryFact[];
  readonly forgot: readonly MemoryFact[];
}

interface MemoryList {
  readonly enabled: boolean;
  /** The newest first. */
  readonly facts: readonly MemoryFact[];
}

export const memoryBridge = {
  memoryLearn: invoke<[answer: string, agent: string], Learned>('memory:learn', REJECTS),
  memoryList: invoke<[], MemoryList>('memory:list', REJECTS),
  memoryForget: invoke<[id: string], { readonly ok: boolean }>('memory:forget', REJECTS),
  memoryClear: invoke<[], { readonly ok: true }>('memory:clear', REJECTS),
  memorySetEnabled: invoke<[on: boolean], { readonly ok: true; readonly enabled: boolean }>(
    'memory:set-enabled',
    REJECTS,
  ),
};
