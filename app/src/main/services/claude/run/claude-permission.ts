/*
 * Answers the program when it asks whether a tool may run. `answerToolQuestion` registers the
 * request and builds the question, `judge` gets a verdict at once or by promise, `settled` checks
 * it against the present state of the run, and `reply` writes it. `run.questions` holds the open
 * requests; an entry goes with the answer or with the withdrawal, whichever comes first, and this
 * keeps a request from being answered twice.
 */
import { messageOf } from '../../../../shared/errors.ts';
import { recordOf } from '../../../../shared/values.ts';
import { inputOnDisk } from '../../../core/disk-names.ts';
import { agent, t } from '../../../core/i18n.ts';
import { log, warn } from '../../../core/log.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import type { ToolQuestion, ToolVerdict } from '../claude-core.ts';
import type { Frame } from '../claude-types.ts';
import { PERM_SAFE_TOOLS } from '../launch/claude-launch-args.ts';
import { shellFolder } from '../launch/claude-settings-file.ts';
import { buildUserFrame, contentOf } from '../launch/claude-user-frame.ts';
import { beginCall, inProject, inTemporary } from '../stream/claude-evidence.ts';
import { rememberSubPermission, subAgentLabel } from '../stream/claude-sub-agents.ts';
import { clearIdle, noteLife } from './claude-idle.ts';
import { wordsOf } from './claude-retry.ts';
import { send, writeFrame } from './claude-run-io.ts';
import { type ClaudeRun, isOver, isStopped } from './claude-run-state.ts';

const SUBAGENT_TURN_MAX = 12;

const isSubAgentStart = ({ tool }: ToolQuestion) => tool === 'Agent' || tool === 'Task';
/** A program that is being stopped may still ask. */
const takesNoStep = (run: ClaudeRun) => isOver(run) || isStopped(run);
const deny = (message: string): ToolVerdict => ({ behavior: 'deny', message });

/** Every question of the program gets exactly one answer; one that can't be judged gets no. */
export function answerToolQuestion(run: ClaudeRun, frame: Frame): void {
  const requestId = String(frame.request_id);
  const { tool_name, tool_use_id, input, decision_reason } = recordOf(frame.request);
  const withdrawn = new AbortController();
  // Must stand before the judging: `reply` writes nothing for an id that is not found here.
  run.questions.set(requestId, withdrawn);
  const tool = String(tool_name);
  const toolUseId = String(tool_use_id ?? '');
  beginCall(run, toolUseId, tool, input);
  const cwd = shellFolder(decision_reason);
  const given = recordOf(input);
  // The gate judges the input with its final paths, and the same object goes back to the program
  // if the step is allowed.
  const onDisk = inputOnDisk(inTemporary(run, tool, inProject(run, tool, given)), cwd);
  const question: ToolQuestion = {
    requestId,
    toolUseId,
    tool,
    input: onDisk,
    cwd,
    callArgs: run.steps.callById(toolUseId)?.callArgs ?? JSON.stringify(given),
    steps: run.steps,
    readMap: run.readMap,
    userText: wordsOf(run.payload),
    chatId: run.payload.opts.chatId ?? '',
    level: run.proc.windowLevel,
    // A function, not a value: a card may be open for long, and the run can end meanwhile.
    isLive: () => !takesNoStep(run),
    handToAgent: (word) => !takesNoStep(run) && writeFrame(run, buildUserFrame(contentOf([word]))),
    instanceId: run.iid,
    wc: run.event.sender,
    withdrawn: withdrawn.signal,
    task: run.task,
  };
  const answer = (verdict: ToolVerdict) => {
    const final = settled(run, question, verdict);
    // Compared by identity: if no step before made a new object, the program keeps its own input.
    // In the next line `final` is spread last, so an `updatedInput` of the verdict itself wins.
    const isRenamed = final.behavior === 'allow' && onDisk !== given;
    reply(run, question, isRenamed ? { updatedInput: onDisk, ...final } : final);
  };
  // Also reached when `answer` throws. If the question was answered by then, the second `reply`
  // finds no entry and writes nothing.
  const failed = (error: unknown) => {
    const reason = redactSecrets(messageOf(error));
    warn(`[claude] action check failed, refusing the CLI request, window ${run.iid}: ${reason}`);
    run.steps.hold(toolUseId);
    reply(run, question, deny(agent('main.control.stepCheckFailed')));
  };
  try {
    const verdict = judge(run, question);
    if (!(verdict instanceof Promise)) {
      answer(verdict);
      return;
    }
    // A person who decides is no silence of the agent.
    run.permHold += 1;
    // The raised count only keeps `noteLife` from arming a new timer; the one that runs already
    // has to be stopped here.
    clearIdle(run);
    void verdict
      .then(answer)
      .catch(failed)
      .finally(() => {
        // A count, since several cards can be open: with two, the first decision leaves 1 and the
        // timer stays off until the second.
        run.permHold -= 1;
        noteLife(run);
      });
  } catch (error) {
    failed(error);
  }
}

