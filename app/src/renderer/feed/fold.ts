import { stillThere } from '../../shared/done-work.ts';
import type { TurnEvents } from '../../shared/turn-events.ts';
import { firstPress } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { keyActivate } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { projectWith } from '../state/projects.ts';
import { pinToBottom, timelineAppend } from '../turns/turn-place.ts';
import { ACT_IC, type ActKind, actKindOf, foldKeyOf } from './act-kinds.ts';
import { feedRow, setRowText } from './feed-row.ts';
import type { FeedTurn, Fold } from './feed-turn.ts';
import { homeOf } from './file-chip-open.ts';
import {
  askedLabel,
  commandLabel,
  type FoldPart,
  foldPartLabel,
  foldSummaryLabel,
  moreLabel,
} from './fold-labels.ts';
import { setLiveAction } from './live-phase.ts';
import { withProjects } from './names-apart.ts';
import {
  closeStep,
  isCutShort,
  isOpen,
  makeFeedStep,
  makeGood,
  repaintStep,
  repaintStepMark,
  type StepRow,
  stepsWeight,
} from './step-row.ts';

const FOLD_PREVIEW = 5;

export type ToolEvent = Partial<TurnEvents['tool']>;

/** Draws an action of the agent and answers its row. */
export function appendFeedStep(turn: FeedTurn, event: ToolEvent): StepRow {
  const kind = actKindOf(event.actKind);
  const paths = [event.movedFrom ?? [], event.files ?? []].flat();
  const inWords = (words = '') => withProjects(words, paths, homeOf(turn.bubble));
  const data = { ...event, label: inWords(event.label), actName: inWords(event.actName) };
  const base = data.label || t('step.fallback');
  let row: StepRow | undefined;
  pinToBottom(turn, () => {
    const fold = feedFoldFor(turn, kind);
    const place = data.actName;
    if (kind === 'search') fold._place = fold._place === null || fold._place === place ? place : '';
    const last = fold._lastStep;
    const project = data.folder && projectWith(`${data.folder}/`)?.path;
    const ownId = isCutShort(kind, base) ? data.toolId : '';
    const key = [base, ownId, data.folder, ...(data.files ?? [])].join('\n');
    row = last?.dataset.act === kind && last._key === key ? last : addRow(fold, kind, base);
    Object.assign(row, { _key: key, _project: project });
    row._name = data.actName;
    row._files ??= new Set();
    for (const file of data.files ?? [place]) if (file) row._files.add(file.replace(/^\.\//, ''));
    if (changesFiles(kind) && data.toolId && data.files)
      row._edits = new Map(row._edits).set(data.toolId, data.files);
    if (data.toolId && data.rewrites) row._rewrites = new Map(row._rewrites).set(data.toolId, data.rewrites);
    const [to] = data.files ?? [];
    if (data.toolId && data.movedFrom && to)
      row._moves = new Map(row._moves).set(data.toolId, [data.movedFrom, to]);
    row._runs = !row._n || row._runs === data.runs ? data.runs : undefined;
    row._n = (row._n ?? 0) + 1;
    // The engine closes only what has an id.
    if (data.toolId) row._await = (row._await ?? 0) + 1;
    repaintStep(row);
    repaintStepMark(row);
    repaintFold(fold);
    if (fold.classList.contains('open')) repaintFoldMore(fold);
    setLiveAction(turn, data);
  });
  return row as StepRow;
}

function addRow(fold: Fold, kind: ActKind, base: string): StepRow {
  const row = makeFeedStep(kind, base);
  fold._body.append(row);
  fold._lastStep = row;
  return row;
}

/** No report is to name a file by a place that it has left. */
function forget(rows: Iterable<StepRow>, gone: readonly string[]): void {
  for (const row of new Set(rows)) {
    const { _changed: changed = 0, _changedNames: names = [] } = row;
    const left = stillThere(names, gone);
    // Of very many only the first have names, and the others have gone with these.
    const isAllGone = names.length > 0 && left.length === 0;
    row._changed = isAllGone ? 0 : changed - (names.length - left.length);
    row._changedNames = left;
    row._builtNames = stillThere(row._builtNames ?? [], gone);
    if (row._builtNames.length === 0) row._built = 0;
    const files = stillThere(row._changedFiles ?? [], gone);
    row._hasLeft = files.length === 0 && (row._hasLeft || !!row._changedFiles?.length);
    row._changedFiles = files;
  }
}

/** Closes an action: true only for the first close of its id. */
export function closeFeedStep(turn: FeedTurn, data: Partial<TurnEvents['tool_done']>): boolean {
  const row: StepRow | undefined = turn.steps.get(data.toolId ?? '');
  if (!row || !data.toolId) return false;
  if (data.goneNames) {
    forget(turn.steps.values(), data.goneNames);
    turn.gone = [...(turn.gone ?? []), ...data.goneNames];
  }
  if (data.onlyBuilt) {
    row._built = (row._built ?? 0) + (data.changed ?? 0);
    row._builtNames = [...(row._builtNames ?? []), ...(data.changedNames ?? [])];
  } else {
    row._changed = (row._changed ?? 0) + (data.changed ?? 0);
    row._changedNames = [...(row._changedNames ?? []), ...(data.changedNames ?? [])];
  }
  row._unseenProjects = data.unseenProjects;
  const outcome = data.outcome ?? (data.ok === false ? 'FAILED' : 'SUCCEEDED');
  const files = (outcome === 'SUCCEEDED' && row._edits?.get(data.toolId)) || [];
  row._changedFiles = [...(row._changedFiles ?? []).filter((file) => !files.includes(file)), ...files];
  if (files.length > 0) row._hasLeft = false;
  const first = closeStep(row, data.toolId, outcome);
  for (const [id, left] of Object.entries(data.leftUndone ?? {})) {
    const step: StepRow | undefined = turn.steps.get(id);
    if (step) step._leftUndone = new Map(step._leftUndone).set(id, left);
  }
  for (const id of data.madeGood ?? []) {
    const earlier: StepRow | undefined = turn.steps.get(id);
    if (earlier) makeGood(earlier, id);
  }
  const fold = row.closest<Fold>('.fold');
  if (fold) repaintFold(fold);
  if (first) turn.live.openTools = Math.max(0, turn.live.openTools - 1);
  return first;
}

/** The fold of the current run for this kind of action. */
function feedFoldFor(turn: FeedTurn, kind: ActKind): Fold {
  turn._foldRun ??= new Map();
  const key = foldKeyOf(kind);
  const known = turn._foldRun.get(key);
  // A message sent into the turn takes what follows it out of this feed.
  if (known && turn.timelineEl.contains(known)) return known;
  const fold = makeFold(kind);
  turn._foldRun.set(key, fold);
  timelineAppend(turn, fold);
  return fold;
}

/** Ends the run: the next action opens a new fold, below what stands here now. */
export function closeFeedFold(turn: FeedTurn): void {
  turn._foldRun?.clear();
}

function makeFold(kind: ActKind): Fold {
  const head = feedRow('fold-head', ACT_IC[kind], '');
  head.title = t('feed.fold.title');
  const body = el('div', 'fold-body');
  const fold: Fold = Object.assign(el('div', 'fold', head, body), {
    _head: head,
    _body: body,
    _place: null,
    _expanded: false,
    _more: null,
    _lastStep: null,
  });
  const toggle = () => {
    head.setAttribute('aria-expanded', String(fold.classList.toggle('open')));
    repaintFoldMore(fold);
  };
  head.setAttribute('aria-expanded', 'false');
  head.addEventListener('click', firstPress(toggle));
  keyActivate(head, toggle);
  return fold;
}

const rowsOf = (fold: Fold): StepRow[] => [...fold._body.querySelectorAll<StepRow>(':scope > .step')];
const kindOf = (row: StepRow) => actKindOf(row.dataset.act);
const isLook = (row: StepRow) => foldKeyOf(kindOf(row)) === 'look';

function repaintFold(fold: Fold): void {
  const kinds = new Map<ActKind, StepRow[]>();
  const asked = new Set<string>();
  const rows = rowsOf(fold);
  const done = new Set(rows.filter((row) => !wasOnlyAsked(row)).map((row) => row._base));
  for (const row of rows) {
    // What came through at a later try is told once, and a refused look not at all beside others.
    if (wasOnlyAsked(row) && (done.has(row._base) || (isLook(row) && done.size > 0))) continue;
    // A command may run for minutes: until it ends, its own name tells more.
    const isCommand = kindOf(row) === 'cmd';
    const running = isOpen(row) && isCommand && row._base && commandLabel(row._base, !kinds.has('cmd'));
    if (wasOnlyAsked(row)) asked.add(running || askedLabel(kindOf(row)));
    else kinds.set(kindOf(row), [...(kinds.get(kindOf(row)) ?? []), row]);
  }
  const parts = [...kinds].map(([kind, rows]) => foldPartLabel(partOf(kind, rows, fold._place ?? '')));
  setRowText(fold._head, foldSummaryLabel([...parts, ...asked]));
}

/** What waits for its card, was held or was refused is not told as done. A command that failed has still run. */
function wasOnlyAsked(row: StepRow): boolean {
  const outcomes = [...(row._outcomes?.values() ?? [])];
  if (!row._await || outcomes.includes('SUCCEEDED')) return false;
  if (kindOf(row) === 'cmd') return !outcomes.includes('FAILED');
  if (isLook(row)) return outcomes.length > 0 && outcomes.every((outcome) => outcome === 'DECLINED');
  return changesFiles(kindOf(row)) || kindOf(row) === 'folder';
}

const changesFiles = (kind: ActKind) => kind === 'edit' || kind === 'write';

function partOf(kind: ActKind, rows: readonly StepRow[], place: string): FoldPart {
  if (kind === 'search') return { kind, count: 1, name: place === '.' ? '' : place };
  // `cat src/*.rs` names none of its files, so that no number would be true.
  if (kind === 'read' && rows.some((row) => !row._files?.size)) return { kind, count: 1, name: '' };
  const name = kind === 'other' ? (rows[0]?._base ?? '') : (rows.find((row) => row._name)?._name ?? '');
  // The workspace's own tools name their file only in the label.
  const unnamed = changesFiles(kind) ? new Set(rows.map((row) => row._base)).size : stepsWeight(rows);
  const isMove = kind === 'edit' && rows.every((row) => row._moves);
  return { kind, count: differentFiles(rows) || unnamed, name, isMove };
}

/** An agent may name a file by its whole path, and another time by the one in its project. */
function differentFiles(rows: readonly StepRow[]): number {
  const files = [...new Set(rows.flatMap((row) => [...(row._files ?? [])]))];
  const whole = files.filter((file) => file.startsWith('/'));
  return files.filter((file) => file.startsWith('/') || !whole.some((other) => other.endsWith(`/${file}`)))
    .length;
}

/** Hides what goes beyond the first rows, behind a button that counts it. */
function repaintFoldMore(fold: Fold): void {
  const rows = rowsOf(fold);
  const hidden = fold._expanded ? [] : rows.slice(FOLD_PREVIEW);
  for (const row of rows) row.classList.toggle('is-hidden', hidden.includes(row));
  if (hidden.length === 0) {
    fold._more?.remove();
    fold._more = null;
    return;
  }
  fold._more ??= moreButton(fold);
  fold._more.textContent = moreLabel(hidden.map(kindOf), stepsWeight(hidden));
  fold._body.append(fold._more);
}

function moreButton(fold: Fold): HTMLElement {
  const button = el('button', 'fold-more');
  button.type = 'button';
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    fold._expanded = true;
    repaintFoldMore(fold);
  });
  return button;
}
