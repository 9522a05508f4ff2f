/*
 * Keeps the last answer about the Codex limits and warns, in each open Codex window, of the limit
 * that is worst for the model at work there. An update asks again only when the kept answer is
 * older than a minute, and then draws. Closing a banner, or the end of a period, draws again from
 * the kept answer without asking.
 */
import {
  type CodexLimitGroup,
  type CodexLimitsAnswer,
  type CodexLimitWindow,
  codexLimitBannerText,
  codexLimitGroups,
  codexLimitGroupTitle,
  codexLimitLevel,
  codexResetsAtSec,
  type WindowPosition,
} from '../../shared/codex-limits.ts';
import { type LimitLevel, limitUsedLevel } from '../../shared/limit-levels.ts';
import { sundrel } from '../base/sundrel.ts';
import { modelsOf, workingModelId } from '../composer/models.ts';
import { codexInstances } from '../state/windows.ts';
import { openWindowsOf } from '../windows/lookups.ts';
import { closedBanners } from './closed-banners.ts';
import { drawLimitBanner } from './limit-banner.ts';
import { scheduleLimitStaleTimer } from './stale-timer.ts';

const FRESH_MS = 60_000;
const DEFAULT_GROUP = 'codex';

/** The limit that a window should warn of. */
interface LimitAlarm {
  readonly position: string;
  readonly windowPosition: WindowPosition;
  readonly group: CodexLimitGroup;
  readonly win: CodexLimitWindow;
  readonly level: LimitLevel;
  /** Closed once, this very warning stays closed. */
  readonly sub: string;
  readonly resetsAtSec: number | undefined;
  readonly usedPercent: number;
}

let answer: CodexLimitsAnswer | null = null;
/**
 * An answer without limits is kept as null and also counts for a minute.
 */
let cached: { readonly at: number; readonly answer: CodexLimitsAnswer | null } | undefined;
let timer: number | undefined;

/** Asks for the limits at most once a minute, and shows in every Codex window what is running out. */
export async function updateCodexLimitBanner(): Promise<CodexLimitsAnswer | null> {
  const now = Date.now();
  try {
    if (!cached || now - cached.at > FRESH_MS)
      cached = { at: now, answer: (await sundrel().codexLimits()) ?? null };
    answer = cached.answer;
  } catch {
    // A failed call takes the banners away but leaves the cache as it was, so the next update asks
    // again.
    answer = null;
  }
  refreshCodexLimitBanner();
  return answer;
}

/** Draws the banners from what is known. */
function refreshCodexLimitBanner(): void {
  // The answer may come when the page is gone.
  if (typeof document === 'undefined') return;
  // Windows may warn of different limits, so their ends are gathered and one timer waits for the
  // earliest. The redraw it starts then sets the next.
  const resets = openWindowsOf('codex').flatMap((col) => {
    const cfg = codexInstances.get(col.dataset.instanceId ?? '')?.cfg;
    const alarm = worstCodexLimitInfo(workingModelId(cfg ?? {}));
    drawLimitBanner(col, alarm && { ...alarm, text: textOf(alarm) }, refreshCodexLimitBanner);
    return alarm?.resetsAtSec ?? [];
  });
  timer = scheduleLimitStaleTimer(
    timer,
    resets.length > 0 ? Math.min(...resets) : undefined,
    refreshCodexLimitBanner,
  );
}

/** Some models count against a group of their own. */
function worstCodexLimitInfo(modelId: string): LimitAlarm | undefined {
  const model = modelsOf('codex').find(({ id }) => id === modelId);
  // A model that is not in the list, or has no limitId, counts against the default group.
  const limitId = (model && 'limitId' in model && model.limitId) || DEFAULT_GROUP;
  const group = codexLimitGroups(answer).find((candidate) => candidate.limitId === limitId);
  if (!group) return undefined;
  const closed = closedBanners('codex');
  const alarms = (['primary', 'secondary'] as const).flatMap((position) => alarmOf(group, position) ?? []);
  // What is used up comes first, then the higher share. With 85 % in primary and 100 % in
  // secondary the secondary is shown, and once that is closed, the primary.
  return alarms
    .filter(({ position, sub }) => closed[position] !== sub)
    .sort(
      (a, b) => Number(b.level === 'bad') - Number(a.level === 'bad') || b.usedPercent - a.usedPercent,
    )[0];
}

function alarmOf(group: CodexLimitGroup, windowPosition: WindowPosition): LimitAlarm | undefined {
  const win = group[windowPosition];
  const usedPercent = win?.usedPercent;
  if (!win || typeof usedPercent !== 'number' || !Number.isFinite(usedPercent)) return undefined;
  const { level } = codexLimitLevel(usedPercent);
  const resetsAtSec = codexResetsAtSec(win);
  // A limit whose end is unknown never counts as over.
  const isOver = resetsAtSec !== undefined && resetsAtSec * 1000 <= Date.now();
  if (level === 'ok' || isOver) return undefined;
  // The step goes into sub and decides when a closed warning returns. Closed at 85 %, it stays
  // away at 89 % and is back at 92 %, where the step has become bad; closed there, it stays away
  // at 100 % too.
  const step = level === 'bad' ? 'bad' : limitUsedLevel(usedPercent);
  return {
    position: group.limitId === DEFAULT_GROUP ? windowPosition : `${group.limitId}:${windowPosition}`,
    windowPosition,
    group,
    win,
    level,
    sub: `${step}:${resetsAtSec ?? 0}`,
    resetsAtSec,
    usedPercent,
  };
}

function textOf({ group, win, windowPosition, usedPercent }: LimitAlarm): string {
  const text = codexLimitBannerText(win, windowPosition, usedPercent);
  return group.limitId === DEFAULT_GROUP ? text : `${codexLimitGroupTitle(group)} · ${text}`;
}
