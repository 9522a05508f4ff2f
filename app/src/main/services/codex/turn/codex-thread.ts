import { createHash } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { LevelId } from '../../../../shared/channels/access.ts';
import type { ForkAnswer } from '../../../../shared/channels/codex.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { t } from '../../../core/i18n.ts';
import { warn } from '../../../core/log.ts';
import { readPlainFile, redactSecrets, SAFE_ARG } from '../../../core/safe/index.ts';
import type { ChatProject } from '../../chats/chat-project.ts';
import { untrustedProjects } from '../../engines/codex-foreign-settings.ts';
import { currentAccountFp, recordThreadAcct, threadOwnerAcct } from '../../engines/codex-thread-accts.ts';
import { codexThreadConfig } from '../../engines/codex-thread-config.ts';
import * as threadRules from '../../engines/codex-thread-rules.ts';
import { codexHomeDir } from '../../engines/engine-homes.ts';
import { lackingIn } from '../../engines/lost-answers.ts';
import { enabledRoots } from '../../files/index.ts';
import type { CodexCore } from '../codex-core.ts';
import { workFolder } from '../server/codex-launch.ts';
import { RpcError } from '../server/codex-server.ts';
import type { CodexAskOpts } from './codex-ask-types.ts';
import { friendlyCodexError } from './codex-errors.ts';
import { PICTURE_TOOL } from './codex-picture-tool.ts';
import { TOMBSTONE_CAP } from './codex-registry.ts';
import type { StartingTasks } from './codex-task-tools.ts';
import { threadRulesText } from './codex-thread-text.ts';
import type { CodexRole } from './codex-turn.ts';

export interface OpenedThread {
  readonly threadId: string;
  readonly acct: string;
  /** It knows nothing of the chat yet. */
  readonly isNewThread: boolean;
  /** So many of the chat's last messages a new server has not found in its record of the thread. */
  readonly lacking?: number;
  /** The rules to send with the turn; empty when the thread holds them. */
  readonly rules: string;
}

const ownThread = (threadId: unknown, acct: string): threadId is string =>
  typeof threadId === 'string' &&
  SAFE_ARG.test(threadId) &&
  acct !== '' &&
  threadOwnerAcct(threadId) === acct;

/** The chat's own thread when it belongs to the account that is logged in; else a new one. */
export async function openThread(
  core: CodexCore,
  role: CodexRole,
  opts: CodexAskOpts,
  level: LevelId,
  readAnywhere: boolean,
  project: ChatProject,
  tasks?: StartingTasks,
): Promise<OpenedThread> {
  const acct = currentAccountFp();
  const cwd = project.folder ?? workFolder();
  const model = opts.model ?? '';
  const toolServers = level === 'plan' ? undefined : core.ports.toolServers;
  const settings = {
    cwd,
    ...(model && { model }),
    approvalPolicy: 'untrusted',
    // The server's own cage is the sandbox: on macOS a second one can't be opened inside it.
    sandbox: 'danger-full-access',
    config: {
      ...codexThreadConfig(model),
      ...toolServers?.codexConfig(),
      projects: untrustedProjects(cwd),
      web_search: opts.web === false ? 'disabled' : 'live',
    },
  };
  const place = {
    role,
    level,
    readAnywhere,
    workingFolder: cwd,
    enabledRoots: enabledRoots(),
    projectNote: project.note,
    core: opts.skills ?? '',
    connections: toolServers?.connectionsNote(),
  };
  const rules = threadRulesText(place);
  // A resumed thread needs them as well: after a compaction the server begins it with these instructions anew.
  const given = { ...settings, developerInstructions: rules };
  const withTools = { ...given, config: { ...given.config, ...(await tasks?.endpointSetting()) } };
  const isInMemory = core.loadedThreads.has(opts.threadId ?? '');
  if (ownThread(opts.threadId, acct) && (await resume(core, opts.threadId, withTools))) {
    const { threadId } = opts;
    threadRules.resumed(threadId, rules);
    const lacking = isInMemory
      ? 0
      : lackingIn(() => orElse(() => readThread(threadId), undefined), threadId, opts.history ?? []);
    return { threadId, acct, isNewThread: false, lacking, rules: threadRules.forTurn(threadId, rules) };
  }
  const dynamicTools = [PICTURE_TOOL, ...(tasks?.threadTools() ?? [])];
  const { thread } = await core.wire.rpcSend('thread/start', { ...withTools, dynamicTools });
  const threadId = textOf(recordOf(thread).id);
  recordThreadAcct(threadId, acct);
  noteLoaded(core, threadId, given);
  threadRules.started(threadId, rules);
  return { threadId, acct, isNewThread: true, rules: '' };
}

