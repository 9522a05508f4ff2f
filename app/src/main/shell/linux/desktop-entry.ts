import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';

export const configHome = (): string => process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
const applications = (): string =>
  join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications');

/** Tells the desktop about the workspace. */
export function writeDesktopEntry(file: string, lines: readonly string[]): void {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, ['[Desktop Entry]', 'Type=Application', 'Name=VARNOLT', ...lines, ''].join('\n'));
}

/** `command`: the program and its arguments. */
export const execLine = (command: readonly string[]): string => `Exec=${command.map(quote).join(' ')}`;

/**
 * Quoted for the command line, then once more for the file; a percent sign would begin a field code.
 * Plain words stay bare: without a desktop `xdg-open` fails on any quotes.
 */
function quote(word: string): string {
  if (/^[\p{L}\p{N}_/.,:=+@-]+$/u.test(word)) return word;
  const quoted = `"${word.replace(/["`$\\]/g, '\\$&')}"`;
  return quoted.replaceAll('\\', '\\\\').replaceAll('%', '%%').replaceAll('\n', '\\n');
}

/** Makes `command` what opens the links of a scheme. False when the desktop did not take it. */
export function handleLinks(scheme: string, command: readonly string[]): boolean {
  const name = `${scheme}-link.desktop`;
  const type = `x-scheme-handler/${scheme}`;
  try {
    const lines = [`${execLine(command)} %u`, `MimeType=${type};`, 'NoDisplay=true'];
    writeDesktopEntry(join(applications(), name), lines);
    mkdirSync(configHome(), { recursive: true });
    execFileSync('xdg-mime', ['default', name, type], { stdio: 'ignore', timeout: 5_000 });
    return true;
  } catch {
    return false;
  }
}

/** Docks, and every desktop on Wayland, take a window's icon from the entry that names the window's class. */
export function lendIcon(icon: string, command: readonly string[]): void {
  const lines = [execLine(command), `Icon=${icon}`, 'StartupWMClass=varnolt', 'NoDisplay=true'];
  writeDesktopEntry(join(applications(), 'varnolt.desktop'), lines);
}
