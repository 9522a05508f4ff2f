import { recordOf } from '../../../../shared/values.ts';
import { awakeLimit } from '../../../core/awake-limit.ts';
import { t } from '../../../core/i18n.ts';
import type { Frame } from '../claude-types.ts';
import { buildUserFrame, ORIGIN_APP_CONTINUE } from '../launch/claude-user-frame.ts';
import { hasLiveSubAgents, liveSubAgents, stopLiveSubAgents } from '../stream/claude-sub-agents.ts';
import { armIdle, CLAUDE_TOOL_IDLE_MS, clearIdle } from './claude-idle.ts';
import { send, writeFrame } from './claude-run-io.ts';
import { type ClaudeRun, isOver } from './claude-run-state.ts';

const SUBWAIT_SILENT_MS = 180_000;
const SUBWAIT_TICK_MS = 60_000;
/** The program takes up a report by itself, within milliseconds; after this long it won't. */
const REPORT_WAIT_MS = 5_000;

/** Without an open command a living sub-agent says something within seconds. */
const silenceCapMs = (openTools: number): number => (openTools > 0 ? CLAUDE_TOOL_IDLE_MS : SUBWAIT_SILENT_MS);

/** True while a result must wait: sub-agents still work, or the main agent has yet to hear what they found. */
export function holdForSubAgents(run: ClaudeRun, then: () => void): boolean {
  if (hasLiveSubAgents(run)) {
    if (!run.subAgentContinued) {
      beginWait(run, then);
      return true;
    }
    stopLiveSubAgents(run, t('main.claude.subReasonCeiling'));
  }
  if (run.reports.size === 0) return false;
  awaitReport(run, then);
  return true;
}

function beginWait(run: ClaudeRun, then: () => void): void {
  endSubWait(run);
  const since = Date.now();
  // The wait has its own guard: the two never race.
  clearIdle(run);
  const tick = setInterval(() => {
    send(run, { type: 'subwait', waitedMs: Date.now() - since, live: liveSubAgents(run).length });
  }, SUBWAIT_TICK_MS);
  tick.unref();
  run.subWait = { cap: undefined, tick, then };
  armCap(run);
}

function armCap(run: ClaudeRun): void {
  const wait = run.subWait;
  if (!wait) return;
  clearTimeout(wait.cap);
  const ms = silenceCapMs(run.openToolIds.size);
  wait.cap = awakeLimit(() => {
    // A command opened since may take longer.
    if (silenceCapMs(run.openToolIds.size) > ms) {
      armCap(run);
      return;
    }
    endSubWait(run);
    stopLiveSubAgents(run, t('main.claude.subReasonSubagentSilent'));
    send(run, { type: 'note', text: t('main.claude.subWaitTimedOut') });
    wait.then();
  }, ms);
  wait.cap.unref();
}

/** After every sign of life of a sub-agent, its end included. */
export function noteSubLife(run: ClaudeRun): void {
  run.quietLooks = 0;
  const wait = run.subWait;
  if (!wait) return;
  if (hasLiveSubAgents(run)) {
    armCap(run);
    return;
  }
  endSubWait(run);
  send(run, { type: 'note', text: t('main.claude.subReportedContinue') });
  awaitReport(run, wait.then, true);
}

/** The program goes on by itself when a report comes in; only one that stays silent is pushed, once a turn. */
function awaitReport(run: ClaudeRun, then: () => void, hasWaited = false): void {
  clearTimeout(run.reportTimer);
  run.reportTimer = awakeLimit(() => {
    const hasFindings = hasWaited || [...run.reports.values()].includes(true);
    run.reports.clear();
    if (isOver(run) || (hasFindings && !run.subAgentContinued && push(run))) return;
    then();
  }, REPORT_WAIT_MS);
  run.reportTimer.unref();
}

function push(run: ClaudeRun): boolean {
  run.subAgentContinued = true;
  if (!writeFrame(run, buildUserFrame(t('main.claude.subContinuePush'), ORIGIN_APP_CONTINUE))) return false;
  if (run.permHold === 0) armIdle(run);
  return true;
}

/** An echo or a result that names a report: the main agent has heard of it. */
export function noteReportTaken({ reports }: ClaudeRun, frame: Frame): void {
  const { kind, runId } = recordOf(frame.origin);
  if (kind === 'task-notification') reports.delete(String(runId));
}

export function endSubWait(run: ClaudeRun): void {
  clearTimeout(run.reportTimer);
  clearTimeout(run.subWait?.cap);
  clearInterval(run.subWait?.tick);
  run.subWait = undefined;
}
