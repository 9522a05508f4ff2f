/*
 * Plays random stories against the outbox and checks that no message reaches the agent without
 * permission and that each ends answered once or canceled. A seeded generator picks every move,
 * from submitting and answering to failing disks and restarts. `turns` plays the agent's side,
 * while `mayGo` and `discarded` hold what the person has allowed or dropped; `reach` compares each
 * sending with them. After 120 moves `peace` lets everything finish, a restart shows that this
 * holds from disk, and the chat journal is compared with the records.
 */
import { createHash } from 'node:crypto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { EngineAnswer } from '../engine-port.ts';
import { openRun, type Run, settled } from '../testing/outbox-run-fixture.ts';

// An agent, a person, two disks and the power do as the dice say. Each seed is one story, the same every time.

interface Joined {
  readonly attemptId: string;
  readonly qid: string;
  isTaken: boolean;
  isAnswered: boolean;
}

/**
 * `qid` is the message that opened the turn, and `joined` are those injected while it ran. A turn
 * that is over stays in `turns` until `close`, so a new one can already run beside it.
 */
interface Turn {
  readonly id: string;
  readonly qid: string;
  joined: Joined[];
  isOver: boolean;
}

let dir: string;
let run: Run;
let story: string[];
let turns: Turn[];
/** What may reach the agent in this run: sent in it, or approved by the person. */
let mayGo: Set<string>;
/**
 * Unlike `mayGo`, this outlives a restart within the story: what was discarded may not be sent by
 * any later run.
 */
let discarded: Set<string>;
let roll: () => number;

