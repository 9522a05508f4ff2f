import { mkdirSync, readdirSync, unlinkSync } from 'node:fs';
import { join } from 'node:path';
import { codeOf } from '../../../shared/errors.ts';
import { setCrashHold } from '../../core/crash-hold.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { writeFileAtomic } from '../files/index.ts';

const DIALOG_COOLDOWN_MS = 10_000;
const REPORTS_KEEP = 20;

interface Emitter {
  on(event: string, listener: (reason: unknown) => void): unknown;
}

interface ErrorNetDeps {
  readonly logger?: (text: string) => void;
  /** Exactly `true` means restart. */
  readonly showDialog: (title: string, message: string) => unknown;
  readonly redact?: (text: string) => string;
  readonly proc?: Emitter & { readonly stdout?: Emitter; readonly stderr?: Emitter };
  /** Where reports go; an empty text means none. */
  readonly reportDir?: () => string;
  /** Cuts the paid work under way, without waiting for it. */
  readonly onCrash?: () => void;
  readonly relaunch?: () => void;
  readonly now?: () => number;
}

const textOf = (error: unknown): string => {
  const { stack } = (error ?? {}) as { stack?: unknown };
  return typeof stack === 'string' ? stack : String(error);
};

/** The catcher of last resort: logs, reports, cuts paid work, asks the person once, and holds new work meanwhile. */
export function installGlobalErrorNet(deps: ErrorNetDeps) {
  const { logger = warn, showDialog, redact = redactSecrets, proc = process, now = Date.now } = deps;
  let lastShown = 0;
  let asking = false;

  /** Each step runs, whatever the one before it did. */
  const attempt = (step: () => void): void => {
    try {
      step();
    } catch {}
  };

  function handleUncaughtException(error: unknown): void {
    const line = redact(`[uncaughtException] ${textOf(error)}`);
    attempt(() => logger(line));
    if (deps.reportDir || deps.onCrash) setCrashHold(true);
    attempt(() => writeReport(deps.reportDir?.() ?? '', line, new Date(now())));
    attempt(() => deps.onCrash?.());
    tellPerson();
  }

  function tellPerson(): void {
    // One open question is enough, and while the workspace restarts nothing lifts the hold.
    if (asking) return;
    // The clock may have been set back since.
    if (Math.abs(now() - lastShown) < DIALOG_COOLDOWN_MS) {
      setCrashHold(false);
      return;
    }
    lastShown = now();
    asking = true;
    const answered = (restart: boolean): void => {
      if (restart && deps.relaunch) {
        deps.relaunch();
        return;
      }
      asking = false;
      setCrashHold(false);
    };
    try {
      Promise.resolve(showDialog('VARNOLT', t('main.errnet.userMessage')))
        .then((answer) => answered(answer === true))
        // A restart that failed must not leave the hold on either.
        .catch(() => answered(false));
    } catch (failure) {
      // Nobody could be asked, so nobody could ever lift the hold.
      answered(false);
      attempt(() => logger(redact(`[error-net] не удалось показать окно ошибки: ${textOf(failure)}`)));
    }
  }

  function handleUnhandledRejection(reason: unknown): void {
    attempt(() => logger(redact(`[unhandledRejection] ${textOf(reason)}`)));
  }

  proc.on('uncaughtException', handleUncaughtException);
  proc.on('unhandledRejection', handleUnhandledRejection);
  for (const stream of [proc.stdout, proc.stderr]) {
    stream?.on('error', (error) => {
      // A launcher that went away leaves closed pipes behind.
      if (codeOf(error) !== 'EPIPE') handleUncaughtException(error);
    });
  }
  return { handleUncaughtException, handleUnhandledRejection };
}

function writeReport(folder: string, line: string, at: Date): void {
  if (!folder) return;
  const time = at.toISOString();
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileAtomic(join(folder, `crash-${time.replace(/[:.]/g, '-')}.txt`), `${time}\n${line}\n`);
  const reports = readdirSync(folder).filter((name) => /^crash-.*\.txt$/.test(name));
  for (const name of reports.sort().slice(0, -REPORTS_KEEP)) unlinkSync(join(folder, name));
}
