// The task memory's word about a turn, turned into what the doors and the throat need. Nothing here throws.
export * from './task-holds.ts';
export { type IntentReader, isCurrent, readIntent, type StepFields, type TaskIntent } from './task-intent.ts';
export * from './task-state-facts.ts';
export { testCageNode } from './test-cage-node.ts';
