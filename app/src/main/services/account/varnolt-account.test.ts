/*
 * Drives the whole account path against a local double of the service: the browser page is begun,
 * its link comes back, the code is exchanged for a session, and the state is read. openAccount
 * wires createAccount to that double and to a temporary data folder, which account-store reads and
 * writes. Tests queue failures with service.script before the request that shall meet them, so the
 * order of those calls matters. They then compare the answers with what the store remembers and
 * what the service received.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type PersonName, startAccountService } from '../../../../test/doubles/account-service.ts';
import { addServices } from '../../../../test/loopback-service.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { AccountAnswer } from '../../../shared/channels/account.ts';
import { saveMediaMarkup, saveProviders, sendFeedback } from './account-routes.ts';
import { accountOwner, mediaMarkup, sessionToken, who } from './account-store.ts';
import { createAccount } from './varnolt-account.ts';

const NOBODY = { signed: false, email: '', owner: false, name: '', avatar: '' };
const ENTRY = { kind: 'bug', text: 'It broke', version: '1.0.0', shots: 2 };

async function openAccount() {
  const data = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', data);
  const service = await startAccountService();
  onTestFinished(service.close);
  service.pointAt(data);
  const opened: string[] = [];
  const shell = {
    takeLinks: vi.fn(),
    bringForward: vi.fn(),
    tellPage: vi.fn(),
    paidWorkEnds: async () => {},
  };
  const { register, openLink } = createAccount({
    ...shell,
    openExternal: async (page) => void opened.push(page),
  });
  // The bridge has one handler, varnoltAccount, so it is enough to keep the answer that was
  // registered last.
  let channel: (...args: never[]) => unknown;
  register({ handle: (_name, answer) => (channel = answer), on() {}, validateSender: () => true });
  const ask = (...args: unknown[]) => channel(...([{}, ...args] as never[])) as Promise<AccountAnswer>;
  // Asking for the browser opens a page, and the double makes from its address the link that this
  // person would get back. Signing in is left out, so that a test can alter, delay or repeat the
  // link.
  const begin = (name: PersonName) =>
    ask('browser', { lang: 'hy' }).then(() => service.linkFor(opened.at(-1) ?? '', name));
  const signIn = (name: PersonName) => begin(name).then(openLink);
  return { ...shell, data, service, opened, ask, begin, openLink, signIn };
}

test('only the link of the latest sign-in is taken, once, and its session lies in no open file', async () => {
  const { begin, openLink, service, data, opened, bringForward, tellPage } = await openAccount();
  // One nonce is held at a time, so the second begin makes the first link worthless.
  const [older, link] = [await begin('owner'), await begin('owner')];
  expect([...new URL(opened[1] ?? '').searchParams.keys()]).toEqual(['device', 'state', 'name', 'lang']);
  for (const forged of [
    older,
    'varnolt://login?code=1',
    'no link',
    link.replace('login', 'chat'),
    link.replace('varnolt', 'https'),
  ])
    await openLink(forged);
  // Two of the five links, the older one and the one without a state, have the right scheme and
  // host, so they bring the window forward before they are refused. The other three are dropped
  // before that.
  expect([service.requests, who(), bringForward.mock.calls.length]).toEqual([[], NOBODY, 2]);

  // The nonce is cleared before the exchange is awaited, so the second call finds none and sends
  // nothing.
  await Promise.all([openLink(link), openLink(link)]);
  expect(service.requests.map(({ route }) => route)).toEqual(['POST /v1/login/exchange', 'GET /v1/me']);
  expect(who()).toMatchObject({ signed: true, owner: true, email: 'anna@glina.example' });
  expect(tellPage).toHaveBeenCalledOnce();
  expect([...service.sessions.keys()]).toEqual([sessionToken()]);
  for (const name of readdirSync(data).filter((each) => each.startsWith('varnolt-account'))) {
    // As latin1 any byte becomes a character, so the encrypted file can be searched as text, too.
    expect(readFileSync(join(data, name), 'latin1')).not.toContain(sessionToken());
    expect(statSync(join(data, name)).mode & 0o777).toBe(0o600);
  }
});

test('a failed exchange spends the nonce, and a code is good only for its device', async () => {
  const { begin, openLink, service, data } = await openAccount();
  const link = await begin('owner');
  service.script('cut');
  await openLink(link);
  // The nonce was spent before the request was cut, so the same link asks nothing again and the
  // count stays at one.
  await openLink(link);
  expect(service.requests).toHaveLength(1);
  const next = await begin('owner');
  // The damaged file loses the device id between the begin and the exchange. deviceId makes a new
  // one, and the service refuses the code that was given for the former.
  writeFileSync(join(data, 'varnolt-account.json'), '{ broken');
  await openLink(next);
  expect([service.requests.length, who()]).toEqual([2, NOBODY]);
});

test('a read is tried twice and a write once; without an answer the owner stays the owner', async () => {
  const { signIn, ask, service } = await openAccount();
  await signIn('owner');
  service.script('cut');
  expect(await ask('state')).toMatchObject({ state: 'in', me: { owner: true } });
  // Requests use these up in order. The last two meet the first two feedback calls, which is why
  // one says offline, the next says server, and the third gets through.
  service.script('endless', 'endless', 500, 'endless', 'cut', 'cut', 'cut', 500);
  expect([await ask('state'), await ask('state')]).toEqual([{ state: 'offline' }, { state: 'offline' }]);
  expect(await ask('owner', { do: 'all' })).toEqual({ error: 'offline' });
  expect(await ask('cabinet', { do: 'profile', body: { name: 'Anna' } })).toEqual({ error: 'offline' });
  expect([await sendFeedback(ENTRY), await sendFeedback(ENTRY), await sendFeedback(ENTRY)]).toEqual([
    { sent: false, why: 'offline' },
    { sent: false, why: 'server' },
    { sent: true },
  ]);
  expect([service.people.owner.profile.name, service.feedback.length, accountOwner()]).toEqual(['', 1, true]);
});

test('only a 401 to the state signs out; the profile goes with the session and the media settings stay', async () => {
  const { signIn, ask, service } = await openAccount();
  await signIn('owner');
  // The name is cut from 90 characters to 80, and a web address is no avatar, because only
  // embedded base64 images are kept.
  Object.assign(service.people.owner.profile, { name: 'A'.repeat(90), avatar: 'https://spy.example/a.png' });
  expect(await ask('profile')).toMatchObject({ name: 'A'.repeat(80), avatar: '' });
  expect(await saveMediaMarkup({ photo: 2, video: 3, sound: 1 })).toBe(true);
  expect([await saveProviders({ fal: false }), await saveProviders({ kie: true })]).toEqual(['', '']);
  expect(who().name).toHaveLength(80);

  // The service forgets the session while the token stays here. The cabinet reports this without
  // dropping anything; the state drops the session.
  service.sessions.clear();
  expect([await ask('cabinet', { do: 'get' }), who().signed]).toEqual([{ error: 'out' }, true]);
  expect([await ask('state'), who()]).toEqual([{ state: 'out' }, NOBODY]);
  // dropSession passes no media to remember, which then keeps the earlier record. Both providers
  // are there although each was saved by a call of its own.
  expect(mediaMarkup()).toMatchObject({ factor: 3, photo: 2, providers: { fal: false, kie: true } });
});

test('a new session has nothing of the former one, even by an answer that comes late', async () => {
  const { signIn, begin, openLink, ask, service } = await openAccount();
  await signIn('owner');
  let release = () => {};
  service.script(new Promise<void>((resolve) => (release = resolve)));
  const late = ask('state');
  // The sign-in made two requests, so the third is the held one. It must have left with the
  // owner's session before the next sign-in begins.
  await expect.poll(() => service.requests).toHaveLength(3);
  const link = await begin('tester');
  // The exchange goes through and the question who this is fails, so the new session is signed in
  // with no email and no rights.
  service.script(Promise.resolve(), 500);
  await openLink(link);
  expect(who()).toEqual({ ...NOBODY, signed: true });
  release();
  // The late answer still reaches its asker, but it must not be remembered for the session that
  // has replaced its own.
  expect(await late).toMatchObject({ me: { email: 'boris@glina.example' } });
  expect([accountOwner(), await ask('owner', { do: 'all' }), await saveProviders({})]).toEqual([
    false,
    { error: 'owner' },
    'owner',
  ]);
  expect(await ask('cabinet', { do: 'profile', body: { avatar: 'x' } })).toEqual({
    error: 'avatar',
    field: 'avatar',
  });
  expect([await ask('logout'), who()]).toEqual([{ state: 'out' }, NOBODY]);
  // Logout answers before the service has ended the session, hence the poll. The one that remains
  // is the owner's, which was replaced here but never logged out.
  await expect.poll(() => service.sessions.size).toBe(1);
});

test('a word outside the lists is denied, and without a service nothing is asked or opened', async () => {
  const { signIn, ask, service, data, opened, takeLinks } = await openAccount();
  await signIn('owner');
  // Names that every object inherits must not pass as operations, nor an array that would turn
  // into a valid key.
  for (const asked of [
    ['constructor'],
    [['who']],
    ['owner', { do: 'toString' }],
    ['cabinet', { do: 'all' }],
    ['owner'],
  ])
    expect(await ask(...asked)).toEqual({ error: 'denied' });

  addServices(data, { accountHost: '' });
  // The token file is still there, but sessionToken gives nothing while no service is set.
  expect([await ask('state'), await ask('profile')]).toEqual([
    { state: 'out', unset: true },
    { ...NOBODY, unset: true },
  ]);
  for (const asked of [['browser'], ['owner', { do: 'all' }], ['cabinet', { do: 'get' }]])
    expect(await ask(...asked)).toEqual({ error: 'unset' });
  expect(await sendFeedback(ENTRY)).toEqual({ sent: false, why: 'out' });
  // The two requests, the page and the claim of the scheme all come from the sign-in at the start.
  expect([service.requests.length, opened.length, takeLinks.mock.calls.length]).toEqual([2, 1, 1]);
});
