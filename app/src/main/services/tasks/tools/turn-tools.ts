// An engine's handle on the task of one turn: the tools that it offers, the calls, and what the doors read.
import { basename } from 'node:path';
import type { UndoneChange } from '../../../../control-core/truthfulness/undone-change-claims.ts';
import { isRecord, recordOf } from '../../../../shared/values.ts';
import { attempt, orElse } from '../../../core/attempt.ts';
import { inputOnDisk } from '../../../core/disk-names.ts';
import { isExistingFile } from '../../../core/look-up.ts';
import { isSilent, isThere } from '../../../core/safe/index.ts';
import { removeShown, showTemporary } from '../../../core/shown-temp.ts';
import { looksIn } from '../../actions/chat-looks.ts';
import { fileAccessForTurn } from '../../actions/controlled-file-actions.ts';
import { type CommandCapability, commandAccessForTurn } from '../../commands/controlled-command-access.ts';
import type { ReadMap } from '../../evidence/reads/agent-read-map.ts';
import { noteToolCommandOutput } from '../../evidence/reads/read-receipts.ts';
import { keepSeen, recallSeen } from '../../evidence/reads/seen-earlier.ts';
import { noteTurnEnd, takenBackWords } from '../../evidence/reads/taken-back.ts';
import type { TurnSteps } from '../../evidence/turn/turn-steps.ts';
import { settleProjects } from '../../files/index.ts';
import { takeBeside } from '../../permissions/permissions.ts';
import {
  type ActionKind,
  fail,
  frozen,
  hash,
  taskCodeOf,
  type UserSource,
} from '../contract/task-contract.ts';
import type { TaskTurnBinding, TurnAddress } from '../session/session-types.ts';
import { autonomyActive } from '../session/task-autonomy.ts';
import type { TaskSession } from '../session/task-session.ts';
import {
  captureTaskStatus,
  reportCapturedTaskStatus,
  type StatusSend,
  type StatusToken,
} from '../session/task-status.ts';
import { createCommandWaits } from './command-waits.ts';
import { messageJoins } from './message-joins.ts';
import { executeTaskTool, type SpecialistLibrary, type TaskToolResult } from './task-tools.ts';
import { refusal, withAdvice } from './tool-advice.ts';
import {
  allowsTaskTool,
  FILES_RULE,
  isSpecialistTool,
  isTaskTool,
  specs,
  TOOL_WORDS,
  type ToolCapabilities,
} from './tool-catalog.ts';
import { createTurnAsides } from './turn-asides.ts';

/** For Claude and Codex. */
const MAX_CALLS = 64;

/** Fixed for the turn by its access level. */
export interface TurnBinding extends TurnAddress {
  readonly fileRead: boolean;
  readonly fileTools: boolean;
  readonly commandTools: boolean;
  readonly commandNetwork: boolean;
  /** For an engine whose turn has a ceiling of its own. */
  readonly callLimit?: number;
  /** The agent has a shell of its own beside the workspace's command. */
  readonly nativeShell?: boolean;
  /** Whether the answer to a command is short enough to be handed on whole. Left out, each is. */
  reachesModel?(result: object): boolean;
}

interface TurnLifecycle {
  isAlive(): boolean;
  /** A running call is no silence of the agent. Holds may nest. */
  suspendIdle(): void;
  resumeIdle(): void;
  /** Shows the person something at once, also after a stop. */
  readonly tell?: StatusSend;
  readonly readMap?: ReadMap | undefined;
  /**
   * The conversation with which the agent's program goes on, under the name by which the next turn finds it. A chat model has
   * none: it gets only the words of earlier turns.
   */
  conversation?(): string;
  readonly turnSteps?: TurnSteps | undefined;
}

export interface TurnToolsDeps {
  openSession(binding: TaskTurnBinding): TaskSession;
  /** Begins with the turn, so that the memory is read by the time of the first call. */
  readMemory?(): Promise<void>;
  readonly specialists?: SpecialistLibrary | undefined;
  /** What went with the messages of a chat. */
  attachedFiles(agent: string, chatId: string): readonly string[];
}

const hasStarted = (result: TaskToolResult): boolean => recordOf(result).started === true;

export type TurnTools = ReturnType<typeof createTurnTools>;

