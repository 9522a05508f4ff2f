import { isWholePath } from '../../shared/done-work.ts';
import type { LeftUndone, RunsNoTest, StepOutcome } from '../../shared/turn-events.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import type { ActKind } from './act-kinds.ts';

/** One row stands for the same action done once or several times in a row. */
export interface StepRow extends HTMLElement {
  /** By this a repeat is recognised: the label, with its files or its folder. */
  _key?: string;
  _base?: string;
  /** In which its command ran. */
  _project?: string | undefined;
  /** The file or folder it was about. */
  _name?: string;
  /** The files that it was about, as the agent wrote their paths. */
  _files?: Set<string>;
  /** What each of its actions would change, by the action's id. */
  _edits?: Map<string, readonly string[]>;
  /** What each of its edits puts in place of what, by the action's id. */
  _rewrites?: Map<string, string>;
  /** From where to where each of its moves takes a file, by the action's id. */
  _moves?: Map<string, readonly [from: string, to: string]>;
  /** The files that it did change, the latest last. */
  _changedFiles?: readonly string[];
  /** A later command has moved or deleted all that it had changed. */
  _hasLeft?: boolean;
  /** How many files its commands have changed. */
  _changed?: number;
  /** The names of these files, as far as they were told. */
  _changedNames?: readonly string[];
  /** The same of commands that have only built the project. */
  _built?: number;
  _builtNames?: readonly string[];
  /** Of these the latest of its commands saw nothing, though it named or missed them. */
  _unseenProjects?: readonly string[] | undefined;
  /** What all of its commands run, where none of them may have tested. */
  _runs?: RunsNoTest | undefined;
  /** How many actions it holds: its weight in every count. */
  _n?: number;
  /** The file was read to its end. */
  _full?: boolean;
  /** How many of its actions will be closed. */
  _await?: number;
  _outcomes?: Map<string, StepOutcome>;
  _lastOutcome?: StepOutcome;
  /** Its actions that failed or were held, and have left nothing undone. */
  _madeGood?: Set<string>;
  /** What its actions have left undone, by their ids. */
  _leftUndone?: Map<string, LeftUndone>;
}

/** Two long commands may begin alike, and do different work. */
export const isCutShort = (act: string, label: string): boolean => act === 'cmd' && label.endsWith('…');

export const writtenByCommands = ({ _changedNames = [], _builtNames = [] }: StepRow): readonly string[] => [
  ..._changedNames,
  ..._builtNames,
];

/** What the steps in a part of a chat have changed. */
export const changedFilesIn = (part: ParentNode): string[] =>
  [...part.querySelectorAll<StepRow>('.step')].flatMap((row) => row._changedFiles ?? []);

/** What the commands in a part of a chat have changed. Older chats name it from their project's folder. */
export const changedByCommandsIn = (part: ParentNode, home = ''): string[] =>
  [...part.querySelectorAll<StepRow>('.step')]
    .flatMap(writtenByCommands)
    .map((name) => (isWholePath(name) ? name : `${home}/${name}`));

/** Both, each file once. */
export const changedIn = (part: ParentNode, home?: string): string[] => [
  ...new Set([...changedFilesIn(part), ...changedByCommandsIn(part, home)]),
];

const MARKS = { running: '▸', done: '✓', failed: '✕', unconfirmed: '·', aborted: '⏹' };

/** A step's mark and label, live or saved. */
export function stepRow(label: string): StepRow {
  const row = el('div', 'step', el('span', 'mark', MARKS.running), el('span', '', label));
  row.lastElementChild?.removeAttribute('class');
  return row;
}

export function makeFeedStep(kind: ActKind, base: string): StepRow {
  const row = stepRow(base);
  row.dataset.act = kind;
  return Object.assign(row, {
    _key: base,
    _base: base,
    _n: 0,
    _full: false,
    _await: 0,
    _outcomes: new Map(),
  });
}

const stepRepeatLabel = (n: number): string => ` ×${n}`;
const stepReadTail = (): string => t('step.readFull');

export function repaintStep(row: StepRow): void {
  const repeat = (row._n ?? 0) > 1 ? stepRepeatLabel(row._n as number) : '';
  const label = row.querySelector(':scope > span:not(.mark)');
  if (label) label.textContent = `${row._base}${repeat}${row._full ? stepReadTail() : ''}`;
}

