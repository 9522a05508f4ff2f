// The bridge script under Electron. Electron itself keeps the channel out of the page's reach.
import { bridge } from '../../shared/channels/index.ts';
import { bridgeMethods } from './methods.ts';

interface Messages {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  send(channel: string, ...args: unknown[]): void;
  sendSync(channel: string): unknown;
  on(channel: string, listener: (event: unknown, payload: unknown) => void): void;
  removeListener(channel: string, listener: (event: unknown, payload: unknown) => void): void;
}

interface Electron {
  ipcRenderer: Messages;
  webUtils: { getPathForFile(file: File): string };
  contextBridge: { exposeInMainWorld(name: string, api: object): void };
}

declare const require: (name: 'electron') => Electron;
const { contextBridge, ipcRenderer, webUtils } = require('electron');

const methods = bridgeMethods(bridge, {
  invoke: (channel, ...args) => ipcRenderer.invoke(channel, ...args),
  send: (channel, ...args) => ipcRenderer.send(channel, ...args),
  // Blocks the page's thread until the main process replies, so the value is there without a
  // promise.
  now: (channel) => ipcRenderer.sendSync(channel),
  // `async` turns a throw into a rejection, which the `catch` in the dropped-file shape makes an
  // empty path.
  pathOf: async (file) => webUtils.getPathForFile(file),
  on(channel, listener) {
    // Electron passes its event first; only the payload goes on. The same function must reach
    // `removeListener`, since a fresh one would match nothing and leave the subscription running.
    const receive = (_event: unknown, payload: unknown) => listener(payload);
    ipcRenderer.on(channel, receive);
    return () => ipcRenderer.removeListener(channel, receive);
  },
});
contextBridge.exposeInMainWorld('sundrel', methods);
