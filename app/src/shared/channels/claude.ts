import type { ClaudeStreamData } from '../claude-stream.ts';
import { event, now, send } from './contract.ts';

export interface ClaudeModelRow {
  readonly id: string;
  readonly name: string;
  /** Dictionary keys: what the model is good at, and its limits. */
  readonly ru: string;
  readonly lim: string;
  readonly contextWindow: number;
}

export const claudeBridge = {
  onClaudeStream: event<[data: ClaudeStreamData]>('claude:stream'),
  claudeModels: now<[], readonly ClaudeModelRow[]>('claude:models'),
  stopClaude: send<[request: { instanceId: string }]>('claude:stop'),
};
