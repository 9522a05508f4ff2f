import { isAbsolute, join } from 'node:path';
import { listOf } from '../../../shared/values.ts';
import { namesIn } from '../../core/look-up.ts';
import { isOwnTemp } from '../../core/own-temp.ts';
import {
  isSecretFile,
  isWithin,
  isWithinAny,
  pathResolved,
  resolveSafe,
  secretProjectDenyGlobs,
} from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import { mayLieIn } from '../access/word-places.ts';
import { closedFolders, realRoots, spoolDir } from '../files/index.ts';
import { homeDenyPaths, KEYCHAINS, personalDirs } from './closed-places.ts';
import { claudeConfigDir, codexHomeDir } from './engine-homes.ts';

export { chatRoots, computeGrantDir, grantChatRoot, outsideGrantPath } from './chat-grants.ts';

const DATA_SECRETS = ['*.enc', '*.token', '*.key', '*.meta.json', 'mcp.json'];
// The same secrets under their names, wherever a copy or a link of them may lie.
const SECRET_NAMES = [
  '**/.credentials.json',
  '**/*.key.enc',
  '**/*.token.enc',
  '**/mcp.json.enc',
  '**/plv_mcp_*.json',
  '**/github.token',
  '**/.thread-accts.json',
];

/** An absolute path in the agent program's rules: it begins with two slashes. */
export const denyAbs = (path: string): string =>
  path
    .replaceAll('\\', '/')
    .replace(/^([A-Za-z]):\//, (_, drive: string) => `/${drive.toLowerCase()}/`)
    .replace(/^\/*/, '//');

/** A rule has no exceptions: of a closed place with a project in it, such as ~/.config/nvim, all that lies around that. */
function aroundProjects(closed: string): string[] {
  const real = resolveSafe(closed);
  const roots = realRoots();
  if (!roots.some((root) => root !== real && isWithin(root, real))) return [closed];
  const beside = namesIn(closed).map((name) => join(closed, name));
  return beside.filter((path) => !roots.includes(resolveSafe(path))).flatMap(aroundProjects);
}

/** What the agent program's own file tools may never open, at any access level. Its Edit rules cover writing. */
export function buildSecretDenyRules(): string[] {
  const masks = [
    `${denyAbs(claudeConfigDir())}/**`,
    `${denyAbs(codexHomeDir())}/**`,
    ...DATA_SECRETS.map((name) => denyAbs(join(userDataDir(), name))),
    ...homeDenyPaths()
      .flatMap(aroundProjects)
      .flatMap((path) => [denyAbs(path), `${denyAbs(path)}/**`]),
    ...SECRET_NAMES,
    ...secretProjectDenyGlobs(),
  ];
  return [...new Set(masks)].flatMap((mask) => [`Read(${mask})`, `Edit(${mask})`]);
}

export interface ReadRules {
  /** Places whose contents the engine and all it starts may not read. */
  deny: string[];
  /** Folders that stay readable inside them. */
  allow: string[];
}

export function engineReadRules(
  enabledRoots: readonly string[],
  chatReadRoots: unknown = [],
  readAnywhere = false,
): ReadRules {
  const roots = enabledRoots.map((root) => resolveSafe(String(root)));
  const granted = listOf(chatReadRoots)
    .map((root) => resolveSafe(String(root)))
    .filter((root) => !roots.includes(root));
  const personal = personalDirs()
    .map(resolveSafe)
    .filter((folder) => !isWithinAny(folder, roots) && !granted.includes(folder));
  // The whole agent program runs in the cage, its subscription login included, so the keychains stay readable.
  const keys = homeDenyPaths().filter((path) => path !== KEYCHAINS());
  const deny = [
    ...(readAnywhere ? [] : personal),
    ...[userDataDir(), spoolDir(), ...keys].flatMap(withRealPath),
  ];
  const allow = [...roots, ...granted];
  return { deny: deny.filter(pathResolved), allow: allow.filter(pathResolved) };
}

// A key folder may be a link: closing the link alone would leave the keys open.
const withRealPath = (path: string) => [...new Set([path, resolveSafe(path)])];

/** Whether a path outside the open folders may be read without a card, in a turn that may read anywhere. */
export function outsideReadable(path: unknown): boolean {
  if (typeof path !== 'string' || !isAbsolute(path)) return false;
  const real = resolveSafe(path);
  if (!pathResolved(real) || isSecretFile(path) || isSecretFile(real)) return false;
  // The environments of running programs hold the keys of the person's tool servers.
  if (isOwnTemp(real) || real === '/' || (isWithin(real, '/proc') && !/^\/proc\/[a-z]+$/.test(real)))
    return false;
  return ![userDataDir(), ...homeDenyPaths(), ...closedFolders()]
    .map(resolveSafe)
    .some((wall) => isWithin(real, wall) || mayLieIn(real, wall));
}
