import { messageOf } from '../../../shared/errors.ts';
import type { MessageBox } from '../../../shared/page-protocol.ts';
import { t } from '../../core/i18n.ts';
import type { Dialogs, MessageBoxOptions } from '../../core/shell-types.ts';
import { pickFiles, pickTarget } from './file-dialogs.ts';
import type { ChromiumWindow } from './window.ts';

interface Parts {
  /** A small bare window without a bridge. */
  openBox(): ChromiumWindow;
  env: NodeJS.ProcessEnv;
}

const NO_OWNER = { look: {} };

/** The windows that wait for a file dialog: a double click is faster than the hold, and asks twice. */
const choosing = new Set<ChromiumWindow>();

export function createDialogs({ openBox, env }: Parts): Dialogs {
  const showMessageBox = async (owner: ChromiumWindow | undefined, options: MessageBoxOptions) => {
    const { title = 'VARNOLT', message, detail = '', buttons = ['OK'], defaultId = 0 } = options;
    const cancelId = options.cancelId ?? 0;
    await owner?.raised;
    const place = (await owner?.webContents.describe().catch(() => undefined)) ?? NO_OWNER;
    const box: MessageBox = { title, message, detail, buttons, defaultId, cancelId, ...place };
    const window = openBox();
    const release = owner?.hold(window);
    try {
      return { response: await ask(window, box), checkboxChecked: false };
    } finally {
      release?.();
      window.destroy();
    }
  };

  const showErrorBox = (title: string, content: string) =>
    void showMessageBox(undefined, { title, message: title, detail: content }).catch(() => undefined);

  /** A dialog that can't open tells the person why; to its caller it was closed without a choice. */
  const fileDialog =
    <Answer>(choose: (options: object, env: NodeJS.ProcessEnv) => Promise<Answer>, closed: Answer) =>
    async (...args: unknown[]): Promise<Answer> => {
      const owner = args.length > 1 ? (args[0] as ChromiumWindow) : undefined;
      if (owner && choosing.has(owner)) return closed;
      const release = owner?.hold();
      if (owner) choosing.add(owner);
      try {
        return await choose(args.at(-1) as object, env);
      } catch (error) {
        showErrorBox(t('main.shell.noFileDialog'), messageOf(error));
        return closed;
      } finally {
        release?.();
        if (owner) choosing.delete(owner);
      }
    };

  return {
    // The owner may be left out, as in Electron.
    showMessageBox: (...args: [unknown, MessageBoxOptions] | [MessageBoxOptions]) =>
      args.length === 2
        ? showMessageBox(args[0] as ChromiumWindow, args[1])
        : showMessageBox(undefined, args[0]),
    showErrorBox,
    showOpenDialog: fileDialog(pickFiles, { canceled: true, filePaths: [] }),
    showSaveDialog: fileDialog(pickTarget, { canceled: true, filePath: '' }),
  } as Dialogs;
}

/** Closing the window is the same answer as Escape. */
async function ask(window: ChromiumWindow, box: MessageBox): Promise<number> {
  const answered = new Promise<number>((resolve) => {
    window.webContents.once('box-answer', resolve);
    window.once('closed', () => resolve(box.cancelId));
  });
  await window.loadEmpty();
  window.webContents.push({ kind: 'ask', box });
  return answered;
}
