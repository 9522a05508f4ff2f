import { spawn } from 'node:child_process';
import { codeOf, messageOf } from '../../shared/errors.ts';
import { sysUiLang } from '../../shared/ui-lang.ts';
import { setUiLang, t } from '../core/i18n.ts';
import { warn } from '../core/log.ts';
import { findProgram } from './chromium/browser.ts';
import { inAllLetters } from './chromium/file-dialogs.ts';
import { OpenElsewhere } from './chromium/former-browser.ts';
import { systemLanguages } from './linux/languages.ts';

const NO_WRITING = new Set(['EACCES', 'EPERM', 'EROFS', 'ENOSPC', 'ENOTDIR', 'EEXIST']);

/** The browser that shows the window went away by itself. */
export class BrowserEnded extends Error {}

/** Nothing shows a window here: a login over ssh, a service, a screen that is gone. */
export class NoScreen extends Error {}

/** No window can open, so the terminal says why, and the system's own box to whoever started from an icon. */
export function tellStartFailure(error: unknown, env: NodeJS.ProcessEnv): void {
  setUiLang(sysUiLang(systemLanguages(env) ?? ''));
  const text = `${t('main.shell.noStart')}\n${reasonOf(error, env)}`;
  warn(text);
  const zenity = findProgram(['zenity'], env.PATH);
  const hasScreen = env.VARNOLT_HEADLESS !== '1' && (env.DISPLAY || env.WAYLAND_DISPLAY);
  if (!zenity || !hasScreen) return;
  const box = spawn(zenity, ['--error', '--no-markup', '--title=VARNOLT', `--text=${text}`], {
    env: inAllLetters(env),
    detached: true,
    stdio: 'ignore',
  });
  box.on('error', () => undefined);
  box.unref();
}

function reasonOf(error: unknown, env: NodeJS.ProcessEnv): string {
  if (error instanceof BrowserEnded) return t('main.shell.browserEnded');
  if (error instanceof OpenElsewhere) return t('main.shell.openElsewhere');
  if (error instanceof NoScreen) return t('main.shell.noScreen', { display: env.DISPLAY ?? '' });
  const { path } = Object(error) as { path?: unknown };
  return NO_WRITING.has(codeOf(error)) && typeof path === 'string'
    ? t('main.shell.noWriting', { path, reason: codeOf(error) })
    : messageOf(error);
}
