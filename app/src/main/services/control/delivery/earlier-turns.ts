// What the earlier turns of a chat said and did, as its journal tells.
import words from '../../../../../data/control/engine-claim-words.json' with { type: 'json' };
import { runNamesOf } from '../../../../control-core/commands/run-names.ts';
import { runsNoTest } from '../../../../control-core/commands/testless-runs.ts';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { STRINGS } from '../../../../shared/strings-dict.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';

export interface EarlierStep {
  /** The project's files that it changed. */
  readonly files: readonly string[];
  /** It ran a program of the project, or a helper, and did not fail. */
  readonly mayHaveRun: boolean;
  /** In contrast to a linter, a formatter or an install. */
  readonly mayHaveTested: boolean;
}

export interface EarlierTurn {
  /** The person's words. */
  readonly asked: string;
  readonly answered: string;
  readonly steps: readonly EarlierStep[];
}

const labelsOf = (key: string) => Object.values(STRINGS[`main.tool.${key}`] ?? {});
const COMMAND = labelsOf('cmd');
/** These steps of the feed start nothing. */
const HARMLESS = [
  ...['read', 'write', 'edit', 'move', 'mkdir', 'glob', 'grep', 'notebook', 'recover', 'todo', 'question'],
  ...['read', 'status', 'result', 'review', 'accept', 'block', 'propose'].map((step) => `task.${step}`),
].flatMap(labelsOf);

/** `runs`: what its window was told, which older journals lack. */
function runOf(
  label: string,
  hasFailed: boolean,
  runs: unknown,
): Pick<EarlierStep, 'mayHaveRun' | 'mayHaveTested'> {
  if (runs) return { mayHaveRun: !hasFailed && runs !== 'NOTHING', mayHaveTested: false };
  const line = label.slice(COMMAND.find((word) => label.startsWith(word))?.length ?? 0);
  // A long line was cut, and what stood behind that may have been the run.
  const isCut = label.includes('…');
  const isHarmless = hasFailed || HARMLESS.some((start) => label.startsWith(start));
  const mayHaveRun = !isHarmless && (isCut || runNamesOf(line)?.length !== 0);
  return { mayHaveRun, mayHaveTested: mayHaveRun && (isCut || !runsNoTest(line)) };
}

const stepsOf = ({ work }: ChatMessage): EarlierStep[] =>
  listOf(work?.items)
    .map(recordOf)
    .filter(({ k }) => k === 'step')
    .map(({ text, st, f, c, r }) => ({
      files: [...listOf(f), ...listOf(c)].map(textOf),
      ...runOf(textOf(text), st === 'f' || st === 'a', r),
    }));

/** Of an answer that was saved without its window the steps are not known. */
const UNKNOWN_STEPS = [{ files: [], mayHaveRun: true, mayHaveTested: true }];

export function earlierTurns(messages: readonly ChatMessage[]): EarlierTurn[] {
  const turns: EarlierTurn[] = [];
  let asked = '';
  for (const message of messages) {
    const text = message.text ?? '';
    if (message.role === 'user') asked += `\n${text}`;
    else {
      turns.push({
        asked,
        answered: text,
        steps: message.rescued && !message.work ? UNKNOWN_STEPS : stepsOf(message),
      });
      asked = '';
    }
  }
  return turns;
}

/** When the person asked for the turn that runs now; undefined when the journal doesn't tell. */
export const askedAt = (messages: readonly ChatMessage[]): number | undefined =>
  messages[messages.findLastIndex(({ role }) => role !== 'user') + 1]?.ts;

const EARLIER = new RegExp(`(?<!\\p{L})(?:${words.orders.earlier})(?!\\p{L})`, 'giu');

/** "I imported them this morning": not so where the person ordered a line about this morning. */
export const tellsOfEarlier = (claim: string, userText: string): boolean =>
  (claim.match(EARLIER) ?? []).some((when) => !userText.toLowerCase().includes(when.toLowerCase()));
