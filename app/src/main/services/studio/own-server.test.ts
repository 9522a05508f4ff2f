/*
 * Drives the own-server handlers against an SSH server started for the test, and checks their
 * answers as well as the files that land in that server's home folder. Most tests begin with
 * openLink, whose helpers go through the registered handlers instead of calling the service
 * directly. The usual order is key, authorize, save, publish, because a publishing without a
 * record and a key is refused. What was sent is remembered between calls, in the data folder and
 * on the server, so the steps of a test build on each other and can't be reordered freely.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { sshdMayRun, startSshServer } from '../../../../test/doubles/ssh-server.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { callHere, callWith } from '../../core/safe/patient-fs.ts';
import { tellProjectMove } from '../files/index.ts';
import { fillDisk } from '../files/testing/full-disk.ts';
import { arrivingName, registerOwnServer } from './own-server.ts';
import { cleanCfg } from './own-server-record.ts';

/**
 * Differs from the normal form in several fields at once: blanks and capitals in the host, no
 * port, a slash at the end of the folder. The empty port has to become 22.
 */
const SOUND = {
  host: ' Example.COM ',
  user: 'u_1',
  port: '',
  dir: '/var/my site/',
  url: 'https://example.com',
};

test('a sound record is kept in its normal form', () => {
  const cfg = {
    host: 'example.com',
    user: 'u_1',
    port: 22,
    dir: '/var/my site',
    url: 'https://example.com/',
  };
  // The second call feeds the normal form back in, so cleaning a record that is already clean must
  // change nothing.
  expect([cleanCfg(SOUND), cleanCfg(cfg)]).toEqual([cfg, cfg]);
  // The two fields go opposite ways: the host ends up in its ASCII form, while the address keeps
  // its readable letters and only loses the capital.
  expect(cleanCfg({ ...SOUND, host: 'Глина.рф', url: 'https://Глина.рф' })).toMatchObject({
    host: 'xn--80afpll.xn--p1ai',
    url: 'https://глина.рф/',
  });
});

// One field at a time is broken and the rest stays as in SOUND, so a refusal can only come from
// that field. A host or user with a leading dash would be read as an option by the SSH programs,
// 65536 is one above the highest port, and "2e1" would pass as 20 if it were merely converted to a
// number. The last folder holds a line break, which would start a new line in the SFTP batch, and
// there "!" runs a local command.
test.each(
  Object.entries({
    host: ['', '-oProxyCommand', 'a_b.com', 'a.com.', 'a.com:22', '::1', 'глина.рф/сайт'],
    user: ['', '-F', 'a@b'],
    port: ['0', '65536', '2e1'],
    dir: ['/', '~/', 'a/../b', 'сайт', 'a"\n!id'],
    url: ['ftp://example.com', 'example.com'],
  }),
)('a broken %s refuses the whole record', (field, values) => {
  // Keeps the values that were wrongly accepted, so a failure shows them by name.
  expect(values.filter((value) => cleanCfg({ ...SOUND, [field]: value }))).toEqual([]);
});

/** A publishing that the person has agreed to for every page. */
const allOf = (page: string) => [dirname(page), page, readdirSync(dirname(page))] as const;

/**
 * Everything one test needs, with its own server, project and data folder, so tests share no keys
 * or records.
 */
