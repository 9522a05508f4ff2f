import type { ClaudeModelRow } from '../../shared/channels/claude.ts';
import type { CodexModelRow } from '../../shared/channels/engines.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import type { ComposerConfig } from '../state/windows.ts';
import type { Complexity } from './effort-rules.ts';

type Engine = 'claude' | 'codex';

interface EffortRow {
  readonly id: string;
  readonly name: string;
  readonly ru: string;
  readonly lim: string;
}

// From weaker to stronger.
const STRENGTH: Readonly<Record<Engine, readonly string[]>> = {
  claude: ['claude-haiku-5-5', 'claude-sonnet-5-6', 'claude-opus-5-6', 'claude-fable-5-2'],
  codex: ['gpt-6.1-terra', 'gpt-6.1-sol', 'gpt-6.2-sol', 'gpt-6.3-astra'],
};

export const topModelOf = (engine: Engine): string => STRENGTH[engine].at(-1) ?? '';

export const DEFAULT_MODEL: Readonly<Record<Engine, string>> = {
  claude: 'claude-sonnet-5-6',
  codex: 'gpt-6.1-sol',
};

type ModelRow = ClaudeModelRow | CodexModelRow;

/** The engine's models with their texts in the interface language. */
export function modelsOf(engine: Engine): ModelRow[] {
  const bridge = sundrel();
  const rows: readonly ModelRow[] =
    (engine === 'claude' ? bridge?.claudeModels?.() : bridge?.codexModels?.()) ?? [];
  return rows.map((row) => ({ ...row, ru: t(row.ru), lim: t(row.lim) }));
}

/** Never the top model, which is the person's to choose, nor the weakest: a bare "yes" may start agreed work. */
export const autoModelFor = (complexity: Complexity, engine: Engine): string =>
  STRENGTH[engine].at(complexity === 'hard' ? -2 : 1) ?? DEFAULT_MODEL[engine];

/** The model the window works with: what it last chose itself, or the person's pick. */
export const workingModelId = (cfg: ComposerConfig, manual = cfg.model): string =>
  (cfg.autoModel && cfg.lastAutoModel) || manual || '';

/** The levels of thought that both engines know. */
export const efforts = (): EffortRow[] =>
  ['low', 'medium', 'high'].map((id) => ({
    id,
    name: t(`effort.name.${id}`),
    ru: t(`effort.about.${id}`),
    lim: t(`effort.limit.${id}`),
  }));

export const isEffort = (id: unknown): id is string => id === 'low' || id === 'medium' || id === 'high';
