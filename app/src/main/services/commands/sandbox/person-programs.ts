// The person's own programs, as their terminal finds them: what a command may read of them, and what they have to be
// told. A login is never among it: where one lies beside the programs, only the programs are shown.
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, delimiter, dirname, isAbsolute, join } from 'node:path';
import { orElse } from '../../../core/attempt.ts';
import { isExistingFile, isFolder, namesIn } from '../../../core/look-up.ts';
import { EXTRA_PATHS, isSecretFile, isWithin, isWithinAny, resolveSafe } from '../../../core/safe/index.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { isKeptCopy } from '../../edits/provider-edits.ts';
import { homeDenyPaths } from '../../engines/closed-places.ts';
import { isChatUploads, isUploadedFile } from '../../files/index.ts';
import { type CommandPolicy, SYSTEM_BIN, SYSTEM_READ_ROOTS } from './job-types.ts';
import { personVariable } from './person-shell.ts';

interface PersonPrograms {
  /** The search path by real folders, in the person's own order; the system's folders are among them. */
  readonly path: readonly string[];
  /** Files and folders outside the system's own, to be shown read-only at their own places. Some may not exist. */
  readonly readable: readonly string[];
  /** Where the tools find what is shown, also when a command's HOME is another folder. */
  readonly env: Readonly<Record<string, string>>;
}

interface Store {
  /** The tool's folder in the home, unless its variable names another. */
  readonly usual: string;
  readonly variable?: string;
  /** What a build reads of it. */
  readonly shown: readonly string[];
}

