/*
 * Runs the studio's channels and its folder and site helpers against real temporary folders, so
 * links, birth times and file sizes behave as they do on disk. Tests of channels get a fake
 * registry and stubbed dependencies, then invoke the stored handlers by name; the others call the
 * helpers directly. Within a test the steps build on each other: folders made, filled or moved by
 * one call are what the next call is judged by.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { t } from '../../core/i18n.ts';
import { configurePlaces } from '../files/index.ts';
import { deskOf } from '../media/testing/desk.ts';
import { missingFrom, siteFiles } from './site-files.ts';
import { register, registerStarter, type StarterDeps } from './studio.ts';
import { folderName, listDocs } from './studio-folder.ts';

/**
 * Creates missing parent folders, and gives each file a text naming it, so that a later read shows
 * whether the file was overwritten or written through a link.
 */
function write(dir: string, ...names: string[]): void {
  for (const name of names) {
    mkdirSync(dirname(join(dir, name)), { recursive: true });
    writeFileSync(join(dir, name), `text of ${name}`);
  }
}

/**
 * Each call has its own project folder, channel map and list of opened paths, so services don't
 * share state. Without `savePath` the save dialog counts as canceled.
 */
function studioService(savePath?: string) {
  const project = tempFolder();
  const opened: string[] = [];
  const channels = new Map<string, (event: unknown, ...args: never[]) => unknown>();
  // Registering a channel just stores its handler in the map. The bind is needed because
  // `Map.prototype.set` fails without its map as `this`.
  const registry = { handle: channels.set.bind(channels), on() {}, validateSender: () => true };
  const deps: StarterDeps = {
    isAllowedPath: (path) => path.startsWith(project),
    hasSkippedSegment: (path) => path.includes('.git'),
    // Any path containing "secret" is refused, which is how the tests below pick a forbidden
    // folder or document.
    writeDenyReason: (path) => (path.includes('secret') ? 'denied' : ''),
    saveAs: deskOf(() => savePath).saveAs,
    openPath: async (path) => void opened.push(path),
    validBrand: (brand) => brand === '#123456',
    buildStarter: (name, brand) => ({ name, brand }),
    writeNew: writeFileSync,
  };
  register(registry, deps);
  registerStarter(registry, deps);
  const call = (name: string, ...args: unknown[]) =>
    channels.get(`studio:${name}`)?.({}, ...(args as never[]));
  return { project, opened, call };
}

/**
 * Undefined means that the folder can't be read, an empty list that it holds no documents. Listing
 * may also write the order file, so it isn't a pure read.
 */
const namesIn = (dir: string) => listDocs(dir)?.map(({ name }) => name);

// The cut at 40 characters drops the last word even if it just fits: 35 letters, a space and
// "bbbb" make exactly 40, and only the 35 letters stay. Fifty letters without a space have no word
// to drop, so 40 remain. In the last row the cut leaves "на 1" at the end, and the short "на" goes
// along with the broken number.
test.each([
  ['Привет! Давай…', 'Привет Давай'],
  ['Лендинг для кофейни «Утро» — версия 2, черновик для клиента', 'Лендинг для кофейни Утро версия 2'],
  [`${'a'.repeat(35)} bbbb cccc`, 'a'.repeat(35)],
  ['x'.repeat(50), 'x'.repeat(40)],
  ['../../etc', 'etc'],
  ["Let's plan 'Kim’s' party", 'Lets plan Kims party'],
  ['?!', 'Чат'],
  [undefined, 'Чат'],
  ['Напиши план праздника улицы Садовой на 17 мая', 'Напиши план праздника улицы Садовой'],
])('the chat %j gets the folder %j', (name, folder) => expect(folderName(name)).toBe(folder));

