/*
 * Builds the Claude and Codex engines from one set of shared services plus what each needs alone,
 * then registers them and the customizations. A message travels from an outbox record, through
 * attachmentsOf and the prompt or launch functions, to the engine's program. Both engines share
 * the outbox, drafts, permissions and chat store, so a change to the shared set reaches both. The
 * task runtime, design and tools must exist before.
 */
import { uiLang } from '../core/i18n.ts';
import { agentConduct, type DesignDefault } from '../services/access/conduct.ts';
import { getPolicy } from '../services/access/perm-policy.ts';
import { sealPayload } from '../services/brain/core-gateway.ts';
import * as chatStore from '../services/chats/chat-store/index.ts';
import * as turnDraft from '../services/chats/turn-draft.ts';
import * as turnRescue from '../services/chats/turn-rescue.ts';
import { createClaude } from '../services/claude/claude.ts';
import { launchClaude } from '../services/claude/launch/claude-launch.ts';
import { claudeTaskBinding } from '../services/claude/launch/claude-task-binding.ts';
import { buildClaudeTurnPrompt } from '../services/claude/launch/claude-turn-prompt.ts';
import { fetchClaudeUsage } from '../services/claude/login/claude-account.ts';
import { removeCredsFile } from '../services/claude/login/claude-creds-file.ts';
import { isTokenExpired, refreshAccessToken } from '../services/claude/login/claude-oauth.ts';
import { loadClaudeBundle } from '../services/claude/login/claude-token.ts';
import { judgeTool } from '../services/claude/roads/claude-roads.ts';
import { createCodex } from '../services/codex/codex.ts';
import { launchCodexServer, serverSettings } from '../services/codex/server/codex-launch.ts';
import { holdWordForAnswer } from '../services/control/control-answer-road.ts';
import { rememberStepPastDoor } from '../services/control/control-delivery-journal.ts';
import {
  observeControlShadowCodexRoute,
  observeControlShadowRoute,
} from '../services/control/control-shadow-runtime.ts';
import { noteWebStep, subAgentTaskWord } from '../services/control/control-step-notes.ts';
import { watchRun } from '../services/doors/after-run/watch-run.ts';
import * as throat from '../services/doors/control-action-throat.ts';
import { withdrawCodexServers } from '../services/engines/codex-config-toml.ts';
import * as customizations from '../services/engines/customizations.ts';
import type { TurnAttachment } from '../services/engines/queued-message.ts';
import * as files from '../services/files/index.ts';
import * as outbox from '../services/outbox/outbox.ts';
import type { OutboxRecord } from '../services/outbox/outbox-types.ts';
import { askTextOf } from '../services/outbox/turn-text/compose-ask.ts';
import * as permissions from '../services/permissions/permissions.ts';
import * as stepCardAnswer from '../services/permissions/step-card-answer.ts';
import * as power from '../services/settings/power.ts';
import type { TaskRuntime } from '../services/tasks/task-runtime.ts';
import type { Tools } from './mcp.ts';
import type { Workspace } from './workspace.ts';

/** What both engines are handed. */
const neighbours = {
  outbox,
  liveTurns: {
    // Spreads the two ids into positions; both are strings, so swapping chatId and instanceId here
    // would pass the type check.
    begin: (agent: string, turnId: string, { chatId, instanceId }: { chatId: string; instanceId: string }) =>
      turnRescue.begin(agent, turnId, chatId, instanceId),
    discard: turnRescue.discard,
  },
  draft: turnDraft,
  permissions,
  power,
  holdWordForAnswer,
  chatStore,
  record: { askTextOf, attachmentsOf, userSourceOf: outbox.userSourceOf, pictureNote: files.pictureNote },
};

export function wireEngines(workspace: Workspace, tasks: TaskRuntime, design: DesignDefault, tools: Tools) {
  const claude = wireClaude(workspace, tasks, design);
  const codex = wireCodex(tasks, design, tools);
  claude.register(workspace.registry);
  codex.register(workspace.registry);
  customizations.register(workspace.registry);
  const { renewReadySkills } = customizations;
  return { claude, codex, withdrawCodexServers, removeCredsFile, renewReadySkills };
}