async function openLink() {
  const server = await startSshServer();
  const project = tempFolder();
  onTestFinished(server.close);
  // The blank and the percent sign are there on purpose: every test with a server then also proves
  // that the key is found in a folder with such a name.
  const data = join(tempFolder(), 'Application Support 100%d');
  // Has to be set before start(), because registering already reads the stored record.
  vi.stubEnv('VARNOLT_USER_DATA', data);
  const channels = new Map<string, (event: unknown, ...args: never[]) => unknown>();
  const opened: string[] = [];
  // Calling it again acts as a restart: the new handlers replace the old ones in the map under the
  // same channel names, while the data folder stays as it was.
  const start = () =>
    registerOwnServer(
      { handle: channels.set.bind(channels), on() {}, validateSender: () => true },
      {
        // A plain prefix check, so a folder whose name merely continues the project's name is
        // allowed too. The test with the renamed project relies on that.
        isAllowedPath: (path) => path.startsWith(project),
        hasSkippedSegment: () => false,
        // Any path with "secret" in it is denied, which gives the tests a file that must not
        // leave.
        writeDenyReason: (path) => (path.includes('secret') ? 'denied' : ''),
        openExternal: async (address) => void opened.push(address),
      },
    );
  // This stop belongs to the first registration only; a later start() has one of its own.
  const { stop } = start();
  // The empty object takes the place of the event. The cast names error and pub together for
  // convenience, though an answer need not have either.
  const call = async (verb: string, ...args: unknown[]) =>
    (await channels.get(`own:${verb}`)?.({}, ...(args as never[]))) as { error?: string; pub: string };
  // Writes the files first and only then lets allOf read the folder, so every name at the top of
  // the studio counts as agreed to. Each call also resets the named files to "text of …", which
  // matters where a test has changed one. No consent to replace is passed, so a clash answers
  // "taken".
  function publish(studio: string, page: string, ...others: string[]) {
    for (const name of [page, ...others]) {
      mkdirSync(dirname(join(project, studio, name)), { recursive: true });
      writeFileSync(join(project, studio, name), `text of ${name}`);
    }
    return call('publish', ...allOf(join(project, studio, page)));
  }
  // Gives only the reason, so undefined means that the server let us in and the folder could be
  // entered.
  const save = async (more = {}) => (await call('save', { ...server.fields, ...more })).error;
  // The key must be authorized before saving, since saving already logs in. Asking for it also
  // makes the pair when there is none.
  async function connect(more = {}): Promise<void> {
    server.authorize((await call('key')).pub);
    expect(await save(more)).toBeUndefined();
  }
  return { server, project, data, opened, call, publish, save, connect, start, stop };
}

test.runIf(sshdMayRun())(
  'a site arrives whole, with a start page and without what may not leave',
  async () => {
    const { server, project, call, publish, opened, connect } = await openLink();
    // Neither a record nor a key exists yet, and that is checked before the studio and the page.
    expect(await publish('Мой [сайт]', 'a.html')).toEqual({ ok: false, error: 'none' });
    await connect({ url: 'https://glina.example' });
    // A leading dash, blanks, brackets, a star, an apostrophe and a hash sign: characters that
    // SFTP would treat as an option, a separator or a pattern if the names weren't quoted.
    const odd = ['-r.css', 'img/a b/ваза [1]*.png', "js/it's #1.js"];
    const answer = await publish(
      'Мой [сайт]',
      'a.html',
      ...odd,
      'secret.html',
      'plan.md',
      'x".css',
      'y\n!touch ran\n.css',
    );
    // Five files are a.html, the three odd names and index.html as a copy of a.html. The denied
    // page, the plan and the two names with a double quote or a line break stay behind. The page
    // is empty because a.html is what the bare address shows.
    expect(answer).toEqual({
      ok: true,
      count: 5,
      url: 'https://glina.example/',
      page: '',
      start: '',
      left: [],
      missing: [],
    });
    const site = join(server.home, 'site');
    // The listing includes folders, hence "img", "img/a b" and "js" beside the five files. It
    // would also show an arriving file that was left over.
    expect(readdirSync(site, { recursive: true }).sort()).toEqual(
      [...odd, 'a.html', 'img', 'img/a b', 'index.html', 'js'].sort(),
    );
    expect(readFileSync(join(site, 'index.html'), 'utf8')).toBe('text of a.html');

    // Published again with another page in view, the site begins as before.
    expect(await publish('Мой [сайт]', 'new.html')).toMatchObject({ ok: true, page: '', start: 'a.html' });
    expect(readFileSync(join(site, 'index.html'), 'utf8')).toBe('text of a.html');

    // Another studio's start page stays, and its files are replaced only when the person agrees.
    expect(await publish('Other', 'b é.html')).toEqual({
      ...{ ok: true, count: 1, page: 'b é.html', start: 'a.html', left: [], missing: [] },
      url: 'https://glina.example/b%20%C3%A9.html',
    });
    expect(readFileSync(join(site, 'index.html'), 'utf8')).toBe('text of a.html');
    // Now the studio brings an index.html of its own, which would replace the one that belongs to
    // the first studio, so the answer names that studio.
    expect(await publish('Other', 'b é.html', 'index.html')).toEqual({
      ...{ ok: false, error: 'taken', studio: join(project, 'Мой [сайт]') },
      ...{ start: 'index.html', before: '' },
    });
    const other = allOf(join(project, 'Other', 'b é.html'));
    // The last argument is the consent to replace. The next call leaves it out and still passes,
    // because the start page now counts as sent by this studio.
    expect(await call('publish', ...other, true)).toMatchObject({ count: 2, page: '' });
    expect(await call('publish', ...other)).toMatchObject({ count: 2 });
    expect(readFileSync(join(site, 'index.html'), 'utf8')).toBe('text of index.html');
    // The page exists, but it is the studio's only file and is denied, so nothing is left to send.
    expect(await publish('Hidden', 'secret.html')).toMatchObject({ error: 'other' });
    expect(await publish('Café "Sun" \\ [1]', 'c.html')).toMatchObject({ ok: true, count: 1 });
    expect(readFileSync(join(site, 'c.html'), 'utf8')).toBe('text of c.html');
    // The file exists, but it isn't listed as a page. The next call fails earlier, as the folder
    // above the project is not an allowed path.
    expect(await publish('Other', 'plan.md')).toMatchObject({ error: 'gone' });
    expect(await call('publish', dirname(project), '')).toMatchObject({ error: 'projectOff' });
    // An empty page opens the site's own address.
    expect([await call('open-site', ''), opened]).toEqual([{ ok: true }, ['https://glina.example/']]);
    // After a restart, too, the window knows what is online.
    expect(await call('status')).toMatchObject({
      online: {
        [join(project, 'Other')]: { page: '', url: 'https://glina.example/' },
        [join(project, 'Café "Sun" \\ [1]')]: { page: 'c.html', url: 'https://glina.example/c.html' },
      },
    });
  },
);

