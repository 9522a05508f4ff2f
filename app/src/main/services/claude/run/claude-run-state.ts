import type { TurnError } from '../../../../shared/turn-events.ts';
import { awakeLimit } from '../../../core/awake-limit.ts';
import { makeStreamRedactor, type StreamRedactor } from '../../../core/safe/index.ts';
import type { ReadMap } from '../../evidence/reads/agent-read-map.ts';
import { type ClaudeReadTracker, createClaudeReadTracker } from '../../evidence/reads/read-receipts.ts';
import { stepsOf, type TurnSteps } from '../../evidence/turn/turn-steps.ts';
import { readMapOf } from '../../evidence/turn/watched-turn.ts';
import type { TaskMcpHost } from '../../tasks/tools/task-mcp-host.ts';
import type { ClaudeCore, LaunchedClaude, OwnServers, RunLogin } from '../claude-core.ts';
import type { ClaudeEvent, ClaudeProc, ClaudeTurnPayload, ClaudeWin, Frame, Relay } from '../claude-types.ts';
import type { Spent } from '../stream/claude-usage-ctx.ts';

export interface SubAgent {
  readonly agentId: string;
  readonly label: string;
  status: 'running' | 'done' | 'failed' | 'stopped';
  model: string;
  /** When its last proof of life was sent. */
  beatAt: number;
}

/** How the turn goes on in a new process, decided when this one failed. */
export interface NextRun {
  readonly payload: ClaudeTurnPayload;
  readonly forceNoResume: boolean;
  readonly attempt: number;
  readonly delayMs: number;
  /** The error card, should the turn not go on after all. */
  readonly failure: TurnError;
}

/** One run of a turn: one child process, from its start until it has closed. */
export interface ClaudeRun {
  readonly core: ClaudeCore;
  readonly event: ClaudeEvent;
  readonly payload: ClaudeTurnPayload;
  readonly id: string;
  readonly iid: string;
  readonly win: ClaudeWin;
  readonly proc: ClaudeProc;
  readonly forceNoResume: boolean;
  /** Quiet retries of the turn so far. */
  readonly attempt: number;
  readonly usedResume: boolean;
  readonly usedReplayFlag: boolean;
  readonly login: RunLogin | undefined;
  readonly ownServers: OwnServers | undefined;
  readonly redactor: StreamRedactor;
  readonly guards: Set<NodeJS.Timeout>;
  /** Open tool calls: a long command is silent for good reason. */
  readonly openToolIds: Set<string>;
  /** What the turn has tried and read, its earlier runs included. */
  readonly steps: TurnSteps;
  readonly readMap: ReadMap;
  readonly reads: ClaudeReadTracker;
  /** Calls of the workspace's own tools: their answers say how they ended. */
  readonly appToolIds: Set<string>;
  /** Calls for a screenshot: the answer shows their pictures. */
  readonly shotToolIds: Set<string>;
  /** Questions of the program without an answer; aborted when it takes one back. */
  readonly questions: Map<string, AbortController>;
  /** Subjects of tasks that the agent is adding to its list, by tool call. */
  readonly newTasks: Map<string, string>;

  /** The turn's task tools; they end with this run. */
  task: TaskMcpHost | undefined;
  /** The terminal is decided. */
  finished: boolean;
  failure?: string;
  /** A compaction's terminal, until the process has closed. */
  lastWord: (() => void) | undefined;
  next: NextRun | undefined;
  /** The watchdog ended the process after too long a silence. */
  idleTimeout: boolean;
  /** The answer had no end, and the program was killed for it. */
  endless: boolean;
  /** A clean final answer was delivered. */
  clean: boolean;
  /** The process has closed. */
  closed: boolean;
  /** The result that becomes the terminal, unless the agent speaks again. */
  result: Frame | undefined;
  /** How much of the shown text has been judged. */
  judgedTo: number;
  /** The second message that the agent took up last: the doors have a word of its own for the answer to it. */
  takenUp: string | undefined;
  /** What it has said since its last step answers such a message, or was over before the agent took one. */
  answersJoined: boolean;
  /** The arguments of a command that goes on while the agent answers the person. The same call takes it up again. */
  goingOn: string | undefined;
  sessionId: string;
  gotText: boolean;
  hadTool: boolean;
  openThink: boolean;
  /** The message whose words have come piece by piece. */
  streamedId: unknown;
  /** Every text sent as `delta`, in order: exactly what the person reads. */
  shown: string;
  /** Where in it a step began. */
  readonly stepsAt: number[];
  /** Where an answer ended after which the agent took further steps. */
  readonly answersAt: number[];
  /** The same before it was masked, as far as this run wrote it. */
  said: string;
  /** Where in it each block of the streamed message begins. */
  blockStarts: number[];
  /** Where the message begins that the program gave up; its next one replaces it. */
  abandonedFrom: number | undefined;
  stderr: string;
  stdinFull: boolean;
  /** While above 0 the idle watchdog rests: a person or a tool of ours is at work. */
  permHold: number;
  /** What all answers of the turn have cost. */
  spent: Spent | undefined;
  lastUsage: Frame | undefined;
  lastModel: string;
  /** What the program said of a compaction. */
  compacted: { ok: boolean; postTokens?: number; error?: string } | undefined;

