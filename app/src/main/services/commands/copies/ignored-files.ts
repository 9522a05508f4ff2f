// What git ignores comes into the project like anything else: a script keeps there what it has done, and a build is what
// was asked for. Only libraries and caches stay away, in which nobody works, and which their tools make anew.
import { basename, dirname, join } from 'node:path';
import { outputOf, PROJECT } from '../../../../control-core/commands/program-output.ts';
import { disk, isThere } from '../../../core/safe/index.ts';
import { beginsAsProgram, isDataFormat, isObeyed } from '../../evidence/runs/native-run-check.ts';
import { isBuiltKind, isData, isMadeKind } from '../../files/index.ts';
import { PYTHON_LIBRARIES } from './unseen-files.ts';

/** Caches that an agent sees. Others it doesn't see at all. */
const CACHES = new Set([
  ...['.cache', '.parcel-cache', '.sass-cache', '.ruff_cache', '.nyc_output', '.ipynb_checkpoints'],
  ...['.tox', '.nox', '.eggs', '.vite', '.angular', '.svelte-kit', '.nuxt', '.astro', '.docusaurus'],
  ...['.dart_tool', '.terraform', '.bundle', '.yarn', '.pnpm-store', '.eslintcache', '.stylelintcache'],
  ...['.coverage', '.testmondata', '.DS_Store'],
]);

export const isCacheName = (name: string): boolean => CACHES.has(basename(name));

/** `changes`: where the command has left the folder. */
export const isCache = (project: string, changes: string, name: string): boolean =>
  isCacheName(name) || [project, changes].some((root) => isThere(join(root, name, PYTHON_LIBRARIES)));

const STEERING = /(?:^|\/)(?:\.[^/]+|\.(?:vscode|idea|husky|github|devcontainer|claude|codex)\/.*)$/;
/** Whether the person's editor, shell or tools obey it. */
const steers = (name: string): boolean => STEERING.test(name) && !isDataFormat(name);

/** `own`: the names of programs that the agent has written in this answer. What those put out are its own words. */
export function builtBy(
  line: string,
  own?: readonly string[],
  changed?: readonly string[],
): (name: string) => boolean {
  const isOutput = outputOf(line, own, changed);
  return (name) => !steers(name) && isOutput(name);
}

/** `vitest --outputFile=out/a.json`, `eslint -o a.json`, `pytest --cov-report html:out/cov` */
const REPORT = /\s(?:-o|--[\w.-]*(?:out|report|\wdir|xml|html)[\w.-]*)[= ](?:\w+:)?([^\s'";&|]+)/gi;

/** Where a line has its tests write their report. What else they leave is nobody's wish. */
export const reportsIn = (line: string): string[] =>
  [...line.replaceAll(`${PROJECT}/`, '').matchAll(REPORT)].flatMap(([, place]) => place ?? []);

const HEAD_BYTES = 4;

/**
 * Which files come though nobody can judge their bytes: data, whoever has written them, and what the person's own
 * tools build. A shell or `make` obeys a text whatever other bytes stand in it, so none comes like that.
 */
export function comeUnjudged(
  changes: string,
  line: string,
  own: readonly string[],
): (name: string) => boolean {
  const [isOutput, isTheirs] = [builtBy(line), builtBy(line, own)];
  return (name) => {
    const head = disk().head(join(changes, name), HEAD_BYTES);
    if (isBuiltKind(name) || beginsAsProgram(head)) return isTheirs(name);
    // Of a picture or a database the bytes tell whether it is whole.
    const mayBeAny = isOutput(name) || !(isMadeKind(name) || isData(name) || steers(name));
    return mayBeAny && !isObeyed(name) && !head.toString().startsWith('#!');
  };
}

/** Programs that take files away beside their work, as `zip -m` does. */
const TAKES_AWAY = /\s--(?:delete|remove)|\s-sdel\b|\bzip\s+-\w*m|\b(?:fd|fdfind|parallel)\s.*\brm\b/;

/**
 * Which of the files that are gone may go from the project. What the agent deletes in its own words is the person's to
 * delete, unless a build has filled the folder anew: `rm -r dist && npm run build`.
 */
export function mayGoBy(line: string, written: readonly string[]): (name: string) => boolean {
  const isOutput = TAKES_AWAY.test(line) ? () => false : outputOf(line);
  const isBuilt = builtBy(line);
  const filled = new Set<string>();
  for (const name of written)
    for (let folder = dirname(name); isBuilt(name) && folder !== '.'; folder = dirname(folder))
      filled.add(folder);
  /** A folder of the agent's own words goes with all that is in it, also to /tmp, which ends with the answer. */
  const partsOf = (name: string) =>
    name
      .split('/')
      .map((_, at, { length }) => name.split('/', at + 1).join('/') + (at + 1 < length ? '/' : ''));
  return (name) => {
    const told = partsOf(name).find((part) => !isOutput(part, isBuiltKind(name)));
    if (told === undefined) return true;
    return isBuiltKind(name) && filled.has(told.endsWith('/') ? told.slice(0, -1) : dirname(name));
  };
}