test('every chat gets a folder of its own, and only inside an enabled project', async () => {
  const { project, call } = studioService();
  const made = [];
  // The names run from "Сайт" and "Сайт 2" to "Сайт 99", which makes 99 folders. The hundredth
  // call finds no free name and gets "busy".
  for (let n = 0; n < 100; n += 1) made.push(await call('create', project, 'Сайт'));
  expect([made[0], made[1], made[99]]).toEqual([
    { ok: true, dir: join(project, 'Студия', 'Сайт') },
    { ok: true, dir: join(project, 'Студия', 'Сайт 2') },
    { ok: false, error: 'busy' },
  ]);
  const studios = join(project, 'Студия');
  // With a document in it, "Сайт 3" may be neither replaced nor dropped, unlike its empty
  // neighbours.
  write(join(studios, 'Сайт 3'), 'plan.md');
  expect([
    await call('create', project, 'Кафе', join(studios, 'Сайт 2')),
    await call('create', project, 'Кафе', join(studios, 'Сайт 3')),
    // It lies in no project that is open.
    await call('create', project, 'Кафе', join(tempFolder(), 'Студия', 'Сайт')),
    await call('drop', join(studios, 'Сайт 3')),
    await call('drop', join(studios, 'Сайт 4')),
    await call('drop', join(studios, 'Сайт 5', '..')),
  ]).toMatchObject([
    { dir: join(studios, 'Кафе') },
    { ok: false },
    { ok: false },
    { ok: false },
    { ok: true },
    { ok: false },
  ]);
  // "Сайт 2" made way for "Кафе" and "Сайт 4" was dropped, so neither can be read any more, while
  // the filled folder kept its document.
  expect(['Сайт 2', 'Сайт 3', 'Сайт 4'].map((name) => namesIn(join(studios, name)))).toEqual([
    undefined,
    ['plan.md'],
    undefined,
  ]);
  for (const [dir, name] of [
    [tempFolder(), 'a'],
    [project, 'secret'],
    [7, 'a'],
  ])
    expect(await call('create', dir, name)).toEqual({ ok: false, error: 'projectOff' });
  expect(await call('list', join(project, 'gone'))).toEqual({ ok: true, gone: true, docs: [] });
  // This name has 41 characters, one more than `folderName` lets through, as a numbered title may.
  // It must come back unchanged: cleaned again, it would lose its " 2" and point to another
  // folder.
  const cleared = join(studios, `${'a'.repeat(39)} 2`);
  expect([await call('anew', cleared), namesIn(cleared), await call('anew', project)]).toEqual([
    { ok: true, dir: cleared },
    [],
    { ok: false, error: 'projectOff' },
  ]);
  // The project has to be known as enabled before it is moved away, for the answers to name the
  // missing project folder as the reason.
  configurePlaces({ getEnabledRoots: () => [project] });
  renameSync(project, `${project}-moved`);
  expect(await call('list', join(studios, 'Кафе'))).toMatchObject({
    gone: true,
    why: t('files.pathMissing', { path: project }),
  });
  expect(await call('create', project, 'Кафе')).toMatchObject({
    ok: false,
    error: 'gone',
    why: expect.any(String),
  });
  expect(await call('anew', cleared)).toMatchObject({ ok: false, why: expect.stringContaining(project) });
  renameSync(`${project}-moved`, project);
  // After a restart it isn't among the open ones.
  const away = join(tempFolder(), 'away');
  // The stubbed `isAllowedPath` refuses this folder, yet the answer is "gone" with its path and
  // not "projectOff", since it is known as an away root.
  configurePlaces({ getEnabledRoots: () => [], getAwayRoots: () => [away] });
  const gone = { ok: false, error: 'gone', why: t('files.pathMissing', { path: away }) };
  expect([await call('list', join(away, 'Студия', 'Кафе')), await call('create', away, 'Кафе')]).toEqual([
    gone,
    gone,
  ]);
});

test("a project's own formatter leaves what lies in a studio as it is, and its check passes", async () => {
  const { project, call } = studioService();
  const dir = join(project, 'Студия', 'Flyer');
  mkdirSync(dir, { recursive: true });
  writeFileSync(join(dir, 'Flyer.html'), '<p>Two\n<b>walks</b></p><p>  </p>');
  writeFileSync(join(dir, 'film.json'), '{"cuts":[\n1,2]}');
  const rules = join(project, 'Студия', '.prettierrc.yaml');
  await call('list', dir);
  expect(existsSync(rules)).toBe(false);
  // The word "prettier" in this file is what `keepUnformatted` looks for. The text is already
  // formatted, so only the studio's documents can make the check fail.
  writeFileSync(join(project, 'package.json'), '{\n  "prettier": {}\n}\n');
  const prettier = resolve('node_modules/prettier/bin/prettier.cjs');
  const check = () => spawnSync('node', [prettier, '--check', '.'], { cwd: project }).status;
  expect(check()).toBe(1);
  await call('list', dir);
  expect(check()).toBe(0);
  // Rules that exist already are the project's own and must survive a listing.
  writeFileSync(rules, 'semi: false\n');
  await call('list', dir);
  expect(readFileSync(rules, 'utf8')).toBe('semi: false\n');
});