  /** By the uuid of their frames, in the order they were written. */
  readonly relays: Map<string, Relay>;
  relayBytes: number;
  relayHold: { readonly since: number; timer: NodeJS.Timeout; readonly then: () => void } | undefined;
  noAckLogged: boolean;

  /** By task id. */
  readonly subAgents: Map<string, SubAgent>;
  /** Task ids by the tool call that started them. */
  readonly subAgentCalls: Map<string, string>;
  /** Running background work by the id of its report; true for a sub-agent. */
  readonly background: Map<string, boolean>;
  /** The same, ended: the main agent has yet to hear of it. */
  readonly reports: Map<string, boolean>;
  reportTimer: NodeJS.Timeout | undefined;
  subWait:
    | { cap: NodeJS.Timeout | undefined; readonly tick: NodeJS.Timeout; readonly then: () => void }
    | undefined;
  /** How often the end of the turn looked for sub-agents since one of them last said something. */
  quietLooks: number;
  /** The one push of this turn is spent. */
  subAgentContinued: boolean;
  subSpawns: number;
  subCapNoted: boolean;
  /** Answers to starts of sub-agents, by label. */
  readonly subPermissions: Map<string, { readonly toolUseId: string; readonly denied: boolean }[]>;
}

type Start = Pick<ClaudeRun, 'core' | 'event' | 'payload' | 'win' | 'proc' | 'forceNoResume' | 'attempt'> & {
  readonly launched: LaunchedClaude;
};

/** A run that continues a turn begins with what the turn has shown and done. */
export function newRun({ launched, ...start }: Start): ClaudeRun {
  const { payload, win } = start;
  const { shown = '', stepsAt = [], gotText = false, hadTool = false, spent } = payload.soFar ?? {};
  return {
    ...start,
    id: payload.id,
    iid: win.instanceId,
    usedResume: launched.usedResume,
    usedReplayFlag: launched.usedReplayFlag,
    login: launched.login,
    ownServers: launched.ownServers,
    redactor: makeStreamRedactor(),
    guards: new Set(),
    openToolIds: new Set(),
    steps: stepsOf(win),
    readMap: readMapOf(win),
    reads: createClaudeReadTracker(readMapOf(win), launched.cwd ?? ''),
    appToolIds: new Set(),
    shotToolIds: new Set(),
    questions: new Map(),
    newTasks: new Map(),
    task: undefined,
    finished: false,
    lastWord: undefined,
    next: undefined,
    idleTimeout: false,
    endless: false,
    clean: false,
    closed: false,
    result: undefined,
    judgedTo: 0,
    takenUp: undefined,
    answersJoined: false,
    goingOn: undefined,
    sessionId: '',
    gotText,
    hadTool,
    openThink: false,
    streamedId: undefined,
    shown,
    stepsAt: [...stepsAt],
    answersAt: [],
    said: '',
    blockStarts: [],
    abandonedFrom: undefined,
    stderr: '',
    stdinFull: false,
    permHold: 0,
    spent,
    lastUsage: undefined,
    lastModel: '',
    compacted: undefined,
    relays: new Map(payload.soFar?.joined.map((relay) => [relay.steerId, relay])),
    relayBytes: 0,
    relayHold: undefined,
    noAckLogged: false,
    subAgents: new Map(),
    subAgentCalls: new Map(),
    background: new Map(),
    reports: new Map(),
    reportTimer: undefined,
    subWait: undefined,
    quietLooks: 0,
    subAgentContinued: false,
    subSpawns: 0,
    subCapNoted: false,
    subPermissions: new Map(),
  };
}

export const isCurrent = (run: ClaudeRun): boolean => run.win.proc === run.proc;

/** Nothing more of this run belongs into the answer: it has ended, or another run takes the turn over. */
export const isOver = (run: ClaudeRun): boolean => run.finished || run.next !== undefined;

/** The person ended the turn. */
export const isStopped = ({ proc }: ClaudeRun): boolean => proc.stoppedByUser || proc.steer;

/** A safety timer that goes with the process. */
export function armGuard(run: ClaudeRun, delayMs: number, act: () => void): void {
  const timer = awakeLimit(() => {
    run.guards.delete(timer);
    act();
  }, delayMs);
  timer.unref();
  run.guards.add(timer);
}