test.runIf(sshdMayRun())(
  "a start page that didn't come from here is replaced only when the person agrees",
  async () => {
    const { server, project, call, publish, connect } = await openLink();
    await connect();
    const start = join(server.home, 'site', 'index.html');
    // Put straight onto the server, so no local record knows of it and only a look at the folder
    // can find it. The folder is there because saving made it.
    writeFileSync(start, 'The school');
    expect(await publish('Site', 'lake.html')).toMatchObject({ error: 'taken', start: 'lake.html' });
    // The refusal must leave no trace: the publishing noted itself as unfinished before it looked,
    // and that note has to be taken back.
    expect([readFileSync(start, 'utf8'), await call('status')]).toMatchObject([
      'The school',
      { unfinished: [] },
    ]);
    const site = allOf(join(project, 'Site', 'lake.html'));
    // Two files: lake.html and its copy as index.html. The call after it needs no consent, as that
    // start page has now come from here.
    expect(await call('publish', ...site, true)).toMatchObject({ ok: true, count: 2 });
    expect(await call('publish', ...site)).toMatchObject({ ok: true, count: 2 });
    expect(readFileSync(start, 'utf8')).toBe('text of lake.html');
  },
);

test.runIf(sshdMayRun())(
  'a publishing that broke off after its start page goes on there without a question, and elsewhere asks',
  async () => {
    const { server, project, call, publish, save, connect } = await openLink();
    // Saving makes the folder, so the foreign start page can be placed in it before the link goes
    // back to the usual one.
    await connect({ dir: '~/other' });
    writeFileSync(join(server.home, 'other', 'index.html'), 'The school');
    expect(await save()).toBeUndefined();
    // An ordinary file where a folder is needed: "static" can't be made, so static/lake.jpg fails
    // after index.html has already arrived.
    const inTheWay = join(server.home, 'site', 'static');
    writeFileSync(inTheWay, '');
    const site = ['Site', 'index.html', 'static/lake.jpg'] as const;
    expect(await publish(...site)).toMatchObject({ ok: false });
    expect(readdirSync(join(server.home, 'site')).sort()).toEqual(['index.html', 'static']);
    rmSync(inTheWay);
    expect(await save({ dir: '~/other' })).toBeUndefined();
    // The unfinished note names the first folder, so it gives no leave in this one, and the
    // school's page is found. This refusal also puts the earlier note back, without which the next
    // publishing into the first folder would ask.
    expect(await publish(...site)).toMatchObject({ error: 'taken' });
    expect(await save()).toBeUndefined();
    expect(await publish(...site)).toMatchObject({ ok: true, count: 2 });
    expect(await save({ dir: '~/third' })).toBeUndefined();
    server.close();
    // A lost line is not one of the answers that restore the earlier note, because files may have
    // arrived before it broke. So the studio is told as unfinished.
    expect(await publish(...site)).toMatchObject({ error: 'reach' });
    expect(await call('status')).toMatchObject({ unfinished: [join(project, 'Site')] });
  },
);

