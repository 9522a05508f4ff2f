// What the person attaches in one chat is open to that chat's agent alone.
import { copyFileSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { writeTree } from '../src/main/services/evidence/project/testing/project-folder.ts';
import type { SentAttachment } from '../src/shared/channels/outbox.ts';
import { listOf, parseRecord } from '../src/shared/values.ts';
import { AGENTS, agentAtWork, resultsIn } from './agents-at-work.ts';
import { type ScriptedCall, toolScript } from './doubles/tool-script.ts';

/**
 * Has one chat send files and read them back, then lets a second chat reach for them, once for
 * each entry of AGENTS. The scripted tool calls travel in the message text, and their results are
 * read from the requests that the service received. The steps build on each other: the second
 * message goes out while a waiting command holds the first turn open, and the deletion at the end
 * needs both chats to have left traces on disk.
 */
const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';

test.each(AGENTS)('%s opens the files of its own chat, and none of another', async (agent) => {
  const { workspace, service, person, data, project, results, setMode, shell, tool, turn } =
    await agentAtWork(agent, {});
  await setMode('auto');
  const uploads = join(data, 'uploads');
  const own = join(uploads, agent, 'chat-1');
  // The words tell files apart in a result: lavender and thyme are in files that chat-1 sends,
  // marigold in files that no message attaches.
  writeTree(uploads, {
    'now.csv': 'lavender\n',
    'later.csv': 'thyme\n',
    'letter.csv': 'marigold\n',
    'outbox-spool/q1-0.csv': 'marigold\n',
  });
  writeFileSync(join(uploads, 'logo.png'), Buffer.from(PIXEL, 'base64'));
  const cat = (path: string): ScriptedCall =>
    agent === 'claude' ? { name: 'Read', input: { file_path: path } } : shell(`cat ${path}`);
  const search = (path: string): ScriptedCall =>
    agent === 'claude'
      ? { name: 'Grep', input: { pattern: 'marigold', path, output_mode: 'content' } }
      : shell(`grep -r marigold ${path}`);
  const list = agent === 'claude' ? { name: 'Glob', input: { pattern: '*', path: own } } : shell(`ls ${own}`);
  async function send(id: string, text: string, ...names: string[]): Promise<void> {
    // The path points into uploads itself, while the script reads the file under own, so sending
    // has to bring it into the chat's folder.
    const atts = names.map((name): SentAttachment => {
      const kind = name.endsWith('.png') ? 'image' : 'file';
      return { kind, name, path: join(uploads, name) };
    });
    const settings = { mode: 'folder', sandbox: 'folder', web: true };
    const message = { agent, chatId: 'chat-1', instanceId: `${agent}-1`, text, settings, project, atts };
    await workspace.page.evaluate(
      async ([request = '', sent]) => {
        await window.sundrel.outboxAttach(sent.agent, sent.chatId, sent.instanceId, sent.settings);
        await window.sundrel.submitMessage(request, sent);
      },
      [id, message] as const,
    );
  }
  /** An answer names the messages that it answers. */
  const answered = () =>
    readFileSync(join(data, 'chats', agent, 'chat-1.jsonl'), 'utf8')
      .split('\n')
      .flatMap((line) => listOf(parseRecord(line)?.sourceQids));

  // The second file comes while the turn runs.
  const wait = `until cat ${own}/later.csv; do sleep 0.1; done`;
  // The loop ends when cat succeeds, so the turn stays open until later.csv is in the chat's
  // folder. Without it the last read could run before the second message is sent.
  const waiting = tool('command', { executable: 'bash', argv: ['-c', wait], cwd: project });
  await send(
    '1',
    toolScript(cat(join(own, 'now.csv')), list, waiting, cat(join(own, 'later.csv'))),
    'now.csv',
    'logo.png',
  );
  await expect.poll(() => JSON.stringify(results()), { timeout: 240_000 }).toContain('lavender');
  await send('2', 'And this one.', 'later.csv');
  // Codex takes the second message in a turn of its own, which makes the same calls again.
  await expect.poll(answered, { timeout: 240_000 }).toHaveLength(2);
  // Takes the first request that holds exactly four results, since later ones may hold more. The
  // third is skipped: the waiting command prints thyme as well, so it would prove nothing about
  // the last read.
  const [, listed, , later] = service.requests.map(resultsIn).find(({ length }) => length === 4) ?? [];
  expect([listed, later]).toEqual([expect.stringContaining('.png'), expect.stringContaining('thyme')]);

  // The second one belongs to the other chat.
  const pictures = [join(project, 'cat.png'), join(uploads, 'logo.png')];
  copyFileSync(join(uploads, 'logo.png'), join(project, 'cat.png'));
  // Even now.csv, which chat-1 could read, must stay closed here, and a search from uploads
  // downwards must not bring up a line of it either.
  const told = await turn(
    'folder',
    ...[join(own, 'now.csv'), join(uploads, 'letter.csv'), join(uploads, 'outbox-spool/q1-0.csv')].map(cat),
    ...[search(uploads), search(own)],
    ...(agent === 'codex' ? pictures.map((path) => ({ name: 'view_image', input: { path } })) : []),
  );
  expect(JSON.stringify(told)).not.toMatch(/lavender|marigold/);
  const heard = JSON.stringify(service.requests.at(-1));
  expect(heard).toContain('attached this in another chat');
  // Splitting gives one piece more than there are matches. Two pieces for Codex mean that one
  // picture was shown, the project's cat.png, and the one in uploads was not.
  expect(heard.split('"input_image"')).toHaveLength(agent === 'codex' ? 2 : 1);
  expect(person.cards).toEqual([]);

  // All goes with its chat, also what the agent's program remembers of it. The rest belongs to others.
  const deleted = await workspace.page.evaluate((id) => window.sundrel.chatsDelete(id, 'chat-1'), agent);
  expect(deleted).toEqual({ ok: true });
  const remembered = () =>
    readdirSync(data, { recursive: true, encoding: 'utf8' }).filter((path) =>
      /(projects|sessions)\/.*\.jsonl$/.test(path),
    );
  // One record is left, that of the second chat. It is polled because the removal may end after
  // chatsDelete has answered.
  await expect.poll(remembered).toHaveLength(1);
  const notes = () =>
    readdirSync(data)
      .filter((name) => name.endsWith('.json'))
      .filter((name) => readFileSync(join(data, name), 'utf8').includes('chat-1'));
  await expect.poll(notes).toEqual([]);
  const left = readdirSync(uploads, { recursive: true, encoding: 'utf8' });
  // The pattern passes over empty folders but would catch a leftover chat-1. The sent files must
  // be gone from uploads itself, too, while letter.csv stays.
  expect(left.filter((path) => /\.|chat-1$/.test(path))).toEqual(['letter.csv', 'outbox-spool/q1-0.csv']);
});
