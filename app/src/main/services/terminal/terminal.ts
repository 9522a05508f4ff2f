// The person's own shell. No access level, guard or card applies to it.
import { accessSync, constants } from 'node:fs';
import { homedir } from 'node:os';
import { isAbsolute } from 'node:path';
import { TERM_INPUT_MAX, terminalBridge } from '../../../shared/channels/terminal.ts';
import { codeOf, messageOf } from '../../../shared/errors.ts';
import { countOf } from '../../../shared/values.ts';
import { lookAtFolder } from '../../core/folder-looks.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { NO_PTY, openPty, type TerminalPty } from '../../core/open-pty.ts';
import { buildEnv } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { UTF8_LOCALE } from '../../core/text.ts';
import { createSession, type TermSession } from './term-session.ts';

const SIZE_MAX = 1000;

interface TerminalDeps<Page> {
  /** The project that the person sees in the window, or another that is switched on. */
  getProjectDir(shown: unknown): string | undefined;
  tellPage(channel: string, payload: unknown): void;
  /**
   * `count` is the present number of busy shells, not a change to it.
   */
  setBusy(source: string, count: number): void;
  /** `listener` runs each time the page is reloaded, crashes or is closed. */
  onPageGone(page: Page, listener: () => void): void;
}

/**
 * A missing size gives the fallback, and the result lies between 2 and 1000: 30.5 becomes 30, 1e9
 * becomes 1000, and a missing width becomes 80.
 */
const bounded = (size: unknown, fallback: number) =>
  Math.max(2, Math.min(SIZE_MAX, countOf(Math.floor(Number(size))) || fallback));
const sizeOf = (cols: unknown, rows: unknown) => ({ cols: bounded(cols, 80), rows: bounded(rows, 24) });

/** A workspace started from the desktop may have no locale, and a shell without one breaks non-Latin text. */
function shellEnv(): Record<string, string> {
  const env = buildEnv();
  // `LC_ALL` outranks `LC_CTYPE`, which outranks `LANG`, and an empty one does not count. The one
  // in force has to be replaced: under `LC_ALL=C`, a new `LANG` would change nothing.
  const deciding = ['LC_ALL', 'LC_CTYPE'].find((name) => env[name]) ?? 'LANG';
  if (!/utf-?8/i.test(env[deciding] ?? '')) env[deciding] = UTF8_LOCALE;
  return env;
}

export function createTerminal<Page extends object>(deps: TerminalDeps<Page>) {
  const sessions = new Map<number, { session: TermSession; owner: Page }>();
  // One listener per page is enough, since it looks through the sessions when it runs and so finds
  // shells opened later. The weak set does not keep a page in memory.
  const watchedPages = new WeakSet<Page>();
  // Ids are not used twice, so a late message for an ended shell can't reach a newer one.
  let lastId = 0;

  const sessionOf = (id: number) => sessions.get(id)?.session;
  const reportBusy = () =>
    deps.setBusy('terminal', [...sessions.values()].filter(({ session }) => session.isBusy()).length);

  async function closeSession(id: number): Promise<void> {
    const session = sessionOf(id);
    // Removed before the wait, so that input, a resize or a second kill in the meantime finds no
    // session. The page still hears of the exit, which the session reports when the shell ends.
    sessions.delete(id);
    await session?.close();
  }

  function adopt(shell: TerminalPty, owner: Page): number {
    lastId += 1;
    const id = lastId;
    const session = createSession(shell, {
      onOutput: (data) => deps.tellPage(terminalBridge.onTermData.channel, { id, data }),
      onBusyChange: reportBusy,
      onExit(exitCode) {
        sessions.delete(id);
        deps.tellPage(terminalBridge.onTermExit.channel, { id, exitCode });
      },
    });
    sessions.set(id, { session, owner });
    if (!watchedPages.has(owner))
      deps.onPageGone(owner, () => {
        // A `Map` may lose entries while it is looped over, and `closeSession` removes its entry
        // before it first waits.
        for (const [each, held] of sessions) if (held.owner === owner) void closeSession(each);
      });
    watchedPages.add(owner);
    return id;
  }

  function register<Event extends { readonly sender: Page }>(registry: Registry<Event>): void {
    serve(registry, terminalBridge, {
      async termCreate({ sender }, cols, rows, shown) {
        const project = deps.getProjectDir(shown);
        const cwd = project && (await lookAtFolder(project)) ? project : homedir();
        try {
          const env = shellEnv();
          // An absolute path is checked before the start; a bare name is left to `openPty`.
          const program = env.SHELL || '/bin/sh';
          // Else it would fail inside the terminal, whose panel closes before anybody has read why.
          if (isAbsolute(program)) accessSync(program, constants.X_OK);
          const shell = openPty(program, [], {
            env,
            cwd,
            ...sizeOf(cols, rows),
          });
          return { ok: true, id: adopt(shell, sender), cwd };
        } catch (error) {
          const err = messageOf(error);
          warn('[terminal]', err);
          return {
            ok: false,
            error: t(codeOf(error) === NO_PTY ? 'main.term.noPty' : 'main.term.startFailed', { err }),
          };
        }
      },
      termInput(_event, id, data) {
        // An input over the limit is dropped whole, since a cut one could run as a different
        // command.
        if (typeof data === 'string' && data && data.length <= TERM_INPUT_MAX) sessionOf(id)?.write(data);
      },
      termResize(_event, id, cols, rows) {
        const size = sizeOf(cols, rows);
        sessionOf(id)?.resize(size.cols, size.rows);
      },
      // These reports are what wakes a paused shell: it goes on once no more than 65,536
      // characters are undrawn. Without them it would stay paused until it is closed.
      termDrawn: (_event, id, chars) => sessionOf(id)?.noteDrawn(countOf(chars)),
      async termIsRunning() {
        const running = [...sessions.values()].map(({ session }) => session.isRunning());
        return (await Promise.all(running)).includes(true);
      },
      termKill: (_event, id) => closeSession(id),
    });
  }

  // The ids are copied into an array first, because `closeSession` takes its own out of the map.
  // The promise settles when the shells listed at that moment have ended.
  return { register, killAll: () => Promise.all([...sessions.keys()].map(closeSession)) };
}