test.runIf(sshdMayRun())(
  "who replaces the page that another studio's site begins with replaces its copy, the start page, too",
  async () => {
    const { server, project, call, publish, connect } = await openLink();
    await connect();
    const start = () => readFileSync(join(server.home, 'site', 'index.html'), 'utf8');
    // Checks both halves each time: without consent the answer is "taken", and with it the same
    // files go through.
    const replace = async (studio: string, page: string, text: string) => {
      const path = join(project, studio, page);
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, text);
      expect(await call('publish', ...allOf(path))).toMatchObject({ error: 'taken' });
      expect(await call('publish', ...allOf(path), true)).toMatchObject({ ok: true });
    };
    expect(await publish('First', 'a.html', 'b.html')).toMatchObject({ count: 3 });
    // The start page is a copy of a.html, so replacing b.html leaves it alone.
    await replace('Second', 'b.html', 'Another page');
    expect(start()).toBe('text of a.html');
    // Here the replaced page is the one the start page was copied from. Otherwise the site would
    // go on showing the old text at its bare address.
    await replace('Third', 'a.html', 'With a new photo');
    expect(start()).toBe('With a new photo');
    // Both the page and its copy belong to this studio by now, so nothing is asked.
    expect(await publish('Third', 'a.html')).toMatchObject({ ok: true, count: 2 });

    // A start page of its own is no copy any more.
    await replace('First', 'index.html', 'Welcome');
    // The start page was last sent as a file of its own, so replacing a.html must not touch it.
    await replace('Fourth', 'a.html', 'Yet another');
    expect(start()).toBe('Welcome');
  },
);

test.runIf(sshdMayRun())(
  'a page that nothing leads to goes online only when the person agrees, and is not asked about again',
  async () => {
    const { server, project, call, connect } = await openLink();
    await connect();
    const studio = join(project, 'Site');
    mkdirSync(studio);
    const write = (name: string, text: string) => writeFileSync(join(studio, name), text);
    // The link is percent-encoded and leads to "our vases.html". It must not count for
    // "vases.html", whose name is merely the end of it.
    write('story.html', '<a href="our%20vases.html">Vases</a><script src="menu.js"></script>');
    // Names quoted in a script count as links as well, which is how visit.html and price-list.json
    // are reached.
    write('menu.js', "add('visit.html'); fetch('price-list.json')");
    write('price-list.json', '[]');
    write('our vases.html', '<a href="story.html">Back</a>');
    write('cash box.html', 'Who counts it');
    write('vases.html', 'What they cost us');
    write('visit.html', '<img src="the%20way.png">');
    write('the way.png', 'A map');
    write('robots.txt', '');
    // Passes exactly the names that were agreed to, unlike allOf, and no consent to replace.
    const send = (...agreed: string[]) => call('publish', studio, join(studio, 'story.html'), agreed, false);
    const start = 'story.html';
    // The page the site would begin with comes first, followed by the pages that nothing leads to.
    // The files that story.html reaches, directly or through menu.js, are not asked about.
    const pages = [start, 'cash box.html', 'vases.html'];
    expect(await send()).toEqual({ ok: false, error: 'beside', pages, start });
    // Written by an agent while the person was asked.
    write('draft.html', 'Not yet');
    write('guests.json', '["Anna"]');
    write('list.json', '["Anna, unpaid"]');
    write('make-bill.mjs', "readFileSync('bill.json')");
    write('bill.json', '{"to": "Anna"}');
    // "list.json" is only the end of the linked "price-list.json", and bill.json is named only by
    // a script that no page loads. So neither counts as reached.
    const own = ['bill.json', 'guests.json', 'list.json', 'make-bill.mjs'];
    const all = [start, 'cash box.html', 'draft.html', 'vases.html', ...own];
    // Consent to the three earlier names isn't enough once others have appeared, and the answer
    // lists all names again, not just the new ones.
    expect(await send(...pages)).toEqual({ ok: false, error: 'beside', pages: all, start });
    // Both refusals came before any file was sent; the empty folder itself was made by saving.
    expect(readdirSync(join(server.home, 'site'))).toEqual([]);
    // Nine files from the beginning and five written later make fourteen, and the copy as
    // index.html is the fifteenth. The call after it agrees to nothing and still passes, as these
    // names have been sent before.
    expect(await send(...all)).toMatchObject({ ok: true, count: 15 });
    expect(await send()).toMatchObject({ ok: true, count: 15 });
    // Made to be printed, and in view.
    write('calls.html', 'Anna, 555');
    // Having the page in view is not consent either. The start is empty because the site already
    // begins with another page.
    expect(await call('publish', studio, join(studio, 'calls.html'), [], false)).toEqual({
      ...{ ok: false, error: 'beside', pages: ['calls.html'], start: '' },
    });
  },
);