/**
 * Derived from the return value, so a function added there is at once visible to the wiring that
 * takes the engines.
 */
export type Engines = ReturnType<typeof wireEngines>;

function wireClaude({ getEnabledRoots }: Workspace, tasks: TaskRuntime, design: DesignDefault) {
  // The policy and roots go in as functions, so a prompt can be built from their state at that
  // time.
  const promptDeps = { getPolicy, getEnabledRoots, isChatAttachment: files.isChatAttachment, design };
  // conduct asks for the interface language on every call, so a language changed after startup is
  // followed.
  const launchDeps = { loadClaudeBundle, conduct: () => agentConduct(uiLang()) };
  return createClaude<OutboxRecord>({
    ...neighbours,
    judgeTool,
    getPolicy,
    // Either place is enough: the uploads directory, or the files kept with a chat.
    isAttachment: (path) => files.isInUploads(path) || files.isChatAttachment(path),
    rememberStepPastDoor,
    fetchUsage: fetchClaudeUsage,
    // Puts the fixed dependencies in front and passes the engine's own arguments on unchanged;
    // launch below does the same.
    buildPrompt: (...turn) => buildClaudeTurnPrompt(promptDeps, ...turn),
    launch: (...start) => launchClaude(launchDeps, ...start),
    observeControlShadowRoute,
    starter: {
      seal: sealPayload,
      refreshNeeded,
      refresh: refreshAccessToken,
      createHost(payload, wc) {
        // Without a binding the falsy value itself is returned and no host is created, so the
        // starter must cope with a turn that has none.
        const binding = claudeTaskBinding(payload, wc);
        return binding && tasks.createHost(binding);
      },
    },
  });
}

/**
 * In cards, request and takeBeside stand after the spread, so the versions from permissions win
 * over any of the same name in stepCardAnswer.
 */
const wireCodex = (tasks: TaskRuntime, design: DesignDefault, { toolServers }: Tools) =>
  createCodex<OutboxRecord>({
    ...neighbours,
    door: throat,
    toolServers,
    cards: { ...stepCardAnswer, request: permissions.request, takeBeside: permissions.takeBeside },
    evidence: { noteWebStep, rememberStepPastDoor, subAgentTaskWord, watchRun },
    createTurnTools: tasks.createTurnTools,
    launch: launchCodexServer,
    serverSettings,
    design,
    seal: sealPayload,
    observeControlShadowCodexRoute,
  });

/**
 * True only for a login that has a refresh token and has expired. No login, or an expired one
 * without a refresh token, gives false, since there is nothing to renew it with; the expiry check
 * is then skipped.
 */
function refreshNeeded(): boolean {
  const login = loadClaudeBundle();
  return Boolean(login?.refreshToken) && isTokenExpired(login);
}

/** The chat's own copies: a path read at the start stays valid for the whole turn. */
function attachmentsOf(record: OutboxRecord): TurnAttachment[] {
  // Each file becomes zero, one or two entries, in the record's order. A text, a picture with a
  // note and a picture without a path give 1 + 2 + 0 = 3 entries.
  return record.atts.flatMap((file): TurnAttachment[] => {
    // Text goes through as it is; whatever is left after this line is handed on as an image.
    if (file.kind === 'text') return [file];
    const { name } = file;
    const path = outbox.attPath(record, file, true);
    // A picture whose path can't be found is left out silently, and the rest of the message still
    // goes.
    if (!path) return [];
    const content = files.pictureNote(name, path, record.agent, record.chatId);
    // The note follows its picture directly and carries the same name, so the two can be matched.
    // An empty note adds no entry.
    return [
      { kind: 'image', name, path },
      ...(content ? [{ kind: 'text', name, content, truncated: false } as const] : []),
    ];
  });
}
