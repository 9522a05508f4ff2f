import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  adminBridge,
  type OwnerLevel,
  type Published,
  type Release,
} from '../../../shared/channels/admin.ts';
import { listOf, parseRecord } from '../../../shared/values.ts';
import { accessLevel, canSee } from '../../core/access.ts';
import { resolveSafe } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';

export interface AdminDeps {
  readonly env: NodeJS.ProcessEnv;
  readonly app: { getVersion(): string; getAppPath(): string };
  /** Whether the account service's last answer marked the signed-in account as the owner's. */
  readonly accountOwner?: () => boolean;
  readonly getFeedbackPath?: () => string;
  serverVersion(): Promise<string | undefined>;
  publishUpdate(request: { readonly releases: readonly Release[] }): Promise<Published>;
}

/** The one place that decides who is the owner. It is asked anew each time, so a sign-out counts at once. */
export function createAdmin(deps: AdminDeps) {
  const level = (): OwnerLevel => (orNothing(deps.accountOwner) ? 'owner' : accessLevel(deps));
  const isOwner = (): boolean => canSee('ownerPanel', level());
  const feedbackPath = (): string => (isOwner() && orNothing(deps.getFeedbackPath)) || '';

  /** The owner may view the feedback journal, although it lies outside the enabled projects. */
  function ownerReadablePath(path: string): boolean {
    const journal = feedbackPath();
    const real = journal && orNothing(() => resolveSafe(journal));
    return Boolean(real) && real === orNothing(() => resolveSafe(path));
  }

  const shipped = (name: string) =>
    orNothing(() => parseRecord(readFileSync(join(deps.app.getAppPath(), 'data', name), 'utf8')));

  function register(registry: Registry): void {
    serve(registry, adminBridge, {
      adminLevel: () => ({ level: level() }),
      async adminReleases(_event, op) {
        if (!isOwner()) return { ok: false };
        const list = listOf(shipped('releases.json')?.list) as readonly Release[];
        if (op === 'publish') return deps.publishUpdate({ releases: list });
        const served = (await deps.serverVersion()) ?? '';
        return {
          ok: true,
          version: deps.app.getVersion(),
          served,
          build: shipped('build-info.json') ?? null,
          list,
        };
      },
      adminFeedbackPath() {
        const path = feedbackPath();
        return { path, exists: path !== '' && existsSync(path) };
      },
    });
  }

  return { isOwner, ownerReadablePath, register };
}

/** Failures are not logged: the log must not tell that an owner's level exists. */
function orNothing<T>(ask: (() => T) | undefined): T | undefined {
  try {
    return ask?.();
  } catch {
    return undefined;
  }
}
