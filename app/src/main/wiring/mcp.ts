import { sweepStaleCopies } from '../core/own-temp.ts';
import { removeSecretTemp } from '../core/secret-temp.ts';
import { userDataDir } from '../core/user-data.ts';
import { configureLaunch } from '../services/claude/launch/claude-launch-args.ts';
import type { ToolServers } from '../services/codex/approvals/codex-door.ts';
import { configureCodexHome } from '../services/codex/server/codex-home.ts';
import { configureToolLabels } from '../services/engines/tool-labels.ts';
import { createComputerControl, isOwnServer, stepLabel } from '../services/mcp/computer/computer-control.ts';
import { createMcp } from '../services/mcp/mcp.ts';
import { CONNECT_TIMEOUT_MS, createMcpPool } from '../services/mcp/mcp-pool.ts';
import { createOutsideTools } from '../services/mcp/provider-mcp.ts';
import { box } from '../services/settings/secret-box.ts';
import { configureRemoteTools } from '../services/task-policy/task-intent-facts.ts';
import type { Workspace } from './workspace.ts';

/** The person's tool servers and the workspace's own window, for Claude, Codex and the models by key. */
export function wireMcp({ shell, registry, getMainWindow }: Workspace) {
  const folder = userDataDir();
  const pool = createMcpPool();
  const computer = createComputerControl(folder, shell);
  const mcp = createMcp({
    ...{ folder, box, pool },
    showBox(options) {
      const window = getMainWindow();
      return window ? shell.dialog.showMessageBox(window, options) : shell.dialog.showMessageBox(options);
    },
  });
  mcp.register(registry);
  computer.register(registry);
  configureLaunch({ mcp, claudeBridge: computer.claudeBridge });
  configureCodexHome({ enabledServers: () => mcp.startedServers('codex') ?? undefined });
  configureRemoteTools(mcp.isRemoteTool);
  configureToolLabels({
    computerLabel: stepLabel,
    connectionLabel: mcp.toolLabel,
    connectionName: mcp.connectionName,
  });
  // By itself Codex waits only a moment, and begins its turn without the servers that are still starting.
  const codexConfig = () => ({
    ...computer.codexConfig(),
    mcp_optional_startup_grace_ms: CONNECT_TIMEOUT_MS,
  });
  const toolServers: ToolServers = { ...mcp, isOwnServer, codexConfig };
  return {
    toolServers,
    sweepSecrets: () => void sweepStaleCopies({ kinds: ['secrets'] }),
    removeSecrets: removeSecretTemp,
    outsideTools: createOutsideTools({ mcp, pool, computerTools: computer.providerTools }),
    closeServers: pool.closeAll,
    closeComputer: computer.close,
  };
}

export type Tools = ReturnType<typeof wireMcp>;
