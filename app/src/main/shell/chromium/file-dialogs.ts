import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { text } from 'node:stream/consumers';
import type { FileFilter, OpenDialogOptions, SaveDialogOptions } from '../../core/shell-types.ts';
import { findProgram } from './browser.ts';

const CANCELLED = 1;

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

function common({ title, defaultPath, filters }: SaveDialogOptions): string[] {
  const start = resolve(homedir(), defaultPath ?? '.');
  const patterns = ({ name, extensions }: FileFilter) =>
    `--file-filter=${name.replaceAll('|', ' ')} | ${extensions.map((extension) => `*.${extension}`).join(' ')}`;
  return [
    `--title=${title ?? 'VARNOLT'}`,
    // A folder must end in a slash, else it is taken for a name to preselect.
    `--filename=${defaultPath === undefined ? join(start, '/') : start}`,
    ...(filters ?? []).map(patterns),
  ];
}

async function ask(args: readonly (string | false)[], env: NodeJS.ProcessEnv): Promise<string | undefined> {
  const program = findProgram(['zenity'], env.PATH);
  if (!program) throw new Error('Choosing files needs the program zenity: sudo apt-get install zenity');
  const given = ['--file-selection', '--modal', ...args.filter((arg) => arg !== false)];
  const child = spawn(program, given, { env, stdio: ['ignore', 'pipe', 'pipe'] });
  const code = new Promise<number | null>((resolve, reject) => {
    child.once('error', reject);
    child.once('close', resolve);
  });
  const [answer, complaint, status] = await Promise.all([text(child.stdout), text(child.stderr), code]);
  if (status === 0) return answer.replace(/\n$/, '') || undefined;
  if (status === CANCELLED && !complaint.includes('cannot open display')) return undefined;
  throw new Error(`The file dialog did not open: ${complaint.trim().split('\n').at(-1) ?? status}`);
}
