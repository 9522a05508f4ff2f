// The road where no layer mounts: a copy of all that the project keeps. Linux shows it at the project's own path; on
// macOS the command works in the copy, and is told its paths as if it didn't.
import { constants, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { cp } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import { codeOf } from '../../../../shared/errors.ts';
import { isFolder } from '../../../core/look-up.ts';
import { disksIn } from '../../../core/mounts.ts';
import { isWithin } from '../../../core/safe/index.ts';
import { fail } from '../../../core/task-values.ts';
import { prepareRunCopy, type RunCopy } from '../../evidence/runs/native-run-check.ts';
import { gitView } from './git-view.ts';
import { hiddenNames } from './hidden-names.ts';
import { type AskedProject, type OpenProject, shownPlaces } from './open-project.ts';

const TOO_LARGE = {
  at: 'cwd',
  rule: 'The project is too large for a copy (20,000 kept files or 256 MiB). Finish the rest and give the user the command for their terminal, with a cd to its folder.',
};

export async function openCopiedProject(
  asked: AskedProject,
  platform: string = process.platform,
): Promise<OpenProject> {
  const { root, command, denied, alive } = asked;
  const hidden = new Set(hiddenNames(root, denied));
  const disks = disksShown(root, hidden);
  const inner = disks.map((path) => relative(root, path));
  const run = await prepareRunCopy(root, alive, new Set([...hidden, ...inner])).catch((error) => {
    throw codeOf(error) === 'TASK_WORKCOPY_LIMIT' ? fail(codeOf(error), TOO_LARGE) : error;
  });
  try {
    // A folder without kept files, such as a build folder, is still a place for a command.
    mkdirSync(join(run.copy, relative(root, command.cwd)), { recursive: true });
    const shown = platform === 'darwin' ? await moved(asked, run) : inPlace(asked, run, disks);
    return {
      ...shown,
      begin() {},
      hidden: () => hidden,
      async collect() {
        const found = await run.collect(asked.attached);
        // The cage makes the places in the copy at which it shows something else.
        const places = shown.policy.view?.readOnly.map(({ at }) => at) ?? [];
        const isPlace = (name: string) => places.some((place) => isWithin(place, join(root, name)));
        return { ...found, dropped: found.dropped.filter((name) => !isPlace(name)) };
      },
      async removeOutput() {},
      dispose: run.dispose,
    };
  } catch (error) {
    await run.dispose();
    throw error;
  }
}

type Shown = Pick<OpenProject, 'input' | 'movedTo' | 'places' | 'policy' | 'readOnly'>;

/** What hangs in the project on another disk may be too much for a copy. A command reads it where it is, unless something in it is closed. */
const disksShown = (root: string, hidden: ReadonlySet<string>): string[] =>
  disksIn(root).filter((disk) => {
    const closed = [...hidden].map((name) => join(root, name));
    return !closed.some((path) => isWithin(path, disk) || isWithin(disk, path));
  });

function inPlace(
  { root, command, denied, places, blanks = [] }: AskedProject,
  run: RunCopy,
  disks: readonly string[],
): Shown {
  const folders = shownPlaces(places);
  const writable = [run.copy, ...folders.map(({ from }) => from)];
  const asTheyAre = [...run.libraryFolders.map((name) => join(root, name)), ...disks];
  return {
    input: command,
    places: writable,
    readOnly: [],
    policy: {
      view: {
        ...{ project: root, road: 'COPY', masks: '', changes: run.copy, work: '' },
        folders,
        readOnly: [
          ...gitView(root, run.scratch),
          ...asTheyAre.map((path) => ({ from: path, at: path })),
          ...blanks,
        ],
        home: places.homeAt,
      },
      readRoots: [root, ...writable],
      writeRoots: writable,
      scratchRoot: places.tmp,
      denyPaths: denied.filter((path) => !isWithin(path, root)),
    },
  };
}

/** The history is a copy too, outside all that may be written; a file in the copy leads to it. */
async function copyHistory(root: string, run: RunCopy): Promise<string[]> {
  const source = join(root, '.git');
  if (!isFolder(source)) return [];
  const history = join(dirname(run.copy), 'git');
  await cp(source, history, { recursive: true, mode: constants.COPYFILE_FICLONE });
  for (const { from, at } of gitView(root, run.scratch))
    if (from !== at && isWithin(at, source))
      writeFileSync(join(history, relative(source, at)), readFileSync(from));
  writeFileSync(join(run.copy, '.git'), `gitdir: ${history}\n`);
  return [history];
}

async function moved({ root, command, denied, places }: AskedProject, run: RunCopy): Promise<Shown> {
  const writable = [run.copy, places.tmp];
  const readOnly = [...run.libraryRoots, ...(await copyHistory(root, run))];
  const there = (text: string) => text.replaceAll(root, run.copy);
  return {
    input: {
      executable: isWithin(command.executable, root) ? there(command.executable) : command.executable,
      argv: command.argv.map(there),
      cwd: join(run.copy, relative(root, command.cwd)),
    },
    movedTo: run.copy,
    places: writable,
    readOnly,
    policy: {
      readRoots: writable,
      writeRoots: writable,
      scratchRoot: places.tmp,
      denyPaths: [root, ...denied],
    },
  };
}
