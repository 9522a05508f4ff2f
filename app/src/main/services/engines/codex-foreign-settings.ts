import { lstatSync, readdirSync, realpathSync, type Stats } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { isMissing } from '../../../shared/errors.ts';
import { t } from '../../core/i18n.ts';
import { readPlainFile } from '../../core/safe/index.ts';
import { type ManagedBlock, outsideBlock } from './codex-config-toml.ts';
import { tomlNames } from './toml-names.ts';

const MAX_BYTES = 1_048_576;

/** Settings by which Codex could act without asking the workspace. */
const WEAKENING: ReadonlySet<string> = new Set([
  ...['mcp_servers', 'apps', 'permissions', 'default_permissions', 'hooks', 'notify', 'features'],
  ...['approvals_reviewer', 'shell_environment_policy', 'tools', 'agents', 'plugins', 'model_providers'],
  ...['model_provider', 'profiles', 'profile', 'approval_policy', 'sandbox_mode', 'sandbox_workspace_write'],
  ...['openai_base_url', 'chatgpt_base_url'],
]);

/** The text for the person when foreign settings hold the turn; undefined when it may start. */
export function holdTurn(deps: {
  codexHome: string;
  managed(text: string): ManagedBlock;
}): string | undefined {
  const files = [...new Set(filesAtFault(deps.codexHome, deps.managed))];
  if (files.length === 0) return undefined;
  const home = homedir();
  const shown = files.map((file) => (file.startsWith(`${home}/`) ? `~${file.slice(home.length)}` : file));
  return t('main.codexForeign.held', { files: shown.join(', ') });
}

/** Marks the working folder and all above it untrusted, so that Codex skips the settings that lie there. */
export function untrustedProjects(workingFolder: string): Record<string, { trust_level: 'untrusted' }> {
  const projects: Record<string, { trust_level: 'untrusted' }> = {};
  const home = homedir();
  for (let folder = resolve(workingFolder); ; folder = dirname(folder)) {
    for (const path of [folder, realPathOr(folder)]) projects[path] = { trust_level: 'untrusted' };
    const above = dirname(folder);
    if (above === folder || above === home) return projects;
  }
}

function filesAtFault(codexHome: string, managed: (text: string) => ManagedBlock): string[] {
  const config = join(codexHome, 'config.toml');
  const hooks = join(codexHome, 'hooks.json');
  const variables = join(codexHome, '.env');
  try {
    return [
      ...(isForeign(config, (text) => weakens(outsideBlock(text, managed(text)))) ? [config] : []),
      ...(isForeign(hooks, namesProgram) ? [hooks] : []),
      ...(isForeign(variables, setsVariable) ? [variables] : []),
      ...ruleFiles(join(codexHome, 'rules')),
    ];
  } catch {
    return [codexHome];
  }
}

/** What is no ordinary file of a fair size isn't read and counts as foreign. */
function isForeign(file: string, test: (text: string) => boolean): boolean {
  const stat: Stats | undefined = lstatSync(file, { throwIfNoEntry: false });
  if (!stat) return false;
  return !stat.isFile() || stat.size > MAX_BYTES || test(readPlainFile(file).toString());
}

const weakens = (text: string) =>
  tomlNames(text).some(
    (name) => typeof name !== 'string' || WEAKENING.has(name) || name.startsWith('experimental'),
  );

// A hook names its program in a text, at any depth; without one there is nothing to run.
function namesProgram(text: string): boolean {
  try {
    let found = false;
    JSON.parse(text, (_, value) => {
      found ||= typeof value === 'string';
      return value;
    });
    return found;
  } catch {
    return true;
  }
}

// Codex takes them over at its start: with another PATH, a command that was judged would start a foreign program.
const setsVariable = (text: string) => /^\s*[^\s#]/m.test(text);

// The workspace never gives Codex a lasting permission, so every rule file comes from elsewhere.
function ruleFiles(folder: string): string[] {
  try {
    const names = readdirSync(folder).filter((name) => name.endsWith('.rules'));
    return names.sort().map((name) => join(folder, name));
  } catch (error) {
    return isMissing(error) ? [] : [join(folder, '?')];
  }
}

function realPathOr(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return path;
  }
}
