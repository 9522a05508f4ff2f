// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { STRINGS } from '../../shared/strings-dict.ts';
import { buildAgentMcpSection } from './agent-section.ts';
import { MCP_CATALOG, MCP_CATALOG_CATS, MCP_REMOTE, mcpCatalogBadges } from './mcp-catalog.ts';
import { loadMcpServers, MCP_KEY, mcpServers } from './mcp-list.ts';
import { mcpFolderOutsideWarning, mcpInsecureUrlWarning } from './own-server-form.ts';

/**
 * Drives the connections as a person would, by pressing buttons and typing, and then checks the
 * page, the storage and the list handed to `saveMcp`. `openPanel` fills the storage, loads the
 * shared list from it and opens the panel from an agent's section. That list lives in its module
 * and outlasts a test, so loading is also what clears the previous test's entries. The catalogue's
 * data and the two warnings are checked directly, without the panel.
 */
const saveMcp = vi.fn(async (_list: unknown) => ({ ok: true }));
const all = (selector: string, root: ParentNode = document) => [
  ...root.querySelectorAll<HTMLInputElement>(selector),
];
const one = (selector: string, root?: ParentNode) => all(selector, root)[0] as HTMLInputElement;
/**
 * Of several buttons with the same words the last one is pressed. No match presses nothing, so a
 * wrong label shows up only in a later expectation.
 */
const press = (text: string, root?: ParentNode) =>
  all('button', root)
    .findLast(({ textContent }) => textContent === text)
    ?.click();
const card = (name: string) => all('.skill-card').find(({ ariaLabel }) => ariaLabel === name) as HTMLElement;
const shownCards = () => all('.skill-card:not([hidden])').map(({ ariaLabel }) => ariaLabel);
const crosses = () => all('.mcp-panel .set-row button');
/**
 * The mock keeps a reference to `mcpServers` itself, so this shows the list as it is now, not a
 * copy from the time of the call.
 */
const sent = () => saveMcp.mock.lastCall?.[0];

function type(field: HTMLInputElement, value: string): void {
  field.value = value;
  // Setting a value from a script fires no event, and the search and the address warning listen
  // for `input`.
  field.dispatchEvent(new Event('input'));
}

function openPanel(stored: unknown = []): void {
  localStorage.setItem(MCP_KEY, JSON.stringify(stored));
  // Must come before the section is built, which draws from the loaded list.
  loadMcpServers();
  document.body.append(buildAgentMcpSection('codex'));
  press('Set up connections');
}

beforeEach(() => {
  // A dialog left open by the previous test is closed before its page is emptied.
  one('.modal-x')?.click();
  document.body.replaceChildren();
  localStorage.setItem('ui:lang', 'en');
  Object.assign(window, { sundrel: { saveMcp, pickFolder: async () => '/notes' } });
});

