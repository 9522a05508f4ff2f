import { EventEmitter } from 'node:events';
import { expect, test } from 'vitest';
import type { OpenRequest, Window } from '../../core/shell-types.ts';
import { type DetachShell, installDetachedWindows, isDetachedWc } from './detached-windows.ts';

const done: string[] = [];

function standIn(name: string) {
  const state = { destroyed: false, minimized: false, openHandler: (_details: OpenRequest): unknown => 0 };
  const page = Object.assign(new EventEmitter(), {
    setWindowOpenHandler: (handler: typeof state.openHandler) => {
      state.openHandler = handler;
    },
    send: () => undefined,
  });
  // The flag is set before the event goes out, because listeners to 'closed' ask isDestroyed.
  const end = () => {
    state.destroyed = true;
    window.emit('closed');
  };
  const window = Object.assign(new EventEmitter(), {
    name,
    webContents: page,
    isDestroyed: () => state.destroyed,
    isMinimized: () => state.minimized,
    isVisible: () => true,
    moveTop: () => done.push(`${name} up`),
    minimize: () => done.push(`${name} docked`),
    close: end,
    destroy: end,
  });
  return { window: window as unknown as Window & EventEmitter, page, state };
}

const main = standIn('main');
const outside: string[] = [];
let closeDialog = () => {};
const shows = async (owner: { name: string }) => {
  done.push(`dialog on ${owner.name}`);
  // The dialog stays open until closeDialog is called, so a focus can arrive meanwhile.
  await new Promise<void>((resolve) => {
    closeDialog = resolve;
  });
};
const dialog = { showSaveDialog: shows, showOpenDialog: shows, showMessageBox: shows };
const shell = {
  ipcMain: new EventEmitter(),
  dialog,
  openExternal: async (address: string) => outside.push(address),
} as unknown as DetachShell & { ipcMain: EventEmitter };
// Installing replaces the three dialog functions on this very object, so later calls through
// shell.dialog are the routed ones.
installDetachedWindows(main.window, shell);

const open = (frameName: string) => {
  const made = standIn(frameName);
  main.page.emit('did-create-window', made.window, { frameName });
  return made;
};
/**
 * Reading the log also empties it, so an expectation sees just what happened since the one before.
 */
const heard = () => done.splice(0);

test('a detached window stays above the main one, but never covers its dialog', async () => {
  const view = open('vnt-media-1');
  main.window.emit('focus');
  expect(heard()).toEqual(['vnt-media-1 up']);
  const shown = shell.dialog.showMessageBox(main.window, { message: '' });
  main.window.emit('focus');
  // The main window rises before its dialog opens; the focus during the dialog adds no
  // 'vnt-media-1 up'.
  expect(heard()).toEqual(['main up', 'dialog on main']);
  closeDialog();
  await shown;
  view.state.minimized = true;
  main.window.emit('focus');
  expect(heard()).toEqual([]);
  view.state.minimized = false;

  // With the view focused last, a dialog meant for the main window opens on the view instead, and
  // the main window isn't raised.
  view.window.emit('focus');
  void shell.dialog.showSaveDialog(main.window, {});
  expect(heard()).toEqual(['dialog on vnt-media-1']);
  view.window.destroy();
  main.window.emit('focus');
  expect([heard(), isDetachedWc(view.window.webContents)]).toEqual([[], false]);
});

test('a detached window shows no page but its own and ends with the main one', () => {
  // The name lacks its digits, so the window is destroyed as soon as it is created.
  expect(open('vnt-media-').state.destroyed).toBe(true);
  const view = open('vnt-media-2');
  const left: string[] = [];
  for (const address of ['https://example.com/', 'file:///etc/passwd'])
    view.page.emit('will-navigate', { preventDefault: () => left.push(address) }, address);
  expect(view.state.openHandler({ url: 'HTTP://example.com/new', frameName: '' })).toEqual({
    action: 'deny',
  });
  expect([left.length, outside]).toEqual([2, ['https://example.com/', 'HTTP://example.com/new']]);

  // A dock request counts just when the main page sends it; the view's own request changes
  // nothing.
  shell.ipcMain.emit('detach:dock', { sender: view.page }, 'vnt-media-2');
  expect(heard()).toEqual([]);
  shell.ipcMain.emit('detach:dock', { sender: main.page }, 'vnt-media-2');
  expect(heard()).toEqual(['vnt-media-2 docked']);
  main.window.close();
  expect(view.state.destroyed).toBe(true);
});
