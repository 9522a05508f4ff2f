// Bundlers write settings into a page. Built where those are hidden, it would ask the wrong server. Most settings are only
// read once the program runs, though, and a build is the same without them.
import { basename, dirname, join, relative, sep } from 'node:path';
import { isThere, isWithin, readPlainFile } from '../../../core/safe/index.ts';
import { ignoredOf } from '../../evidence/runs/native-run-check.ts';
import { runGit } from '../../git/git.ts';
import { runKindOf } from '../../task-policy/run-kind.ts';
import type { Layer } from './open-project.ts';

const SCRIPT = /\.[cm]?js$/;
const SETTINGS = /^\.env(?:\.|$)/;
const KEY = /^\s*(?:export\s+)?([A-Za-z_]\w*)\s*=/gm;
/** By these names bundlers know what belongs into a page. */
const IS_PUBLIC = /PUBLIC_|^(?:VITE|REACT_APP|VUE_APP|GATSBY)_/;
/** They tell of settings, and no program is built from them. */
const TELLS = /\.(?:md|txt|ya?ml|example|sample)$|(?:^|\/)\.env/;
const BUNDLES = /(?:\.config|(?:^|\/)[^/]*(?:build|bundle|webpack|rollup)[^/]*)\.[cm]?[jt]s$/i;

/** Where a key stands in the project's own code, as `path:line`. `written`: what the command itself has changed there. */
async function mentionsOf(
  { view: { project, changes } }: Layer,
  keys: readonly string[],
  written: readonly string[],
): Promise<string[]> {
  const names = [...keys, 'dotenv', 'loadEnv'].join('|');
  const asked = ['grep', '--untracked', '-I', '-w', '-E', names];
  const { stdout } = await runGit(['-c', 'core.quotepath=off', ...asked], project);
  const isKey = new RegExp(`\\b(?:${names})\\b`);
  const news = written.flatMap((name) =>
    readPlainFile(join(changes, name))
      .toString()
      .split('\n')
      .flatMap((line) => (isKey.test(line) ? `${name}:${line}` : [])),
  );
  return [...stdout.split('\n'), ...news].filter((line) => !TELLS.test(line.split(':', 1)[0] ?? ''));
}

/** Whether a build takes one of these settings in. One that it leaves to be read later still stands in its scripts. */
async function takesIn(
  layer: Layer,
  keys: readonly string[],
  scripts: readonly string[],
  written: readonly string[],
) {
  const mentions = await mentionsOf(layer, keys, written);
  const built = scripts.map((name) => readPlainFile(join(layer.view.changes, name)));
  const readsAll = mentions.some((line) => BUNDLES.test(line.split(':', 1)[0] ?? ''));
  return keys.some((key) => {
    const lines = mentions.filter((line) => new RegExp(`\\b${key}\\b`).test(line));
    const isWrittenIn = readsAll || IS_PUBLIC.test(key) || lines.some((line) => line.includes('import.meta'));
    return lines.length > 0 && (isWrittenIn || !built.some((bytes) => bytes.includes(key)));
  });
}

/** The folders of builds that would be others with the settings which are hidden beside them. */
export async function lacksSettings(
  layer: Layer,
  built: readonly string[],
  written: readonly string[],
): Promise<string[]> {
  const { project } = layer.view;
  // A page about the tests' coverage has scripts, too.
  const scripts = runKindOf(layer.line) === 'TEST' ? [] : built.filter((name) => SCRIPT.test(name));
  const folders = new Set<string>();
  for (const name of layer.hidden) {
    if (!SETTINGS.test(basename(name)) || !isThere(join(project, name))) continue;
    const place = dirname(name);
    const beside = scripts.filter((each) => isWithin(join(project, each), join(project, place)));
    const keys = [...readPlainFile(join(project, name)).toString().matchAll(KEY)].flatMap(
      ([, key]) => key ?? [],
    );
    if (beside.length === 0 || !(await takesIn(layer, keys, beside, written))) continue;
    for (const each of beside) folders.add(join(place, relative(place, each).split(sep)[0] ?? ''));
  }
  const ignored = await ignoredOf(
    project,
    [...folders].map((name) => `${name}/`),
  );
  return [...folders].filter((name) => ignored.has(`${name}/`));
}