function judge(run: ClaudeRun, question: ToolQuestion): ToolVerdict | Promise<ToolVerdict> {
  // The agent's own check-list touches no file; the gate's pattern catches it too.
  if (PERM_SAFE_TOOLS.has(question.tool)) return { behavior: 'allow' };
  if (takesNoStep(run)) return deny(agent('main.claude.turnOver'));
  // Spares the person a card for a start that can't be taken. The count itself rises only in
  // `settled`.
  if (isSubAgentStart(question) && run.subSpawns >= SUBAGENT_TURN_MAX) return refuseSubAgent(run);
  return run.core.ports.judgeTool(question);
}

/** A late answer to a question that the program took back is not written. */
function reply(run: ClaudeRun, { requestId, toolUseId }: ToolQuestion, verdict: ToolVerdict): void {
  if (!run.questions.delete(requestId)) return;
  // The program closes a refused call as an error; it is no failed attempt.
  if (verdict.behavior === 'deny') run.steps.decline(toolUseId);
  // A refusal is cut down to these two fields, so `byPerson` does not reach the program.
  const response =
    verdict.behavior === 'allow' ? verdict : { behavior: verdict.behavior, message: verdict.message };
  writeFrame(run, {
    type: 'control_response',
    response: { subtype: 'success', request_id: requestId, response },
  });
}

export function withdrawQuestion({ questions }: ClaudeRun, requestId: string): void {
  // A promise that a listener resolves here is handled only after the entry below is deleted, so
  // its verdict is not written.
  questions.get(requestId)?.abort();
  questions.delete(requestId);
}

/** The verdict as it holds now: while a card was open, the turn may have ended or other starts have filled it. */
function settled(run: ClaudeRun, question: ToolQuestion, verdict: ToolVerdict): ToolVerdict {
  const { toolUseId } = question;
  const allowed = verdict.behavior === 'allow';
  if (allowed && takesNoStep(run)) return deny(agent('main.claude.turnOver'));
  if (!isSubAgentStart(question)) return verdict;
  // With 11 starts counted and two cards open, both have passed `judge`; the first allowed makes
  // 12, and the second is refused here.
  if (allowed && run.subSpawns >= SUBAGENT_TURN_MAX) return refuseSubAgent(run);
  if (allowed) run.subSpawns += 1;
  // Only a person's no is remembered as denied, not one of the gate.
  const denied = !allowed && verdict.byPerson === true;
  rememberSubPermission(run, subAgentLabel(question.input), { toolUseId, denied });
  return verdict;
}

function refuseSubAgent(run: ClaudeRun): ToolVerdict {
  // The person is told once in a run; the log and the agent hear of each refusal.
  if (!run.subCapNoted) send(run, { type: 'note', text: t('main.claude.subCapNote') });
  run.subCapNoted = true;
  log(`[claude] sub-agents of one turn: the limit of ${SUBAGENT_TURN_MAX} is reached, window ${run.iid}`);
  return deny(agent('main.claude.subCapDeny', { n: SUBAGENT_TURN_MAX }));
}
