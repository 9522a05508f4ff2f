import type { ModelChoice, PlaceInTurn } from '../../../shared/channels/outbox.ts';
import type { Hold, ModeNow, OutboxAgent, OutboxState, TurnSettings } from '../../../shared/outbox-events.ts';

export type { Hold, ModeNow, OutboxAgent, OutboxState, TurnSettings };

export interface ModeSnap extends ModeNow {
  /** The agent's permission mode: `ask`, `edits` or `auto`. */
  perm?: string;
}

export interface TextAttachment {
  kind: 'text';
  name: string;
  content: string;
  truncated: boolean;
  /** The file whose text this is, or that `content` only names. */
  path?: string;
}

/** `spool` and `vault` are file names; records of the first format hold absolute paths there. */
export interface ImageAttachment {
  kind: 'image';
  name: string;
  spool: string | null;
  ext: string;
  contentHash?: string;
  vault?: string;
}

export type Attachment = TextAttachment | ImageAttachment;

export interface ResendPrep {
  id: string;
  runId: string;
  modeSnap: ModeSnap;
  choice?: ModelChoice;
  news?: readonly string[];
}

/** What the journal's `put` line holds of a message. */
export interface JournaledRecord {
  v: number;
  qid: string;
  crid: string | null;
  runId: string;
  agent: OutboxAgent;
  chatId: string;
  project?: string;
  acct: string;
  seq: number;
  state: OutboxState;
  stateAt: number;
  hold: Hold | null;
  reason: string | null;
  text: string;
  quotes: string[];
  atts: Attachment[];
  extraProfiles: string[];
  settings: TurnSettings;
  brainSel: Record<string, unknown> | null;
  modeSnap: ModeSnap;
  view: { instanceId: string; place?: PlaceInTurn };
  attemptId: string | null;
  appTurnId: string | null;
}

export const RUNTIME_FLAGS = [
  'cancelPending',
  'pendComplete',
  'pendRequeue',
  'ansPending',
  'qSaved',
  'advanceRetryOn',
  'sweepOn',
  'restartResume',
  'brokeOff',
  'overtaken',
  'wakeRetried',
  'usedUp',
] as const;

export type RuntimeFlag = (typeof RUNTIME_FLAGS)[number];

/** One queued message. Only the record store assigns its fields. */
export interface OutboxRecord extends JournaledRecord, Partial<Record<RuntimeFlag, boolean>> {
  /** When the person wrote it, or last had it sent again. `stateAt` is when its state last changed. */
  orderedAt?: number;
  /** Told with a message from away, or since it was sent again. Its quotes stay as the person's chat has them. */
  news?: readonly string[];
  qOrphan?: boolean;
  qOrphanDisk?: boolean;
  pendPrep?: ResendPrep | null;
  resendOk?: boolean;
  sawSent?: boolean;
  retrySpins?: number;
  failure?: string | undefined;
}

export interface PutLine {
  t: 'put';
  at: number;
  rec: JournaledRecord;
}

export interface StLine {
  t: 'st';
  at: number;
  qid: string;
  s: OutboxState;
  attemptId?: string;
  appTurnId?: string;
  reason?: string | null;
  hold?: Hold | null;
  qOrphan?: boolean;
  resendOk?: boolean;
  resendPrep?: ResendPrep;
  resendSeal?: string;
  runId?: string;
  modeSnap?: ModeSnap;
}

/** What a caller adds to a transition. */
export type TransitionExtra = Omit<Partial<StLine>, 't' | 'at' | 'qid' | 's'>;
