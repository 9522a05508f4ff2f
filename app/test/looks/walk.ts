// Opens each view in each look of one running workspace, and has the page say what is wrong with it.
import { join } from 'node:path';
import { buildSync } from 'esbuild';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { STRINGS } from '../../src/shared/strings-dict.ts';
import type { UiLang } from '../../src/shared/ui-lang.ts';
import type { Workspace } from '../workspace.ts';
import type { Inspector } from './in-page/inspect.ts';

export interface Look {
  readonly lang: UiLang;
  readonly theme: 'dark' | 'light';
  readonly zoom: number;
  readonly width: number;
  readonly height: number;
}

/** Three looks hold every language, both themes, the largest text and the smallest window. */
const LOOKS: readonly Look[] = [
  { lang: 'en', theme: 'dark', zoom: 1, width: 1440, height: 900 },
  { lang: 'hy', theme: 'light', zoom: 1.25, width: 1024, height: 700 },
  { lang: 'ru', theme: 'dark', zoom: 1.25, width: 1280, height: 800 },
];

export interface View {
  readonly name: string;
  /** Goes on from where the view before it ended. Must work in every language: `say(key)` gives a text. */
  open(say: (key: string) => string): Promise<unknown>;
  /** What is judged, and waited for. The whole page without it. */
  readonly within?: string;
  /** `'escape'`: Escape must remove `within` and leave the focus on a control. */
  readonly close?: 'escape' | (() => Promise<unknown>);
  /** Findings that are meant so. Say why beside it. */
  readonly meant?: RegExp;
  /** The window that the view opened for itself, when it isn't the main one. */
  readonly own?: () => Page;
}

const OPEN_LIMIT_MS = 30_000;
const ANY_KEY = Object.keys(STRINGS).filter((key) => key.includes('.'));

/** Whole texts of the dictionary that another language has and this one hasn't. */
function foreignTexts(lang: UiLang): string[] {
  const entries = Object.values(STRINGS);
  const own = new Set(entries.flatMap((entry) => entry[lang]));
  return entries.flatMap(({ en }) => en ?? []).filter((text) => !own.has(text) && text.includes(' '));
}

const bundleInspector = (): string =>
  buildSync({
    entryPoints: ['app/test/looks/in-page/inspect.ts'],
    bundle: true,
    write: false,
    minify: true,
    globalName: 'inspector',
    footer: { js: 'window.inspector = inspector; 0' },
  }).outputFiles[0]?.text ?? '';

async function wear(workspace: Workspace, look: Look): Promise<void> {
  const { page } = workspace;
  await page.setViewportSize({ width: look.width, height: look.height });
  await page.evaluate(({ lang, theme, zoom }) => {
    localStorage.setItem('ui:lang', lang);
    localStorage.setItem('look:theme', theme);
    localStorage.setItem('look:zoom', String(zoom));
  }, look);
  await workspace.reload();
}

/** Each look starts from a reloaded page. Fails at the end, with every finding once. */
export async function walk(workspace: Workspace, views: readonly View[]): Promise<void> {
  const { page } = workspace;
  const source = bundleInspector();
  const found = new Set<string>();
  const lines: string[] = [];
  let place = 'start';
  const note = (finding: string) => {
    if (found.has(finding)) return;
    found.add(finding);
    lines.push(`${place}: ${finding}`);
    process.stdout.write(`${lines.at(-1)}\n`);
  };
  page.context().on('weberror', (error) => note(`error: ${error.error().message}`));
  page.context().on('console', (message) => {
    if (message.type() === 'error' || message.text().startsWith('[i18n]')) note(`console: ${message.text()}`);
  });
  page.setDefaultTimeout(OPEN_LIMIT_MS);
  await page.emulateMedia({ reducedMotion: 'reduce' });

  async function visit(view: View, look: Look, isFirstLook: boolean): Promise<void> {
    await view.open((key) => String(STRINGS[key]?.[look.lang] ?? key));
    const shown = view.own?.() ?? page;
    const shot = (name: string) => shown.screenshot({ path: join('.shots/looks', `${name}.png`) });
    const within = shown.locator(view.within ?? 'body').locator('visible=true');
    await within.first().waitFor();
    if (!(await shown.evaluate(() => 'inspector' in window))) {
      await shown.evaluate(source);
      const words = { lang: look.lang, keys: ANY_KEY, foreign: foreignTexts(look.lang) };
      await shown.evaluate((told) => (window as unknown as Inspector).inspector.learn(told), words);
    }
    await within.last().evaluate((root) => (window as unknown as Inspector).inspector.settled(root));
    await shot(`${view.name}-${look.lang}`);
    // After a key, a focus given by code shows as it does for Tab.
    if (isFirstLook) await shown.keyboard.press('Shift');
    const findings = await within
      .last()
      .evaluate((root, keys) => (window as unknown as Inspector).inspector.inspect(root, keys), isFirstLook);
    for (const finding of findings) if (!view.meant?.test(finding)) note(finding);
    const scrollOn = (root: Element) => (window as unknown as Inspector).inspector.scrollOn(root);
    for (let part = 2; part <= 4 && (await within.last().evaluate(scrollOn)); part++)
      await shot(`${view.name}-${look.lang}-${part}`);
    if (process.env.PRESS && view.name.match(process.env.PRESS))
      for (const dead of await within
        .last()
        .evaluate((root) => (window as unknown as Inspector).inspector.deadButtons(root)))
        note(dead);
    if (view.close !== 'escape') return void (await view.close?.());
    const standing = await within.count();
    await shown.keyboard.press('Escape');
    await within.nth(standing - 1).waitFor({ state: 'hidden' });
    if (await shown.evaluate(() => document.activeElement === document.body))
      note(`the focus is lost after Escape in ${view.name}`);
  }

  const looks = LOOKS.filter(({ lang }) => process.env.LOOKS?.includes(lang) ?? true);
  const wanted = new RegExp(process.env.VIEWS ?? '');
  for (const look of looks) {
    await wear(workspace, look);
    for (const view of views.filter(({ name }) => wanted.test(name))) {
      place = `${view.name}-${look.lang}`;
      try {
        await visit(view, look, look === looks[0]);
      } catch (error) {
        note(`${view.name} can't be walked: ${String(error).split('\n').slice(0, 3).join(' ')}`);
        await workspace.shot(`looks/failed-${place}`);
        await workspace.reload();
      }
    }
  }
  expect(lines.length, 'findings, listed above').toBe(0);
}