test('every entry has its words, an exact version or a safe address, and a page for its key', () => {
  for (const { id, cat, name, url, command, args = '', key, site, local } of MCP_CATALOG) {
    const keys = [`mcp.d.${id}`, ...(name ? [] : [`mcp.n.${id}`])];
    expect([keys.filter((each) => !(each in STRINGS)), MCP_CATALOG_CATS.includes(cat)], id).toEqual([
      [],
      true,
    ]);
    if (command === 'npx') expect(args, id).toMatch(/^-y \S+@\d+\.\d+\.\d+( |$)/);
    if (args.includes('mcp-remote')) expect(args, id).toContain(MCP_REMOTE);
    if (url && !local) expect(url, id).toMatch(/^https:\/\//);
    if (key) expect(site, id).toMatch(/^https:\/\//);
  }
  const badges = MCP_CATALOG.filter(({ id }) => /^(context7|sentry|figma-app|elevenlabs)$/.test(id)).map(
    mcpCatalogBadges,
  );
  expect(badges).toEqual([['free'], ['login'], ['local'], ['key', 'uv']]);
});

test('the catalogue is searched and connected; a key goes to the main process and never into storage', () => {
  openPanel();
  type(one('[aria-label="Find a service"]'), '  supaBASE ');
  expect(shownCards()).toEqual(['Supabase']);
  // The search text stays in force, so the category narrows it further and the hint appears.
  press('Design');
  expect([shownCards(), one('.mcp-catalog > .set-hint').hidden]).toEqual([[], false]);

  // GitHub waits for its key: the first press opens the field, the second returns to it. That
  // leaves two servers in the list.
  for (const name of ['Context7', 'Sentry', 'GitHub', 'GitHub']) press('Connect', card(name));
  const field = one('input[type="password"]', card('GitHub'));
  expect([mcpServers.length, document.activeElement]).toEqual([2, field]);
  type(field, ' my-token ');
  press('Connect', card('GitHub'));
  expect(sent()).toMatchObject([
    { type: 'url', url: 'https://mcp.context7.com/mcp', enabled: true },
    { type: 'command', command: 'npx', args: `-y ${MCP_REMOTE} https://mcp.sentry.dev/mcp` },
    { envKey: 'GITHUB_AUTH', envVal: 'Bearer my-token' },
  ]);
  // The pattern is tied to the end of the stored text: after the variable's name comes the mark
  // `hasToken`, with no value.
  expect(localStorage.getItem(MCP_KEY)).toMatch(/"envKey":"GITHUB_AUTH","hasToken":true}]$/);
  expect([one('button', card('Sentry')).disabled, all('input[type="password"]')]).toEqual([true, []]);

  crosses()[1]?.click();
  // With Sentry gone, its card can be connected again, and the focus is on the cross that moved up
  // into its place.
  expect([one('button', card('Sentry')).disabled, document.activeElement]).toEqual([false, crosses()[1]]);
  for (const _ of [1, 2]) crosses()[0]?.click();
  expect([sent(), document.activeElement]).toEqual([[], one('[aria-label="Name"]')]);
});

test('an own server needs its name and its folder; an agent can be left out of one', async () => {
  // Damaged storage: a name that is no text, an `off` that is no list, an entry that is no record,
  // and markup in a name, which must appear as plain text.
  openPanel([{ name: { broken: true }, enabled: true, off: 'codex' }, 'junk', { name: '<b>Off</b>' }]);
  press('Add');
  expect(document.activeElement).toBe(one('[aria-label="Name"]'));
  type(one('[aria-label="Name"]'), ' Notes ');
  press('Add');
  expect(document.activeElement?.textContent).toBe('Choose a folder');
  press('Connect', card('Your own folder'));
  // The folder is picked asynchronously, so the warning has to be waited for.
  await expect
    .poll(() => one('.mcp-form .set-message').textContent)
    .toContain('outside the enabled projects');
  press('Add');
  expect([mcpServers.at(-1), all('.mcp-panel b')]).toMatchObject([
    { name: 'Notes', type: 'folder', path: '/notes' },
    [],
  ]);

  one('.modal-x').click();
  // The third stored entry has no `enabled` and is therefore missing from the sentence.
  expect([one('.set-message').textContent, document.activeElement?.textContent]).toEqual([
    'Connected: (no name), Notes',
    'Set up connections',
  ]);
  const toggle = () => {
    one('.switch input').click();
    return mcpServers[0]?.off;
  };
  // The damaged `off` was loaded as an empty list, so the first click adds the agent and the
  // second removes it.
  expect([toggle(), toggle(), toggle()]).toEqual([['codex'], [], ['codex']]);
});

// A host that merely begins with `localhost` still warns, and so does an address without a host.
test.each([
  ['http://localhost:3000/mcp', false],
  ['HTTP://[::1]/mcp', false],
  ['https://example.com', false],
  [' http://localhost.example.com', true],
  ['http://', true],
])('the address %j warns: %s', (url, warns) => expect(mcpInsecureUrlWarning(url) !== '').toBe(warns));

// `/foo/bar-baz` shares the letters of the root but not the folder. The empty root in the list
// must not make every path count as inside.
test.each([
  ['/foo/bar/', false],
  ['/foo/bar/deep', false],
  ['', false],
  ['/foo/bar-baz', true],
  ['/', true],
])('the folder %j warns: %s', (folder, warns) =>
  expect(mcpFolderOutsideWarning(folder, ['/foo/bar/', '']) !== '').toBe(warns),
);
