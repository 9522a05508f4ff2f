/*
 * Sets up a chat on a temporary project and lets tests run whole turns in it through the real task
 * runtime. `openChat` prepares the data folder, policy, project and person; `startTurn` then
 * records a user message, binds the turn's tools to it and offers short ways to call them. The
 * messages live in `sent` and `chat`, which outlast a restart of the runtime, as the data folder
 * does. `confirmedTurn` goes on to a confirmed plan, and `statusLine` collects what is reported at
 * the end.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, vi } from 'vitest';
import texts from '../../../../../data/task-tools.json' with { type: 'json' };
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { PermMode } from '../../../../shared/channels/access.ts';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import * as permPolicy from '../../access/perm-policy.ts';
import * as edits from '../../edits/provider-edits.ts';
import { enabledProject } from '../../evidence/project/testing/enabled-project.ts';
import { createReadMap } from '../../evidence/reads/agent-read-map.ts';
import { createTurnSteps } from '../../evidence/turn/turn-steps.ts';
import type { TaskPlan } from '../contract/task-contract.ts';
import type { TaskSession } from '../session/task-session.ts';
import { createTaskRuntime } from '../task-runtime.ts';
import type { TurnBinding } from '../tools/turn-tools.ts';
import { personAt } from './person.ts';

export const PAGE = '<title>Old</title>\n';

/** A project with the real task memory, guards, cards and writer. Every message made here counts as delivered, any other as turned away. */
export function openChat(mode: PermMode) {
  const data = tempFolder();
  // Must come before the policy, the edits and the runtime are set up. The stub isn't taken back
  // here.
  vi.stubEnv('VARNOLT_USER_DATA', data);
  function setMode(claude: PermMode): void {
    // The policy file is written before `init`, also when a test changes the mode in mid-turn.
    writeFileSync(join(data, 'perm-policy.json'), JSON.stringify({ policy: { claude } }));
    permPolicy.init({});
  }
  setMode(mode);
  edits.init({ getBackupDir: () => join(data, 'edit-backups') });
  const project = enabledProject({ 'index.html': PAGE, 'other.html': PAGE });
  const person = personAt();
  const sent = new Map<string, string>();
  const chat: ChatMessage[] = [];
  const settings: Parameters<typeof createTaskRuntime>[0] = {
    directory: join(data, 'task-memory'),
    messagesOf: () => chat,
    unfinishedSources: (conversationRef, messages) =>
      messages.map(({ cid = '', text = '' }) => ({ messageRef: cid, conversationRef, text })),
    attachedFiles: (_agent, chatId) => [join(data, 'uploads', `${chatId}.csv`)],
    readSourceDeliveryReceipt: (agent, conversationRef, messageRef, attemptRef) => ({
      agent,
      conversationRef,
      messageRef,
      attemptRef: attemptRef ?? '',
      text: sent.get(messageRef) ?? '',
      outcome: 'ACCEPTED',
    }),
    isAttemptOver: (messageRef) => !sent.has(messageRef),
  };
  // `startTurn` looks this variable up at each call, so a turn begun after `restart` gets the new
  // runtime, while tools made earlier keep the old one.
  let runtime = createTaskRuntime(settings);
  /** The workspace starts again after a crash: later turns know only what is on the disk. */
  function restart(): void {
    runtime = createTaskRuntime(settings);
  }

  function message(text: string, more: Partial<ChatMessage> = {}) {
    // Numbered by what was sent so far: m1, then m2. The same text goes to `sent` for the receipt
    // and to `chat` for the history, where `more` can change it.
    const messageRef = `m${sent.size + 1}`;
    sent.set(messageRef, text);
    chat.push({ role: 'user', cid: messageRef, text, ...more });
    return { messageRef, conversationRef: 'chat', text };
  }

  /** The message before it counts as answered, unless a test has its answer cut off. */
  function bindingOf(text = 'Give the page a new title.'): TurnBinding {
    // Only a user message at the end gets this answer. A test that pushes a bot message of its own
    // beforehand keeps that one as the last.
    if (chat.at(-1)?.role === 'user') chat.push({ role: 'bot', text: 'Done.' });
    return {
      ...{ engineId: 'claude', permissionAgent: 'claude', instanceId: 'claude-1', wc: person.wc },
      ...{ fileRead: true, fileTools: true, commandTools: false, commandNetwork: false },
      projectRef: project.root,
      userSource: message(text),
    };
  }
  const page = (name = 'index.html') => readFileSync(project.at(name), 'utf8');

  /** What the chat was told at once. */
  const told: string[] = [];

  function startTurn(text?: string, more: Partial<TurnBinding> = {}, readMap = createReadMap()) {
    // `more` is spread last, so it can replace any part of the binding, yet the default message is
    // recorded in the chat all the same.
    const tools = runtime.createTurnTools({ ...bindingOf(text), ...more });
    const turnSteps = createTurnSteps();
    tools.setLifecycle({
      turnSteps,
      ...{ isAlive: () => true, suspendIdle() {}, resumeIdle() {}, readMap },
      // A chat model has none.
      conversation: () => (more.engineId ? '' : 'session-1'),
      // `push` returns the new length, so a note answers true; an event of another type answers
      // false and isn't kept.
      tell: (event) => event.type === 'note' && told.push(event.text) > 0,
    });
    let calls = 0;
    // Each call in a turn has an id of its own, "call 1", then "call 2", so a repeated call isn't
    // taken for the same one.
    const call = (name: string, args: unknown = {}) => tools.call(`call ${++calls}`, `varnolt_${name}`, args);
    const read = async () => (await call('task_read')).value as ReturnType<TaskSession['read']>;

    return {
      ...{ tools, readMap, turnSteps, call, read },
      /** Proposes the plan that the tool's description shows as its example. */
      async propose(change: (plan: TaskPlan) => object = () => ({}), named: object = {}) {
        const example = JSON.stringify(texts.tools.varnolt_task_propose.example);
        // Without the g flag only the first placeholder in angle brackets is replaced, by the
        // source id that `task_read` gives for this turn.
        const input = JSON.parse(example.replace(/<[^>]*>/, (await read()).source.sourceId));
        // `named` replaces fields beside the plan. A `plan` in it would be lost, since the plan is
        // built after it from the example and `change`.
        return call('task_propose', { ...input, ...named, plan: { ...input.plan, ...change(input.plan) } });
      },
      edit(from: string, to: string, name = 'index.html') {
        // The file's present text is noted as read before each edit, so a second edit starts from
        // what the first one left.
        readMap.noteReadOutput(project.at(name), page(name));
        return call('file_edit', { path: project.at(name), old_text: from, new_text: to });
      },
    };
  }

  const journal = () => readFileSync(join(data, 'task-memory', 'tasks.jsonl'), 'utf8');
  return {
    ...project,
    data,
    setMode,
    person,
    runtime,
    restart,
    message,
    bindingOf,
    page,
    startTurn,
    told,
    journal,
  };
}

/** A turn of the mode ask whose plan the person has confirmed. */
export async function confirmedTurn(change?: (plan: TaskPlan) => object) {
  const chat = openChat('ask');
  const turn = chat.startTurn();
  // The reaction must be queued before the proposal: the card takes it in the moment it is sent,
  // and `propose` waits for the answer.
  chat.person.reactions.push({ option: 0 });
  expect(await turn.propose(change)).toMatchObject({ ok: true, next: 'CONFIRMED_CONTINUE_NOW' });
  return { ...chat, ...turn };
}

/** What the chat is told of the task at the turn's end. */
export function statusLine({ tools }: Pick<Awaited<ReturnType<typeof confirmedTurn>>, 'tools'>): string[] {
  const lines: string[] = [];
  const token = tools.captureStatus();
  // Reports twice with one token, so a status that is told again shows up as a second line.
  for (const _ of [1, 2])
    tools.reportStatus(
      token,
      'turn',
      (event) => event.type === 'note' && lines.push(event.text) > 0,
      () => true,
    );
  return lines;
}
