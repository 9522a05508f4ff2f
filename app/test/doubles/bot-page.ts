// The page on which a person plays Telegram and the phone against the bot's double.
import { randomBytes } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import type { Bot, Line } from './bot.ts';
import { createPhone } from './phone.ts';

/**
 * A form's id is the action that it posts, and its field names are what the action reads, so the
 * two must change together. The script asks for `look` again 700 ms after each answer and redraws
 * only lists that have changed, which keeps a choice or a half-typed text. As all this is one
 * template literal, a backtick or a dollar sign with a brace would end or fill it here, and a line
 * break inside the script's strings needs the double backslash.
 */
const PAGE = `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>The bot's double</title>
<style>
  body { display: flex; flex-wrap: wrap; gap: 1em 3em; margin: 1em; font: 16px system-ui }
  section { flex: 1 1 20em; min-width: 0 } p, li, pre { white-space: pre-wrap; overflow-wrap: anywhere }
  input, select, button { margin: 2px; max-width: 100%; min-height: 2.2em; font: inherit }
</style>
<section><h2>Telegram</h2>
  <form id="task"><select name="sessionId" id="routes"></select><input name="text" placeholder="Task"><button>Send the task</button></form>
  <ol id="told"></ol>
  <details><summary>For whoever writes a bot</summary>
    <input name="key" form="task" placeholder="The task's key (optional)">
    <form id="mood"><select name="mood"><option>well<option>refuses<option>silent</select><button>Set the bot's mood</button></form>
    <form id="drop"><button>Drop the line</button></form><form id="hush"><button>Answer the alarms</button></form></details></section>
<section><h2>Phone</h2><p id="state"></p>
  <form id="pair"><input name="code" placeholder="Code"><input name="pin" placeholder="New PIN"><input name="label" value="My phone"><button>Pair</button></form>
  <form id="unlock"><input name="pin" placeholder="PIN"><button>Unlock</button></form>
  <div id="open"><form id="lock"><button>Lock</button></form><div id="cards"></div>
  <form id="fresh"><select name="agent"><option>claude<option>codex</select><button>New chat</button></form>
  <form id="send"><select name="chat" id="chats"></select><input name="text" placeholder="Message"><input name="file" type="file"><button>Send</button></form>
  <form id="stop"><button>Stop</button></form></div>
  <pre id="reply"></pre><div id="messages"></div></section>
<script type="module">
const $ = (id) => document.getElementById(id);
const make = (tag, textContent, more) => Object.assign(document.createElement(tag), { textContent }, more);
const post = async (what, body) => (await fetch(what, { method: 'POST', body: JSON.stringify({ chat: $('chats').value, ...body }) })).json();
const act = async (what, body) => {
  const reply = await post(what, body);
  $('reply').textContent = JSON.stringify(reply);
  return reply;
};
const reasons = {
  'unknown-device': 'Not paired. Type the code that Settings → Remote shows',
  'remote-disabled': 'Switched off under Settings → Remote',
  'desktop-offline': 'VARNOLT is not running', 'no-reply': 'The computer does not answer',
};
const drawn = {};
/** A list is empty while the line is down: the same chat is chosen afterwards. */
const picked = {};
function draw(id, items, nodesOf) {
  if (drawn[id] === JSON.stringify(items)) return;
  drawn[id] = JSON.stringify(items);
  const chosen = (picked[id] = $(id).value || picked[id]);
  $(id).replaceChildren(...items.flatMap(nodesOf));
  // A chat that isn't there yet, or no more, leaves the choice empty: the next message would reach another one.
  if (chosen) $(id).value = chosen;
}
const option = ([value, label]) => make('option', label, { value });
for (const form of document.forms) form.onsubmit = async (event) => {
  event.preventDefault();
  const { file, ...fields } = Object.fromEntries(new FormData(form));
  const bytes = file?.size ? Array.from(new Uint8Array(await file.arrayBuffer())) : undefined;
  // What was not taken stays in its field. Its key tells a second try from a second message: the first may have arrived.
  form.inert = true;
  const requestKey = (form.dataset.key ||= crypto.randomUUID());
  const reply = await act(form.id, { ...fields, fileName: file?.name, bytes, requestKey }).catch(() => undefined);
  form.inert = false;
  if (!reply) $('reply').textContent = 'No connection. Press again to send it.';
  if (!reply || reply.ok === false || reply.error) return;
  // The next message is for the chat that was just begun.
  if (form.id === 'fresh') $('chats').value = picked.chats = reply.agent + ' ' + reply.chatId;
  form.dataset.key = '';
  for (const sent of form.querySelectorAll('[name=text], [type=file]')) sent.value = '';
};
document.oninput = ({ target }) => { target.form.dataset.key = ''; };
for (;; await new Promise((done) => setTimeout(done, 700))) {
  const { routes, told, board, chat } = await post('look').catch(() => ({}));
  if (!board) $('state').textContent = 'No connection';
  if (!board) continue;
  draw('routes', routes.map((route) => [route.sessionId, route.agent + ': ' + (route.title || route.chatId)]), option);
  draw('told', told.map((line) => [line]), ([line]) => make('li', line));
  $('state').textContent = board.reason ? reasons[board.reason] ?? board.reason : board.locked ? 'Locked: enter the PIN' : board.presence;
  $('pair').hidden = !/unknown-device|revoked/.test(board.reason);
  $('unlock').hidden = !board.locked;
  $('open').hidden = !board.presence;
  draw('chats', (board.chats ?? []).map((row) => [row.agent + ' ' + row.id, row.agent + ': ' + row.title + (row.open ? ' (open)' : '')]), option);
  draw('messages', (chat?.messages ?? []).map(({ role, text, attachments = [] }) => [role + ':', text, ...(text.length < 1999 ? [] : ['… (the rest is on the desktop)']), ...attachments]), (words) => make('p', words.join(' ')));
  draw('cards', (board.confirms ?? []).map((card) => [card]), ([card]) => [
    make('pre', [card.text, ...card.warnings].join('\\n')),
    make('button', 'Allow', { onclick: () => act('answer', { card, answer: 'confirm' }) }),
    make('button', 'Decline', { onclick: () => act('answer', { card, answer: 'decline' }) }),
  ]);
}
</script>`;