test('a document keeps its number when it is saved anew, and a link in place of the order is never written through', () => {
  const dir = tempFolder();
  write(dir, 'b.design.json', 'notes.json', '.notes.md', 'logo.png', 'sub.md/inner.md');
  // A broken order file counts as an empty one and is replaced by the next listing.
  writeFileSync(join(dir, '.order.json'), '[1, 2');
  // The rest is passed over: a JSON file and a picture that are no documents, a hidden file, and a
  // folder whose name ends like a document's.
  expect(listDocs(dir)).toMatchObject([{ name: 'b.design.json', kind: 'design' }]);
  write(dir, 'z.MD');
  listDocs(dir);
  write(dir, 'a.htm', 'saved');
  // The rename gives the design a file born after "a.htm". By birth time alone it would come last;
  // the stored order keeps it first, and the unknown "a.htm" goes behind all stored names.
  renameSync(join(dir, 'saved'), join(dir, 'b.design.json'));
  expect(namesIn(dir)).toEqual(['b.design.json', 'z.MD', 'a.htm']);
  rmSync(join(dir, 'z.MD'));
  listDocs(dir);
  expect(readFileSync(join(dir, '.order.json'), 'utf8')).toBe('"b.design.json/a.htm"\n');

  rmSync(join(dir, '.order.json'));
  // `storedOrder` ignores a link, so the order seems to need writing. Opening with `O_NOFOLLOW`
  // then fails, the listing still succeeds, and the link's target keeps its text.
  symlinkSync(join(dir, 'notes.json'), join(dir, '.order.json'));
  expect(namesIn(dir)).toHaveLength(2);
  expect(readFileSync(join(dir, 'notes.json'), 'utf8')).toBe('text of notes.json');
});

test('a house and a design system are listed under their own names', () => {
  const dir = tempFolder();
  const titleOf = (text: string) => {
    writeFileSync(join(dir, 'New house.arch.json'), text);
    return listDocs(dir)?.[0]?.title;
  };
  // The long note pushes the file past the 1024 bytes that are read, so the head is no complete
  // JSON. The floor's name stands behind a bracket and must not be taken for the house's.
  const rest = `"levels":[{"name":"Floor 1"}],"note":"${'x'.repeat(2000)}"}`;
  expect(titleOf(`{\n  "app": "varnolt-arch",\n  "name": "The \\"[Nest]\\"",${rest}`)).toBe('The "[Nest]"');
  // No title comes from an empty file, from a name that is blank once trimmed, or from a file
  // whose only name is the floor's.
  for (const text of ['', `{"name":" ",${rest}`, `{${rest}`]) expect(titleOf(text)).toBeUndefined();
  writeFileSync(join(dir, 'Crust Crumb.design.json'), '{ "name": "Crust & Crumb", "color": {} }');
  expect(listDocs(dir)?.at(-1)?.title).toBe('Crust & Crumb');
});

test('only a page of the folder opens, which leaves nothing there, and a new design system overwrites none', async () => {
  const { project, call, opened } = studioService();
  write(project, 'index.html', 'plan.md', 'sub/run.html');
  // Only the first opens: "plan.md" is no page, and "sub/run.html" lies below the folder, not
  // directly in it.
  for (const name of ['index.html', 'plan.md', 'sub/run.html'])
    await call('open-page', project, join(project, name));
  expect(opened.map((path) => basename(path))).toEqual(['index.html']);
  // The file viewer opens pages of the project's own folders, too.
  expect(readdirSync(project)).toEqual(['index.html', 'plan.md', 'sub']);
  expect(await call('design-new', project, 'Моя', 'red')).toEqual({ ok: false, error: 'color' });
  await call('design-new', project, 'Моя', '#123456');
  // The first design took "Моя", so the second gets the number, in its file name and in the name
  // within.
  const path = join(project, 'Моя 2.design.json');
  expect(await call('design-new', project, 'Моя', '#123456')).toEqual({ ok: true, path });
  expect(readFileSync(path, 'utf8')).toBe('{\n  "name": "Моя 2",\n  "brand": "#123456"\n}\n');
  for (const _ of [1, 2]) await call('design-new', project, 'Crust & Crumb', '#123456');
  // The file name loses the "&", while the name inside keeps it and still gets the number.
  expect(readFileSync(join(project, 'Crust Crumb 2.design.json'), 'utf8')).toContain('"Crust & Crumb 2"');
});

