/*
 * Asks a short-lived agent server for the account's limits and shapes the answer for the app.
 * Failures of the launch, the handshake or the request all end as null, and the server is dropped
 * on every path.
 */
import type { ChildProcess } from 'node:child_process';
import type { CodexLimitsAnswer } from '../../../../shared/codex-limits.ts';
import { isRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { awakeLimit } from '../../../core/awake-limit.ts';
import { createAppServer } from './codex-server.ts';

const LIMITS_MS = 12_000;

/** Reads the subscription's limits from a server of its own: it can't disturb a running turn. Null when there are none. */
export async function fetchCodexRateLimits(
  launch: (readAnywhere: boolean) => ChildProcess,
): Promise<CodexLimitsAnswer | null> {
  const server = createAppServer({
    launch,
    serverSettings: () => '',
    onRequest: ({ id }) => server.rpcRefuse(id, 'Not here.'),
    onNotification: () => undefined,
    onDown: () => server.drop('closed'),
  });
  // Dropping the server makes the pending call fail, which leads to the catch below. `unref` keeps
  // this timer from holding the process open.
  const watchdog = awakeLimit(() => server.drop('late'), LIMITS_MS).unref();
  try {
    await server.ensureAppServer();
    const { rateLimits, rateLimitsByLimitId } = await server.rpcSend('account/rateLimits/read', {});
    const groups = isRecord(rateLimitsByLimitId) ? rateLimitsByLimitId : null;
    // The codex group wins over the general `rateLimits`, which serves when that group is missing.
    const main = groups && isRecord(groups.codex) ? groups.codex : rateLimits;
    if (!isRecord(main) && !groups) return null;
    const { primary, secondary, planType } = recordOf(main);
    return {
      primary: isRecord(primary) ? primary : null,
      secondary: isRecord(secondary) ? secondary : null,
      planType: textOf(planType) || null,
      rateLimitsByLimitId: groups,
    };
  } catch {
    return null;
  } finally {
    clearTimeout(watchdog);
    // Also needed after success, or the extra process would live on.
    server.drop('done');
  }
}
