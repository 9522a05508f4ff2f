// The text that is handed back when a door holds an answer, a change or a step, so that the agent gets on by itself.
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import {
  type DuplicatePlaces,
  duplicateNameLines,
  type ImpactFinding,
  impactNameLines,
} from './words/name-lines.ts';
import {
  agentQuoteLines,
  doorText,
  type HeldQuote,
  headOf,
  type SentenceParams,
  sentenceFor,
} from './words/sentences.ts';

export { heldLineForHuman } from './words/held-line.ts';
export { type DoorScope, sentenceParam } from './words/sentences.ts';
export type { DuplicatePlaces, HeldQuote };

/** An answer that the person has already seen. */
export const ANSWER = 'ANSWER';
/** The same, of an engine whose last message alone is its answer. */
export const ANSWER_REPLACED = 'ANSWER_REPLACED';
export const ANSWER_UNSHOWN = 'ANSWER_UNSHOWN';
export const PROPOSAL = 'PROPOSAL';
export const STEP = 'STEP';
/** A step on a road that has no card for leaving the enabled folders. */
export const STEP_CARDLESS = 'STEP_CARDLESS';

/** All of it goes into the word only, never into a record. */
export interface HeldDetails extends Partial<HeldQuote> {
  readonly target?: string | null | undefined;
  /** The named parameters of the sentences: texts, numbers or lists of names. */
  readonly quality?: object | null | undefined;
  readonly duplicates?: DuplicatePlaces | null | undefined;
  readonly impact?: readonly ImpactFinding[] | null | undefined;
}

/** What a hold said of one of several changes. */
interface HeldChange {
  readonly codes: readonly string[];
  readonly held: HeldDetails;
}

const TURNS_KEPT = 1024;
const turnsWithWord = new Set<string>();

// Several broken checks share one sentence, which is said once.
const joined = (pieces: readonly string[]) => [...new Set(pieces)].filter(Boolean).join(' ');

const nameLines = (codes: readonly string[], held: HeldDetails | null | undefined) => [
  ...impactNameLines(codes, held?.impact ?? []),
  ...duplicateNameLines(codes, held?.duplicates ?? {}),
];

export function doorWordFor(
  scope: string,
  reasonCodes: readonly string[] | null | undefined,
  retryable = false,
  held?: HeldDetails | null,
): string {
  const codes = listOf(reasonCodes).map(textOf);
  return joined([
    headOf(scope),
    ...codes.map((code) => sentenceFor(scope, code, held?.target, recordOf(held?.quality))),
    ...nameLines(codes, held),
    ...agentQuoteLines(held ?? {}),
    retryable ? doorText('retry') : '',
  ]);
}

/** Stands for the file until it is known which others share the sentence. */
const UNNAMED = '\0';
const THESE_LINES = 'the lines named';

/** One word for changes that are held together: a sentence that is true of several files names all of them. */
export function doorWordForAll(changes: readonly HeldChange[]): string {
  const [only, ...others] = changes;
  if (only && others.length === 0) return doorWordFor(PROPOSAL, only.codes, false, only.held);
  const filesOf = new Map<string, Set<string>>();
  for (const { codes, held } of changes) {
    const quality = recordOf(held.quality);
    for (const code of codes) {
      const shared = { ...quality, readLines: THESE_LINES };
      const sentence = sentenceFor(PROPOSAL, code, UNNAMED, shared);
      const lines = sentence.includes(THESE_LINES) ? ` (${quality.readLines})` : '';
      filesOf.set(sentence, (filesOf.get(sentence) ?? new Set()).add(`\`${held.target}\`${lines}`));
    }
  }
  return joined([
    headOf(PROPOSAL),
    ...[...filesOf].map(([sentence, files]) => sentence.replaceAll(`\`${UNNAMED}\``, [...files].join(', '))),
    ...changes.flatMap(({ codes, held }) => nameLines(codes, held)),
  ]);
}

export const reasonSentence = (reason: string, target?: string | null, params?: SentenceParams): string =>
  sentenceFor(PROPOSAL, reason, target, params);

/** About one file that a run of the agent's own terminal has already changed or deleted. */
export function afterRunWordFor(
  path: string,
  reasonCodes: readonly string[],
  deleted = false,
  params?: object | null,
): string {
  const sentences = reasonCodes.map((code) => reasonSentence(code, path, recordOf(params)));
  return joined([doorText(deleted ? 'afterRunDeleted' : 'afterRunChanged', { path: [path] }), ...sentences]);
}

/** The reason codes of a judgement, each once, those of the red rows first. */
export function blockingFirst(judged: unknown): string[] {
  const { redReasonCodes, checkReasonCodes } = recordOf(judged);
  return [...new Set([...listOf(redReasonCodes), ...listOf(checkReasonCodes)].map(textOf))];
}

/** A turn gets one word from the answer doors. Ask only at the moment of handing it over. */
export function answerWordAllowed(turnKey: string): boolean {
  if (turnsWithWord.has(turnKey)) return false;
  const [oldest = ''] = turnsWithWord;
  if (turnsWithWord.size >= TURNS_KEPT) turnsWithWord.delete(oldest);
  turnsWithWord.add(turnKey);
  return true;
}