test.runIf(sshdMayRun())(
  'the page that a site would begin with is asked about, also where it leads to all others, but not an only page',
  async () => {
    const { project, call, connect } = await openLink();
    await connect();
    const studio = join(project, 'Site');
    mkdirSync(studio);
    const send = (page: string) => call('publish', studio, join(studio, page), [], false);
    writeFileSync(join(studio, 'calls.html'), '<a href="shop.html">Anna, 555</a>');
    writeFileSync(join(studio, 'shop.html'), 'Shop');
    // calls.html leads to shop.html, so only calls.html is asked about: nothing leads to it, and
    // the site would begin with it.
    expect(await send('calls.html')).toMatchObject({ pages: ['calls.html'], start: 'calls.html' });
    rmSync(join(studio, 'calls.html'));
    // An only page goes without a question as long as the site has no start page yet. Two files
    // are sent, the page and its copy.
    expect(await send('shop.html')).toMatchObject({ ok: true, count: 2 });
    // It would take the place of the one that is gone.
    renameSync(join(studio, 'shop.html'), join(studio, 'shop, old.html'));
    writeFileSync(join(studio, 'calls.html'), 'Anna, 555');
    const pages = ['calls.html', 'shop, old.html'];
    // The consent didn't pass to the new name of the shop page, so both are listed.
    expect(await send('calls.html')).toMatchObject({ pages, start: 'calls.html' });
    rmSync(join(studio, 'shop, old.html'));
    // Again an only page, but this time it is asked about, because the site once began with
    // another.
    expect(await send('calls.html')).toMatchObject({ pages: ['calls.html'], start: 'calls.html' });
  },
);

test.runIf(sshdMayRun())(
  'a site begins with the same page after its server was forgotten, changed, or the page renamed',
  async () => {
    const { server, project, call, publish, connect } = await openLink();
    const start = (dir = 'site') => readFileSync(join(server.home, dir, 'index.html'), 'utf8');
    await connect();
    expect(await publish('Inn', 'rooms.html', 'poster.html')).toMatchObject({ start: 'rooms.html' });

    // Forgetting also removes the learned host keys, so the server's new one is accepted on the
    // next login. The key pair is new as well, which is why connect authorizes again.
    server.changeHostKey();
    await call('forget');
    // Written without "~/", this is still the same folder, and the site in it must be recognised.
    await connect({ dir: 'site' });
    const again = { ok: true, count: 3, start: 'rooms.html' };
    // poster.html is in view, yet the start stays with rooms.html. The three files are both pages
    // and the start page.
    expect(await publish('Inn', 'poster.html')).toMatchObject(again);
    expect(start()).toBe('text of rooms.html');

    await connect({ dir: '~/new' });
    // Nothing has been sent to this folder before, so the choice of the start page must be
    // remembered beyond a single place.
    expect(await publish('Inn', 'poster.html')).toMatchObject(again);
    expect(start('new')).toBe('text of rooms.html');

    // The same file under another name: the start follows it, and the old name is reported as left
    // on the server. The second publishing no longer reports it.
    renameSync(join(project, 'Inn', 'rooms.html'), join(project, 'Inn', 'welcome.html'));
    const renamed = { start: 'welcome.html', left: ['rooms.html'] };
    expect(await publish('Inn', 'poster.html')).toMatchObject(renamed);
    expect(await publish('Inn', 'poster.html')).toMatchObject({ ...renamed, left: [] });
    expect(start('new')).toBe('text of rooms.html');

    // With nothing in its place, the page in view follows.
    rmSync(join(project, 'Inn', 'welcome.html'));
    expect(await publish('Inn', 'poster.html')).toMatchObject({
      start: 'poster.html',
      left: ['welcome.html'],
    });
    expect(start('new')).toBe('text of poster.html');
  },
);

