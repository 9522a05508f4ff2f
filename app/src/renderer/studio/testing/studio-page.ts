// A page with one chat that has a studio, and a main process that a test plays.
import { onTestFinished } from 'vitest';
import type { FsChange } from '../../../shared/channels/files.ts';
import { MEDIA_NAMES } from '../../../shared/media/names.ts';
import { kindOf } from '../../../shared/studio-docs.ts';
import { setCurrentLang } from '../../../shared/ui-lang.ts';
import { MEDIA_SECTIONS } from '../../media/media-state.ts';
import { startMedia } from '../../media/start.ts';
import { closePlanWindow, planStages } from '../../plan/plan-stage.ts';
import { openPage } from '../../send/fixture.ts';
import type { Chat } from '../../state/chats.ts';
import { projects } from '../../state/projects.ts';
import { cInst } from '../../state/windows.ts';
import { colOf } from '../../windows/lookups.ts';
import { startStudio } from '../start.ts';
import { allSteps } from '../studio-state.ts';

export const STUDIO = '/shop/Студия/Fair';

/**
 * `methods` is spread last into the calls of the main process, so a test's own `readFile`, say,
 * replaces the one here. They are put in place after startStudio and startMedia have run.
 */
export function openStudioPage(methods: object = {}) {
  localStorage.clear();
  // These steps live in a module and outlast a test, so they are emptied here.
  for (const steps of Object.values(allSteps)) steps.clear();
  localStorage.setItem('ui:lang', 'en');
  setCurrentLang('en');
  localStorage.setItem('varnolt.intro.seen3', JSON.stringify(MEDIA_SECTIONS));
  const { bridge } = openPage();
  startStudio();
  startMedia();
  // The list is taken when the test ends, so windows opened during it are closed, too.
  onTestFinished(() => planStages().forEach(closePlanWindow));
  // Changed in place, since other modules import this same array.
  projects.splice(0, projects.length, { path: '/shop', enabled: true } as (typeof projects)[number]);
  const chat = Object.assign(cInst('claude-1').chat as Chat, { project: '/shop', studio: STUDIO });
  const disk = new Map<string, { text: string; mtimeMs: number }>();
  const listeners = new Set<(change: FsChange) => void>();
  // A counter instead of a clock: 1 for a new file, then 2, 3 and so on, so two quick writes in a
  // row still differ. It returns the whole map, from which writeFile reads the new number.
  const put = (path: string, text: string) =>
    disk.set(path, { text, mtimeMs: (disk.get(path)?.mtimeMs ?? 0) + 1 });
  Object.assign(window.sundrel, {
    onFsChanged(listen: (change: FsChange) => void) {
      listeners.add(listen);
      return () => listeners.delete(listen);
    },
    mediaNames: () => MEDIA_NAMES,
    setPlanUnit() {},
    chatsBranched() {},
    studioList: async () => ({
      ok: true,
      docs: [...disk].map(([path, { mtimeMs }]) => ({
        path,
        mtimeMs,
        name: path.slice(STUDIO.length + 1),
        kind: kindOf(path),
      })),
    }),
    readFile: async (path: string) => ({
      ok: disk.has(path),
      kind: 'text',
      truncated: false,
      content: disk.get(path)?.text,
      mtimeMs: disk.get(path)?.mtimeMs,
    }),
    async writeFile(path: string, text: string, expected?: number) {
      // Without `expected` the write goes through. Otherwise it must equal the present number:
      // after two writes that is 2, so a save that expects 1 is a conflict and leaves the text
      // alone. A missing file conflicts with any number.
      if (expected !== undefined && disk.get(path)?.mtimeMs !== expected)
        return { ok: false, conflict: true };
      return { ok: true, mtimeMs: put(path, text).get(path)?.mtimeMs };
    },
    ...methods,
  });
  return {
    ...{ bridge, chat, listeners, col: colOf('claude') as HTMLElement },
    // Writing and removing here tells `listeners` nothing; a test that wants the change noticed
    // calls them itself.
    write: (name: string, text: string) => void put(`${STUDIO}/${name}`, text),
    remove: (name: string) => void disk.delete(`${STUDIO}/${name}`),
    read: (name: string) => disk.get(`${STUDIO}/${name}`)?.text,
  };
}

/**
 * Null when nothing matches, despite the type.
 */
export const one = <Found extends HTMLElement = HTMLElement>(selector: string) =>
  document.querySelector(selector) as Found;
export const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);

/** Presses the last button whose text begins so. */
export function press(text: string): void {
  const found = [...document.querySelectorAll('button')].findLast(({ textContent }) =>
    textContent?.startsWith(text),
  );
  if (!found) throw new Error(`No button "${text}"`);
  found.click();
}
