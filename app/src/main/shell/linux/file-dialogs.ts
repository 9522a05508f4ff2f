import { execFile } from 'node:child_process';
import { readFileSync, statSync } from 'node:fs';

export interface FileDialogOptions {
  title?: string;
  defaultPath?: string;
  filters?: { name: string; extensions: string[] }[];
}

export interface OpenDialogOptions extends FileDialogOptions {
  properties?: string[];
}

/** Runs one dialog; none when the person cancelled it. */
export type RunDialog = (args: readonly string[]) => Promise<string | undefined>;

/** The system's file dialogs. The window is left out: the dialog stands by itself. */
export function createFileDialogs(run: RunDialog) {
  return {
    async showOpenDialog(...given: [unknown, OpenDialogOptions] | [OpenDialogOptions]) {
      const options = given.at(-1) as OpenDialogOptions;
      const has = (property: string) => options.properties?.includes(property) === true;
      const answer = await run([
        ...commonArgs(options),
        ...(has('openDirectory') ? ['--directory'] : []),
        ...(has('multiSelections') ? ['--multiple', '--separator=\n'] : []),
      ]);
      const filePaths = answer?.split('\n').filter(Boolean) ?? [];
      return { canceled: filePaths.length === 0, filePaths };
    },
    async showSaveDialog(...given: [unknown, FileDialogOptions] | [FileDialogOptions]) {
      const options = given.at(-1) as FileDialogOptions;
      const filePath = (await run([...commonArgs(options), '--save', '--confirm-overwrite'])) ?? '';
      return { canceled: filePath === '', filePath };
    },
  };
}

export const runZenity: RunDialog = (args) =>
  new Promise((resolve, reject) => {
    execFile('zenity', args, { maxBuffer: 16 * 1024 * 1024 }, (error, stdout) => {
      if (!error) resolve(stdout.replace(/\n$/, ''));
      // 1 is the person's "cancel"; anything else means that no dialog was shown.
      else if (error.code === 1) resolve(undefined);
      else reject(error);
    });
  });

/** Where no screen is, the next answer stands in a file, one path a line; without it every dialog is cancelled. */
export function answersFrom(file: string | undefined): RunDialog {
  return async () => {
    try {
      return (file && readFileSync(file, 'utf8').trim()) || undefined;
    } catch {
      return undefined;
    }
  };
}

function commonArgs({ title, defaultPath, filters = [] }: FileDialogOptions): string[] {
  return [
    '--file-selection',
    ...(title ? [`--title=${title}`] : []),
    ...(defaultPath ? [`--filename=${inside(defaultPath)}`] : []),
    ...filters.map(
      ({ name, extensions }) => `--file-filter=${name} | ${extensions.map(patternOf).join(' ')}`,
    ),
  ];
}

/** A folder is opened, not marked in its parent. */
function inside(path: string): string {
  const isFolder = statSync(path, { throwIfNoEntry: false })?.isDirectory();
  return isFolder && !path.endsWith('/') ? `${path}/` : path;
}

function patternOf(extension: string): string {
  if (extension === '*') return '*';
  // Zenity tells letter cases apart.
  return `*.${extension.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)}`;
}