test.runIf(sshdMayRun())('a site that was published while its record lay with the keys goes on', async () => {
  const { server, project, data, call, publish, save, start } = await openLink();
  server.authorize((await call('key')).pub);
  await save();
  // The form in which a place is written down, with host, port and folder. It must match the saved
  // record, or the entries below belong to some other server.
  const [place, studio] = [`127.0.0.1:${server.fields.port} ~/site`, join(project, 'Inn')];
  // The data folder for the keys exists by now, because asking for the key made it.
  writeFileSync(
    join(data, 'own-server', 'sent.json'),
    JSON.stringify({
      [place]: { 'index.html': studio, 'rooms.html': studio },
      [`start page ${place}`]: 'rooms.html',
      unfinished: { [studio]: place },
    }),
  );
  // Such a record is taken over while registering, so it takes a restart, with the server already
  // saved.
  start();
  expect(await call('status')).toMatchObject({ unfinished: [studio] });
  // poster.html is in view, but the start page noted in the taken-over record wins.
  expect(await publish('Inn', 'poster.html', 'rooms.html')).toMatchObject({ start: 'rooms.html' });
});

test.runIf(sshdMayRun())('a page that was moved to another chat is published on from there', async () => {
  const { project, server, call, publish, save } = await openLink();
  server.authorize((await call('key')).pub);
  await save();
  expect(await publish('Inn', 'rooms.html', 'poster.html')).toMatchObject({ ok: true });
  expect(await publish('Jazz', 'jazz.html')).toMatchObject({ ok: true, start: 'rooms.html' });
  const [inn, jazz] = [join(project, 'Inn'), join(project, 'Jazz')];
  // A real move of the file, not a new one of the same name. The test after this one covers that
  // other case.
  renameSync(join(inn, 'rooms.html'), join(jazz, 'rooms.html'));
  // The new text shows whether the start page was copied afresh from the moved file.
  writeFileSync(join(jazz, 'rooms.html'), 'Ten rooms');
  const moved = { ok: true, count: 3, start: 'rooms.html' };
  // The three files are jazz.html, rooms.html and the start page. No consent to replace is given,
  // although rooms.html was sent by the other studio.
  expect(await call('publish', ...allOf(join(jazz, 'jazz.html')))).toMatchObject(moved);
  expect(readFileSync(join(server.home, 'site', 'index.html'), 'utf8')).toBe('Ten rooms');
  // The first studio now sends only its poster, and rooms.html isn't reported as left behind,
  // since it lives on in the other one.
  const rest = { ok: true, count: 1, start: 'rooms.html', left: [] };
  expect(await call('publish', inn, join(inn, 'poster.html'), [])).toMatchObject(rest);
});

test.runIf(sshdMayRun())(
  'a page that was renamed or deleted opens no way for one of another chat',
  async () => {
    const { project, server, call, publish, save } = await openLink();
    server.authorize((await call('key')).pub);
    await save();
    expect(await publish('Inn', 'rooms.html', 'poster.html')).toMatchObject({ ok: true });
    const inn = join(project, 'Inn');
    renameSync(join(inn, 'rooms.html'), join(inn, 'welcome.html'));
    // The renamed page is still in its studio, so the start page remains that studio's and the
    // other one has to ask.
    expect(await publish('Jazz', 'index.html')).toMatchObject({ error: 'taken', studio: inn });

    rmSync(join(inn, 'poster.html'));
    const jazz = join(project, 'Jazz');
    writeFileSync(join(jazz, 'poster.html'), 'A draft of the same name');
    // A new file that merely bears the name of a deleted page inherits no consent, so it is asked
    // about like any other.
    expect(await call('publish', jazz, join(jazz, 'index.html'), [])).toMatchObject({
      ...{ error: 'beside', pages: ['poster.html'] },
    });
  },
);

