import { fileRef } from '../../shared/file-ref.ts';
import { t } from '../base/i18n.ts';
import { ACT_IC, ACT_INSTANT, type ActKind, actKindOf } from './act-kinds.ts';
import { feedRow, setRowIcon, setRowText } from './feed-row.ts';
import type { FeedTurn } from './feed-turn.ts';
import { repaintStep, type StepRow } from './step-row.ts';

/** The one line that says what happens now. It is made with the turn's bubble and never anew. */
export function startLivePhase(box?: HTMLElement | null): HTMLElement | null {
  if (!box || box.querySelector(':scope > .live-step')) return null;
  const line = feedRow('live-step', '', t('live.think.thinking'));
  box.append(line);
  return line;
}

const liveRow = (turn: FeedTurn): HTMLElement | null =>
  turn.liveDockEl.querySelector<HTMLElement>(':scope > .live-step');

function livePhaseOf(turn: FeedTurn): { readonly icon: string; readonly text: string } {
  const act = turn._act;
  if (turn._reconnecting) return { icon: '', text: t('live.reconnecting') };
  if (turn._readProg) return { icon: ACT_IC.read, text: turn._readProg };
  if (act) return { icon: ACT_IC[act.kind], text: liveActionLabel(act.kind, act.name, act.label) };
  if (turn._writing) return { icon: '', text: t('live.think.writing') };
  return { icon: '', text: turn._thinkHead || t('live.think.thinking') };
}

export function setLivePhase(turn: FeedTurn): void {
  const line = liveRow(turn);
  if (!line) return;
  const { icon, text } = livePhaseOf(turn);
  setRowIcon(line, icon);
  setRowText(line, text);
  // Moving it would start its shimmer anew, so only when something came after it.
  if (line.nextElementSibling) line.parentElement?.append(line);
}

const change = (turn: FeedTurn, state: Partial<FeedTurn>) => {
  Object.assign(turn, state);
  setLivePhase(turn);
};

export function setLiveAction(
  turn: FeedTurn,
  data: { readonly actKind?: string; readonly actName?: string; readonly label?: string },
): void {
  const kind = actKindOf(data.actKind);
  const act = { kind, name: data.actName ?? '', label: data.label ?? '' };
  change(turn, { _writing: false, _readProg: null, ...(ACT_INSTANT.has(kind) ? {} : { _act: act }) });
}

/** A thought after a piece of the answer ends the writing. Only some engines name what they think about. */
export const thinkingLiveAction = (turn: FeedTurn, head?: string | null): void =>
  change(turn, { _thinkHead: head || null, _writing: false });

/** No action is open any more. */
export const idleLiveAction = (turn: FeedTurn): void => change(turn, { _act: null, _readProg: null });

export const writingLiveAction = (turn: FeedTurn): void => {
  if (!turn._writing) change(turn, { _writing: true, _readProg: null });
};

interface ReadProgress {
  readonly current: number;
  readonly total: number;
  /** The reader proved that the whole file was delivered. */
  readonly fullFile?: boolean;
}

/** True while the line shows a read in progress; a finished one is told by its step. */
export function setReadProgress(
  turn: FeedTurn,
  progress?: ReadProgress | null,
  step?: StepRow | null,
): boolean {
  const { current = -1, total = -1, fullFile } = progress ?? {};
  if (!Number.isSafeInteger(current) || !Number.isSafeInteger(total) || current < 0 || current > total)
    return false;
  const whole = fullFile === true && current === total;
  if (step && typeof step._base === 'string' && !!step._full !== whole) {
    step._full = whole;
    repaintStep(step);
  }
  if (whole || !liveRow(turn)) return false;
  change(turn, { _readProg: t('live.read.progress', { current, total }) });
  return true;
}

/** A command's changes to very many files come into the project. */
export const setWriteProgress = (turn: FeedTurn, current: number, total: number): void =>
  change(turn, {
    _readProg: null,
    _act: { kind: 'other', name: '', label: t('live.write.progress', { current, total }) },
  });

/** What a long command has printed last says how far it is; an empty line, that it prints no more. */
export const setPrinted = (turn: FeedTurn, line: string): void =>
  change(turn, { _readProg: null, _act: { kind: line ? 'other' : 'cmd', name: '', label: line } });

const NAMED: ReadonlySet<ActKind> = new Set(['read', 'image', 'search', 'edit', 'write', 'folder']);

function liveActionLabel(anyKind: string, actName: string, label: string): string {
  const kind = actKindOf(anyKind);
  // The whole project is no folder to name.
  const name = actName === '.' ? '' : actName;
  if (kind === 'search' && fileRef(name, true)) return t('feed.live.searchFile', { name });
  if (kind !== 'other' && (name || !NAMED.has(kind))) return t(`feed.live.${kind}`, { name });
  if (kind === 'search') return t('feed.live.searchPlain');
  return label.trim() || t('step.fallback');
}
