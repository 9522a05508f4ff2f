/*
 * Serves the page's request to put text on the clipboard and turns a failure into an answer.
 */
import { appBridge } from '../../../shared/channels/app.ts';
import { messageOf } from '../../../shared/errors.ts';
import { type Registry, serve } from '../../core/serve.ts';

interface CopyDeps {
  readonly clipboard: { writeText(text: string): unknown };
}

export function register<Event>(registry: Registry<Event>, { clipboard }: CopyDeps): void {
  serve(registry, appBridge, {
    copyText: async (_event, text) => {
      try {
        // Null or undefined is written as empty text; awaiting brings a rejected write into the
        // catch too.
        await clipboard.writeText(String(text ?? ''));
        return { ok: true };
      } catch (error) {
        return { ok: false, error: messageOf(error) };
      }
    },
  });
}
