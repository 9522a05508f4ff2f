import models from '../../../../data/claude-models.json' with { type: 'json' };
import type { ClaudeModelRow } from '../../../shared/channels/claude.ts';

export const CLAUDE_MODELS: readonly ClaudeModelRow[] = models;
