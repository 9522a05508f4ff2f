// How the tests of each open project ended that a turn ran last. Those that pass in one say nothing of another.
import { basename } from 'node:path';
import { projectOf } from './project-tasks.ts';
import type { TestRun } from './test-runs.ts';

const ended = new WeakMap<object, Map<string, boolean>>();

export function noteTests(turn: object, runs: readonly TestRun[], havePassed: boolean): void {
  const projects = ended.get(turn) ?? new Map<string, boolean>();
  ended.set(turn, projects);
  for (const { isTest, folder } of runs) {
    const project = isTest && folder ? projectOf(folder) : undefined;
    if (project) projects.set(project, havePassed);
  }
}

export interface TestedProjects {
  readonly passed: readonly string[];
  readonly failed: readonly string[];
}

/** By their names. */
export function testedProjects(turn: object): TestedProjects {
  const projects = [...(ended.get(turn) ?? [])];
  const endedSo = (wanted: boolean) =>
    projects.flatMap(([root, havePassed]) => (havePassed === wanted ? basename(root) : []));
  return { passed: endedSo(true), failed: endedSo(false) };
}
