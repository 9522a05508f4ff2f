import { isAbsolute } from 'node:path';
import type { StepOutcome } from '../../../../shared/claude-stream.ts';
import { isRecord, listOf, recordOf, textOf } from '../../../../shared/values.ts';
import type { Frame } from '../server/codex-frames.ts';

const BY_STATUS: Readonly<Record<string, StepOutcome>> = {
  completed: 'SUCCEEDED',
  failed: 'FAILED',
  declined: 'DECLINED',
};

/** What the server's own word for an item's end proves. */
export const outcomeOf = ({ status }: Frame): StepOutcome =>
  (Object.hasOwn(BY_STATUS, textOf(status)) && BY_STATUS[textOf(status)]) || 'UNKNOWN';

/** Without an exact exit code a command proved nothing. */
export function commandOutcome(item: Frame): StepOutcome {
  if (item.type !== 'commandExecution') return 'UNKNOWN';
  if (item.status !== 'completed') return outcomeOf(item);
  if (!Number.isInteger(item.exitCode)) return 'UNKNOWN';
  return item.exitCode === 0 ? 'SUCCEEDED' : 'FAILED';
}

export const fileChangeOutcome = (item: Frame): StepOutcome =>
  item.type === 'fileChange' ? outcomeOf(item) : 'UNKNOWN';

/** A call as the turn's step memory keeps it. */
interface TraceStep {
  readonly name: string;
  /** What tells one call from another. */
  readonly argsJson: string;
  readonly target: string | null;
  /** Every file that a patch touches. */
  readonly keys?: readonly string[];
}

const kindOf = ({ kind }: Frame): string => textOf(isRecord(kind) ? kind.type : kind).toLowerCase();

export function fileChangeStep(item: Frame): TraceStep {
  const changes = listOf(item.changes).map(recordOf);
  const kinds = changes.map(kindOf);
  const kind = ['update', 'add'].find((word) => kinds.includes(word)) ?? 'other';
  const bodies = changes.map((change) => [
    textOf(change.path),
    change.diff ?? change.unified_diff ?? change.content ?? null,
  ]);
  const keys = changes.map(({ path }) => textOf(path)).filter((path) => isAbsolute(path));
  return { name: `fileChange:${kind}`, argsJson: JSON.stringify(bodies), target: keys[0] ?? null, keys };
}

export function itemStep(item: Frame): TraceStep | null {
  if (item.type === 'fileChange') return fileChangeStep(item);
  if (item.type !== 'mcpToolCall') return null;
  const args = isRecord(item.arguments) ? item.arguments : null;
  const target = Object.values(args ?? {})
    .flat()
    .find((value) => typeof value === 'string' && isAbsolute(value));
  return {
    name: mcpCallName(textOf(item.server), textOf(item.tool)),
    argsJson: JSON.stringify(args),
    target: textOf(target) || null,
  };
}

export const mcpCallName = (server: string, tool: string): string => `mcp__${server}__${tool}`;
