// The forms in which the agent programs propose changes, read into one shape.
export * from './agent-change.ts';
export { claudeToolChange } from './claude-changes.ts';
export * from './codex-changes.ts';
export { diffDelta, patchedText } from './unified-diff.ts';
