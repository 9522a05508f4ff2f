import { attempt } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { withdrawCodexServers } from '../../engines/codex-config-toml.ts';
import type { CodexCore } from '../codex-core.ts';
import { settleCompactWaits } from '../turn/codex-compact.ts';
import { clearTurnIdle } from '../turn/codex-idle.ts';
import { forgetServerIds, liveTurns } from '../turn/codex-registry.ts';
import { cancelSteers, failTurnServerDown, settleStop } from '../turn/codex-turn-end.ts';
import type { AppServer } from './codex-server.ts';

/** The server is gone, or has to go: every turn it carried gets its one end. The next need starts another. */
export function restartAppServer(core: CodexCore): void {
  const turns = liveTurns(core);
  core.wire.drop(t('main.codex.appSrvRestarted'));
  for (const turn of turns) failTurnServerDown(core, turn);
  for (const turn of core.steerTurns.values()) cancelSteers(core, turn);
  settleCompactWaits(core, 'main.codex.compactConnLost');
  forgetServerIds(core);
  core.compactWaits.kills.clear();
  core.syncPower();
}

/** At quit. The queue settles what still ran at the next start, where the person may continue it. */
export function killAppServer(core: CodexCore): void {
  withdrawCodexServers();
  const turns = liveTurns(core);
  core.wire.drop(t('main.codex.appSrvStopped'));
  settleCompactWaits(core, 'main.codex.compactStopped');
  for (const turn of turns) {
    settleStop(core, turn);
    turn.finished = true;
    // After the next start its agent goes on with what it has read and made.
    attempt('[codex] a turn not closed', () => turn.task?.close());
    clearTurnIdle(turn);
    clearTimeout(turn.stopTimer);
    core.ports.permissions.cancelFor(turn.instanceId, 'stop');
  }
  forgetServerIds(core);
  core.startingAsks.clear();
  core.cancelledAsks.clear();
  core.compactWaits.kills.clear();
  core.syncPower();
}

/** A start that has to wait: a wider turn runs on the server, and the two can't share it. */
export class ServerBusy extends Error {}

/**
 * The server for one ask. An old one goes when nobody needs it: it read its settings and got its cage when it was
 * started. One that may read the person's own folders never carries a turn that may not.
 */
export async function serverFor(core: CodexCore, askId: string, readAnywhere: boolean): Promise<AppServer> {
  const running = core.wire.running();
  const isOther = running && running.readAnywhere !== readAnywhere;
  if (running && (isOther || running.settings !== core.ports.serverSettings()) && isIdle(core, askId))
    restartAppServer(core);
  const server = await core.wire.ensureAppServer(readAnywhere);
  if (server.readAnywhere && !readAnywhere) throw new ServerBusy(t('main.codex.serverBusy'));
  return server;
}

function isIdle(core: CodexCore, askId: string): boolean {
  const others = [...core.startingAsks.keys()].filter((id) => id !== askId);
  return others.length === 0 && liveTurns(core).length === 0 && core.compactWaits.waits.size === 0;
}