beforeEach(() => {
  dir = tempFolder();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Just these two are faked; promises and other timers go on for real, while a story moves the
  // outbox's delays by hand.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function dice(seed: number): () => number {
  let state = seed;
  return () => {
    // The product stays below 2 ** 53, so the arithmetic is exact and a seed repeats its story.
    // Seed 1 gives 1015568748, a first roll of about 0.236.
    state = (state * 1_664_525 + 1_013_904_223) % 2 ** 32;
    return state / 2 ** 32;
  };
}
const chance = (share: number): boolean => roll() < share;
const tell = (line: string): void => void story.push(line);

async function start(): Promise<void> {
  tell('the workspace starts');
  vi.clearAllTimers();
  // Modules imported after this load anew with empty memory, as after a real restart; the data in
  // `dir` stays.
  vi.resetModules();
  turns = [];
  mayGo = new Set();
  run = await openRun(dir);
  const { engine } = run;
  engine.start = async (): Promise<EngineAnswer> => {
    const { qid = '', appTurnId = '' } = engine.started.at(-1) ?? {};
    // A refusal comes before `reach`, so the message counts as not sent and no turn is opened.
    if (chance(0.1)) return { ok: false, reason: 'refused' };
    reach(qid);
    turns.push({ id: appTurnId, qid, joined: [], isOver: false });
    // Half of the turns are confirmed before `start` has even returned, and the others get no
    // confirmation at all.
    if (chance(0.5)) run.outbox.turnConfirmed('claude', appTurnId);
    return { ok: true };
  };
  engine.inject = () => {
    const frame = engine.injected.at(-1);
    const turn = running();
    if (!frame || !turn || chance(0.2)) return { ok: false, reason: 'closed' };
    const qid = frame.userSource.messageRef;
    reach(qid);
    turn.joined.push({ attemptId: frame.attemptId, qid, isTaken: false, isAnswered: false });
    return { ok: true };
  };
  // Called for its attach: the new run has to know the page again. The returned records are not
  // needed here.
  waiting();
  await settled();
}

function reach(qid: string): void {
  tell(`${qid} reaches the agent`);
  if (!mayGo.has(qid) || discarded.has(qid)) throw new Error(`${qid} was sent without a word`);
}

const running = () => turns.find((turn) => !turn.isOver);
const waiting = () => {
  const opened = run.outbox.attach(run.page, 'claude', 'c1', 'w1', {});
  return opened.ok ? opened.records : [];
};

function submit(text: string): void {
  // The id follows from the text alone, so it is known before `submit`, during which the message
  // may already reach the agent. It has to equal the id that the outbox gives.
  const qid = `q${createHash('sha256').update(text).digest('hex').slice(0, 16)}`;
  mayGo.add(qid);
  const message = { agent: 'claude', chatId: 'c1', instanceId: 'w1', text };
  tell(`${qid} is submitted: ${JSON.stringify(run.outbox.submit(text, message, run.page))}`);
}

function end(turn: Turn, how: 'clean' | 'stopped' | 'failed'): void {
  tell(`${turn.id} ends ${how}`);
  turn.isOver = true;
  // After a failure the opening message needs the person's word again, while joined ones may still
  // go by themselves. A stop takes the permission from all of them.
  if (how === 'failed') mayGo.delete(turn.qid);
  if (how === 'stopped') for (const { qid } of [turn, ...turn.joined]) mayGo.delete(qid);
  if (how === 'clean')
    for (const { attemptId, isTaken, isAnswered } of turn.joined)
      if (isTaken && !isAnswered && chance(0.5)) run.outbox.injectRecall('claude', turn.id, attemptId);
  run.outbox.turnEnded('claude', turn.id, {
    clean: how === 'clean',
    stopped: how === 'stopped',
    answer: how === 'clean' || chance(0.5) ? `answer ${turn.id}` : '',
    answeredAttempts: turn.joined.filter(({ isAnswered }) => isAnswered).map(({ attemptId }) => attemptId),
  });
}

function close(turn: Turn): void {
  turns = turns.filter((other) => other !== turn);
  run.outbox.turnClosed('claude', turn.id);
}

/** The engine's server is gone: nobody reports how the turn ended. */
function vanish(turn: Turn): void {
  tell(`${turn.id} vanishes`);
  turn.isOver = true;
  mayGo.delete(turn.qid);
  close(turn);
}

function stopChat(): void {
  tell('the chat is stopped');
  const queued = waiting().filter(({ state }) => state === 'queued');
  run.outbox.cancelChat('claude', 'c1', '');
  const left = new Set(waiting().map(({ qid }) => qid));
  for (const { qid } of queued) {
    mayGo.delete(qid);
    // Queued messages that the stop removed from the list must never be sent. Those still listed
    // have only lost their permission, and a later decision can restore it.
    if (!left.has(qid)) discarded.add(qid);
  }
}

function decide(): void {
  // The window offers a decision on these alone.
  const records = waiting().filter(({ state }) => ['queued', 'failed', 'needs_decision'].includes(state));
  // A roll is below 1, so the index stays within the list; an empty list gives undefined and the
  // move does nothing.
  const r = records[Math.floor(roll() * records.length)];
  if (!r) return;
  const wasFree = mayGo.has(r.qid);
  if (chance(0.75)) {
    // Permission is noted first because the resend may reach the agent within the call. If it is
    // refused, only a permission that was not there before is taken back.
    mayGo.add(r.qid);
    if (!run.outbox.decide('claude', r.qid, 'resend').ok && !wasFree) mayGo.delete(r.qid);
  } else if (run.outbox.decide('claude', r.qid, 'discard').ok) discarded.add(r.qid);
  tell(`the person decides on ${r.qid}`);
}

async function happen(step: number): Promise<void> {
  const turn = running();
  const over = turns.find(({ isOver }) => isOver);
  const next = turn?.joined.find(({ isTaken }) => !isTaken);
  const moves: [share: number, move: () => unknown][] = [
    [20, () => submit(`message ${step}`)],
    [14, () => turn && next && take(turn, next)],
    [4, () => turn && next && miss(turn, next)],
    [8, () => turn && speak(turn)],
    [8, () => turn && end(turn, 'clean')],
    [3, () => turn && end(turn, 'failed')],
    [2, () => turn && end(turn, 'stopped')],
    [11, () => over && close(over)],
    [5, () => Object.assign(run.fails, { queue: chance(0.4), chats: chance(0.4) })],
    [8, () => vi.advanceTimersByTimeAsync(roll() * 15_000)],
    [7, decide],
    [2, () => turn && vanish(turn)],
    [2, stopChat],
    [2, start],
  ];
  // The shares add up to 96. A roll of 0.25 gives 24: submitting takes off 20 and leaves 4, taking
  // makes it -10, so `take` is the move. When its turn or message is missing, the step passes
  // without effect.
  let left = roll() * moves.reduce((sum, [share]) => sum + share, 0);
  for (const [share, move] of moves) {
    left -= share;
    if (left >= 0) continue;
    await move();
    break;
  }
  await settled();
}

function take(turn: Turn, message: Joined): void {
  message.isTaken = true;
  run.outbox.injectAck('claude', turn.id, message.attemptId);
}

/** Text of the answer covers all that the agent has by now. */
function speak(turn: Turn): void {
  for (const message of turn.joined) message.isAnswered = message.isTaken;
}

function miss(turn: Turn, message: Joined): void {
  turn.joined = turn.joined.filter((other) => other !== message);
  run.outbox.injectMiss('claude', turn.id, message.attemptId);
}

/** The disks work, the agent answers everything, the person lets all go that waits. */
async function peace(): Promise<void> {
  Object.assign(run.fails, { queue: false, chats: false });
  // One pass is not enough: a resend approved at the end of a round can open a turn that only the
  // next round finishes.
  for (let round = 0; round < 40; round++) {
    await vi.advanceTimersByTimeAsync(60_000);
    await settled();
    for (const turn of turns) {
      for (const message of turn.joined) {
        if (!message.isTaken) take(turn, message);
        // Set before the end, so that a clean end finds nothing to recall.
        message.isAnswered = true;
      }
      if (!turn.isOver) end(turn, 'clean');
      close(turn);
    }
    for (const { qid } of waiting()) {
      mayGo.add(qid);
      run.outbox.decide('claude', qid, 'resend');
      await settled();
    }
  }
}

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'story %i: every message is asked once and answered once',
  async (seed) => {
    [story, discarded, roll] = [[], new Set(), dice(seed)];
    try {
      await start();
      for (let step = 0; step < 120; step++) await happen(step);
      await peace();
      // `mayGo` is empty again after this start, so anything the outbox sends by itself makes
      // `reach` throw.
      await start();
      await peace();
      expect(waiting()).toEqual([]);

      const messages = run.chatStore.readJournalSync('claude', 'c1')?.messages ?? [];
      const { allRecs } = await import('./outbox-record.ts');
      for (const { qid, state } of allRecs()) {
        const asked = messages.filter(({ cid }) => cid === qid).length;
        const answers = messages
          .filter(({ sourceQids }) => sourceQids?.includes(qid))
          .map(({ cut }) => cut ?? 'whole')
          .filter((end) => end === 'whole' || end === 'stopped');
        // An answer without `cut` counts as whole. A completed message needs one question and one
        // answer, whole or stopped; other cut answers are not counted. Any other message has to be
        // canceled and without a whole answer.
        if (state === 'completed') expect([qid, asked, answers.length]).toEqual([qid, 1, 1]);
        else expect([qid, state, answers.includes('whole')]).toEqual([qid, 'canceled', false]);
      }
    } catch (error) {
      throw new Error(`${(error as Error).message}\n${story.join('\n')}`);
    }
  },
);
