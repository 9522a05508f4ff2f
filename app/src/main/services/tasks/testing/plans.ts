/*
 * Builds the sources, requirements and plans that tests give to the task memory, complete by
 * default. What a test passes as `more` is spread last and replaces a field whole: `planOf({
 * requirements: [] })` has no R1 left. The default requirements cite `FIRST`, so the default plan
 * fits a task that was created from it.
 */
import type { Requirement, TaskPlan, TaskSource } from '../contract/task-contract.ts';

export const sourceOf = (name: string, more: Partial<TaskSource> = {}): TaskSource => ({
  sourceId: `user:${name}`,
  engineId: 'claude',
  messageRef: name,
  text: `Message ${name}`,
  attachmentRefs: [],
  relation: 'NOTE',
  ...more,
});

export const FIRST = sourceOf('m1', { relation: 'INITIAL', text: 'Give the page a new title' });

export const requirementOf = (id: string, more: Partial<Requirement> = {}): Requirement => ({
  id,
  text: `Requirement ${id}`,
  sourceRefs: [FIRST.sourceId],
  acceptance: `Criterion ${id}`,
  checkRefs: [],
  needsAcceptance: true,
  ...more,
});

export const planOf = (more: Partial<TaskPlan> = {}): TaskPlan => ({
  objective: 'A new title',
  requirements: [requirementOf('R1')],
  scope: { operations: ['edit_file'], targets: ['index.html'], exclusions: [], maxToolCalls: null },
  impact: [
    { target: 'index.html', owner: 'the page', requirementIds: ['R1'], relatedTargets: [], checks: [] },
  ],
  ...more,
});

/** The code with which a call refuses; "passed" when it doesn't. */
export function refusalOf(call: () => unknown): string {
  // Only a synchronous throw is caught; a call that returns a rejected promise would count as
  // passed.
  try {
    call();
    return 'passed';
  } catch (error) {
    return (error as { code: string }).code;
  }
}
