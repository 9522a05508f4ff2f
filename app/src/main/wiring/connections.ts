/*
 * Registers the connection channels, which need both engines built already, and tells the page
 * whenever the login changes. The caller gets back the functions that keep the login fresh, stop
 * an installation and cancel logins under way.
 */
import { openPty } from '../core/open-pty.ts';
import { keepLoginFresh } from '../services/claude/login/claude-login-keeper.ts';
import { setOnAuthChanged } from '../services/claude/login/claude-oauth.ts';
import * as connections from '../services/connections/connections.ts';
import * as engineInstall from '../services/engines/engine-install.ts';
import type { Engines } from './engines.ts';
import type { Workspace } from './workspace.ts';

export function wireConnections({ shell, registry, tellPage }: Workspace, { claude, codex }: Engines) {
  connections.register(registry, {
    openExternal: shell.openExternal,
    installer: engineInstall,
    killClaude: claude.killClaude,
    codex,
    openPty,
  });
  setOnAuthChanged(() => tellPage('connections:changed'));
  return {
    // Wrapped so that arguments from the caller don't reach the keeper.
    keepLoginFresh: () => keepLoginFresh(),
    stopInstall: engineInstall.stopInstall,
    cancelLogins: connections.cancelLogins,
  };
}
