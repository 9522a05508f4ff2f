import { appBridge } from '../../../shared/channels/app.ts';
import { serve } from '../../../shared/channels/contract.ts';
import { messageOf } from '../../../shared/errors.ts';
import { forOwnPage } from '../../core/own-page.ts';
import type { ChannelRegistry, PageCall } from '../../core/shell-types.ts';

export interface CopyDeps {
  readonly validateSender: (event: PageCall) => boolean;
  readonly clipboard: { writeText(text: string): unknown };
}

export function register(registry: ChannelRegistry, { validateSender, clipboard }: CopyDeps): void {
  serve(registry, appBridge, {
    copyText: forOwnPage(validateSender)(async (text) => {
      try {
        await clipboard.writeText(String(text ?? ''));
        return { ok: true };
      } catch (error) {
        return { ok: false, error: messageOf(error) };
      }
    }),
  });
}
