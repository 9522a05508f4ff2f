// A workspace without a window that kills itself, as kill -9 does, at the write it is told. Run by the crash test.
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { openRun, settled } from './outbox-run-fixture.ts';

const [dir = '', part = '', killAt = ''] = process.argv.slice(2);
const { writeSync } = fs;
let writes = 0;

const die = () => {
  process.kill(process.pid, 'SIGKILL');
  for (;;);
};
const changing = [
  'writeSync',
  'writeFileSync',
  'renameSync',
  'ftruncateSync',
  'copyFileSync',
  'unlinkSync',
  'rmSync',
];
for (const name of changing) {
  const real = Reflect.get(fs, name);
  Reflect.set(fs, name, (...args: unknown[]) => {
    writes += 1;
    if (writes !== Number(killAt)) return real(...args);
    // Half of the line is on the disk when the process dies.
    if (name === 'writeSync') {
      const [fd, data] = args as [number, string | Buffer];
      writeSync(fd, Buffer.from(data as string).subarray(0, Math.floor(data.length / 2)));
    }
    return die();
  });
}
syncBuiltinESMExports();

const notes = fs.openSync(join(dir, 'notes'), 'a');
const note = (line: string) => writeSync(notes, `${line}\n`);
const run = await openRun(dir);
const { outbox, engine, page } = run;
const picture = join(run.uploads, 'cat.png');
const send = (id: string, atts: object[] = []) =>
  outbox.submit(id, { agent: 'claude', chatId: 'c1', instanceId: 'w1', text: id, atts }, page);
const sendFirst = () => send('first', [{ kind: 'image', name: 'cat.png', path: picture }]);

/** The agent takes what it is given, shows half of its answer, then ends the turn. */
async function answerAll(): Promise<void> {
  for (let done = 0; done < engine.started.length; done++) {
    const turn = engine.started[done];
    const id = turn?.appTurnId ?? '';
    outbox.turnConfirmed('claude', id, { claudeSessionId: 's1' });
    run.turnDraft.update('claude', 'c1', id, 'half', { qid: turn?.qid ?? '' });
    if (part === 'work') send('second');
    await settled();
    const attempts = engine.injected.splice(0).map(({ attemptId }) => attemptId);
    for (const attempt of attempts) outbox.injectAck('claude', id, attempt);
    run.end(turn, { clean: true, answer: 'half and whole', answeredAttempts: attempts });
    await settled();
  }
}

if (part === 'work') {
  sendFirst();
} else {
  const opened = outbox.attach(page, 'claude', 'c1', 'w1', {});
  await settled();
  note(`unasked ${engine.started.length + engine.injected.length}`);
  // The person lets go what waits; the sender, who may not have got an answer, sends both again.
  for (const { qid } of opened.ok ? opened.records : []) outbox.decide('claude', qid, 'resend');
  sendFirst();
  send('second');
}
await settled();
await answerAll();
note(`writes ${writes}`);
process.exit();
