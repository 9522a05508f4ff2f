/*
 * Writes chats straight into the store behind a paired phone from the fixture, then reads them
 * back through the phone's own calls, so masking, cutting and ordering are checked on what the
 * phone would receive. The snapshot call covers the list, the chat call covers messages and the
 * notes under cut answers, and the folder call is checked against both the store and a new
 * snapshot. Every test pairs its own phone and fills its own chats.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { chatTitleFrom, NEW_CHAT_SENTINEL } from '../../../shared/utils-text.ts';
import { setUiLang, t } from '../../core/i18n.ts';
import { pairedPhone, SECRET } from './testing/remote-fixture.ts';

test('the list holds sixty masked chats, the open and the watched one first', async () => {
  setUiLang('en');
  // The expected title 'New chat' is English, and the language outlives the test, so it goes back
  // to Russian for the tests after this one.
  onTestFinished(() => void setUiLang('ru'));
  const { phone, run } = await pairedPhone();
  const add = (id: string, fields: object) =>
    run.chatStore.appendMessage('claude', id, { role: 'user', text: 'hi' }, fields);
  // Sixty-one chats, with c0 the oldest at 1000. By age it would fall off a list of sixty, so only
  // the open mark can bring it to the top.
  for (let n = 0; n <= 60; n++) add(`c${n}`, { title: `Chat ${n}`, updatedAt: 1000 + n });
  // 37 times 'word ' puts 185 characters before the secret, so a cut made ahead of the masking
  // could leave a piece of it behind.
  add('secret', { title: 'old', customTitle: `${'word '.repeat(37)}${SECRET}`, updatedAt: 5000 });
  add('fresh', { title: NEW_CHAT_SENTINEL, updatedAt: 4000 });
  add('shelved', { archived: true, updatedAt: 6000 });
  run.shown('c0');
  const { chats } = await phone.call('phone-snapshot', { watch: { agent: 'claude', chatId: 'shelved' } });
  expect(chats).toHaveLength(60);
  // c0 and the watched chat are both pinned. The watched one has no time in its row and counts as
  // 0, so c0 with 1000 precedes it; then come the unpinned chats, 5000 before 4000.
  expect(chats.slice(0, 4)).toMatchObject([
    { id: 'c0', open: true, title: 'Chat 0', count: 1 },
    { id: 'shelved', gone: true, archived: true },
    { id: 'secret', title: expect.stringMatching(/^word (?!.*aB)/) },
    { id: 'fresh', title: 'New chat' },
  ]);
});

test.each([
  ['anna', ['of-anna']],
  ['', []],
])(
  'of the chats with Codex the phone lists those of the account "%s", as the desk does',
  async (account, ids) => {
    // A spy, so that the test can count how often the account is asked for.
    const codexAccount = vi.fn(() => account);
    const { phone, run } = await pairedPhone({ codexAccount });
    // The third chat carries an empty account. With no account signed in it must stay hidden,
    // although the two empty values are equal.
    for (const acct of ['anna', 'boris', ''])
      run.chatStore.appendMessage('codex', `of-${acct}`, { role: 'user', text: 'hi' }, { acct });
    const { chats } = await phone.call('phone-snapshot');
    expect(chats.map(({ id }: { id: string }) => id)).toEqual(ids);
    // Each time a file is read.
    expect(codexAccount).toHaveBeenCalledTimes(1);
  },
);

test('a key that the store has cut in a title or a preview does not leave either', async () => {
  const { phone, run } = await pairedPhone();
  // Four characters of prefix and 9 times 4 more: a key of 40 characters, whose body can be
  // recognised by any 'aB3x' left over.
  const key = `ghp_${'aB3x'.repeat(9)}`;
  const title = chatTitleFrom(`Please take this:${'.'.repeat(25)}:${key}`);
  run.chatStore.appendMessage(
    'claude',
    'c1',
    { role: 'user', text: `${'word '.repeat(37)}${key}` },
    { title },
  );
  // Shows first that the store does keep the head of the key, once in the title and once in the
  // preview. Without this the next check could pass on texts that never held a key.
  expect(JSON.stringify(run.chatStore.listChats('claude')).match(/ghp_aB3x/g)).toHaveLength(2);
  expect(JSON.stringify((await phone.call('phone-snapshot')).chats)).not.toContain('aB3x');
});

test('a chat comes as its newest messages that fit, with names in place of paths', async () => {
  const { phone, run } = await pairedPhone();
  const attachments = [{ name: 'a.png', path: '/home/anna/a.png' }];
  // The Cyrillic letter takes two bytes in UTF-8, so each text weighs over 6000 bytes before it is
  // cut.
  for (let n = 1; n <= 45; n++)
    run.chatStore.appendMessage(
      'claude',
      'c1',
      { role: 'user', text: `${n} ${'я'.repeat(3000)}`, attachments },
      {},
    );
  const reply = await phone.call('phone-chat', { agent: 'claude', chatId: 'c1' });
  expect(reply).toMatchObject({ total: 45, truncated: 15, messages: { length: 30 } });
  // '45 ' and 1997 letters make exactly 2000 characters, and the attachment has lost its path.
  expect(reply.messages.at(-1)).toMatchObject({
    text: expect.stringMatching(/^45 я{1997}$/),
    attachments: ['a.png'],
  });
  expect((await phone.call('phone-chat', { agent: 'claude', chatId: '../x' })).reason).toBe('unknown-chat');
});

test('an answer comes without the talk between its steps, which would push it out, and says that it was cut off', async () => {
  const { phone, run } = await pairedPhone();
  // 19 characters 200 times over make 3800, more than the 2000 that a message may have, so talk
  // left in front would crowd out the answer.
  const talk = 'Now the next file. '.repeat(200);
  const items = [
    { k: 'note', text: talk },
    { k: 'step', text: 'Read a.ts' },
    { k: 'note', text: '| a | table |', l: 1 },
    { k: 'note', text: 'Yes, go on', l: 1, p: 1 },
  ];
  const save = (text: string, work: object, cut = {}) =>
    run.chatStore.appendMessage('claude', 'c1', { role: 'bot', text, work, ...cut }, {});
  // `from` is the offset at which the talk ends, here 3800; the table shown between the steps has
  // to survive all the same.
  save(`${talk}\n\nAll tests pass.`, { items, from: talk.length });
  // Here the offset equals the length of the text, 3000, so nothing follows it, and the words
  // themselves are still expected.
  save('word '.repeat(600), { items: items.slice(0, 2), from: 3000 }, { cut: 'died' });
  save('Done.', { items: [{ k: 'aside', text: 'Not changed: a.ts' }] });
  const { messages } = await phone.call('phone-chat', { agent: 'claude', chatId: 'c1' });
  expect(messages).toMatchObject([
    { text: '| a | table |\n\nAll tests pass.' },
    { text: expect.stringMatching(new RegExp(`^(word )+.*\\*${t('chat.diedMark')}\\*$`, 's')) },
    { text: 'Done.\n\n*Not changed: a.ts*' },
  ]);
  // The limit covers the words and the mark together: the words give way, the mark stays whole.
  expect(messages[1].text).toHaveLength(2000);
});

test('who has stopped an agent from the phone reads what it had changed by then', async () => {
  const { phone, run } = await pairedPhone();
  // Ten changes against eight rows shown, which leaves two for the closing line.
  const done = Array.from({ length: 10 }, (_, n) => `Edits ${n}.css`);
  run.chatStore.appendMessage('claude', 'c1', { role: 'bot', text: '', cut: 'stopped', done }, {});
  const { messages } = await phone.call('phone-chat', { agent: 'claude', chatId: 'c1' });
  const rows = [...done.slice(0, 8), t('turnReport.more', { n: 2 })].map((row) => `- ${row}`);
  expect(messages[0].text).toBe([`*${t('chat.stopMark')}*\n`, t('chat.doneBefore'), ...rows].join('\n'));
});

test('what a cut answer had changed in a second project is named with that, without the way there', async () => {
  const { phone, run } = await pairedPhone();
  // The chat belongs to yard, and board is the second project. The last path lies in neither, so
  // its bare name is expected.
  const done = ['/home/anna/yard/a.md', '/home/anna/board/a.md', '/home/anna/board/b.md', '/mnt/anna/c.md'];
  const message = { role: 'bot', text: '', cut: 'died', done } as const;
  run.chatStore.appendMessage('claude', 'c1', message, { project: '/home/anna/yard' });
  const { messages } = await phone.call('phone-chat', { agent: 'claude', chatId: 'c1' });
  const rows = messages[0].text.split('\n').slice(-4);
  expect(rows).toEqual(['- yard/a.md', '- board/a.md', '- board/b.md', '- c.md']);
});

test("a folder is chosen by its key, out of the panel's own", async () => {
  const { phone, run } = await pairedPhone();
  run.chatStore.appendMessage('claude', 'c1', { role: 'user', text: 'hi' }, { project: '/home/anna/old' });
  const choose = (folder: string) => phone.call('set-chat-folder', { agent: 'claude', chatId: 'c1', folder });
  const [shop, deep] = (await phone.call('phone-snapshot')).projects;
  // A real path is refused just like an unknown key, since only keys from the snapshot are looked
  // up.
  expect([(await choose('/etc')).reason, (await choose(deep.key)).reason]).toEqual([
    'unknown-folder',
    'folder-too-deep',
  ]);
  await choose(shop.key);
  expect(run.chatStore.listChats('claude')).toMatchObject({ chats: [{ cwd: '/home/anna/shop' }] });
  const board = await phone.call('phone-snapshot');
  // The chat began with another project, so the shop's key in its row also proves that the old
  // project was cleared. The name from the paths may appear nowhere in the snapshot.
  expect([shop.name, board.chats[0].folder, JSON.stringify(board).includes('anna')]).toEqual([
    'shop',
    shop.key,
    false,
  ]);
  await choose('');
  expect((await phone.call('phone-snapshot')).chats[0]).not.toHaveProperty('folder');
});
