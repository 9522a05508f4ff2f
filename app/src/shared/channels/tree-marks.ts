import { event } from './contract.ts';

/** What a guard has to say about a file, for the file tree. */
export interface TreeMark {
  readonly path: string;
  /** Red is a proven second definition; yellow a candidate, an opinion or an advice. */
  readonly level: 'red' | 'yellow';
  readonly line: number | null;
  /** The second place; a split advice has none. */
  readonly otherPath?: string;
  readonly otherLine?: number | null;
  /** The advice to split a document whose `words` pass its `measure`. */
  readonly kind?: 'SPLIT';
  readonly words?: number;
  readonly measure?: number;
}

export type PublishedMark = TreeMark & { readonly owner: string };

export const treeMarksBridge = {
  /** Always the whole list. */
  onTreeMarks: event<[marks: readonly PublishedMark[]]>('tree:marks'),
};
