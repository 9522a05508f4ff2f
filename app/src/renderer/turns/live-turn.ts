import type { AnswerSource } from '../../shared/chat-records.ts';
import type { PendingClaude } from '../state/turns.ts';

/** What the answer of a running turn keeps about itself beside the record of the window. */
export interface LiveTurn extends PendingClaude {
  /** How many signs of `liveRaw` are shown. */
  _typed?: number;
  _typeTimer?: number | undefined;
  /** Shows a last word that no more text follows. */
  _lastWordTimer?: number | undefined;
  _keepTimer?: number | undefined;
  /** Where in `raw` the agent's latest message begins. */
  _messageFrom?: number;
  /** What a model by key said between its steps: `raw` has only its answer. */
  said?: string[];
  /** The agent's last words, while they stand between its steps. */
  lastNote?: HTMLElement | undefined;
  /** Runs once when everything is shown. */
  _afterType?: (() => void) | null;
  sources?: readonly AnswerSource[] | null;
  /** Stands for generated sound or pictures in copies and in the history. */
  audioMarker?: string;
  shotIds?: string[];
}