export function createTurnTools(
  binding: TurnBinding,
  { openSession, readMemory, specialists, attachedFiles }: TurnToolsDeps,
) {
  const { engineId, permissionAgent, projectRef, userSource, wc, instanceId, fileRead, fileTools } = binding;
  const { callLimit = MAX_CALLS } = binding;
  const memoryRead = readMemory?.();
  const calls = new Map<string, { readonly fingerprint: string; readonly result: Promise<TaskToolResult> }>();
  const waits = permissionAgent === 'claude' ? createCommandWaits() : undefined;
  let lifecycle: TurnLifecycle | undefined;
  let opened: TaskSession | undefined;
  let isEnded = false;
  let answer = '';
  const undoneFiles = () => lifecycle?.readMap?.ownChanges().undone() ?? [];
  const asides = createTurnAsides({
    session: () => opened,
    tell: (event) => lifecycle?.tell?.(event) === true,
    undoneFiles,
  });

  const hasWindow = () => Boolean(wc) && !wc?.isDestroyed();
  const isAlive = () => !isEnded && lifecycle?.isAlive() === true && hasWindow();
  /** The session, opened at its first need; null once the turn is over. */
  const live = () => (isAlive() ? session() : null);
  const intentState = () => live()?.intentState() ?? null;
  const attemptFacts = (
    kind: ActionKind,
    input: unknown,
    scope?: { targets?: readonly string[] | undefined },
  ) => live()?.actions.attemptFacts(kind, input, scope) ?? null;
  const access = { permissionAgent, principal: engineId, wc, instanceId, readTaskIntent: intentState };
  const mayCommand = fileTools && binding.commandTools;
  /** By the project in which they run. */
  const commandAccess = new Map<string, CommandCapability>();
  commands();

  function session(): TaskSession {
    const readMap = lifecycle?.readMap;
    opened ??= openSession({
      ...binding,
      isAlive,
      commandAccess: commands(),
      commandsIn: commands,
      noteOutput,
      fileAccess:
        readMap &&
        fileAccessForTurn({
          ...{
            ...access,
            readMap,
            looks: looksIn(userSource.conversationRef, engineId, projectRef),
          },
          canWrite: () => fileTools && isAlive(),
        }),
      readAccess: { canRead: () => fileRead },
      notePublished: (paths) => lifecycle?.turnSteps?.notePublished(paths),
      work: lifecycle?.turnSteps?.work,
      messageIsTask: true,
    });
    return opened;
  }

  /** While the project's disk is away there are none. It may come back in mid-turn. */
  function commands(project = projectRef) {
    const access = commandAccess.get(project) ?? prepareCommands(project);
    if (access) commandAccess.set(project, access);
    return access;
  }

  /** Without it every other tool stays. */
  function prepareCommands(project: string) {
    if (!mayCommand) return undefined;
    try {
      return commandAccessForTurn({
        ...{ ...access, projectRef: project, userSource, isAlive },
        first: commandAccess.get(projectRef),
        nativeShell: binding.nativeShell === true,
        fullAccess: binding.commandNetwork,
        canExecute: isAlive,
        attachedFiles: () => attachedFiles(engineId, userSource.conversationRef),
        readAttemptFacts: (input) => attemptFacts('COMMAND', { operation: 'command', input }),
        noteAnswer() {
          live()?.actions.noteSignal({ fact: true });
          lifecycle?.turnSteps?.noteFact();
        },
      });
    } catch {
      return undefined;
    }
  }

  /** A plan that was confirmed before the person changed the mode still has to be accepted. */
  const isPlanned = () => orElse(() => opened?.isPlanned() === true, false);
  const capabilities = (): ToolCapabilities => ({
    fileEdit: fileTools,
    fileRead,
    commandExecute: commands()?.available() === true,
    messageTask: fileTools && autonomyActive(engineId) && !isPlanned(),
    specialists: specialists?.available() === true,
  });

  /** Once before the command's changes are judged, and once more with what it has written. */
  function noteOutput(asked: unknown, result: object, rewritten?: ReadonlySet<string>): void {
    if (binding.reachesModel?.(result) !== false)
      noteToolCommandOutput(lifecycle?.readMap, asked, result, engineId, rewritten);
  }

  /** `key` names the call on its road: a repeat gets the first call's result, and has no second effect. */
  async function call(
    key: string,
    name: unknown,
    args: unknown,
    signal?: AbortSignal,
  ): Promise<TaskToolResult> {
    if (!isAlive()) return refusal('TASK_TURN_CLOSED');
    if (!isTaskTool(name)) return refusal('TASK_TOOL_UNKNOWN');
    if (!allowsTaskTool(name, capabilities()))
      return whyLost() ?? { ...refusal('TASK_TOOL_NOT_GRANTED'), word: notGrantedWord() };
    let asked: { name: string; args: unknown };
    try {
      asked = frozen({ name, args: isRecord(args) ? inputOnDisk(args) : args });
    } catch {
      return refusal('TASK_TOOL_ARGUMENTS');
    }
    const fingerprint = hash(asked);
    const earlier = calls.get(key);
    if (earlier)
      return earlier.fingerprint === fingerprint ? earlier.result : refusal('TASK_TOOL_CALL_CONFLICT');
    if (calls.size >= callLimit) return { ...refusal('TASK_TOOL_CALL_LIMIT'), word: TOOL_WORDS.callLimit };
    const result = new Promise(setImmediate).then(async () => {
      const start = () => run(name, asked.args, signal);
      if (name !== 'varnolt_command') return start();
      const made = await (waits?.call(fingerprint, start) ?? start());
      noteOutput(asked.args, made);
      return made;
    });
    calls.set(key, { fingerprint, result });
    return result;
  }

  /** A thread may remember tools of a turn in another mode. */
  const notGrantedWord = () =>
    capabilities().messageTask ? TOOL_WORDS.notInMessageTask : TOOL_WORDS.notGranted;

  const messages = messageJoins(() => opened?.reconcileSources());

  async function run(name: string, args: unknown, signal: AbortSignal | undefined): Promise<TaskToolResult> {
    await Promise.all([settleProjects(), memoryRead]);
    if (!isAlive() || signal?.aborted) return refusal('TASK_TURN_CLOSED');
    const lost = whyLost();
    if (lost) return lost;
    const answer = await messages.before(() => answerTo(name, args, signal));
    // Whoever met a dead disk on the way, or a renamed project, took that for a missing, changed or closed file.
    const result = (!answer.ok && !hasStarted(answer) && whyLost()) || answer;
    const more = [takeBeside(instanceId), goneWords()].filter(Boolean);
    return more.length > 0 ? { ...result, word: [result.word, ...more].filter(Boolean).join('\n') } : result;
  }

  function whyLost(): TaskToolResult | undefined {
    const isGone = !isSilent(projectRef) && !isThere(projectRef);
    // The look itself may have met a disk that is dead.
    if (isSilent(projectRef)) return refusal('TASK_PROJECT_SILENT');
    return isGone ? refusal('TASK_PROJECT_GONE') : undefined;
  }

  const goneWords = () => takenBackWords(lifecycle?.readMap?.ownChanges());

  async function answerTo(
    name: string,
    args: unknown,
    signal: AbortSignal | undefined,
  ): Promise<TaskToolResult> {
    // Nobody is asked to accept what they have just taken back.
    const lost = name === 'varnolt_task_accept' && goneWords();
    if (lost) return { ...refusal('TASK_ACCEPTANCE_STALE'), word: `No card was shown. ${lost}` };
    lifecycle?.suspendIdle();
    try {
      const result = await executeTaskTool(
        isSpecialistTool(name) ? null : session(),
        name,
        args,
        signal,
        specialists,
      );
      const files = asides.tellOpenElsewhere();
      return withAdvice(
        result,
        opened ? orElse(intentState, null) : null,
        capabilities().messageTask === true,
        { alikeFiles: orElse(() => opened?.takeAlike(), []), openElsewhere: files ? [files] : [] },
      );
    } catch (error) {
      return refusal(taskCodeOf(error) ?? 'TASK_OPERATION_UNAVAILABLE');
    } finally {
      lifecycle?.resumeIdle();
      asides.tellReplaced();
    }
  }

  /** No new call or action begins. */
  function end(): void {
    if (!isEnded) asides.tellLost();
    isEnded = true;
  }

  return {
    ...{ isAlive, call, capabilities, intentState, attemptFacts },
    setLifecycle(running: TurnLifecycle): void {
      lifecycle = running;
      running.turnSteps?.standIn(projectRef);
      const conversation = running.conversation?.();
      if (conversation && running.readMap) recallSeen(conversation, running.readMap);
    },
    /** By the turn's rights alone: some agents keep the tools of their start, and the disk may be away just then. */
    specs: () => (isAlive() ? specs({ ...capabilities(), commandExecute: mayCommand }) : []),
    /** The recorder of a session that is already open: results of what it began are taken after a stop too. */
    recorder: () => opened?.actions ?? null,
    openRecorder: () => live()?.actions ?? null,
    completionState: () => live()?.completionState() ?? null,
    taskChangeCount: () => live()?.taskChangeCount() ?? null,
    undoneChanges: (): UndoneChange[] => [
      ...(opened?.undoneChanges() ?? []),
      ...undoneFiles()
        .filter(isThere)
        .map((path) => ({
          ...{ file: basename(path), words: [], isLastOfMany: false },
          isBack: true as const,
        })),
    ],
    /** The door holds the change also while the task memory is closed. */
    noteTry(deed: 'created' | 'changed' | 'moved' | 'deleted', path: string): void {
      attempt('[tasks] try not noted', () => live()?.noteTry(deed, path));
    },
    isChangeSettled: () => live()?.isChangeSettled() === true,
    /**
     * For the agent's own reading tools: a copy of what the turn's commands have left at this path of their /tmp. A file
     * that is open to the chat by itself, such as one of a project there, left only an empty place for its mount.
     */
    showTemporary(path: string, isOpen: (path: string) => boolean): string | undefined {
      const tmp = isAlive() ? commandAccess.get(projectRef)?.places.tmp() : undefined;
      if (!tmp || (isExistingFile(path) && isOpen(path))) return undefined;
      return showTemporary(userSource.conversationRef, tmp, path);
    },
    /** A sub-agent knows only what its prompt says. */
    childInput(input: Readonly<Record<string, unknown>>) {
      const child = live()?.childInput(input) ?? null;
      return child && fileTools ? { ...child, prompt: `${child.prompt}\n\n${FILES_RULE}` } : child;
    },
    mutationFacts: (target: string) => live()?.mutationFacts(target) ?? null,
    askQuestion: (input: unknown) => (live() ?? fail('TASK_TURN_CLOSED')).askQuestion(input),

    /** For the roads of the agent's own tools. It never fails: without a task the door holds the step. */
    async ensureMessageTask(): Promise<void> {
      await memoryRead;
      try {
        if (fileTools) await live()?.ensureMessageTask();
      } catch {}
    },

    /** A message that it refuses begins a turn of its own: where the project's folder is by then, for one. */
    prepareSource(attemptRef: string, message: UserSource | undefined): void {
      if (!isThere(projectRef)) fail('TASK_PROJECT_GONE');
      if (message) (live() ?? fail('TASK_TURN_CLOSED')).prepareSource(attemptRef, message);
      waits?.noteMessage();
      for (const access of commandAccess.values()) access.noteMessage();
    },
    reconcileSources: () => isAlive() && messages.join(),
    noteText(text: string): void {
      answer = text;
      if (isAlive()) attempt('[tasks] text not noted', () => opened?.actions.noteSignal({ text }));
    },

    /** Opens no session just to decorate an answer, unless it is the end of work on a task. */
    captureStatus: () =>
      isAlive() ? captureTaskStatus(binding.hasActed ? orElse(session, undefined) : opened) : null,
    reportStatus: (
      token: StatusToken | null,
      requestId: string,
      send: StatusSend,
      isCurrent: () => boolean,
    ): void => {
      const isAnswering = () => !isEnded && isCurrent() && hasWindow();
      reportCapturedTaskStatus(token, {
        session: opened,
        providerId: engineId,
        requestId,
        send,
        isAlive: isAnswering,
      });
      if (isAnswering()) asides.tellAtEnd(answer, send);
    },

    /** The turn's cards close, too. */
    stop(): void {
      end();
      opened?.stop();
    },
    close(): void {
      end();
      opened?.close();
      for (const { places } of commandAccess.values()) places.close();
      removeShown(userSource.conversationRef);
      const { conversationRef, text } = userSource;
      noteTurnEnd(conversationRef, lifecycle?.readMap?.ownChanges(), asides.unmade, text);
      const conversation = lifecycle?.conversation?.();
      if (conversation && lifecycle?.readMap) keepSeen(conversation, lifecycle.readMap);
    },
  };
}