test.runIf(sshdMayRun())("a site doesn't go into the folder of another one unasked", async () => {
  const { project, server, call, publish, save } = await openLink();
  server.authorize((await call('key')).pub);
  await save();
  expect(await publish('Inn', 'rooms.html')).toMatchObject({ ok: true });
  await save({ dir: '~/jazz' });
  expect(await publish('Jazz', 'poster.html')).toMatchObject({ ok: true });
  // The answer names both the studio that is in this folder and the place where the asking site
  // was before.
  expect(await publish('Inn', 'rooms.html')).toMatchObject({
    ...{ error: 'taken', studio: join(project, 'Jazz'), before: expect.stringMatching(/ ~\/site$/) },
  });
  // rooms.html is missing here, so the refusal came before anything was sent.
  expect(readdirSync(join(server.home, 'jazz'))).toEqual(['index.html', 'poster.html']);
  await save();
  expect(await publish('Inn', 'rooms.html')).toMatchObject({ ok: true });
});

test.runIf(sshdMayRun())(
  'a site that was first published on a full disk is published on without a question',
  async () => {
    const { data, server, publish, connect } = await openLink();
    await connect();
    // Only the writing of the local record fails; the server has room. The publishing must succeed
    // all the same.
    fillDisk(join(data, 'published-sites.json'));
    expect(await publish('Site', 'a.html')).toMatchObject({ ok: true });
    expect(existsSync(join(data, 'published-sites.json'))).toBe(false);
    // The server already has a start page and no record is on disk, so passing without a question
    // depends on what is remembered in memory. The first round still has the full disk, and the
    // second, after it is lifted, has to write everything down.
    for (const page of ['b.html', 'c.html']) {
      expect(await publish('Site', 'a.html', page)).toMatchObject({ ok: true });
      callWith(callHere);
    }
    expect(readFileSync(join(data, 'published-sites.json'), 'utf8')).toContain('c.html');
    expect(readdirSync(join(server.home, 'site'))).toContain('c.html');
  },
);

test.runIf(sshdMayRun())('a site whose project was renamed is published on without a question', async () => {
  const { server, project, call, publish, connect } = await openLink();
  await connect();
  expect(await publish('Site', 'a.html')).toMatchObject({ ok: true });
  const studio = join(`${project} of 2026`, 'Site');
  renameSync(project, dirname(studio));
  // Told after the rename, so that what was sent from the old path counts for the new one. Without
  // it the files would seem to belong to another studio.
  tellProjectMove(project, dirname(studio));
  writeFileSync(join(studio, 'new.html'), 'New');
  expect(await call('publish', ...allOf(join(studio, 'new.html')))).toMatchObject({ ok: true, count: 3 });
  expect(readFileSync(join(server.home, 'site', 'index.html'), 'utf8')).toBe('text of a.html');
});

test.runIf(sshdMayRun())(
  'each failure has its reason, and a changed host key is refused until the server is forgotten',
  async () => {
    const { server, data, call, publish, save, connect } = await openLink();
    // Two calls at once must share one making of the pair and get the same key.
    const [{ pub }, again] = await Promise.all([call('key'), call('key')]);
    expect([pub, again.pub]).toEqual([expect.stringMatching(/^ssh-ed25519 \S+ varnolt@/), pub]);
    // The three run one after the other: a port that is no number is refused before any login, at
    // port 1 no server is expected to answer, and the last one reaches the server with a key it
    // doesn't know yet.
    expect([await save({ port: 'x' }), await save({ port: '1' }), await save()]).toEqual([
      'fields',
      'reach',
      'key',
    ]);
    server.authorize(pub);
    // Only the public half is lost. It has to be derived from the private one, or the server would
    // no longer know this computer.
    rmSync(join(data, 'own-server', 'id_ed25519.pub'));
    expect(await save({ dir: 'refused/site' })).toBe('dir');
    // The record is stored before the folder is tried, so the refused folder is still shown.
    expect(await call('status')).toMatchObject({ cfg: { dir: 'refused/site' }, pub });

    expect(await save()).toBeUndefined();
    server.changeHostKey();
    expect([(await publish('Site', 'a.html')).error, readdirSync(join(server.home, 'site'))]).toEqual([
      'hostkey',
      [],
    ]);
    await call('forget');
    // The whole key folder is gone, so the next connect starts with a new pair that must be
    // authorized again.
    expect([await call('status'), existsSync(join(data, 'own-server'))]).toEqual([
      { ok: true, cfg: null, pub: '', unfinished: [], online: {} },
      false,
    ]);
    await connect();
    server.turnReadOnly();
    // Neither the arriving file nor the direct overwrite can be written, so the reason from the
    // second try remains.
    expect((await publish('Site', 'a.html')).error).toBe('dir');
  },
);

