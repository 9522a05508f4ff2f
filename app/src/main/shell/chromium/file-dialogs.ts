import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { text } from 'node:stream/consumers';
import { t } from '../../core/i18n.ts';
import { isFolder } from '../../core/look-up.ts';
import type { OpenDialogOptions, SaveDialogOptions } from '../../core/shell-types.ts';
import { tiedToParent } from '../../core/tied-to-parent.ts';
import { findProgram } from './browser.ts';

const CANCELLED = 1;

/**
 * Without this setting zenity goes by the system's language. Where that one isn't installed, it refuses Russian texts and
 * answers "/home/???" for a Russian folder.
 */
export const inAllLetters = (env: NodeJS.ProcessEnv): NodeJS.ProcessEnv => ({ ...env, CHARSET: 'UTF-8' });

export async function pickFiles(options: OpenDialogOptions, env: NodeJS.ProcessEnv) {
  const has = (property: string) => options.properties?.includes(property as 'openFile') ?? false;
  const flags = [has('openDirectory') && '--directory', has('multiSelections') && '--multiple'];
  // A line feed inside a name is never followed by the slash that begins the next path.
  const answer = await ask([...flags, '--separator=\n', ...common(options)], env);
  const filePaths = answer === undefined ? [] : answer.split(/\n(?=\/)/);
  return { canceled: filePaths.length === 0, filePaths };
}

export async function pickTarget(options: SaveDialogOptions, env: NodeJS.ProcessEnv) {
  const answer = await ask(['--save', '--confirm-overwrite', ...common(options)], env);
  return { canceled: answer === undefined, filePath: answer ?? '' };
}

function common({ title, defaultPath = '.', filters = [] }: SaveDialogOptions): string[] {
  const start = resolve(homedir(), defaultPath);
  return [
    `--title=${title ?? 'VARNOLT'}`,
    // Without the slash a folder would be preselected in its parent instead of opened.
    `--filename=${isFolder(start) ? join(start, '/') : start}`,
    ...filters.map(
      ({ name, extensions }) =>
        `--file-filter=${name.replaceAll('|', ' ')} | ${extensions.map(anyCase).join(' ')}`,
    ),
  ];
}

/** The dialog tells `.PNG` from `.png`. */
const anyCase = (extension: string) =>
  `*.${extension.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)}`;

async function ask(args: readonly (string | false)[], env: NodeJS.ProcessEnv): Promise<string | undefined> {
  const program = findProgram(['zenity'], env.PATH);
  if (!program) throw new Error(t('main.shell.noZenity'));
  const given = ['--file-selection', '--modal', ...args.filter((arg) => arg !== false)];
  const child = spawn(...tiedToParent(program, given), {
    env: inAllLetters(env),
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const code = new Promise<number | null>((resolve, reject) => {
    child.once('error', reject);
    child.once('close', resolve);
  });
  const [answer, complaint, status] = await Promise.all([text(child.stdout), text(child.stderr), code]);
  if (status === 0) return answer.replace(/\n$/, '') || undefined;
  if (status === CANCELLED && !complaint.includes('cannot open display')) return undefined;
  throw new Error(complaint.trim().split('\n').at(-1) || String(status));
}
