import { attempt } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import type { MessageBoxOptions, Window } from '../../core/shell-types.ts';

interface GuardDeps {
  /** The quit path stops every process itself. */
  readonly isQuitting: () => boolean;
  /** An agent of this window is answering; unknown counts as busy. */
  readonly isBusy: () => boolean;
  /** A studio is making a file that the close would cut off. */
  readonly isMaking?: (() => boolean) | undefined;
  /** Words that are written nowhere yet would go with the window. */
  readonly hasLooseWords?: (() => boolean) | undefined;
  /** Stops this window's turns. */
  readonly stopAll: () => void;
  readonly showDialog: (window: Window, options: MessageBoxOptions) => Promise<{ response: number }>;
}

const CLOSE = 1;
const ABORTED = -3;
const MANY_FAILS = 2;

/** Holds a close while an agent of the window answers or a studio works, until the person has chosen. */
export function installCloseGuard(
  window: Window,
  { isQuitting, isBusy, isMaking = () => false, hasLooseWords = () => false, stopAll, showDialog }: GuardDeps,
): void {
  let asking = false;

  const ask = async () => {
    const reasons = [isBusy() && 'busy', isMaking() && 'making', hasLooseWords() && 'words'].filter(
      (reason) => reason !== false,
    );
    const { response } = await showDialog(window, {
      type: 'warning',
      title: 'VARNOLT',
      message: t(`main.wg.${reasons[0]}Msg`),
      detail: reasons.map((reason) => t(`main.wg.${reason}Detail`)).join('\n'),
      buttons: [t('main.wg.wait'), t(reasons[0] === 'words' ? 'main.wg.closeWin' : 'main.wg.close')],
      defaultId: 0,
      cancelId: 0,
    });
    if (response !== CLOSE) return;
    attempt('[window-guards] остановка ходов при закрытии окна', stopAll);
    if (!window.isDestroyed()) window.destroy();
  };
  window.on('close', (event) => {
    if (isQuitting() || !(isBusy() || isMaking() || hasLooseWords())) return;
    event.preventDefault();
    if (asking) return;
    asking = true;
    // A dialog that fails leaves the window open: the next close asks again.
    const settled = () => {
      asking = false;
    };
    ask().then(settled, settled);
  });
}

/** Offers to reload a window whose page died or didn't load. */
export function installCrashGuard(
  window: Window,
  { stopAll, showDialog }: Pick<GuardDeps, 'stopAll' | 'showDialog'>,
): void {
  const page = window.webContents;
  let asking = false;
  let fails = 0;

  const ask = async (message: string, detail: string) => {
    // Reloading again and again leads nowhere: then closing is the safe answer.
    const safe = fails >= MANY_FAILS ? CLOSE : 0;
    const { response } = await showDialog(window, {
      type: 'error',
      title: 'VARNOLT',
      message,
      detail,
      buttons: [t('main.wg.reload'), t('main.wg.closeWin')],
      defaultId: safe,
      cancelId: safe,
    });
    asking = false;
    if (window.isDestroyed()) return;
    if (response === CLOSE) {
      // Destroying passes the close guard by, so the turns are stopped here.
      attempt('[window-guards] остановка ходов при закрытии упавшего окна', stopAll);
      window.destroy();
    } else attempt('[window-guards] не удалось перезагрузить упавшее окно', () => page.reload());
  };
  const offer = (message: string, detail: string) => {
    if (asking || window.isDestroyed()) return;
    asking = true;
    ask(message, detail).catch(() => {
      asking = false;
    });
  };

  page.on('did-finish-load', () => {
    fails = 0;
  });
  page.on('render-process-gone', (_event, details) => {
    const reason = details?.reason || 'причина неизвестна';
    if (reason === 'clean-exit') return;
    warn('[window-guards] окно упало (render-process-gone):', reason);
    offer(t('main.wg.crashMsg'), t('main.wg.crashDetail'));
  });
  page.on('did-fail-load', (_event, code, description, _address, isMainFrame) => {
    if (!isMainFrame || code === ABORTED) return;
    fails += 1;
    warn('[window-guards] окно не загрузилось (did-fail-load):', code, description);
    offer(t('main.wg.loadMsg'), t('main.wg.loadDetail', { err: description || String(code) }));
  });
}
