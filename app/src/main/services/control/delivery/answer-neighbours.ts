// What the answer side of the wire asks of the areas above it. They are handed in at start.
import type { WireFacts } from '../../../../control-core/gate/gate-types.ts';
import type { RawCheckOutcome } from '../../../../control-core/gate/record-types.ts';
import type { RecordedTurn } from '../../../../control-core/reports/trace-shapes.ts';
import type { UndoneChange } from '../../../../control-core/truthfulness/undone-change-claims.ts';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import type { DuplicatePlaces } from '../control-door-word.ts';

type Maybe<T> = T | null | undefined;

/** One answer of an engine, with what is known of the turn behind it. What is left out is not judged. */
export interface EngineAnswer {
  readonly providerId: string;
  readonly requestId: string | number;
  /** For a local model server: whether it has the default address on this machine. */
  readonly loopbackDefault?: Maybe<boolean>;
  readonly text: string;
  /** The agent and its chat. */
  readonly chat?: string;
  /** Whether the chat began after this time, with all that it took over from another. */
  readonly chatBeganAfter?: (time: number) => boolean;
  /** The chat's messages, up to those that this answers. */
  readonly readChat?: () => Maybe<readonly ChatMessage[]>;
  /** The person's message of the turn. */
  readonly userText?: Maybe<string>;
  /** The turn's own masking has taken a secret out of this answer. */
  readonly secretInSource?: Maybe<boolean>;
  readonly executionTrace?: Maybe<RecordedTurn>;
  /** The agent window: the key of the turn's changes. */
  readonly instanceId?: Maybe<string>;
  readonly partialReads?: Maybe<
    () => readonly Readonly<{ path: string; covered: number; total: number | null }>[]
  >;
  readonly readTaskCompletion?: Maybe<() => WireFacts['taskCompletionFacts']>;
  /** How many file changes succeeded under the task, in all its turns. */
  readonly readTaskChanges?: Maybe<() => Maybe<number>>;
  /** The edits of this turn that were held or declined, and whose files are as they were. */
  readonly readUndoneChanges?: Maybe<() => Maybe<readonly UndoneChange[]>>;
  /** The files that the turn has changed. */
  readonly readChangedFiles?: Maybe<() => readonly string[]>;
  /** The projects whose tests have passed or failed when the turn ran them last. */
  readonly readTests?: Maybe<() => Readonly<Record<'passed' | 'failed', readonly string[]>>>;
  /** The tests, checks and builds that ended badly when the turn ran them last. */
  readonly readRedRuns?: Maybe<() => readonly Readonly<{ isBuild: boolean }>[]>;
  /** Whether a change that was held in this turn is no open proposal. */
  readonly isChangeSettled?: Maybe<() => boolean>;
}

export interface TurnLooks {
  readonly duplicateLook: Readonly<{ names: DuplicatePlaces; words: WireFacts['turnDuplicateFacts'] }> | null;
  readonly qualityLook: Readonly<{ params: object; words: WireFacts['turnQualityFacts'] }> | null;
}

interface AnswerNeighbours {
  /** Takes the changes of the window's finished turn, once. */
  turnLooks(providerId: string, window: Maybe<string>, answer: string): TurnLooks;
  /** Of the files that the answer calls created or changed, the fingerprints of those that nobody has touched. */
  untouchedFiles(
    answer: string,
    turn: RecordedTurn,
    chat: Pick<EngineAnswer, 'chatBeganAfter' | 'userText' | 'readChat' | 'readChangedFiles'>,
  ): readonly string[];
  /** Of the claims that something was changed, those that are false where the turn has changed nothing. */
  unmadeClaims(claims: readonly string[], answer: EngineAnswer): readonly string[];
  /** For a turn that has changed nothing: tells of a sentence whether it calls the person's order carried out. */
  callsOrderDone(answer: EngineAnswer): Maybe<(sentence: string) => boolean>;
  /** Whether a command of the turn has certainly changed the project's own code. */
  hasChangedCode(answer: EngineAnswer): boolean;
  /** As they are written, the pictures of the answer that lie nowhere. */
  lostPictures(answer: string): readonly string[];
  partialReadParams(partialReads: EngineAnswer['partialReads']): object;
  taskCompletionFactsOf(answer: EngineAnswer): WireFacts['taskCompletionFacts'];
  adviseAfterAnswer(
    answer: EngineAnswer & { readonly noteToHuman?: Maybe<(line: string) => unknown> },
    styleOutcome: RawCheckOutcome | null,
  ): void;
  /** The answer is false by this phrase, and stays. */
  markFalseAnswer(
    answer: EngineAnswer & { readonly noteToHuman?: Maybe<(line: string) => unknown> },
    quote: string,
  ): void;
  /** The provider registry's word on a media feature: `AVAILABLE` or `UNAVAILABLE`. */
  featureAvailability(providerId: string, mode: string): Maybe<string>;
}

export const neighbours: Partial<AnswerNeighbours> = {};

/** Each area hands in its own part. */
export function configureAnswerWire(given: Partial<AnswerNeighbours>): void {
  Object.assign(neighbours, given);
}
