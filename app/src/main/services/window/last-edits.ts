// A quit ends the window without unloading its page. So the page is asked first to write what still waits.
import { appBridge } from '../../../shared/channels/app.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { WindowHandle } from '../../core/shell-types.ts';

/** Gives the step of the quit, which ends when the page has answered. */
export function registerLastEdits<Event>(
  registry: Registry<Event>,
  getMainWindow: () => WindowHandle | undefined,
): () => Promise<void> {
  let onSaved = () => {};
  serve(registry, appBridge, { lastEditsSaved: () => onSaved() });
  return () =>
    new Promise((resolve) => {
      const window = getMainWindow();
      if (!window || window.isDestroyed()) return resolve();
      onSaved = resolve;
      window.webContents.send(appBridge.onQuitting.channel);
    });
}