const countOf = (row: StepRow, wanted: (outcome: StepOutcome) => boolean) =>
  [...(row._outcomes?.values() ?? [])].filter(wanted).length;
const failures = (row: StepRow) => countOf(row, (outcome) => outcome === 'FAILED');
const doubts = (row: StepRow) => countOf(row, (outcome) => outcome !== 'FAILED' && outcome !== 'SUCCEEDED');
export const isOpen = (row: StepRow): boolean => !row._await || (row._outcomes?.size ?? 0) < row._await;

export function setMark(row: StepRow, state: keyof typeof MARKS): void {
  const mark = row.querySelector(':scope > .mark');
  if (mark && mark.textContent !== MARKS[state]) mark.textContent = MARKS[state];
  row.classList.toggle('done', state === 'done' || state === 'failed');
  for (const name of ['failed', 'unconfirmed', 'aborted']) row.classList.toggle(name, state === name);
  if (state === 'unconfirmed' && row._lastOutcome !== 'DECLINED') row.title = t('step.unconfirmed');
  else row.removeAttribute('title');
}

/** The mark follows the weakest of the row's repeats. */
export function repaintStepMark(row: StepRow): void {
  if (isOpen(row)) setMark(row, 'running');
  else if (failures(row) > 0) setMark(row, 'failed');
  else setMark(row, doubts(row) > 0 ? 'unconfirmed' : 'done');
}

/** The turn is over: a row that still waits gets its last mark. */
export function finishStepMark(row: StepRow, { interrupted = false } = {}): void {
  if (leftUndone(row).length > 0) setMark(row, 'failed');
  else if (!isOpen(row)) repaintStepMark(row);
  else setMark(row, interrupted ? 'aborted' : failures(row) > 0 ? 'failed' : 'unconfirmed');
}

/** Takes the outcome of one action. Only its first close counts; a later one may settle a doubt. */
export function closeStep(row: StepRow, toolId: string, outcome: StepOutcome): boolean {
  const known = row._outcomes?.get(toolId);
  const isProven = outcome === 'SUCCEEDED' || outcome === 'FAILED';
  if (known === undefined) row._lastOutcome = outcome;
  else if (known !== 'UNKNOWN' || !isProven) return false;
  row._outcomes?.set(toolId, outcome);
  repaintStepMark(row);
  repaintMadeGood(row);
  return known === undefined;
}

/** Nothing is left undone of this action. The row keeps its mark, but is no failure of the turn. */
export function makeGood(row: StepRow, toolId: string): void {
  row._madeGood = new Set(row._madeGood).add(toolId);
  repaintMadeGood(row);
}

/** What its actions have left undone by now. */
export const leftUndone = (row: StepRow): LeftUndone[] =>
  [...(row._leftUndone ?? [])].flatMap(([id, left]) => (row._madeGood?.has(id) ? [] : left));

const undoneIn = (row: StepRow): string[] =>
  [...(row._outcomes ?? [])].flatMap(([id, outcome]) =>
    outcome === 'SUCCEEDED' || row._madeGood?.has(id) ? [] : id,
  );

function repaintMadeGood(row: StepRow): void {
  row.classList.toggle('made-good', !!row._madeGood && undoneIn(row).length === 0);
}

export const stepWeight = (row: StepRow): number =>
  Number.isInteger(row._n) && (row._n as number) >= 1 ? (row._n as number) : 1;

export const stepsWeight = (rows?: Iterable<StepRow> | null): number =>
  [...(rows ?? [])].reduce((weight, row) => weight + stepWeight(row), 0);

/** The mark of a folded feed: the worst of its steps. */
export function worksSummaryMark(timeline: ParentNode): string {
  const state = (['aborted', 'failed', 'unconfirmed'] as const).find((name) =>
    timeline.querySelector(`.step.${name}:not(.made-good)`),
  );
  // What was refused may need no mending, but where nothing else was done it was not done either.
  const isDone = timeline.querySelector('.step:not(.unconfirmed)') || !timeline.querySelector('.step');
  return MARKS[state ?? (isDone ? 'done' : 'unconfirmed')];
}
