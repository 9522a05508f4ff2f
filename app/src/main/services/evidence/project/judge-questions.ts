// One question to the local model, and the journal of all of them.
import { OLLAMA_CHAT_PATH, OLLAMA_SERVER_DEFAULT, ollamaBaseUrl } from '../../../../shared/ollama-url.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { fetchWithTimeout, readJsonCapped } from '../../../core/net.ts';
import { outboundCarriesSecret } from '../../../core/redaction-examiner.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { readMeaningJudge } from '../../control/control-guards.ts';

const ASK_TIMEOUT_MS = 20_000;
const ANSWER_MAX_BYTES = 1024 * 1024;
const QUESTION_KEEP = 2_000;
const ANSWER_KEEP = 500;
/**
 * Only the newest entries stay, in memory alone.
 */
const JOURNAL_MAX = 200;
/**
 * URL.hostname keeps the brackets of an IPv6 address, so '[::1]' is the form that matches there.
 */
const LOOPBACK = new Set(['127.0.0.1', 'localhost', '[::1]', '::1']);

/**
 * The order of `words` matters: `ask` returns true for the first and false for the second. The
 * instruction has to demand the same words at the start of the answer, or each reply ends as
 * UNCLEAR.
 */
const QUESTIONS = {
  same: {
    words: ['SAME', 'DIFFERENT'],
    instruction:
      'You compare two fragments of one software project. Answer with one word first: SAME when both do the same job or state the same rule (a duplicate by meaning, even if written differently), DIFFERENT otherwise. Then one short sentence why.',
  },
  excess: {
    words: ['MORE', 'NEEDED'],
    instruction:
      'You weigh a change of a software project against the assignment the user confirmed. Answer with one word first: MORE when the change does more than the assignment needs (a new subsystem, setting, layer or feature nobody asked for, complexity beyond the minimum), NEEDED otherwise. Then one short sentence why.',
  },
} as const;

export type QuestionKind = keyof typeof QUESTIONS;

export interface JudgeJournalEntry {
  readonly at: string;
  readonly model: string;
  readonly question: string;
  readonly answer: string;
  /**
   * UNCLEAR is an answer that opens with neither word; SILENT means that no answer came, be it
   * through a refused connection, a timeout or an error status.
   */
  readonly outcome: 'SAME' | 'DIFFERENT' | 'MORE' | 'NEEDED' | 'UNCLEAR' | 'SILENT' | 'NOT_ASKED_SECRET';
}

interface Judge {
  readonly model: string;
  readonly base: string;
}

const journal: JudgeJournalEntry[] = [];

/**
 * A copy of the list, whose entries are frozen, so a caller can't change the journal.
 */
export const readJudgeJournal = (): JudgeJournalEntry[] => [...journal];

/** The judge that the person chose; none while it is off or its server isn't on this machine. */
export function chosenJudge(): Judge | undefined {
  const { model, serverUrl } = readMeaningJudge();
  const base = ollamaBaseUrl(serverUrl) ?? OLLAMA_SERVER_DEFAULT;
  return model && LOOPBACK.has(new URL(base).hostname) ? { model, base } : undefined;
}

/** True for the question's yes-word, false for its no-word; undefined for no opinion. */
export async function ask(judge: Judge, kind: QuestionKind, text: string): Promise<boolean | undefined> {
  const question = redactSecrets(text);
  // Checked after redaction, for what it may have left. The entry keeps no question text, so the
  // journal doesn't hold the secret either.
  if (outboundCarriesSecret(question)) return void write(judge, '', '', 'NOT_ASKED_SECRET');
  const answer = await send(judge, kind, question).catch(() => undefined);
  if (answer === undefined) return void write(judge, question, '', 'SILENT');
  const { words } = QUESTIONS[kind];
  // The word must open the answer, though marks may precede it: "**SAME** - both parse" gives
  // SAME, while "Sameness" and "They are the same" give UNCLEAR.
  const word = words.find((known) =>
    new RegExp(`^[^\\p{L}\\p{N}_]*${known}(?![\\p{L}\\p{N}_])`, 'iu').test(answer),
  );
  write(judge, question, answer, word ?? 'UNCLEAR');
  // Without a matching word this stays undefined, which callers can tell from a plain no.
  return word && word === words[0];
}

async function send(
  { model, base }: Judge,
  kind: QuestionKind,
  question: string,
): Promise<string | undefined> {
  const messages = [
    { role: 'system', content: QUESTIONS[kind].instruction },
    { role: 'user', content: question },
  ];
  const request: RequestInit = {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ model, stream: false, temperature: 0, messages }),
    // The person's code stays on this machine, wherever the server would send it.
    redirect: 'error',
  };
  const response = await fetchWithTimeout(base + OLLAMA_CHAT_PATH, request, ASK_TIMEOUT_MS);
  // Cancelling the unread body frees the connection; the undefined result is journaled as SILENT.
  if (!response.ok) return void (await response.body?.cancel());
  const [first] = listOf(recordOf(await readJsonCapped(response, ANSWER_MAX_BYTES)).choices);
  return textOf(recordOf(recordOf(first).message).content).trim();
}

function write(
  { model }: Judge,
  question: string,
  answer: string,
  outcome: JudgeJournalEntry['outcome'],
): void {
  // Only the journal's copy is cut; the model got the question whole.
  const kept = { question: question.slice(0, QUESTION_KEEP), answer: answer.slice(0, ANSWER_KEEP) };
  journal.push(Object.freeze({ at: new Date().toISOString(), model, ...kept, outcome }));
  // Each call adds one entry, so dropping one is enough: the 201st pushes out the oldest.
  if (journal.length > JOURNAL_MAX) journal.shift();
}
