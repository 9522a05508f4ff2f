import models from '../../../../data/claude-models.json' with { type: 'json' };

export interface ClaudeModel {
  readonly id: string;
  readonly name: string;
  /** Dictionary keys of the model's one-line description and of its limits. */
  readonly ru: string;
  readonly lim: string;
  readonly contextWindow: number;
}

export const CLAUDE_MODELS: readonly ClaudeModel[] = models;
