// Started by the draft's test and killed in the middle of its answer: a workspace without a window.
import { join } from 'node:path';
import { appendMessage } from '../chat-store/index.ts';
import { init, update } from '../turn-draft.ts';
import { openStore } from './chat-store-fixture.ts';

const data = process.argv[2] ?? '';
const store = openStore({ data });
store.call('chats:append', 'claude', 'c1', { role: 'user', cid: 'q1', text: 'why' }, { title: 'T' });
init({
  draftsDir: () => join(data, 'outbox', 'drafts'),
  saveAnswer: (agent, chatId, message, meta) => appendMessage(agent, chatId, message, meta).ok,
  answerLine: () => {
    throw new Error('This run only drafts');
  },
  sendEvt: () => {},
  now: () => performance.now() * 100,
  timer: () => setTimeout,
});
let text = '';
setInterval(() => {
  text += `word${text.length} `;
  update('claude', 'c1', 'turn-1', text, { qid: 'q1', native: { claudeSessionId: 's1' } });
  process.stdout.write(`${text.length}\n`);
}, 1);
