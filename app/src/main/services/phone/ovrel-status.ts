// What the desktop tells the phone about itself: limits and agents, gathered on the side and handed out as last known.
import { type ClaudeUsageAnswer, claudeLimitWindows } from '../../../shared/claude-limits.ts';
import { type CodexLimitsAnswer, codexResetsAtSec } from '../../../shared/codex-limits.ts';
import { orElse } from '../../core/attempt.ts';
import { AGENT_IDS, isOneOf } from './ovrel-remote-protocol.ts';

interface LimitRow {
  readonly agent: 'claude' | 'codex';
  readonly kind: string;
  readonly model?: string;
  readonly left: number;
  /** In whole seconds since the epoch. */
  readonly resetsAt: number | null;
}

interface BoardRecord {
  readonly limits: readonly LimitRow[];
  readonly agents: readonly { readonly id: string; readonly connected: boolean; readonly busy: boolean }[];
}

export interface EnginePorts {
  claudeUsage(): Promise<ClaudeUsageAnswer | null>;
  codexLimits(): Promise<CodexLimitsAnswer | null>;
  claudeConnected(): boolean | Promise<boolean>;
  codexConnected(): Promise<boolean>;
  gptConnected(): Promise<boolean>;
  /** A yes or no: the key itself never comes here. */
  keyConnected(id: string): boolean;
  busyAgents(): readonly string[];
  /** The workspace's agents, in the order of its own list. */
  agentIds(): readonly string[];
}

interface BoardDeps extends EnginePorts {
  readonly timeoutMs?: number;
  now?(): number;
}

const ASK_TIMEOUT_MS = 2500;
const FRESH_MS = 30_000;

export function createBoard(deps: BoardDeps) {
  const { timeoutMs = ASK_TIMEOUT_MS, now = Date.now } = deps;
  let record: BoardRecord = { limits: [], agents: [] };
  /** Who is at work costs no question, and may have changed since. */
  function told(): BoardRecord {
    const busy = deps.busyAgents();
    return { ...record, agents: record.agents.map((agent) => ({ ...agent, busy: busy.includes(agent.id) })) };
  }
  let takenAt = 0;
  let underWay: Promise<BoardRecord> | undefined;

  /** Silence, refusal and failure are one outcome: this engine said nothing now. */
  function ask<Answer>(call: () => Answer | Promise<Answer>): Promise<Answer | null> {
    return new Promise((resolve) => {
      const timer = setTimeout(resolve, timeoutMs, null).unref();
      void (async () => call())()
        .then(resolve, () => resolve(null))
        .finally(() => clearTimeout(timer));
    });
  }

  async function agentRow(): Promise<BoardRecord['agents']> {
    const signedIn = new Map<string, boolean>();
    for (const id of ['claude', 'codex', 'gpt'] as const)
      signedIn.set(id, (await ask(deps[`${id}Connected`])) === true);
    return orElse(deps.agentIds, [])
      .filter((id) => isOneOf(AGENT_IDS, id))
      .map((id) => ({ id, connected: signedIn.get(id) ?? deps.keyConnected(id), busy: false }));
  }

  async function collect(): Promise<void> {
    const at = now();
    const [claude, codex, agents] = await Promise.all([
      ask(deps.claudeUsage),
      ask(deps.codexLimits),
      agentRow(),
    ]);
    // An engine's silence is no used-up limit: its former bars stay.
    const kept = record.limits.filter(({ agent }) => !{ claude, codex }[agent]);
    record = { limits: [...claudeWindows(claude), ...codexWindows(codex, at), ...kept], agents };
    takenAt = now();
  }

  return {
    last: told,

    /** Never rejects. One collection serves everybody who asks meanwhile. */
    refresh(): Promise<BoardRecord> {
      if (takenAt !== 0 && now() - takenAt < FRESH_MS) return Promise.resolve(told());
      const end = () => {
        underWay = undefined;
        return told();
      };
      underWay ??= collect().then(end, end);
      return underWay;
    },
  };
}

const claudeWindows = (answer: ClaudeUsageAnswer | null): LimitRow[] =>
  claudeLimitWindows(answer).map(({ kind, model, left, resetsAt = '' }) => {
    const ms = Date.parse(resetsAt);
    return { agent: 'claude', kind, model, left, resetsAt: ms > 0 ? Math.floor(ms / 1000) : null };
  });

const codexWindows = (answer: CodexLimitsAnswer | null, nowMs: number): LimitRow[] =>
  (['primary', 'secondary'] as const).flatMap((kind) => {
    const window = answer?.[kind];
    if (!Number.isFinite(window?.usedPercent)) return [];
    const left = Math.min(100, Math.max(0, Math.round(100 - Number(window?.usedPercent))));
    return [{ agent: 'codex', kind, left, resetsAt: codexResetsAtSec(window, nowMs) ?? null }];
  });
