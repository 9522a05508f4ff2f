import models from '../../../../data/codex-models.json' with { type: 'json' };
import type { CodexModelRow } from '../../../shared/channels/engines.ts';
import { TOOL_OUTPUT_READ_LIMIT } from '../evidence/reads/read-receipts.ts';
import { isWindow, load, modelWindows, save } from './codex-ctx-window.ts';
import { codexHomeDir } from './engine-homes.ts';

const CODEX_PROVEN_CONTEXT_WINDOW_TOKENS = 272_000;
const NATIVE_AUTO_COMPACT_PCT = 50;

let observed: Map<string, number> | undefined;

/** The shipped models with the windows that this Codex and this account really allow. */
export function codexModelCatalog(): CodexModelRow[] {
  const limits = modelWindows(codexHomeDir());
  return (models as CodexModelRow[]).map((row) => {
    const limit = limits.get(row.id);
    return {
      ...row,
      contextWindow: Math.min(row.contextWindow, limit?.contextWindow ?? CODEX_PROVEN_CONTEXT_WINDOW_TOKENS),
      effectiveContextPercent: limit?.effectiveContextPercent ?? row.effectiveContextPercent,
    };
  });
}

/** The usable window in tokens: as measured, else as listed, else what every model has. */
export function codexContextWindow(model: string): number {
  const row = rowOf(model);
  const measured = observedWindows().get(windowKey(model, row));
  if (measured !== undefined) return measured;
  if (!row) return CODEX_PROVEN_CONTEXT_WINDOW_TOKENS;
  return Math.floor((row.contextWindow * row.effectiveContextPercent) / 100);
}

export const codexAutoCompactTokenLimit = (model: string): number =>
  Math.round((codexContextWindow(model) * NATIVE_AUTO_COMPACT_PCT) / 100);

/** Travels with every thread: in the shared file one model's threshold would hold for all. */
export function codexThreadConfig(model: string): Record<string, unknown> {
  const row = rowOf(model);
  return {
    ...(row ? { model_context_window: row.contextWindow } : {}),
    model_auto_compact_token_limit: codexAutoCompactTokenLimit(model),
    model_auto_compact_token_limit_scope: 'total',
    // By itself each model has a limit of its own, and nobody could tell what it really read. A token is four bytes.
    tool_output_token_limit: TOOL_OUTPUT_READ_LIMIT / 4,
    tools: { update_plan: { enabled: true } },
    // The account's plug-ins would reach every thread as foreign skills. With a goal the server would begin turn after
    // turn by itself, where nobody sees or can stop them. Only its description tells the model when a skill fits.
    // Pictures are shown by the workspace's own tool (`codex-picture-tool.ts`).
    features: {
      plugins: false,
      recommended_plugins: false,
      goals: false,
      omit_skill_descriptions: false,
      view_image: false,
    },
  };
}

/** Remembers a window that the engine reported for a turn of this model. */
export function noteCodexContextWindow(tokens: unknown, model = ''): void {
  const key = windowKey(model, rowOf(model));
  const windows = observedWindows();
  if (!isWindow(tokens) || windows.get(key) === tokens) return;
  windows.set(key, tokens);
  save(codexHomeDir(), key, tokens);
}

const rowOf = (model: string) => codexModelCatalog().find(({ id }) => id === model);

// With the listed window in the key, a measurement ends when the list changes.
const windowKey = (model: string, row: CodexModelRow | undefined) =>
  (row ? `${model}@${row.contextWindow}:${row.effectiveContextPercent}` : model).slice(0, 64);

function observedWindows(): Map<string, number> {
  observed ??= new Map(Object.entries(load(codexHomeDir())));
  return observed;
}
