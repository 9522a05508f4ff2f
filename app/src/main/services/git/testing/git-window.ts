/*
 * Registers the real git and GitHub handlers into a map and answers each bridge method by calling
 * the handler of its channel directly, so that a test drives the main process without a window.
 * Call it inside a running test: the environment stubs are taken back through onTestFinished.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { Bridge } from '../../../../shared/channels/contract.ts';
import { gitBridge } from '../../../../shared/channels/git.ts';
import type { Registry } from '../../../core/serve.ts';
import * as git from '../git-channels.ts';
import * as github from '../github.ts';

/** The bridge of a window whose person has these projects enabled, an empty home and an empty data folder. */
export function gitWindow(roots: readonly string[], services: Record<string, string> = {}) {
  const home = tempFolder();
  const data = tempFolder();
  vi.stubEnv('HOME', home);
  vi.stubEnv('VARNOLT_USER_DATA', data);
  onTestFinished(() => void vi.unstubAllEnvs());
  writeFileSync(join(data, 'services.json'), JSON.stringify(services));
  const handlers = new Map<string, Parameters<Registry['handle']>[1]>();
  const registry: Registry = {
    handle: (channel, answer) => handlers.set(channel, answer),
    on() {},
    validateSender: () => true,
  };
  github.register(registry);
  git.register(registry, {
    // The first root doubles as the git folder, and an empty list leaves it undefined.
    getGitDir: () => roots[0],
    getEnabledRoots: () => roots,
    realRootOf: (root) => root,
    getGithubToken: github.loadGithubToken,
  });
  // A channel without a handler answers undefined instead of throwing, because the call is
  // optional.
  const methods = Object.entries(gitBridge).map(([name, { channel }]) => [
    name,
    async (...args: never[]) => handlers.get(channel)?.({}, ...args),
  ]);
  return { home, data, ...(Object.fromEntries(methods) as Bridge<typeof gitBridge>) };
}
