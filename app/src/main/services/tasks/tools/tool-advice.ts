// A bare code tells a model nothing, and it would try the same again. What no guard has a word for gets one here.
import texts from '../../../../../data/task-tools.json' with { type: 'json' };
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { isTaskCode } from '../../../core/task-values.ts';
import type { TaskIntentState } from '../contract/task-contract.ts';
import type { TaskToolResult } from './task-tools.ts';

type Value = Readonly<Record<string, unknown>>;

const ADVICE: Readonly<Record<string, string>> = texts.advice;
/** How a waiting action ends when new words of the person take the ground from under it. */
const OVERTAKEN = [
  'TASK_ACCEPTANCE_STALE',
  'TASK_ACTION_BINDING_STALE',
  'TASK_COMMAND_CONTEXT_CHANGED',
  'TASK_COMMAND_HISTORY_CHANGED',
  'TASK_COMMAND_HISTORY_UNAVAILABLE',
  'TASK_FILE_PERMISSION_STALE',
  'TASK_IMPACT_APPROVAL_STALE',
  'TASK_REVIEW_STALE',
];

export const isOvertaken = ({ code }: TaskToolResult): boolean => OVERTAKEN.includes(code ?? '');

/** What a shell answers that got SIGTERM. */
const ENDED_BY_SIGNAL = 143;

/** The sentence of the code itself, or of the family that its first words name. */
function adviceFor(code: string): string {
  let name = code;
  while (name && !Object.hasOwn(ADVICE, name)) name = name.slice(0, Math.max(0, name.lastIndexOf('_')));
  return ADVICE[name] ?? texts.advice.TASK;
}

export const refusal = (code: string): TaskToolResult => ({ ok: false, code, word: adviceFor(code) });

/** The sentence for a refusal, and for any command what became of files that the next one won't find. */
export function withAdvice(
  result: TaskToolResult,
  intent: TaskIntentState | null,
  isMessageTask: boolean,
  told: Value = {},
): TaskToolResult {
  const value = recordOf(result.value);
  // Where nothing had to be done, only the value says why.
  const advice = result.ok
    ? isTaskCode(value.code) && adviceFor(value.code)
    : adviceOn(result, value, intent, isMessageTask);
  const word = [advice || result.word, ...goneFiles({ ...value, ...told })].filter(Boolean).join(' ');
  const files = listOf(value.files);
  const short = files.length > LISTED ? { value: { ...value, files: files.slice(0, LISTED) } } : {};
  return { ...result, ...short, ...(word && { word }) };
}

/** An agent pays for each name with every further step. */
const LISTED = 100;
/** The answer beside the word holds more of them. */
const NAMED = 20;
const namesOf = (files: readonly unknown[]): string =>
  [...files.slice(0, NAMED), ...(files.length > NAMED ? [`and ${files.length - NAMED} more`] : [])].join(
    ', ',
  );

function adviceOn(
  result: TaskToolResult,
  value: Value,
  intent: TaskIntentState | null,
  isMessageTask: boolean,
): string {
  const { code, word, text, fields, outcome } = recordOf(result);
  if (typeof code !== 'string') return '';
  const hasNewWords = Boolean(intent?.pending || intent?.unreviewedSourceIds.length);
  // Where the message is the task there is no tool for the plan that the first guard would ask for.
  if (hasNewWords && (OVERTAKEN.includes(code) || (isMessageTask && code === 'TASK_CONFIRMATION_REQUIRED')))
    return texts.overtaken[isMessageTask ? 'underMessage' : 'underPlan'];
  const { doorWord, refusal: rule, cageLimit, note, files, exitCode, signal } = value;
  if ([word, text, fields, doorWord, rule, cageLimit, note].some(Boolean)) return '';
  const named = listOf(files).length > 0 ? '_FILES' : '';
  return adviceFor(outcome === 'INTERRUPTED' ? outcome : code + named)
    .replace('{files}', () => namesOf(listOf(files)) || 'files of the project')
    .replace('{end}', () => {
      if (signal) return `the signal ${textOf(signal)}`;
      return exitCode === ENDED_BY_SIGNAL ? texts.words.wasEnded : `exit code ${exitCode ?? 'unknown'}`;
    });
}

/** Beside a guard's word the fate of a build folder would be taken for all that was not kept. */
const goneFiles = ({
  doorWord,
  closedFiles,
  otherProjects,
  linkedAway,
  personFiles,
  keptCopies,
  ownPython,
  unkeptFiles,
  messageToQuote,
  alikeFiles,
  openElsewhere,
  replacedFiles,
  newForms,
  untouched,
  savedAgain,
  staleFormulas,
  lostLooks,
  handWork,
  keptIn,
  earlierVersions,
  changedMeanwhile,
  droppedFiles,
  temporaryFiles,
  homeFiles,
}: Value): string[] =>
  (
    [
      [texts.words.unkeptFiles, unkeptFiles],
      [texts.words.messageToQuote, messageToQuote],
      [texts.words.alikeFiles, alikeFiles],
      [texts.words.openElsewhere, openElsewhere],
      [texts.words.replacedFiles, replacedFiles],
      [texts.words.newForms, newForms],
      [texts.words.untouched, untouched],
      [texts.words.savedAgain, savedAgain],
      [texts.words.staleFormulas, staleFormulas],
      [texts.words.lostLooks, lostLooks],
      [texts.words.handWork, handWork],
      [texts.words.keptIn, keptIn],
      [texts.words.earlierVersions, earlierVersions],
      [texts.words.changedMeanwhile, changedMeanwhile],
      [texts.words.closedFiles, closedFiles],
      [texts.words.otherProjects, otherProjects],
      [texts.words.linkedAway, linkedAway],
      [texts.words.personFiles, personFiles],
      [texts.words.keptCopies, keptCopies],
      [texts.words.ownPython, ownPython],
      [texts.words.droppedFiles, doorWord ? [] : droppedFiles],
      [texts.words.temporaryFiles, temporaryFiles],
      [texts.words.homeFiles, homeFiles],
    ] as const
  ).flatMap(([sentence, files]) =>
    listOf(files).length > 0 ? sentence.replace('{files}', () => listOf(files).join(', ')) : [],
  );
