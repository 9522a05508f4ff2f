import { types } from 'node:util';
import { refuseAdmission } from './control-core-error.ts';
import { isOrdinaryArray, isRecord, isStored } from './inert-record.ts';

export const isSealedRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  isRecord(value) && Object.isFrozen(value);

export const isSealedList = (value: unknown): value is readonly unknown[] =>
  isOrdinaryArray(value) && Object.isFrozen(value);

/** Whether a value is a list of exactly these texts, in this order. */
export const isSameList = (value: unknown, expected: readonly string[]): boolean =>
  Array.isArray(value) &&
  value.length === expected.length &&
  expected.every((text, at) => value[at] === text);

/** A value met on a walk, with the way that led to it. */
export interface WalkNode {
  readonly value: unknown;
  readonly depth: number;
  readonly key?: string;
  readonly parent?: WalkNode;
}

/** `unsealed` stands also for a proxy, and for a list or record that is met twice. */
export type WalkFault = 'unsealed' | 'foreignBase' | 'symbol' | 'accessor';

/** Proves that a tree is sealed plain data throughout. `visit` sees each value before anything is asked of it. */
export function walkSealed(
  root: unknown,
  refuse: (fault: WalkFault, node: WalkNode) => never,
  visit?: (node: WalkNode) => void,
): void {
  const met = new Set<object>();
  const stack: WalkNode[] = [{ value: root, depth: 0 }];
  for (let node = stack.pop(); node; node = stack.pop()) {
    visit?.(node);
    const { value, depth } = node;
    if (typeof value !== 'object' || value === null) continue;
    if (types.isProxy(value) || !Object.isFrozen(value) || met.has(value)) refuse('unsealed', node);
    met.add(value);
    const isList = isOrdinaryArray(value);
    if (!isList && !isRecord(value)) refuse('foreignBase', node);
    for (const key of Reflect.ownKeys(value)) {
      if (typeof key !== 'string') refuse('symbol', node);
      if (isList && key === 'length') continue;
      const member = Object.getOwnPropertyDescriptor(value, key);
      if (!isStored(member)) refuse('accessor', node);
      stack.push({ value: member.value, depth: depth + 1, key, parent: node });
    }
  }
}

/**
 * Keeps a state behind a receipt until it is taken, once. The receipt is known by its identity, so a copy of
 * it finds nothing, and a state whose receipt was dropped goes with it.
 */
export function createHandOver<State>(unknownCode: string, unknownMessage: string) {
  const states = new WeakMap<object, State>();
  return {
    has: (receipt: object): boolean => states.has(receipt),
    put<Receipt extends object>(receipt: Receipt, state: State): Receipt {
      states.set(receipt, state);
      return receipt;
    },
    take(receipt: object): State {
      const state = states.get(receipt) ?? refuseAdmission(unknownCode, unknownMessage);
      states.delete(receipt);
      return state;
    },
  };
}
