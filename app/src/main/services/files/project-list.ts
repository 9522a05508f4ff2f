// The person's list of projects, as the window sends it: which of them are open to the agents.
import { oneAtATime } from '../../../shared/one-at-a-time.ts';
import { listOf, textOf } from '../../../shared/values.ts';
import { lookAtFolder, onSilence } from '../../core/folder-looks.ts';
import { isFar } from '../../core/mounts.ts';
import { isSilent } from '../../core/safe/index.ts';
import { rememberProjects } from './places.ts';

/** A folder that was looked at a moment ago is not asked for again by the next step of the same work. */
const FRESH_MS = 1000;

export interface OpenRoot {
  readonly root: string;
  /** Its real path when it was opened: a folder that a link has replaced since is another one. */
  readonly real: string;
}

interface ProjectListDeps {
  /** Only folders that the person chose can be opened. `realOf` tells where a folder really lies. */
  gate(paths: readonly string[], all: readonly string[], realOf: (path: string) => string): readonly string[];
  getRoots(): readonly OpenRoot[];
  /** Folders whose disk doesn't answer are among them, and hidden until it does. */
  setRoots(roots: readonly OpenRoot[]): void;
  /** The list may have changed, and its disks have just answered: whoever follows it may look into the folders. */
  onLooked(): void;
  /** A folder has ceased to answer, or is back. */
  onSilence(folder: string): void;
}

const textsOf = (list: unknown): string[] => listOf(list).map(textOf).filter(Boolean);

export function createProjectList({ gate, getRoots, setRoots, ...deps }: ProjectListDeps) {
  const reals = new Map<string, string>();
  const realOf = (path: string) => reals.get(path) ?? path;
  let newest: Promise<void> = Promise.resolve();
  let lookedAt = 0;
  let wanted: readonly string[] = [];
  /** Those of them that were not there when the list came, as on a stick that was pulled out. */
  let away: readonly string[] = [];

  async function look(paths: readonly string[]): Promise<ReadonlySet<string>> {
    const found = await Promise.all(
      paths.map(async (path) => ({ path, real: await lookAtFolder(path), wasSilent: isSilent(path) })),
    );
    // One that came back while the others were looked at is there, and may be another folder by now.
    if (found.some(({ path, wasSilent }) => wasSilent && !isSilent(path))) return look(paths);
    for (const { path, real } of found) if (real) reals.set(path, real);
    return new Set(found.filter(({ real, wasSilent }) => real || wasSilent).map(({ path }) => path));
  }

  /** Lets go of a folder whose place another one has taken. */
  async function lookAgain(roots = getRoots()): Promise<void> {
    const found = await Promise.all(roots.map(async ({ root }) => [root, await lookAtFolder(root)] as const));
    const seen = new Map(found);
    const stay = getRoots().filter(({ root, real }) => (seen.get(root) ?? real) === real);
    if (stay.length === getRoots().length) return;
    setRoots(stay);
    deps.onLooked();
  }

  const refresh = oneAtATime(async () => {
    // Whoever hears of the change looks at every project that is left: the others of a dead share must be known too.
    // And one that answers again may have become another folder meanwhile.
    await lookAgain();
    deps.onLooked();
  });
  onSilence(async (folder) => {
    await refresh();
    deps.onSilence(folder);
  });

  /** What the person switches off is closed at once; what they switch on waits for its disk. */
  function set(given: unknown, givenAll: unknown): Promise<void> {
    const paths = textsOf(given);
    const all = textsOf(givenAll);
    wanted = paths;
    const stay = getRoots().filter(({ root }) => paths.includes(root));
    if (stay.length < getRoots().length) setRoots(stay);
    // A call that names only the open ones leaves the list as it is.
    if (givenAll) rememberProjects(all, realOf);
    const mine: Promise<void> = look([...new Set([...paths, ...all])]).then((there) => {
      // A newer list has overtaken this one.
      if (newest !== mine) return newest;
      if (givenAll) rememberProjects(all, realOf);
      const admitted = gate(paths, all, realOf);
      const returned = away.filter((path) => there.has(path));
      away = admitted.filter((path) => !there.has(path));
      const open = admitted.filter((path) => there.has(path));
      setRoots(open.map((root) => ({ root, real: realOf(root) })));
      deps.onLooked();
      returned.forEach(deps.onSilence);
    });
    newest = mine;
    return mine;
  }

  /** Opens what is there again, if it is still the folder that the person chose. */
  async function openReturned(): Promise<void> {
    const list = newest;
    const found = await Promise.all(away.map(lookAtFolder));
    if (found.some(Boolean) && newest === list) await set(wanted, undefined);
  }

  return {
    set,
    /** What the person has switched on and isn't there. */
    getAway: () => away,
    /**
     * Before work that goes through the open projects: what the person has just switched on is there, and one that
     * has ceased to answer is out of its way.
     */
    async settle(): Promise<void> {
      await newest.catch(() => undefined);
      const isFresh = Date.now() - lookedAt < FRESH_MS;
      // A network may have gone since.
      await lookAgain(isFresh ? getRoots().filter(({ real }) => isFar(real)) : undefined);
      if (isFresh) return;
      await openReturned();
      lookedAt = Date.now();
    },
  };
}
