import { onStudioWork } from '../services/media/at-work.ts';
import { mediaTurns } from '../services/media/columns/media-turns.ts';
import { registerMediaIpc } from '../services/media/columns/provider-media-ipc.ts';
import { giveUpRoom, keepRoom } from '../services/media/kept-room.ts';
import { registerAiMoney } from '../services/media/lists/ai-money.ts';
import { registerPriceLists } from '../services/media/lists/media-guide.ts';
import { configureMediaAccount } from '../services/media/media-account.ts';
import type { Desk } from '../services/media/media-desk.ts';
import { flushSpend } from '../services/media/media-spend.ts';
import { bringPaidHome } from '../services/media/paid-files.ts';
import { registerPhotos } from '../services/media/photo/media-studio.ts';
import { registerSounds } from '../services/media/sound/media-sound.ts';
import { tellOrders } from '../services/permissions/change-in-words.ts';
import * as power from '../services/settings/power.ts';
import type { Account } from './account.ts';
import type { Providers } from './providers.ts';
import type { Workspace } from './workspace.ts';

export function wireMedia({ registry }: Workspace, desk: Desk, account: Account, providers: Providers) {
  configureMediaAccount(account.forMedia);
  onStudioWork((count) => power.setBusy('studios', count));
  const photos = registerPhotos(registry, desk);
  const sounds = registerSounds(registry, desk);
  tellOrders(photos.orderInWords);
  tellOrders(sounds.orderInWords);
  registerPriceLists(registry);
  registerAiMoney(registry);
  providers.connect({ media: mediaTurns });
  registerMediaIpc(registry, providers.streams, desk);

  function stopRuns(): void {
    photos.abortAll();
    sounds.abortAll();
    flushSpend();
  }
  return { bringPaidHome, giveUpRoom, keepRoom, stopRuns };
}
