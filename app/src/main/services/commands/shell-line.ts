import { listOf, recordOf, textOf } from '../../../shared/values.ts';

// On Linux the real path of /bin/sh is /usr/bin/dash.
const SHELL = /^(\/usr)?\/bin\/(sh|dash|bash|zsh)$/;

/** The line, when the command only hands one to a shell. */
export function shellLineOf(command: unknown): string | undefined {
  const { executable, argv } = recordOf(command);
  const [flag, line, ...more] = listOf(argv);
  const isLine = SHELL.test(textOf(executable)) && (flag === '-c' || flag === '-lc') && more.length === 0;
  return isLine && typeof line === 'string' ? line : undefined;
}
