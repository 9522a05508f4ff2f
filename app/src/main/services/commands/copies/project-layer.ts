// A private folder over the whole project: the command sees everything at its own path, and writes only here.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { orElse } from '../../../core/attempt.ts';
import { disksIn } from '../../../core/mounts.ts';
import { isWithin } from '../../../core/safe/index.ts';
import { chmodSync, mkdirSync, statSync } from '../../../core/safe/patient-fs.ts';
import { ownTemp, removeFolder } from '../../evidence/runs/native-run-check.ts';
import type { ProjectView } from '../sandbox/job-types.ts';
import { fitsOlderOverlay } from '../worker/project-mounts.ts';
import { writtenLine } from '../written-line.ts';
import { gitView } from './git-view.ts';
import { hiddenNames } from './hidden-names.ts';
import { collectLayer } from './layer-changes.ts';
import { linkedData } from './linked-data.ts';
import { lookThrough } from './look-through.ts';
import { goneSign, hide, showAs } from './masks.ts';
import { type AskedProject, type OpenProject, shownPlaces } from './open-project.ts';

type Road = ProjectView['road'];

let usable: Promise<Road> | undefined;

function makeLayer(
  project: string,
  road: Road,
  asked?: AskedProject,
): ProjectView & { readonly folder: string } {
  const folder = ownTemp('command-copy');
  const [masks, changes, work] = ['masks', 'changes', 'work'].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ];
  for (const made of [masks, changes, work]) mkdirSync(made);
  return {
    ...{ folder, project, road, masks, changes, work },
    folders: asked ? shownPlaces(asked.places) : [],
    readOnly: asked
      ? [...gitView(project, folder), ...linkedData(project, asked.denied, folder), ...(asked.blanks ?? [])]
      : [],
    home: asked?.places.homeAt ?? '/',
  };
}

/** By trying it: whether a name vanishes, and a change lands where it should. */
async function works(road: Road): Promise<boolean> {
  const project = ownTemp('command-copy');
  writeFileSync(join(project, 'hidden'), '');
  const { folder, ...view } = makeLayer(project, road);
  try {
    hide(await goneSign(), view.masks, project, new Set(['hidden']));
    await lookThrough(view, ['/bin/sh', '-c', 'test ! -e hidden && echo 1 >made']);
    return statSync(join(view.changes, 'made')).size > 0;
  } catch {
    return false;
  } finally {
    await Promise.all([project, folder].map(removeFolder));
  }
}

/** The best first. A copy can always be made. */
export async function usableRoads(): Promise<Road[]> {
  const layers = ['OVERLAY', 'OLDER_OVERLAY'] as const;
  const working = await Promise.all(layers.map(works));
  return [...layers.filter((_, index) => working[index]), 'COPY'];
}

/** By itself the workspace finds out once for each start. */
export function useRoad(road: Road | Promise<Road>): Promise<Road> {
  usable = Promise.resolve(road);
  return usable;
}

const bestRoad = (): Promise<Road> => usable ?? useRoad(usableRoads().then(([best = 'COPY']) => best));

/** A file of another owner can't be changed in a layer. */
const isOwn = (project: string): boolean => {
  const { uid, gid } = statSync(project);
  return uid === process.getuid?.() && gid === process.getgid?.();
};

/** Null where no layer can be mounted over this project. */
export async function openLayer(asked: AskedProject): Promise<OpenProject | null> {
  const {
    root,
    command,
    denied,
    alive,
    places,
    named = [],
    attached = [],
    keepsIgnored,
    isOnlyCheck,
    ownPrograms,
    isOwnFile,
  } = asked;
  const road = await bestRoad();
  // The system mounts no layer over a project that holds another disk.
  if (road === 'COPY' || !isOwn(root) || disksIn(root).length > 0) return null;
  const { folder, ...view } = makeLayer(root, road, asked);
  const dispose = () => {
    // The kernel leaves its own folder closed to everyone.
    orElse(() => chmodSync(join(view.work, 'work'), 0o700), undefined);
    return removeFolder(folder);
  };
  if (road === 'OLDER_OVERLAY' && !fitsOlderOverlay(view)) {
    await dispose();
    return null;
  }
  const started = join(folder, 'started');
  const line = writtenLine(command);
  const sign = await goneSign();
  let hidden: ReadonlySet<string> = new Set();
  const writable = [view.changes, ...shownPlaces(places).map(({ from }) => from)];
  return {
    input: command,
    places: writable,
    readOnly: [],
    policy: {
      view,
      readRoots: [root, ...writable],
      writeRoots: writable,
      scratchRoot: places.tmp,
      denyPaths: denied.filter((path) => !isWithin(path, root)),
    },
    begin() {
      hidden = new Set(hiddenNames(root, denied));
      hide(sign, view.masks, root, hidden);
      showAs(root, view.changes);
      writeFileSync(started, '');
    },
    hidden: () => hidden,
    collect: () =>
      collectLayer(
        { view, started, hidden, named, attached, keepsIgnored, isOnlyCheck, ownPrograms, isOwnFile, line },
        alive,
      ),
    async removeOutput(dropped) {
      for (const name of dropped) await removeFolder(join(view.changes, name));
    },
    dispose,
  };
}
