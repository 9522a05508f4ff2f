import { warn } from '../core/log.ts';
import { userDataDir } from '../core/user-data.ts';
import { editsAllowed } from '../services/access/perm-policy.ts';
import { agentIds } from '../services/brain/core-gateway.ts';
import * as chatStore from '../services/chats/chat-store/index.ts';
import * as liveTurns from '../services/chats/live-turns.ts';
import * as turnReplay from '../services/chats/turn-replay.ts';
import { claudeStatus, fetchClaudeUsage } from '../services/claude/login/claude-account.ts';
import { currentAccountFp } from '../services/engines/codex-thread-accts.ts';
import { ensureUploadsDir } from '../services/files/index.ts';
import { pictureForModel } from '../services/media/media-picture.ts';
import * as outbox from '../services/outbox/outbox.ts';
import * as permissions from '../services/permissions/permissions.ts';
import { wire } from '../services/phone/ovrel-app.ts';
import type { EnginePorts } from '../services/phone/ovrel-status.ts';
import type { Speech } from '../services/phone/ovrel-tasks.ts';
import { createFanout } from '../services/phone/ovrel-wire.ts';
import { loadProviderKey } from '../services/providers/provider-keys.ts';
import { busyAgentNames } from '../services/settings/power.ts';
import { createTelegramBridge } from '../services/telegram/telegram-bridge.ts';
import type { Engines } from './engines.ts';
import type { Workspace } from './workspace.ts';

/** The phone remote and the tasks from Telegram, both over the one socket of the bot process. */
export function wireRemote(
  workspace: Workspace,
  engines: Engines,
  getProjectPaths: () => readonly string[],
  speech: Speech,
) {
  const { registry, getMainWindow, getEnabledRoots } = workspace;
  const getUserDataDir = () => userDataDir();
  const bridge = createTelegramBridge();
  const phone = wire({
    registry,
    getPage() {
      const window = getMainWindow();
      return window && !window.isDestroyed() && !window.webContents.isDestroyed()
        ? window.webContents
        : undefined;
    },
    getUserDataDir,
    getProjectPaths,
    ensureUploadsDir,
    fitPicture: pictureForModel,
    chatStore,
    codexAccount: currentAccountFp,
    liveTurns,
    outbox,
    permissions,
    refuseYes: bridge.refuseYes,
    speech,
    stops: { claude: engines.claude.stopInstanceRun, codex: engines.codex.stopColumn },
    engines: liveEngines(engines),
    // For no phone in particular: the bot knows which are its own.
    pushEvent: (event) => bridge.sendOvrelEvent('', event),
    log: warn,
  });
  permissions.register(registry, {
    ...phone,
    callPerson({ instanceId, ...card }) {
      const chatId = liveTurns.chatOfLiveInstance(card.agent, instanceId);
      if (chatId) bridge.callPerson({ ...card, chatId });
    },
    endCall: bridge.endCall,
    keepAnswer: (instanceId, text, answer) => turnReplay.note(instanceId, text, { answer }),
  });
  bridge.configure({
    outbox,
    chatStore,
    getEnabledRoots,
    getUserDataDir,
    editsByItself: editsAllowed,
    ovrelCall: phone.phoneCall,
    ovrelBeat: phone.remote.desktop.beat,
  });
  return {
    outboxPorts: createFanout(
      [{ name: 'telegram-bridge', ...bridge.outboxPorts }, phone.outboxListener],
      warn,
    ),
    windowQuotes: phone.windowQuotes,
    start: bridge.start,
    tellRestartHolds: bridge.tellRestartHolds,
  };
}

export type Remote = ReturnType<typeof wireRemote>;

const liveEngines = ({ codex }: Engines): EnginePorts => ({
  claudeUsage: fetchClaudeUsage,
  codexLimits: codex.fetchCodexRateLimits,
  claudeConnected: async () => (await claudeStatus()).ok,
  codexConnected: async () => (await codex.codexLoginStatus('codex')).ok,
  gptConnected: async () => (await codex.codexLoginStatus('gpt')).ok,
  keyConnected: (id) => loadProviderKey(id) !== '',
  busyAgents: busyAgentNames,
  agentIds,
});
