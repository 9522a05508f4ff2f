/*
 * Follows a reported theme into the stylesheet that GTK would load, and compares its ground with
 * the page's own colour tokens.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { keepTheme } from '../../core/window-ground.ts';
import { withOwnGround } from './gtk-ground.ts';

test('the window begins in the ground of the theme that its page reported last', () => {
  const data = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', data);
  const tokens = readFileSync(join(import.meta.dirname, '../../../renderer/look/tokens.css'), 'utf8');
  // Relies on the order in the stylesheet: the dark frame stands first, the light one second.
  const [dark, light] = Array.from(tokens.matchAll(/--frame: (#\w+);/g), ([, colour]) => colour);
  const ground = () => {
    // Takes GTK's way to the file: data folder, then theme name.
    const { XDG_DATA_DIRS = '', GTK_THEME = '' } = withOwnGround({}, data, join(data, 'browser'));
    const css = join(XDG_DATA_DIRS.split(':')[0] ?? '', 'themes', GTK_THEME, 'gtk-3.0', 'gtk.css');
    return /background: (#\w+)/.exec(readFileSync(css, 'utf8'))?.[1];
  };
  // Nothing is reported yet, so this is the default.
  expect(ground()).toBe(dark);
  keepTheme('light');
  expect(ground()).toBe(light);
  vi.unstubAllEnvs();
});
