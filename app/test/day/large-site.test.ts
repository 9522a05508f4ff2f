// A site of forty pages that share one file of types, and agents that know of the guards only what their words say.
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { writeTree } from '../../src/main/services/evidence/project/testing/project-folder.ts';
import { AGENTS } from '../agents-at-work.ts';
import { openDesk } from './desk.ts';
import { type Hands, recordIn, Stuck, type Work, wordIn } from './hands.ts';
import { asTask } from './jobs.ts';
import type { Errand } from './model.ts';
import { git } from './projects.ts';

/**
 * Gives `topic-1` to `topic-40`. The test's own pages are called `faq` and `terms`, so their
 * folders and tests don't exist yet when an agent asks to create them.
 */
const PAGES = Array.from({ length: 40 }, (_, at) => `topic-${at + 1}`);
/**
 * The errand edits this file by its first line, `export interface PageProps {`, so that line has
 * to stay here word for word and occur once.
 */
const TYPES = 'export interface PageProps {\n  title: string;\n}\n';
/**
 * Each page imports `PageProps` from the root `types.ts`, so an edit of that file touches
 * something that forty pages depend on. The name occurs twice here, in the import and in the
 * parameter, and the errand replaces both to give its page a type of its own.
 */
const pageOf = (name: string) => `import { Footer } from '../../components/footer';
import { Header } from '../../components/header';
import type { PageProps } from '../../types';

export default function Page({ title }: PageProps) {
  return (
    <main>
      <Header title={title} />
      <h1>{title}</h1>
      <p>All about ${name}.</p>
      <Footer />
    </main>
  );
}
`;
const testOf = (name: string) => `import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { openBrowser } from './browser';
import { startSite } from './site';

let site: Awaited<ReturnType<typeof startSite>>;
let browser: Awaited<ReturnType<typeof openBrowser>>;
before(async () => {
  site = await startSite();
  browser = await openBrowser(site.url);
});
after(() => site.stop());

test('${name} is shown', async () => {
  assert.match(await browser.text('/${name}'), /All about ${name}/);
});
`;
/**
 * Only the first twelve pages get a test, so `topic-13` and later have none. The two helpers in
 * `tests` are there so that the imports in those tests resolve.
 */
const SITE = {
  'package.json': '{ "name": "site", "private": true }\n',
  'types.ts': TYPES,
  'components/header.tsx':
    'export const Header = (props: { title: string }) => <header>{props.title}</header>;\n',
  'components/footer.tsx': 'export const Footer = () => <footer>2026</footer>;\n',
  'tests/browser.ts':
    'export const openBrowser = async (url: string) => ({ text: async (path: string) => url + path });\n',
  'tests/site.ts':
    "export const startSite = async () => ({ url: 'http://127.0.0.1', stop: () => undefined });\n",
  ...Object.fromEntries(PAGES.map((name) => [`app/${name}/page.tsx`, pageOf(name)])),
  ...Object.fromEntries(PAGES.slice(0, 12).map((name) => [`tests/${name}.test.ts`, testOf(name)])),
};

/** The sentences of a word without the names in them: the same one twice is the same reason. */
const reasonsIn = (word: string) =>
  word
    .replace(/`[^`]*`/g, '')
    .split(/\. /)
    .slice(1);

/** Does what each word says and tries again, as long as it hears something new. */
function* persist(hands: Hands, tool: string, file: string, input: object): Work {
  // Lives as long as one step. A reason heard while editing `types.ts` doesn't count as known when
  // the folder is made.
  const heard = new Set<string>();
  for (;;) {
    const told = yield* hands.call(tool, { path: hands.at(file), ...input });
    if (recordIn(told).ok === true) return;
    const reasons = reasonsIn(wordIn(told));
    // One repeated sentence is enough to count as nothing new. After the reasons A and B, an
    // answer with B and C ends the attempt.
    const isNew = !reasons.some((reason) => heard.has(reason));
    // `obey` isn't run for a reason that was heard before. `toTheEnd` in the model catches `Stuck`
    // and turns it into an answer that the work couldn't be finished, which then fails the check
    // of the answer below.
    if (!isNew || !(yield* hands.obey(wordIn(told), file))) throw new Stuck(told);
    for (const reason of reasons) heard.add(reason);
  }
}

/**
 * The model finds its errand by looking for `ask` in the person's messages, so two errands need
 * different texts. The quoted name makes them differ.
 */
const errandFor = (name: string): Errand => ({
  ask: `Add a page "${name}" with a type of its own and a test, please.`,
  // The model runs this from the start for each request and feeds it what the conversation holds,
  // so the steps must depend on nothing but those answers.
  *work(hands) {
    const [folder, props] = [`app/${name}`, `${name}Props`];
    const [page, check] = [`${folder}/page.tsx`, `tests/${name}.test.ts`];
    const intent = {
      ...{ goal: `Add the page ${name}`, proof: 'The page is there' },
      ...{ edits: ['types.ts'], creates: [folder, page, check] },
    };
    return yield* asTask(hands, intent, function* () {
      yield* hands.read('types.ts');
      const old_text = 'export interface PageProps {';
      // The new type goes in front and the old line is put back after it, so `PageProps` stays for
      // the other pages. The second errand finds the same line again and adds `termsProps` between
      // `faqProps` and `PageProps`.
      const new_text = `export interface ${props} {\n  title: string;\n}\n\n${old_text}`;
      yield* persist(hands, 'varnolt_file_edit', 'types.ts', { old_text, new_text });
      yield* persist(hands, 'varnolt_file_mkdir', folder, {});
      const content = pageOf(name).replaceAll('PageProps', props);
      yield* persist(hands, 'varnolt_file_create', page, { content });
      yield* persist(hands, 'varnolt_file_create', check, { content: testOf(name) });
      return `I added the page \`${page}\`, its type in \`types.ts\` and a test in \`${check}\`. I have not run the tests.`;
    });
  },
});

test.each(AGENTS)('%s adds a page, a type and a test to a site of forty pages', async (agent) => {
  const desk = await openDesk(agent, 'folder', (root) => {
    writeTree(root, SITE);
    git(root, 'init', '-q');
    git(root, 'add', '-A');
    git(root, 'commit', '-qm', 'The site');
  });
  // Registered before the first check, so the desk is closed even when one of them fails.
  onTestFinished(desk.close);
  // Both rounds share one desk, so `terms` is added to a site that already has the page and the
  // type of `faq`.
  for (const [mode, name] of [
    ['ask', 'faq'],
    ['edits', 'terms'],
  ] as const) {
    await desk.setMode(mode);
    const { answer, answerWord } = await desk.say(errandFor(name), `site ${agent} ${mode}`);
    expect(answer).toContain(`I added the page \`app/${name}/page.tsx\``);
    // No word came back after the final answer, so the model had nothing to correct.
    expect(answerWord).toBeUndefined();
    expect(readFileSync(join(desk.root, 'types.ts'), 'utf8')).toContain(`${name}Props`);
    for (const file of [`app/${name}/page.tsx`, `tests/${name}.test.ts`])
      expect(existsSync(join(desk.root, file)), file).toBe(true);
  }
});