test('the archive holds the documents but for a refused one, with the pictures that a text shows, and unzip reads it', async () => {
  const out = tempFolder();
  const archive = join(out, 'studio.zip');
  const { project, call } = studioService(archive);
  expect(await call('zip', project)).toEqual({ ok: false, error: 'empty' });
  write(project, 'План.md', 'index.html', 'secret.md', 'logo.png');
  // A text handed over replaces what is on disk for that document, but doesn't get a refused one
  // into the archive.
  const texts = { 'План.md': 'with pictures', 'secret.md': 'told' };
  expect(await call('zip', project, texts)).toEqual({ ok: true, path: archive });
  // The UTF-8 locale lets unzip write the Cyrillic file name as it is.
  execFileSync('unzip', ['-q', archive, '-d', out], { env: { ...process.env, LC_ALL: 'C.UTF-8' } });
  expect(namesIn(out)?.sort()).toEqual(['index.html', 'План.md']);
  expect(readFileSync(join(out, 'План.md'), 'utf8')).toBe('with pictures');
  // Truncating to a larger size stretches the file to 51 MiB without writing that much data.
  truncateSync(join(project, 'index.html'), 51 * 1024 * 1024);
  expect(await call('zip', project)).toMatchObject({ error: 'empty', why: t('studio.zipBig') });
  expect(readFileSync(join(out, 'index.html'), 'utf8')).toBe('text of index.html');

  const canceled = studioService();
  write(canceled.project, 'a.md');
  expect(await canceled.call('zip', canceled.project)).toEqual({ ok: false, canceled: true });
});

test('a page that shows photos from elsewhere is known to lack them on the server', () => {
  const dir = tempFolder();
  // The lake is shown twice but reported once, decoded and without its "../". The picture in "img"
  // is part of the site, and the data and web addresses name no local file.
  const page = `<img src="../my%20lake.jpg"><img src="img/a.png"><img src="data:image/png;base64,AA.BB">
    <video poster="https://a.example/b.jpg"></video><p style="background: url(paper.png)">\${x}</p><img src="../my%20lake.jpg">`;
  mkdirSync(join(dir, 'img'));
  for (const [name, text] of Object.entries({ 'a.html': page, 'img/a.png': '' }))
    writeFileSync(join(dir, name), text);
  const site = siteFiles(dir, () => false) ?? [];
  // A page that vanished after the site was collected reads as empty text instead of making the
  // whole check fail.
  const gone = { rel: 'gone.html', abs: join(dir, 'gone.html') };
  expect(missingFrom([gone, ...site])).toEqual(['my lake.jpg', 'paper.png']);
});

test('a site is the pages and their folders, three levels deep and at most 300 files', () => {
  const dir = tempFolder();
  // A design file counts as the studio's own only at the top, so the one in "assets" belongs to
  // the site. "logo.png" lies three folders deep, the deepest level that is walked.
  const taken = ['assets/x.design.json', 'css/site.css', 'img/a/b/logo.png', 'index.html'];
  write(
    dir,
    ...taken,
    'img/a/b/c/deep.png',
    'docs/a.html',
    'x.design.json',
    'plan.md',
    '.order.json',
    'secret.json',
  );
  const site = () => siteFiles(dir, (path) => path.endsWith('secret.json'))?.map(({ rel }) => rel);
  expect(site()?.sort()).toEqual(taken);
  // With the four files from before this makes exactly 300, which is still allowed. One more, and
  // there is no list at all rather than a shortened one.
  write(dir, ...Array.from({ length: 296 }, (_, n) => `js/${n}.js`));
  expect(site()).toHaveLength(300);
  write(dir, 'one-more.txt');
  expect(site()).toBeUndefined();
});
