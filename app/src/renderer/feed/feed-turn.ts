import type { LiveTurn } from '../turns/live-turn.ts';
import type { ActKind } from './act-kinds.ts';
import type { Fold } from './fold.ts';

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
}
