import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { attempt } from '../../core/attempt.ts';
import { lastTheme, windowGround } from '../../core/window-ground.ts';

/**
 * The browser fills a new window with GTK's colour until its first picture is ready, which takes seconds on a busy
 * machine. A theme of our own makes that the page's ground; all else in it is GTK's usual one.
 */
export function withOwnGround(
  env: NodeJS.ProcessEnv,
  dataFolder: string,
  profile: string,
): NodeJS.ProcessEnv {
  const theme = lastTheme(dataFolder);
  const folder = join(profile, 'gtk');
  const usual = theme === 'dark' ? 'gtk-contained-dark' : 'gtk-contained';
  const css =
    `@import url("resource:///org/gtk/libgtk/theme/Adwaita/${usual}.css");\n` +
    `.background, headerbar, .titlebar { background: ${windowGround(theme)}; }\n`;
  attempt('[gtk]', () => {
    mkdirSync(join(folder, 'themes', 'varnolt', 'gtk-3.0'), { recursive: true, mode: 0o700 });
    writeFileSync(join(folder, 'themes', 'varnolt', 'gtk-3.0', 'gtk.css'), css);
  });
  const dataFolders = env.XDG_DATA_DIRS || '/usr/local/share:/usr/share';
  return { ...env, GTK_THEME: 'varnolt', XDG_DATA_DIRS: `${folder}:${dataFolders}` };
}
