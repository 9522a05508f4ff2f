// All that this module imports is read before the browser starts: keep it small, and the dictionary out of it.
import { join } from 'node:path';
import { lastTheme, windowGround } from '../../core/window-ground.ts';
import { ownLink, testSwitches } from '../launch.ts';
import { withOwnGround } from '../linux/gtk-ground.ts';
import { systemLanguages } from '../linux/languages.ts';
import { startBrowser } from './browser.ts';
import { formerBrowserGone } from './former-browser.ts';
import type { ChromiumOptions, ChromiumShell } from './index.ts';
import { takeFolder } from './one-copy.ts';
import { createPreferences } from './preferences.ts';

/** Nothing when another copy owns the data folder: that one has shown its window. */
export async function openChromiumShell(options: ChromiumOptions): Promise<ChromiumShell | undefined> {
  const { dataFolder, env } = options;
  // Stays undefined until the end of the start, while `show` can be called as soon as the folder
  // is taken.
  let shell: ChromiumShell | undefined;
  let link = ownLink(process.argv);
  const show = (sent: string | undefined) => {
    // A call during the start can't be shown yet. Its link replaces ours and is opened at the end;
    // a call without one leaves ours in place.
    if (!shell) link = sent ?? link;
    shell?.app.emit('second-instance');
    shell?.app.openLink(sent);
  };
  const releaseFolder = await takeFolder(dataFolder, show, link);
  if (!releaseFolder) return undefined;

  const profile = join(dataFolder, 'browser');
  const kind = { profile, devtools: env.VARNOLT_DEVTOOLS === '1', headless: env.VARNOLT_HEADLESS === '1' };
  const { apply, chooseSpelling } = createPreferences(profile);
  // Also handed to the shell, so a later start of the browser applies the preferences and reads
  // theme and languages anew.
  const launch = () => {
    apply();
    return startBrowser({
      ...kind,
      switches: testSwitches(env),
      languages: systemLanguages(env),
      ground: windowGround(lastTheme(dataFolder)),
      env: withOwnGround(env, dataFolder, profile),
    });
  };
  // Must come before `launch`, whose `apply` may write to the profile only while no browser runs
  // there.
  await formerBrowserGone(profile);
  const browser = launch();

  const { createChromiumShell } = await import('./index.ts');
  shell = await createChromiumShell({ ...options, ...kind, browser, launch, chooseSpelling, releaseFolder });
  // Read only now, so a link that came in during the start is the one opened.
  shell.app.openLink(link);
  return shell;
}