const STORES: readonly Store[] = [
  { usual: '.rustup', variable: 'RUSTUP_HOME', shown: [''] },
  { usual: '.cargo', variable: 'CARGO_HOME', shown: ['registry', 'git', 'config.toml'] },
  { usual: 'go', variable: 'GOPATH', shown: ['pkg'] },
  { usual: '.pyenv', variable: 'PYENV_ROOT', shown: [''] },
  { usual: '.local', variable: 'PYTHONUSERBASE', shown: ['lib'] },
  { usual: '.local/share/uv', shown: ['python'] },
  { usual: '.m2', shown: ['repository'] },
  // Which pnpm or yarn runs is the project's choice: without these each would be fetched anew.
  { usual: '.cache/node/corepack', variable: 'COREPACK_HOME', shown: [''] },
  {
    usual: process.platform === 'darwin' ? 'Library/pnpm' : '.local/share/pnpm',
    variable: 'PNPM_HOME',
    shown: ['.tools'],
  },
];
/** Cargo's settings name the mirror under which it keeps its libraries; some people write a login into them too. */
const LOGIN = /token|password|secret|:\/\/[^/\s"]*@/i;
/** Maven takes its libraries only for the mirror that its own settings name, and these hold the logins. */
const MAVEN_OPTS = '-Daether.enhancedLocalRepository.trackingFilename=none';
/** Logins and the data of other programs, which lie beside `bin` folders. */
const BESIDE_PROGRAMS = ['.cargo/credentials.toml', '.m2/settings.xml', '.local/share'];
/** Of the system's settings, those without which an installed program does not start, or tells another time. */
const SETTINGS =
  /^(?:java.*|chromium.*|libreoffice|maven|manpath\.config|matplotlibrc|fonts|ImageMagick.*|R|php|perl|python3.*|texmf|mime\.types|services|protocols|localtime|timezone)$/;

/** What lies beside the `bin` of an installation, and not beside that of a folder with the person's projects. */
const INSTALLED = ['lib', 'libexec', 'share', 'pkg', 'packages', 'installs'];

/** Closed to every command, wherever it is named. */
export const closedPlaces = () => [userDataDir(), ...homeDenyPaths()].map(resolveSafe);

/**
 * A program needs what lies beside its folder (`npm` lives in ../lib). Where that folder also holds the person's
 * files or keys, as with ~/bin and ~/.local/bin, only the programs and their libraries are opened.
 */
export function programReadRoots(programDirs: readonly string[]): string[] {
  if (programDirs.length === 0) return [];
  const closed = closedPlaces();
  const home = resolveSafe(homedir());
  const beside = BESIDE_PROGRAMS.map((name) => join(home, name));
  const holdsClosed = (root: string) => [home, ...closed].some((place) => isWithin(place, root));
  const isPersonal = (root: string, dir: string) =>
    holdsClosed(root) ||
    beside.some((place) => isWithin(place, root)) ||
    namesIn(root).some(isSecretFile) ||
    ((isOwnWork(root) || basename(dir) !== 'bin') && !INSTALLED.some((name) => isFolder(join(root, name))));
  return programDirs
    .map(resolveSafe)
    .flatMap((dir) =>
      isPersonal(dirname(dir), dir) ? [dir, resolveSafe(join(dirname(dir), 'lib'))] : [dirname(dir)],
    )
    .filter((root) => isFolder(root) && !holdsClosed(root) && !isWithinAny(root, closed));
}

/** `npm start` puts the workspace's own tools first; a project's commands would take them for its own. */
const OF_NPM = /\/node_modules\//;
/** One command asks about ten times. */
const LOOK_MS = 1_000;
/** The sandbox takes a limited number of single files. */
const ATTACHED_MAX = 700;
let known: { readonly stamp: string; readonly programs: PersonPrograms } | undefined;
/** The home and the search path of the last look, as long as it counts. */
let seenFor: string | undefined;

export function personPrograms(): PersonPrograms {
  const search = searchPath();
  const asked = [homedir(), ...search].join(delimiter);
  if (known && seenFor === asked) return known.programs;
  seenFor = asked;
  // No timer ends between the last check of a command and its start: what is installed just then can't stop it.
  setTimeout(() => {
    seenFor = undefined;
  }, LOOK_MS).unref();
  const folders = [...search, ...EXTRA_PATHS, ...SYSTEM_BIN];
  const path = [...new Set(folders.filter(isAbsolute).map(resolveSafe))].filter(
    (folder) => !OF_NPM.test(folder) && isFolder(folder),
  );
  const stores = STORES.map((store) => ({ ...store, place: placeOf(store) })).filter(({ place }) =>
    isFolder(place),
  );
  // A program that was installed meanwhile changes its folder.
  const changed = [...path, ...stores.flatMap(shownOf)].map(
    (place) => statSync(place, { throwIfNoEntry: false })?.mtimeMs,
  );
  const stamp = JSON.stringify([homedir(), path, changed, stores]);
  if (known?.stamp !== stamp) known = { stamp, programs: Object.freeze(look(path, stores)) };
  return known.programs;
}

/** What a command may read besides its project and the system: the person's programs, and the files of its own chat. */
export const shownBeside = ({ attached = [] }: CommandPolicy): readonly string[] => [
  ...personPrograms().readable,
  ...[...new Set(attached.map(resolveSafe))]
    .filter((path) => isUploadedFile(path) || isChatUploads(path) || isKeptCopy(path))
    .slice(-ATTACHED_MAX),
];

/**
 * The terminal from which the workspace was started may have more, as with `nvm use` or an activated environment. Each
 * of these folders stands behind the one that it follows there: what comes after the system's doesn't replace them.
 */
function searchPath(): string[] {
  const path = (personVariable('PATH') ?? '').split(delimiter);
  const started = (process.env.PATH ?? '').split(delimiter);
  for (const [at, folder] of started.entries())
    if (!path.includes(folder)) path.splice(path.indexOf(started[at - 1] ?? folder) + 1, 0, folder);
  return path;
}

function placeOf({ usual, variable }: Store): string {
  const [named = ''] = (variable && personVariable(variable)?.split(delimiter)) || [];
  return isAbsolute(named) ? named : join(homedir(), usual);
}

type FoundStore = Store & { readonly place: string };

const shownOf = ({ place, shown }: FoundStore) => shown.map((name) => join(place, name));

function look(path: readonly string[], stores: readonly FoundStore[]): PersonPrograms {
  const isSystem = (place: string) => isWithinAny(place, SYSTEM_READ_ROOTS);
  const java = resolveSafe(personVariable('JAVA_HOME') || '/usr');
  const own = programReadRoots([...path, join(java, 'bin')].filter((folder) => !isSystem(folder)));
  const kept = stores
    .flatMap(shownOf)
    .filter((place) => !isExistingFile(place) || !LOGIN.test(readFileSync(place, 'utf8')));
  // Those of the system's own folder lead to what the system shows anyway.
  const linked = path
    .filter((folder) => folder !== SYSTEM_BIN[0])
    .flatMap(linksIn)
    .map(resolveSafe)
    .filter((program) => !isSystem(program) && !isWithinAny(program, [...own, ...kept]))
    .flatMap(installedAround);
  const settings = namesIn('/etc').filter((name) => SETTINGS.test(name));
  return {
    path,
    readable: [...new Set([...own, ...kept, ...linked, ...settings.map((name) => join('/etc', name))])],
    env: {
      ...Object.fromEntries(stores.flatMap(({ variable, place }) => (variable ? [[variable, place]] : []))),
      ...(java !== '/usr' && { JAVA_HOME: java }),
      MAVEN_OPTS,
    },
  };
}

/** A link may lead to a whole installation, or to a script among the person's own work, which stays closed. */
const installedAround = (program: string): string[] =>
  isOwnWork(program) ? [program] : programReadRoots([dirname(program)]);

/** Programs install themselves into hidden folders of the home, or outside it. */
function isOwnWork(path: string): boolean {
  const home = resolveSafe(homedir());
  return isWithin(path, home) && !path.slice(home.length).startsWith('/.');
}

const linksIn = (folder: string) =>
  orElse(() => readdirSync(folder, { withFileTypes: true }), [])
    .filter((entry) => entry.isSymbolicLink())
    .map(({ name }) => join(folder, name));
