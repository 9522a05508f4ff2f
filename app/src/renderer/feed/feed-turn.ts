import type { LiveTurn } from '../turns/live-turn.ts';
import type { ActKind } from './act-kinds.ts';
import type { StepRow } from './step-row.ts';

/** Actions that follow each other: one grey line, its steps inside. */
export interface Fold extends HTMLElement {
  _head: HTMLElement;
  _body: HTMLElement;
  /** The folder that every search so far looked in; empty once they differ. */
  _place: string | null;
  /** The person asked for every row. */
  _expanded: boolean;
  _more: HTMLElement | null;
  /** The only row that a repeat may join. */
  _lastStep: StepRow | null;
}

/** What the feed of a running turn keeps about itself beside the record of the window. */
export interface FeedTurn extends LiveTurn {
  /** The folds of the current run of actions. */
  _foldRun?: Map<string, Fold>;
  /** The action that is going on. */
  _act?: { readonly kind: ActKind; readonly name: string; readonly label: string } | null;
  _readProg?: string | null;
  _writing?: boolean;
  _thinkHead?: string | null;
  _reconnecting?: boolean;
  _compactRow?: HTMLElement;
  /** The files that its commands have moved away or deleted. */
  gone?: readonly string[];
  /** Of the files that it changed those that stand as before. */
  undone?: readonly string[];
  /** New files of which the answer speaks, and that are not there. */
  missing?: readonly string[];
}