const HEAD_BYTES = 2_000;

/** What the server keeps of a thread. A branch's record begins in that of the thread it was made from. */
function readThread(threadId: string): Buffer {
  const sessions = join(codexHomeDir(), 'sessions');
  const names = readdirSync(sessions, { recursive: true, encoding: 'utf8' });
  const own = names.filter((name) => name.endsWith(`${threadId}.jsonl`));
  const record = Buffer.concat(own.map((name) => readPlainFile(join(sessions, name))));
  const from = /"forked_from_id":"([^"]+)"/.exec(record.toString('utf8', 0, HEAD_BYTES))?.[1];
  return from ? Buffer.concat([readThread(from), record]) : record;
}

/** False when the server no longer has the thread; the chat then goes on in a new one with its last messages. */
async function resume(core: CodexCore, threadId: string, settings: object): Promise<boolean> {
  const { wire, loadedThreads } = core;
  const isOutdated = loadedThreads.has(threadId) && loadedThreads.get(threadId) !== fingerprint(settings);
  try {
    // A thread in memory keeps the settings it was opened under, whatever is asked.
    if (isOutdated) await wire.rpcSend('thread/unsubscribe', { threadId });
    await wire.rpcSend('thread/resume', { threadId, ...settings, excludeTurns: true });
    noteLoaded(core, threadId, settings);
    return true;
  } catch (error) {
    if (!(error instanceof RpcError)) throw error;
    warn('[codex] тред не продолжен:', redactSecrets(messageOf(error)));
    return false;
  }
}

function noteLoaded({ loadedThreads }: CodexCore, threadId: string, settings: object): void {
  loadedThreads.set(threadId, fingerprint(settings));
  dropOldest(loadedThreads, TOMBSTONE_CAP);
}

const fingerprint = (settings: object) => createHash('sha256').update(JSON.stringify(settings)).digest('hex');

/** Has the server read a thread from the disk, under the settings it had: a new server has none in memory. */
export async function loadThread(core: CodexCore, threadId: string): Promise<void> {
  if (core.loadedThreads.has(threadId)) return;
  await core.wire.rpcSend('thread/resume', { threadId, excludeTurns: true });
  noteLoaded(core, threadId, {});
  threadRules.resumed(threadId);
}

/** A second thread that begins with all that was said in the first. */
export async function forkThreadForBranch(core: CodexCore, threadId: unknown): Promise<ForkAnswer> {
  const acct = currentAccountFp();
  if (!ownThread(threadId, acct)) return { ok: false, error: t('main.codex.forkOtherAcct') };
  try {
    await core.wire.ensureAppServer();
    const { thread } = await core.wire.rpcSend('thread/fork', { threadId, excludeTurns: true });
    const branch = textOf(recordOf(thread).id);
    recordThreadAcct(branch, acct);
    noteLoaded(core, branch, {});
    return { ok: true, threadId: branch };
  } catch (error) {
    return { ok: false, error: redactSecrets(friendlyCodexError(messageOf(error))) };
  }
}

/** Removes all that the server keeps of a thread and of its sub-agents. It refuses while a fork builds on the thread. */
export async function deleteThread({ wire, loadedThreads }: CodexCore, threadId: string): Promise<void> {
  await wire.ensureAppServer();
  try {
    await wire.rpcSend('thread/delete', { threadId });
    loadedThreads.delete(threadId);
  } catch (error) {
    if (!(error instanceof RpcError)) throw error;
    warn('[codex] thread not deleted:', redactSecrets(messageOf(error)));
  }
}
