/*
 * Follows the sub-agents of a run from start to end and reports them to the window. Task notices
 * create and end the entries in run.subAgents, while frames with a parent are turned into feed
 * messages and double as signs of life. An entry leaves the running state once, and whichever of a
 * notice or stopLiveSubAgents comes first decides its end. Answers to permission questions are
 * remembered by label, so that a stopped task can be told apart from a refused one.
 */
import { recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { type Frame, writerOf } from '../claude-types.ts';
import { send } from '../run/claude-run-io.ts';
import type { ClaudeRun, SubAgent } from '../run/claude-run-state.ts';
import { shownOutcome, wasStopped } from './claude-evidence.ts';
import { subAgentMessages } from './claude-tool-labels.ts';

/**
 * The shortest time between two heartbeats of one sub-agent, in milliseconds.
 */
const BEAT_MS = 1_000;

/**
 * A status that is not listed, such as one for a task still at work, gives undefined, and noteTask
 * then ends nothing.
 */
const ENDS: Readonly<Record<string, 'done' | 'failed' | 'stopped'>> = {
  completed: 'done',
  failed: 'failed',
  killed: 'stopped',
  stopped: 'stopped',
};

export const liveSubAgents = ({ subAgents }: ClaudeRun): SubAgent[] =>
  [...subAgents.values()].filter(({ status }) => status === 'running');

export const hasLiveSubAgents = (run: ClaudeRun): boolean => liveSubAgents(run).length > 0;

/** The sub-agent a frame belongs to. Older programs named the task itself as the parent. */
const subAgentForParent = ({ subAgents, subAgentCalls }: ClaudeRun, parent: string): SubAgent | undefined =>
  subAgents.get(subAgentCalls.get(parent) ?? parent);

/** A sub-agent's steps and words go to the feed; nothing of them reaches the answer. */
export function showSubAgentFrame(run: ClaudeRun, frame: Frame): void {
  const parent = String(frame.parent_tool_use_id);
  const subAgent = subAgentForParent(run, parent);
  if (subAgent) {
    // The model starts as an empty text and the first name found stays; later frames don't change
    // it.
    subAgent.model ||= writerOf(frame) ?? '';
    beat(run, subAgent);
  }
  for (const message of subAgentMessages(frame, (block) => shownOutcome(run, block))) {
    // The key joins the parent with the tool id, as in ["p1","t1"], so equal ids under two parents
    // stay apart in openToolIds. A message without a tool id gets an empty key, which is never
    // added here.
    const call = 'toolId' in message && message.toolId ? JSON.stringify([parent, message.toolId]) : '';
    if (message.type === 'tool') run.hadTool = true;
    if (message.type === 'tool' && call) run.openToolIds.add(call);
    else run.openToolIds.delete(call);
    // This comes after the key was removed, so a stopped step is closed although its end isn't
    // sent.
    if (message.type === 'tool_done' && wasStopped(run, message)) continue;
    send(run, subAgent ? { ...message, agentId: subAgent.agentId } : message);
  }
}

function beat(run: ClaudeRun, subAgent: SubAgent): void {
  const now = Date.now();
  // With a last beat at 5000, a frame at 5900 is too early and one at 6000 sends. A new sub-agent
  // has beatAt 0, so its first frame gets through.
  if (subAgent.status !== 'running' || now - subAgent.beatAt < BEAT_MS) return;
  subAgent.beatAt = now;
  tell(run, subAgent, { heartbeat: true });
}

function tell(run: ClaudeRun, { agentId, status, label, model }: SubAgent, more: object = {}): void {
  const { iid: instanceId } = run;
  send(run, { type: 'subagent', agentId, status, label, instanceId, ...(model && { model }), ...more });
}

/** The program's notices of its background work. A shell command sends them too, but is no sub-agent. */
export function noteTask(run: ClaudeRun, frame: Frame): void {
  const taskId = textOf(frame.task_id);
  const callId = textOf(frame.tool_use_id);
  if (frame.subtype === 'task_started') {
    const isAgent = frame.task_type === 'local_agent';
    // Only an explicit false keeps a task out of the background list; a missing flag counts as
    // background. The stored value tells a sub-agent from a shell command.
    if (frame.is_backgrounded !== false) run.background.set(reportId(frame), isAgent);
    if (isAgent) begin(run, taskId, callId, frame);
    return;
  }
  // The status stands either on the frame itself or inside its patch.
  const status = ENDS[textOf(frame.status ?? recordOf(frame.patch).status)];
  if (status) end(run, taskId, callId, status);
  // False means a shell command and undefined a task never noted as background, so the check below
  // must compare with undefined.
  const isAgent = run.background.get(reportId(frame));
  if (frame.subtype !== 'task_notification' || isAgent === undefined) return;
  // The entry moves from background to reports, so a second notification for the same id finds
  // nothing and adds no second report.
  run.background.delete(reportId(frame));
  run.reports.set(reportId(frame), isAgent);
}

const reportId = (frame: Frame): string => textOf(frame.run_id ?? frame.task_id);

function begin(run: ClaudeRun, taskId: string, callId: string, frame: Frame): void {
  const subAgent: SubAgent = {
    agentId: taskId,
    label: subAgentLabel(frame),
    status: 'running',
    model: '',
    beatAt: 0,
  };
  run.subAgents.set(taskId, subAgent);
  // A sub-agent's frames name the tool call as their parent; this map leads from there to the task
  // id.
  if (callId) run.subAgentCalls.set(callId, taskId);
  tell(run, subAgent);
}

/** The same text for the question about a start and for the running task: a refused start is known by it. */
export const subAgentLabel = ({ description, subagent_type }: Frame): string =>
  redactSecrets(textOf(description) || textOf(subagent_type));

function end(run: ClaudeRun, taskId: string, callId: string, status: 'done' | 'failed' | 'stopped'): void {
  const subAgent = run.subAgents.get(taskId);
  // A shell command has no entry here, and a sub-agent that has ended keeps its first end, so
  // repeated notices send nothing.
  if (subAgent?.status !== 'running') return;
  subAgent.status = status;
  const denied = status === 'stopped' && takeSubPermissionDenied(run, subAgent.label, callId);
  const reason = t(denied ? 'main.claude.subReasonDenied' : 'main.claude.subReasonAgent');
  tell(run, subAgent, status === 'stopped' ? { reason } : {});
}

export function stopLiveSubAgents(run: ClaudeRun, reason: string): void {
  for (const subAgent of liveSubAgents(run)) {
    // Set before telling, so the message carries the new status and a later notice finds nothing
    // left to end.
    subAgent.status = 'stopped';
    tell(run, subAgent, { reason });
  }
}

export function rememberSubPermission(
  run: ClaudeRun,
  label: string,
  outcome: { readonly toolUseId: string; readonly denied: boolean },
): void {
  // Starts can share a label, so each label holds a list in the order of the answers.
  run.subPermissions.set(label, [...(run.subPermissions.get(label) ?? []), outcome]);
}

/** Whether the person refused this start. The program shows a refused start as a task that was cancelled. */
function takeSubPermissionDenied({ subPermissions }: ClaudeRun, label: string, toolUseId: string): boolean {
  const outcomes = subPermissions.get(label) ?? [];
  // Without a call id the oldest answer under the label is taken. With an id that isn't found,
  // nothing may be: splice at -1 would remove the last answer, which belongs to another start.
  const at = toolUseId ? outcomes.findIndex((outcome) => outcome.toolUseId === toolUseId) : 0;
  // The splice shortens the stored list itself, so each answer is used for one start only.
  const [taken] = at < 0 ? [] : outcomes.splice(at, 1);
  if (outcomes.length === 0) subPermissions.delete(label);
  return taken?.denied ?? false;
}
