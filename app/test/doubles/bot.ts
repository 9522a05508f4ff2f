// A double of the bot process, written from BOT-PROTOCOL.md. It imports nothing of the workspace,
// so that one mistake can't stand on both sides. What it would send to Telegram stands in `kept.told`.
import { randomUUID } from 'node:crypto';
import { chmodSync, existsSync, lstatSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { createInterface } from 'node:readline';

// biome-ignore lint/suspicious/noExplicitAny: a line is whatever the other side wrote
export type Line = Record<string, any>;

/** What outlives the bot's process. */
interface Kept {
  /** Tasks without a result, by their keys. */
  tasks: Record<string, { line: Line; deadline: number }>;
  /**
   * By the same keys as the tasks. An entry here makes a repeated result do nothing.
   */
  results: Record<string, Line>;
  /** Ids of notices, of `say` rows, and of reminders with their day. */
  delivered: string[];
  told: string[];
  /**
   * By the reminder's id. `at` is when the alarm was last told, from which the next repetition is
   * counted.
   */
  alarms: Record<string, { text: string; at: number }>;
  phone?: { deviceId: string; deviceKey: string };
}

const REPLY_WAIT_MS = 25_000;
const TASK_DEADLINE_MS = 6 * 3_600_000;
const ALARM_AGAIN_MS = 60_000;
const BODY_MAX_BYTES = 256 * 1024;

export type Bot = Awaited<ReturnType<typeof startBot>>;

/**
 * Whoever starts a bot again on the same path gets its tasks, results and delivered ids back from
 * the state file. Routes, open calls and what was heard begin empty.
 */
export async function startBot(socketPath: string, stateFile = `${socketPath}.bot.json`) {
  const kept: Kept = existsSync(stateFile)
    ? JSON.parse(readFileSync(stateFile, 'utf8'))
    : { tasks: {}, results: {}, delivered: [], told: [], alarms: {} };
  const replies = new Map<string, (reply: Line) => void>();
  // Routes can be published many times on one connection. This keeps `sendTasks` from sending a
  // task again each time.
  const sentOnThisLine = new Set<string>();
  let line: Socket | undefined;
  let lastCall: Promise<unknown> = Promise.resolve();

  // The new state is written in full beside the old one and then renamed over it, so a reader
  // finds either of them whole, never a part.
  function save(): void {
    writeFileSync(`${stateFile}.tmp`, JSON.stringify(kept), { mode: 0o600, flush: true });
    renameSync(`${stateFile}.tmp`, stateFile);
  }

  /** Telegram refuses an empty message, and one of more than 4096 characters. */
  function tell(text: string): void {
    if (!text.trim()) throw new Error('The workspace gave the bot nothing to say');
    // The `s` flag lets the dot match line breaks too. A text of 10,000 characters becomes pieces
    // of 4096, 4096 and 1808.
    kept.told.push(...(text.match(/.{1,4096}/gs) ?? []));
  }

  function tellOnce(id: string, text: string): boolean {
    if (kept.delivered.includes(id)) return false;
    kept.delivered.push(id);
    tell(text);
    save();
    return true;
  }

  // Without a connection the message is dropped. A task isn't lost by that, since it stays in
  // `kept.tasks` and goes out after the next connection.
  const send = (message: Line) => void line?.write(`${JSON.stringify(message)}\n`);
  const routeOf = (sessionId: string) => bot.routes.find((route) => route.sessionId === sessionId);
  // The default is worked out at each call, so it follows the present mood. A given reason such as
  // `no engine` refuses in any mood.
  const ack = (error = bot.mood === 'refuses' ? 'the double refuses' : '') =>
    error ? { accepted: false, error } : { accepted: true };

  /** A task goes again on every connection, once its chat is published. */
  function sendTasks(): void {
    for (const [key, task] of Object.entries(kept.tasks)) {
      const route = routeOf(task.line.sessionId);
      if (!route || sentOnThisLine.has(key)) continue;
      sentOnThisLine.add(key);
      // The instance comes from the route as it is published now, because the stored line may
      // carry the one of an earlier connection.
      send({ ...task.line, instanceId: route.instanceId });
    }
  }

  function storeResult(key: string, result: Line): void {
    // The first result wins, also when it was the bot's own for a task out of time: a late answer
    // is acknowledged but not told.
    if (kept.results[key]) return;
    kept.results[key] = { engine: routeOf(result.sessionId)?.agent, ...result };
    tell(result.ok ? result.result : (result.text ?? `Failed: ${result.error}`));
    delete kept.tasks[key];
    save();
  }

  const handlers: Record<string, (message: Line) => void> = {
    ping: () => send({ type: 'pong' }),
    'register-routes'({ routes }) {
      // Routes whose id is outside 8 to 200 characters are left out silently, so their chats can't
      // be given tasks.
      bot.routes = routes.filter(({ sessionId }: Line) => sessionId.length >= 8 && sessionId.length <= 200);
      sendTasks();
    },
    'register-ovrel': () => send({ type: 'ovrel-registered', ok: ack().accepted, error: ack().error }),
    'task-result'(result) {
      const { issuanceKey, requestId } = result;
      // A refused result isn't stored, and its task stays open. A repeated one is accepted again
      // without being told twice.
      if (ack().accepted) storeResult(issuanceKey || requestId, result);
      send({ type: 'task-result-ack', issuanceKey, requestId, ...ack() });
    },
    'enqueue-notification'({ payload }) {
      const answer = payload.engine ? ack() : ack('no engine');
      if (answer.accepted) tellOnce(payload.deliveryId, payload.text);
      send({ type: 'notification-ack', ...answer });
    },
    'ovrel-event'({ payload }) {
      const answer = kept.phone ? ack() : ack('no phone');
      if (answer.accepted && payload.type === 'answer-ready')
        tellOnce(payload.eventId, 'The agent has answered.');
      send({ type: 'ovrel-event-ack', ...answer });
    },
    'ovrel-reply': ({ callId, reply }) => replies.get(callId)?.(reply),
  };

  function relay(call: Line): Promise<Line> {
    if (!line) return Promise.resolve({ ok: false, reason: 'desktop-offline' });
    if (Buffer.byteLength(JSON.stringify(call.body ?? {})) > BODY_MAX_BYTES)
      return Promise.resolve({ ok: false, reason: 'bad-body' });
    const callId = randomUUID();
    // The code may be typed in any case and with any separators: `ab12 cd34` becomes `AB12CD34`
    // and goes out as `AB12-CD34`.
    const typed = String(call.body?.code)
      .toUpperCase()
      .replace(/[^A-Z0-9]/g, '');
    const body =
      call.method === 'pair' ? { ...call.body, code: `${typed.slice(0, 4)}-${typed.slice(4)}` } : call.body;
    return new Promise<Line>((resolve) => {
      // Registered before sending, so the reply finds its call. If the time runs out first, the
      // entry is removed and a late reply is ignored.
      replies.set(callId, resolve);
      setTimeout(resolve, REPLY_WAIT_MS, { ok: false, reason: 'no-reply' }).unref();
      send({ type: 'ovrel-command', callId, ...call, body });
    }).finally(() => replies.delete(callId));
  }

  /** The reminders of this minute in the desktop's zone, the notices, and what has run out of time. */
  function look(now = Date.now()): void {
    // `Object.entries` makes a list of its own, so `storeResult` may delete tasks during the loop.
    // A test can pass `now` and needn't wait.
    for (const [key, { deadline }] of Object.entries(kept.tasks))
      if (now > deadline) storeResult(key, { ok: false, error: 'no answer in time' });
    const file = `${socketPath}.reminders.json`;
    // `lstat` doesn't follow links, so a link in place of the file is ignored, as is a file that
    // belongs to another user.
    const status = lstatSync(file, { throwIfNoEntry: false });
    if (!status?.isFile() || status.uid !== process.getuid?.()) return;
    const { tzOffsetMin, list, say } = JSON.parse(readFileSync(file, 'utf8'));
    // The moment is shifted by the offset and then read as UTC. With 180 minutes, 21:30 UTC reads
    // as 00:30 of the next day, and the weekday moves along.
    const local = new Date(now + tzOffsetMin * 60_000);
    const [day, minute] = [local.toISOString().slice(0, 10), local.toISOString().slice(11, 16)];
    for (const { id, text } of say) tellOnce(id, text);
    for (const { id, text, time, days, alarm } of list) {
      const isDue = time === minute && (days.length === 0 || days.includes(local.getUTCDay()));
      // The day and time in the id make it once a day, although this runs every second of the
      // minute. The alarm begins only with the first telling.
      if (isDue && tellOnce(`${id} ${day} ${time}`, text) && alarm) kept.alarms[id] = { text, at: now };
    }
    for (const [id, alarm] of Object.entries(kept.alarms)) {
      if (now - alarm.at < ALARM_AGAIN_MS) continue;
      alarm.at = now;
      // The time in the id makes each repetition a new one, which `tellOnce` would otherwise hold
      // back.
      tellOnce(`${id} ${now}`, alarm.text);
    }
  }

  const server = createServer((socket) => {
    // The newest connection takes over, and the old one is closed.
    line?.destroy();
    line = socket;
    sentOnThisLine.clear();
    socket.on('close', () => {
      // The old socket's close arrives after the new one has taken its place, and must not clear
      // it.
      if (line === socket) [line, bot.routes] = [undefined, []];
    });
    createInterface({ input: socket })
      .on('error', () => undefined)
      .on('line', (text) => {
        // A line that the end of the connection cut short is nothing.
        if (!text.endsWith('}')) return;
        const message = JSON.parse(text);
        // A reply may hold a device's key.
        if (message.type !== 'ovrel-reply') bot.heard.push(message);
        // A silent bot still notes what it heard, but neither acts on it nor answers.
        if (bot.mood !== 'silent') handlers[message.type]?.(message);
      });
  });
  const watch = setInterval(() => look(), 1000).unref();

  const bot = {
    kept,
    save,
    look,
    mood: 'well' as 'well' | 'refuses' | 'silent',
    routes: [] as Line[],
    heard: [] as Line[],
    isConnected: () => line !== undefined,
    /** Bytes as they are, for what no honest bot would write. */
    raw: (bytes: string | Buffer) => void line?.write(bytes),
    dropLine: () => void line?.destroy(),

    /** The same key again is the same issuance again. */
    sendTask(sessionId: string, text: string, issuanceKey: string = randomUUID()): string {
      const route = routeOf(sessionId);
      if (!route) throw new Error(`No such chat is published: ${sessionId}`);
      const { agent, chatId, instanceId } = route;
      const task = {
        type: 'task',
        requestId: `task-${issuanceKey}`,
        issuanceKey,
        agent,
        sessionId,
        chatId,
        instanceId,
        text,
      };
      // A key that already has a result isn't opened again, but its line still goes out, so the
      // workspace meets the repetition.
      if (!kept.results[issuanceKey])
        kept.tasks[issuanceKey] = { line: task, deadline: Date.now() + TASK_DEADLINE_MS };
      // Saved before it is sent, so a bot that stops in between still knows the task.
      save();
      sentOnThisLine.add(issuanceKey);
      send(task);
      return issuanceKey;
    },

    /** A phone's calls go one at a time. */
    relay(call: Line): Promise<Line> {
      // Each call waits for the one before. The inner `relay` is the function above, which gives a
      // lost line or a timeout as a value, so the next call still gets its turn.
      const reply = lastCall.then(() => relay(call));
      lastCall = reply;
      return reply;
    },

    async stop(): Promise<void> {
      clearInterval(watch);
      // The server's close waits for open connections, so the line has to go first.
      line?.destroy();
      await new Promise((done) => server.close(done));
    },
  };

  // A socket file left by an earlier bot would make `listen` fail.
  rmSync(socketPath, { force: true });
  await new Promise<void>((done) => server.listen(socketPath, done));
  chmodSync(socketPath, 0o600);
  return bot;
}