/** Whoever knows the address commands the agents, so it holds a random token. */
export async function serveBotPage(bot: Bot) {
  // One phone serves the page for as long as the server runs. Reloading the page doesn't make a
  // new one, and two open tabs act as the same phone.
  const phone = createPhone(bot);
  const token = randomBytes(16).toString('hex');
  // The names are the last part of the posted address: the ids of the forms, and `look` and
  // `answer`, which the script posts itself. Each action gets the sent fields and the chosen chat,
  // already split into agent and id.
  const actions: Record<string, (sent: Line, chat: { agent: string; chatId: string }) => unknown> = {
    // The two calls run one after the other. With no chat chosen the second is left out and `chat`
    // is an empty string, which the page draws as no messages.
    look: async (_sent, chat) => ({
      routes: bot.routes,
      told: bot.kept.told,
      board: await phone.call('phone-snapshot', { watch: chat }),
      chat: chat.chatId && (await phone.call('phone-chat', chat)),
    }),
    // An empty key field arrives as an empty string, hence `||`. The page's `requestKey` stays the
    // same until the task is taken, so a second press after a lost reply repeats the same issuance
    // and doesn't make a new task.
    task: ({ sessionId, text, key, requestKey }) => ({
      key: bot.sendTask(sessionId, text, key || requestKey),
    }),
    // Changes the running bot, which reads its mood at each message, so the next one already meets
    // the new mood.
    mood: ({ mood }) => Object.assign(bot, { mood }).mood,
    drop: bot.dropLine,
    // Puts an empty record in place of the alarms. The bot's `look` reads `kept.alarms` anew every
    // second, so the repetitions end there.
    hush: () => Object.assign(bot.kept, { alarms: {} }).alarms,
    pair: ({ code, pin, label }) => phone.pair(code, pin, label),
    unlock: ({ pin }) => phone.unlock(pin),
    lock: () => phone.call('lock'),
    fresh: ({ agent }) => phone.call('new-chat', { agent }),
    // JSON has no bytes, so the page sends a file as a list of numbers, which becomes a buffer
    // here. Without a file `bytes` is undefined, and so is the whole argument.
    send: ({ text, fileName, bytes, requestKey }, { agent, chatId }) =>
      phone.send(agent, chatId, text, bytes && { [fileName]: Buffer.from(bytes) }, requestKey),
    stop: (_sent, chat) => phone.call('request-stop', chat),
    // The page sends back the whole card that it drew, so the answer belongs to what the person
    // saw, even if the board has changed since.
    answer: ({ card, answer }) => phone.answer(card, answer),
  };

  const server = createServer(async (request, response) => {
    // An address such as `/token/look` splits into an empty string, the token and the action. The
    // page itself has an empty action.
    const [, given, action = ''] = (request.url ?? '').split('/');
    // Checked before anything else is read or done, so a request without the token learns nothing
    // but the 404.
    if (given !== token) return void response.writeHead(404).end();
    if (request.method !== 'POST')
      return void response.writeHead(200, { 'content-type': 'text/html' }).end(PAGE);
    try {
      const sent = JSON.parse(await text(request));
      // The page joins agent and id with one space: `claude abc` gives `claude` and `abc`. When
      // nothing is chosen both are empty strings.
      const [agent = '', chatId = ''] = String(sent.chat).split(' ');
      // An unknown action, or one that returns nothing such as `drop`, is answered with an empty
      // object. The page takes that as success, since it has neither `ok: false` nor an `error`.
      response.end(JSON.stringify((await actions[action]?.(sent, { agent, chatId })) ?? {}));
    } catch (error) {
      // The failure goes out as a normal JSON reply with an `error`. The page shows it and keeps
      // the typed text, for example when a task names a chat that is no longer published.
      response.end(JSON.stringify({ error: String(error) }));
    }
  });
  // Port 0 lets the system pick a free one, and the number can be read only once the server
  // listens. The loopback address keeps other machines out.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/${token}/`,
    // `close` alone only refuses new connections. The page polls over one that is kept alive, so
    // those have to be ended as well.
    close: () => server.close().closeAllConnections(),
  };
}