test.runIf(sshdMayRun() && existsSync('/dev/full'))(
  'a hosting without room is named as such, and keeps the page that was online',
  async () => {
    const { server, project, call, publish, connect } = await openLink();
    await connect();
    expect(await publish('Site', 'index.html')).toMatchObject({ ok: true });
    const site = join(server.home, 'site');
    const online = () => [readdirSync(site), readFileSync(join(site, 'index.html'), 'utf8')];
    const page = join(project, 'Site', 'index.html');
    writeFileSync(page, 'A longer text');
    // Writing to /dev/full fails for lack of space, and the arriving file leads there, so only
    // that step fails while the folder itself stays usable. The name fits because it is computed
    // from the same public key.
    symlinkSync('/dev/full', join(site, arrivingName()));
    // Some hostings let nobody make a folder, and say so also of one that is there.
    server.refuse('mkdir');
    expect(await call('publish', dirname(page), page)).toMatchObject({ error: 'full' });
    // The link is gone too, because a failed publishing removes its arriving file.
    expect(online()).toEqual([['index.html'], 'text of index.html']);

    // Where no file takes the place of another, it is written over.
    server.refuse('posix-rename');
    // With the rename refused, the second try puts the text straight into index.html.
    expect(await call('publish', dirname(page), page)).toMatchObject({ ok: true });
    expect(online()).toEqual([['index.html'], 'A longer text']);
  },
);

test.runIf(sshdMayRun())(
  'a publishing that the end of the workspace cut off is told until one is done',
  async () => {
    const { server, project, call, publish, start, stop, connect } = await openLink();
    await connect();
    const cutOff = publish('Site', 'a.html');
    // Comes before the publishing has run its first file command, so its runs fail at once. It has
    // still noted itself as unfinished, and that note outlives the restart.
    stop();
    expect(await cutOff).toMatchObject({ ok: false });
    // The stopped registration can't run anything any more, so a new one is needed.
    start();
    expect(await call('status')).toMatchObject({ unfinished: [join(project, 'Site')] });
    expect(await publish('Site', 'a.html')).toMatchObject({ ok: true });
    server.changeHostKey();
    expect(await publish('Site', 'a.html')).toMatchObject({ error: 'hostkey' });
    // A refused host key means that nothing was sent, so the finished state from before is put
    // back.
    expect(await call('status')).toMatchObject({ unfinished: [] });
  },
);

test.runIf(sshdMayRun())(
  'a line that is cut in the middle leaves the whole old page, and says so',
  async () => {
    const { server, project, call, publish, save } = await openLink();
    server.authorize((await call('key')).pub);
    await save();
    expect(await publish('Site', 'index.html')).toMatchObject({ ok: true });
    const page = join(project, 'Site', 'index.html');
    const site = join(server.home, 'site');
    // 1.3 million characters, so the cut at 500,000 falls well inside the file.
    writeFileSync(page, 'A longer text'.repeat(100_000));
    server.cutAfter(500_000);
    expect(await call('publish', dirname(page), page)).toMatchObject({ error: 'reach' });
    // The partial file remains: after a lost line no second login is made to remove it.
    expect(readdirSync(site).sort()).toEqual([arrivingName(), 'index.html']);
    expect(readFileSync(join(site, 'index.html'), 'utf8')).toBe('text of index.html');
    expect(await call('status')).toMatchObject({ unfinished: [dirname(page)] });
  },
);
