/*
 * Compares what the sources declare with what a running workspace really offers, and checks that a
 * second window is styled like the page. The first test reads TypeScript files as plain text and
 * sets the names found against the page's calls module, the channels line in the program's output
 * and the words of the renderer. Both tests share one workspace, started before them and stopped
 * after.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { bridge } from '../src/shared/channels/index.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

const RENDERER = 'app/src/renderer';

/**
 * The pattern sees paths relative to the folder, such as `state/calls/index.ts`, so `^` anchors at
 * the folder's own top level.
 */
function sourcesIn(folder: string, skipped: RegExp): string {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.ts') && !skipped.test(name))
    .map((name) => readFileSync(join(folder, name), 'utf8'))
    .join('\n');
}

let workspace: Workspace;
beforeAll(async () => {
  const folder = tempFolder();
  workspace = await startWorkspace({ home: join(folder, 'home'), data: join(folder, 'data') });
});
afterAll(() => workspace.stop());

async function callsNotOffered(): Promise<string[]> {
  // Takes a word that stands after exactly two spaces at the start of a line and before `(` or
  // `<`. `  soundRun(` gives soundRun, while a line indented by four gives nothing.
  const declared = sourcesIn(`${RENDERER}/state/calls`, /^index\.ts$|\.test\.ts$/).match(
    /(?<=^ {2})\w+(?=[(<])/gm,
  );
  const offered = await workspace.page.evaluate<string[]>(
    `import('./calls.js').then((m) => Object.keys(m.calls))`,
  );
  return (declared ?? []).filter((name) => !offered.includes(name));
}

function channelsNotServed(): string[] {
  // Without a channels line in the output the list is empty, so every channel that isn't an event
  // is reported instead of passing unseen.
  const served = /^channels (.*)$/m.exec(workspace.output())?.[1]?.split(' ') ?? [];
  return Object.values(bridge)
    .filter(({ kind, channel }) => kind !== 'event' && !served.includes(channel))
    .map(({ channel }) => channel);
}

function methodsNotCalled(): string[] {
  // Folders that spell the names for their own sake are left out, or each method would count as
  // used.
  const rooms = sourcesIn(RENDERER, /^bridge\/|^state\/calls\/|testing\/|fixture\.ts$|\.test\.ts$/);
  const words = new Set(rooms.match(/\w+/g));
  return Object.keys(bridge).filter((name) => !words.has(name));
}

test('whatever is declared is joined at both ends', async () => {
  const found = [
    ...(await callsNotOffered()).map((name) => `call ${name}`),
    ...channelsNotServed().map((name) => `channel ${name}`),
    ...methodsNotCalled().map((name) => `method ${name}`),
  ];
  expect(found).toEqual([]);
});

test('a separate window has the styles of the page, also those that come later', async () => {
  // The load handlers are set in the same turn as shareStyles, before any sheet can finish
  // loading. The late rule is added after sharing, so order 7 proves that later styles arrive too.
  const seen =
    await workspace.page.evaluate(`import('./styles.js').then(async ({ addStyle, shareStyles }) => {
    const view = window.open('about:blank', 'vnt-media-1');
    shareStyles(view);
    await Promise.all([...view.document.querySelectorAll('link')].map((link) => new Promise((done) => (link.onload = done))));
    addStyle('late.css', '.late { order: 7 }');
    view.document.body.className = 'late tr-pop';
    const { order, position } = view.getComputedStyle(view.document.body);
    const hasTokens = view.getComputedStyle(view.document.body).getPropertyValue('--accent') !== '';
    view.close();
    return { order, position, hasTokens };
  })`);
  expect(seen).toEqual({ order: '7', position: 'fixed', hasTokens: true });
});
