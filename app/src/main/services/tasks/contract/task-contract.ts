// The shapes that the task memory stores, and the one rule by which they are measured.
export * from '../../../core/task-values.ts';
export type * from './action-types.ts';
export * from './task-findings-list.ts';
export * from './task-plan-types.ts';
export * from './task-records.ts';
export * from './task-source.ts';
