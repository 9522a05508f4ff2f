import type { LevelId } from '../../../../shared/channels/access.ts';
import type { CodexTurnEvent, SubAgentStatus } from '../../../../shared/turn-events.ts';
import type { StreamRedactor } from '../../../core/safe/index.ts';
import type { PageHandle } from '../../../core/shell-types.ts';
import type { UserSource } from '../../tasks/contract/task-source.ts';
import type { TurnTools } from '../../tasks/tools/turn-tools.ts';
import type { CodexRole, TurnPolicy } from './codex-policy.ts';

export type { CodexRole };

export interface MessageStream {
  /** All that the server sent of the message. */
  raw: string;
  /** The part the person has seen. */
  shown: string;
  /** How many signs of the window's answer that is. */
  sent: number;
  /** The turn's answer until this message began. */
  readonly answerBefore: string;
  readonly earlierBefore: readonly string[];
  /** The connection broke in the middle of it: the model writes it anew. */
  isLost: boolean;
  readonly filter: StreamRedactor;
}

interface SubAgent {
  status: SubAgentStatus;
  readonly label: string;
  beatAt: number;
}

/** A thread that asks the workspace, and the turn that the server has on it. */
export interface CallTurn {
  readonly threadId: string;
  readonly turnId: string;
  readonly finished: boolean;
  /** The calls that have ended. */
  readonly toolDone: Set<string>;
}

/** An answer that the doors hold: the agent writes another one in its place. */
export interface HeldAnswer {
  readonly word: string;
  /** Tells the doors whether the word went out. */
  readonly told: (wentOut: boolean) => void;
  isHeard: boolean;
  /** Its text, from when the agent goes on: it comes back if no other answer takes its place. */
  takenBack?: string;
}

/** A second message on its way into the running turn. */
export interface Steer {
  readonly text: string;
  readonly instanceId: string;
  readonly steerId: string;
  readonly images: readonly string[];
  readonly userSource?: UserSource | undefined;
}

/** One running turn of a Codex or GPT-subscription window. */
export interface CodexTurn extends CallTurn {
  /** The app's own turn id: the queue's, or the window's for the GPT subscription. */
  readonly ourId: string;
  /** Empty until the server names the turn. */
  turnId: string;
  readonly wc: PageHandle;
  readonly acct: string;
  readonly ag: CodexRole;
  /** Empty for the server's default. */
  readonly model: string;
  readonly level: LevelId;
  readonly autonomous: boolean;
  /** The rights the turn began with; a second message under others waits for a turn of its own. */
  readonly startMode: TurnPolicy;
  /** The column that gets the turn's questions; empty when nobody can be asked. */
  readonly instanceId: string;
  readonly userText: string | undefined;
  readonly userSource: unknown;
  /** The turn's task tools; none without a message from the queue or without a project. */
  task?: TurnTools | undefined;
  /** The name under which the server reaches them. */
  taskServer?: string;
  readonly rec: { readonly chatId: string; readonly qid: string };

  /** Open questions to the person and running task tools: meanwhile silence is no fault. */
  permHold: number;
  idleTimer: NodeJS.Timeout | undefined;
  finished: boolean;

  stopAsked: boolean;
  /** The turn's window or column is gone. */
  stopNoWaiter: boolean;
  stopTimer: NodeJS.Timeout | undefined;
  stopUnconfirmed: boolean;
  /** A stop came before the server named the turn. */
  pendingInterrupt: boolean;

  steerInflight: number;
  steersCancelled: boolean;
  /** Second messages the server took, in that order; text that follows answers them. */
  readonly relayAcked: { readonly steerId: string; readonly text: string; answered: boolean }[];
  /** The second message that the agent took up last: the doors have a word of its own for the answer to it. */
  takenUp?: string;
  held?: HeldAnswer | undefined;
  /** Of the answer to it: the agent still owes it, has just said that it will look, or has just given it. */
  reply?: 'due' | 'promised' | 'given' | undefined;
  /** The steps that ran when the agent took that message up. */
  runningThen?: readonly string[];
  /** The newest message is marked as the answer. The turn may still go on. */
  hasAnswered?: boolean;
  pendingSteers: Steer[];
  pendingSteersBytes: number;

  /** The shown text of the latest message: the turn's answer. */
  finalMsgText: string;
  /** The shown text of the messages before it. */
  earlier: readonly string[];
  /** The latest message that is complete, unless one of the person stands below it. */
  latest?: MessageStream | undefined;
  readonly msgStreams: Map<string, MessageStream>;
  readonly msgSeen: Set<string>;
  /** The person's tool servers that stand under the answer as missing. */
  readonly missingServers: Set<string>;

  readonly toolStarted: Set<string>;
  /** The calls that the workspace works on. The agent may end one itself. */
  readonly taskCalls: Map<string, AbortController>;
  readonly subAgents: Map<string, SubAgent>;
  /** The sub-agents' own turns on the server, by their threads. */
  readonly subTurns: Map<string, CallTurn>;
  readonly thinkParts: Map<string, string[]>;
  thinkTitle: string;
}

type Given =
  | 'ourId'
  | 'threadId'
  | 'wc'
  | 'acct'
  | 'ag'
  | 'model'
  | 'level'
  | 'autonomous'
  | 'startMode'
  | 'instanceId'
  | 'userText'
  | 'userSource'
  | 'rec';

export const createTurn = (given: Pick<CodexTurn, Given>): CodexTurn => ({
  ...given,
  turnId: '',
  permHold: 0,
  idleTimer: undefined,
  finished: false,
  stopAsked: false,
  stopNoWaiter: false,
  stopTimer: undefined,
  stopUnconfirmed: false,
  pendingInterrupt: false,
  steerInflight: 0,
  steersCancelled: false,
  relayAcked: [],
  pendingSteers: [],
  pendingSteersBytes: 0,
  finalMsgText: '',
  earlier: [],
  msgStreams: new Map(),
  msgSeen: new Set(),
  missingServers: new Set(),
  toolStarted: new Set(),
  taskCalls: new Map(),
  toolDone: new Set(),
  subAgents: new Map(),
  subTurns: new Map(),
  thinkParts: new Map(),
  thinkTitle: '',
});

/** False when the window is gone: the turn goes on without it. */
export function sendTo(wc: PageHandle, data: object): boolean {
  try {
    if (wc.isDestroyed()) return false;
    wc.send('codex:stream', data);
    return true;
  } catch {
    return false;
  }
}

/** The person has stopped the turn, whether or not the server knows of it yet. */
export const isStopWanted = ({ stopAsked, pendingInterrupt }: CodexTurn): boolean =>
  stopAsked || pendingInterrupt;

export const send = (turn: CodexTurn, event: CodexTurnEvent): boolean =>
  sendTo(turn.wc, { id: turn.ourId, ...event });
