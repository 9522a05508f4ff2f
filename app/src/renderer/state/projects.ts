// The person's project folders. This list is the one source of what the agents may work in.
import { recordOf, textOf } from '../../shared/values.ts';
import { readStoredList, writeStored } from '../base/stored.ts';
import { sundrel } from '../base/sundrel.ts';
import { calls } from './calls/index.ts';
import type { Chat } from './chats.ts';
import { knownInst } from './windows.ts';

export interface ProjectEntry {
  /** The project's key: chats refer to it, so it never changes. */
  readonly path: string;
  enabled: boolean;
  /** Absent when it is the folder's own name. */
  name?: string;
  icon?: string;
  color?: string;
  pinned?: true;
}

const PROJECTS_KEY = 'sundrel.projects';

/** In the person's order. Never replaced. */
export const projects: ProjectEntry[] = [];
/** The project that a window's next chat is born in, by instance id. */
export const birthProjects = new Map<string, string>();

type Listener = (changed?: string) => void;

const listeners = new Set<Listener>();

/**
 * Called when the main process has the enabled folders, when the list was drawn anew, and when files changed: then
 * with the one project that holds them.
 */
export const onProjectsChanged = (listener: Listener): void => void listeners.add(listener);

export function tellProjectsChanged(changed?: string): void {
  for (const listener of listeners) listener(changed);
}

export const projectBaseName = (path: string): string => path.split(/[/\\]/).findLast(Boolean) ?? path;

export const projectTitle = (project?: ProjectEntry): string =>
  project ? project.name || projectBaseName(project.path) : '';

export const projectAt = (path: string | undefined): ProjectEntry | undefined =>
  projects.find((project) => project.path === path);

/** The project that holds a file: of two that lie in each other the inner one. */
export const projectWith = (path: string): ProjectEntry | undefined =>
  projects
    .filter((project) => path.startsWith(`${project.path}/`))
    .sort((a, b) => b.path.length - a.path.length)[0];

/** A chat begun from the phone has only a working folder. */
export const chatProjectPath = (chat: Chat | null | undefined): string => chat?.project || chat?.cwd || '';

/** The project of the window's chat, or the one that its next chat is born in. */
export function projectOfWindow({
  dataset: { agent = '', instanceId = '' },
}: Pick<HTMLElement, 'dataset'>): ProjectEntry | undefined {
  return projectAt(chatProjectPath(knownInst(agent, instanceId)?.chat) || birthProjects.get(instanceId));
}

export const enabledPaths = (): string[] => projects.filter(({ enabled }) => enabled).map(({ path }) => path);

/** What is no project in the stored list is left out; only `true` gives access. */
export function loadProjectsList(): void {
  projects.length = 0;
  for (const stored of readStoredList(PROJECTS_KEY).map(recordOf)) {
    const path = textOf(stored.path);
    if (!path || projectAt(path)) continue;
    const project: ProjectEntry = { path, enabled: stored.enabled === true };
    for (const field of ['name', 'icon', 'color'] as const)
      if (textOf(stored[field])) project[field] = textOf(stored[field]);
    if (stored.pinned === true) project.pinned = true;
    projects.push(project);
  }
}

/** After every change of the list: stores it and hands the enabled folders to the main process. */
export async function saveProjectsList(): Promise<void> {
  writeStored(PROJECTS_KEY, JSON.stringify(projects));
  const all = projects.map(({ path }) => path);
  await sundrel()
    ?.setProjects?.(enabledPaths(), all)
    .catch(() => undefined);
  tellProjectsChanged();
}

/** Saves a changed list and draws it anew. */
export function changeProjects(): void {
  void saveProjectsList();
  calls.renderProjects();
}
