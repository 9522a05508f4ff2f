/*
 * Drives sign-in, push, refusals and journal through the calls that a window makes, with git
 * repositories on disk and a double of GitHub at the other end. The push tests start from
 * signedIn, which hands over a repository whose origin is the double and a page that already holds
 * the token. From there they change the repository, push, and compare the answer with what the
 * double received. The tables further down need no push: they hand git's words to pushErrorText,
 * or let a small server answer the sign-in.
 */
import { execFile } from 'node:child_process';
import { appendFileSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { GITHUB_TOKEN, startGithubService } from '../../../../test/doubles/github-service.ts';
import { serve } from '../../../../test/loopback-service.ts';
import { t } from '../../core/i18n.ts';
import { loadGithubToken, migratePlainToken } from './github.ts';
import { parseGithubRemote } from './github-remote.ts';
import { pullLine, pushErrorText } from './push.ts';
import { refuse } from './refusals.ts';
import { gitWindow } from './testing/git-window.ts';
import { repository } from './testing/repository.ts';

/**
 * Leaves a page that is signed in as "ann" and has pushed nothing yet. The push before the sign-in
 * is part of the check: it has to be refused for want of a token, before any test relies on one.
 */
async function signedIn(redirectTo?: string) {
  const hub = await startGithubService(redirectTo);
  const repo = repository();
  repo.git('remote', 'add', 'origin', hub.remote);
  const page = gitWindow([repo.root], hub.services);
  expect(await page.gitPush()).toEqual(refuse('main.git.pushNoToken'));
  // The blank and the line break are what copying a token often brings along; githubLogin trims
  // them, or the token would be refused as unfit for a header.
  expect(await page.githubLogin(` ${GITHUB_TOKEN}\n`)).toEqual({ ok: true, login: 'ann' });
  return { hub, page, ...repo };
}

test('only an address on GitHub itself is bound to it', () => {
  gitWindow([]);
  // Case, a user before the host, ".git", a slash at the end and the port in an ssh address make
  // no difference: all four come out as "a/b".
  const bound = [
    'https://github.com/a/b',
    'https://me@GitHub.com/a/b.git/',
    'git@github.com:a/b.git',
    'ssh://git@github.com:22/a/b',
  ];
  // The text "github.com" occurs in all of these, but not as the host. In the second, for one, it
  // is the user part before the "@", and the host is evil.test. The port counts in a web address,
  // so github.com:8443 is foreign while ssh with :22 is not.
  const foreign = [
    'https://github.com.evil.test/a/b',
    'https://github.com@evil.test/a/b',
    'https://github.com\\@evil.test/b',
    'https://evil.test/github.com/a/b',
    'https://github.com:8443/a/b',
    'git@notgithub.com:a/b',
    'ext::sh github.com:a/b',
  ];
  expect(bound.map(parseGithubRemote)).toEqual(bound.map(() => 'a/b'));
  expect(foreign.filter(parseGithubRemote)).toEqual([]);
});

test('a push sends the one branch, and no credential helper hears the token', async () => {
  const { hub, page, git, root, save } = await signedIn();
  // Git's "store" helper writes what it is told to .git-credentials in the home folder, so the
  // absence of that file further down shows that the helper was not told.
  git('config', `credential.${hub.url}.helper`, 'store');
  git('config', 'credential.useHttpPath', 'true');
  // Never pushed, so it must not turn up among the double's branches at the end.
  git('branch', 'private');
  const info = { ok: true, remote: 'ann/shop', branch: 'main' };
  // With no branch on the other side there is nothing to count from, hence null and not 0. After
  // the first push one more version counts as 1.
  expect(await page.gitPushInfo()).toEqual({ ...info, firstPush: true, aheadCount: null });
  expect(await page.gitPush()).toEqual({ ok: true });
  save('second', { 'b.md': '' });
  expect(await page.gitPushInfo()).toEqual({ ...info, firstPush: false, aheadCount: 1 });
  expect(existsSync(join(page.home, '.git-credentials'))).toBe(false);

  // Legal as refs, but on a command line "--mirror" reads as an option and "+main" as a forced
  // push of main. They are made by update-ref, because git branch turns down a name that begins
  // with a dash.
  for (const name of ['--mirror', '+main']) {
    git('update-ref', `refs/heads/${name}`, 'HEAD');
    git('symbolic-ref', 'HEAD', `refs/heads/${name}`);
    expect(await page.gitPush()).toEqual({ ok: true });
  }
  // main still stands at "first" although the later pushes carried "second": "+main" went out as a
  // branch of its own, and "private" is absent.
  expect(hub.branches().split('\n')).toEqual(['+main second', '--mirror second', 'main first']);
  // The amended version no longer descends from the one that was pushed, so the double has to
  // reject it.
  git('commit', '--amend', '-qm', 'rewritten');
  expect(await page.gitPush()).toEqual(
    refuse('main.git.pushRejected', { line: await pullLine(root, '+main') }),
  );
  git('checkout', '-q', '--detach');
  expect(await page.gitPush()).toEqual(refuse('main.git.pushDetached'));
});

test('versions that GitHub has and the person lacks come in by the line that the refusal names', async () => {
  const { hub, page, git, root, save } = await signedIn();
  const other = repository({ 'README.md': 'Made on GitHub' });
  // Lines typed in a shell don't pass through the app and know nothing of its sign-in, so both
  // repositories send the token in a header of their own.
  for (const each of [git, other.git])
    each('config', 'http.extraHeader', `Authorization: Basic ${btoa(`x-access-token:${GITHUB_TOKEN}`)}`);
  // The double answers from this very process.
  const type = (line: string, cwd: string) => promisify(execFile)('sh', ['-c', line], { cwd });
  // Three rounds: two histories that share no version, then a main that both sides have continued,
  // then a branch whose upstream has another name.
  for (const [at, branch] of ['main', 'main', 'look'].entries()) {
    if (branch === 'look') {
      // Git notes for it that "main" is its branch on GitHub.
      git('checkout', '-b', branch, 'origin/main');
      // Puts "look" on the double, where the other repository pulls it from a few lines on.
      expect(await page.gitPush()).toEqual({ ok: true });
    }
    // The first round skips this, for there the two histories are to have nothing in common.
    if (at > 0) {
      await type(`git pull ${hub.remote} ${branch}`, other.root);
      other.save('theirs', { [`theirs-${at}.md`]: '' });
      save('mine', { [`mine-${at}.md`]: '' });
    }
    // The other side pushes first, so the page's push comes too late and is rejected.
    await type(`git push ${hub.remote} main:${branch}`, other.root);
    const line = await pullLine(root, branch);
    expect(await page.gitPush()).toEqual(refuse('main.git.pushRejected', { line }));
    // The terminal stands in another project.
    await type(line, other.root);
    expect(await page.gitPush()).toEqual({ ok: true });
  }
  // Files of both sides from all three rounds: nothing was overwritten on the way.
  const all = ['README.md', 'a.md', 'mine-1.md', 'mine-2.md', 'theirs-1.md', 'theirs-2.md'];
  expect(git('ls-files').split('\n')).toEqual(all);
});

test('versions with a film that GitHub does not take are sent once the person has done as told', async () => {
  const { hub, page, git, save, root, hook } = await signedIn();
  const words =
    "remote: error: File film.mp4 is 120.50 MB; this exceeds GitHub's file size limit of 100.00 MB";
  // Takes the part of GitHub's size check. It searches all versions reachable from HEAD, so a
  // further version that merely deletes the film would still be refused; the film has to leave the
  // history.
  hook('pre-push', `git rev-list --objects HEAD | grep -q film.mp4 && echo "${words}" >&2 && exit 1; exit 0`);
  for (const branch of ['main', 'main', 'look', 'look']) {
    if (branch !== git('branch', '--show-current').trim()) git('checkout', '-b', branch);
    // Empty until something was pushed, and then the line must remove the first version itself. It
    // is read before the merge below, so in the fourth round the line leads back to the tip of
    // "look" that was sent, and the merge goes into the next version. Two rounds on main and two
    // on look thus make the 4 versions counted at the end.
    const sent = hub.branches() && git('rev-parse', 'HEAD').slice(0, 10);
    if (hub.branches().includes('look')) {
      // What went on in the other branch comes along.
      git('checkout', 'main');
      save('newer', { 'newer.md': '' });
      expect(await page.gitPush()).toEqual({ ok: true });
      git('checkout', 'look');
      git('merge', '--no-edit', 'main');
    }
    const line = `git -C ${root} ${sent ? `reset --soft ${sent}` : 'update-ref -d HEAD'}`;
    // The text of notes.md differs from round to round, so that something remains to commit once
    // the film is gone.
    save('with the film', { 'film.mp4': line, 'notes.md': `${branch} ${line}` });
    expect(await page.gitPush()).toEqual(refuse('main.git.pushTooBig', { file: 'film.mp4', line }));
    rmSync(join(root, 'film.mp4'));
    // Run as told, less the word "git". Neither form of the line touches the files, so notes.md is
    // there for the commit that follows.
    git(...line.split(' ').slice(1));
    expect(await page.gitCommit('Without it')).toMatchObject({ ok: true });
    expect(await page.gitPush()).toEqual({ ok: true });
  }
  expect(hub.branches()).toBe('look Without it\nmain newer');
  // The new branch goes on from the versions of the other.
  expect(git('rev-list', '--count', 'HEAD').trim()).toBe('4');
});

test('the token goes to no other host: not by a push address, a rewrite or a redirect', async () => {
  const thief = await startGithubService();
  const { hub, page, git } = await signedIn(thief.url);
  // The second address is on the right host but names another repository, and is refused as well.
  // The third leaves the remote alone and rewrites the address only for pushing.
  for (const [key, value] of [
    ['remote.origin.pushurl', thief.remote],
    ['remote.origin.pushurl', `${hub.url}/eve/shop.git`],
    [`url.${thief.url}.pushInsteadOf`, hub.url],
  ] as const) {
    git('config', key, value);
    for (const ask of [page.gitPushInfo, page.gitPush])
      expect(await ask()).toEqual(refuse('main.git.pushNotGithub'));
    // One setting at a time; after the last is removed the push goes out again and meets the
    // redirect.
    git('config', '--unset', key);
  }
  expect((await page.gitPush()).ok).toBe(false);
  // A failed push alone would prove little: what counts is that the second service was offered no
  // credentials.
  expect(thief.credentials).toEqual([]);
});

// The two ssh cases end in the same "Could not read from remote repository", so the line before it
// has to decide. Words that match nothing are shown trimmed, and empty ones give the general
// sentence.
test.each([
  ["fatal: unable to access 'https://x/': The requested URL returned error: 403", t('main.git.pushDenied')],
  [' ! [rejected] a4031bc -> main (fetch first)', t('main.git.pushRejected', { line: '' })],
  ["fatal: unable to access 'https://x/': Could not resolve host: x", t('main.git.pushNoNet')],
  [
    'git@github.com: Permission denied (publickey).\nfatal: Could not read from remote repository.',
    t('main.git.pushSshDenied'),
  ],
  [
    'ssh: connect to host github.com port 22: Connection timed out\nfatal: Could not read from remote repository.',
    t('main.git.pushNoNet'),
  ],
  [' hook declined\n', 'hook declined'],
  ['', t('main.git.pushFailGeneric')],
])('a failed push is told in plain words: %s', (said, told) => expect(pushErrorText(said)).toBe(told));

// The last two come with status 200: a login of blanks is empty after the trim, and a page that
// isn't JSON fails in the reading and is told as being offline.
test.each([
  [401, '{}', refuse('main.gh.badToken')],
  [503, '{}', refuse('main.gh.httpError', { code: 503 })],
  [200, '{"login":" "}', refuse('main.gh.noLogin')],
  [200, '<html>', refuse('main.gh.offline')],
])('a token that GitHub answers with %i %s is not stored', async (status, body, refusal) => {
  const api = await serve((_request, response) => response.writeHead(status).end(body));
  onTestFinished(api.close);
  const page = gitWindow([], { githubApiHost: api.url });
  expect(await page.githubLogin('token')).toEqual(refusal);
  expect(await page.githubStatus()).toEqual({ ok: false });
});

// The status calls matter here, as githubStatus may write: after the login and the logout it must
// add nothing, after the loss one entry.
test('the journal tells of each sign-in, sign-out and loss once', async () => {
  const { page } = await signedIn();
  const journal = join(page.data, 'github-journal.jsonl');
  expect(await page.githubStatus()).toEqual({ ok: true, login: 'ann' });
  expect(await page.githubLogout()).toEqual({ ok: true });
  await page.githubStatus();
  // Has no line break at its end, yet the login that follows must still be read as an entry of its
  // own.
  appendFileSync(journal, '{broken');
  await page.githubLogin(GITHUB_TOKEN);
  rmSync(join(page.data, 'github.token.enc'));
  // The first call finds "login" as the last entry and adds "missing"; the second finds "missing"
  // and adds nothing.
  for (const _twice of [1, 2]) expect(await page.githubStatus()).toEqual({ ok: false });
  const events = ['missing', 'login', 'logout', 'login'];
  expect((await page.githubJournal()).entries).toMatchObject(
    events.map((event) => ({ event, login: 'ann' })),
  );
  expect(readFileSync(journal, 'utf8')).not.toContain(GITHUB_TOKEN);

  // The line break at the end must not become part of the token.
  writeFileSync(join(page.data, 'github.token'), 'of-old\n');
  migratePlainToken();
  expect([loadGithubToken(), existsSync(join(page.data, 'github.token'))]).toEqual(['of-old', false]);
});
