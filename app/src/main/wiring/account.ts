/*
 * Sets up the account, usage, feedback and owner-only services and links them to the app shell.
 * The account comes first, then the link handler that feeds it, then the admin part, which needs
 * the feedback path. What is returned lets later wiring ask who the owner is, reach the media
 * functions and trigger an account check.
 */
import { readFileSync } from 'node:fs';
import { choosePaths } from '../core/choose-paths.ts';
import { userDataDir } from '../core/user-data.ts';
import { accountAddress } from '../services/account/account-call.ts';
import {
  ownerProviders,
  saveMediaMarkup,
  saveProviders,
  sendFeedback,
} from '../services/account/account-routes.ts';
import { accountOwner, mediaMarkup, sessionToken, who } from '../services/account/account-store.ts';
import { createAdmin } from '../services/account/admin.ts';
import { createAccount } from '../services/account/varnolt-account.ts';
import { createFeedback } from '../services/feedback/feedback.ts';
import { paidWorkEnds } from '../services/media/media-account.ts';
import { picturePng } from '../services/media/media-picture.ts';
import { configureKeys } from '../services/providers/provider-keys.ts';
import { publishUpdate, serverVersion } from '../services/updates/publish-update.ts';
import * as measureDir from '../services/usage/measure-dir.ts';
import { registerUsage } from '../services/usage/usage-channel.ts';
import type { Shell } from '../shell/index.ts';
import type { Workspace } from './workspace.ts';

export function wireAccount(workspace: Workspace) {
  const { shell, registry, tellPage } = workspace;
  const { app } = shell;
  measureDir.init({ getUserDataDir: () => userDataDir() });
  registerUsage(registry, { getDocumentsDir: () => app.getPath('documents') });

  const account = createAccount({
    // Makes the app the system's handler for the scheme the account service names.
    takeLinks: (scheme) => app.setAsDefaultProtocolClient(scheme),
    openExternal: (address) => shell.openExternal(address),
    bringForward: () => bringForward(shell),
    tellPage,
    paidWorkEnds,
  });
  account.register(registry);
  app.on('open-url', (event, link) => {
    // Tells Electron that the app handles the link itself. openLink's promise is not awaited,
    // since an event handler has nobody to hand it to.
    event.preventDefault();
    void account.openLink(link);
  });
  configureKeys({ sessionToken });

  // wireFeedback runs while this argument object is being built, so the feedback channels are
  // registered before createAdmin is called.
  const { isOwner, ownerReadablePath, register } = createAdmin({
    env: process.env,
    app,
    accountOwner,
    getFeedbackPath: wireFeedback(workspace),
    serverVersion,
    publishUpdate,
  });
  register(registry);
  const forMedia = {
    // A function, so the address follows whoever is signed in at the time of the call.
    email: () => who().email,
    isOwner,
    address: accountAddress,
    mediaMarkup,
    saveMediaMarkup,
    saveProviders,
    ownerProviders,
  };
  return { isOwner, ownerReadablePath, forMedia, checkSoon: account.checkSoon };
}

export type Account = ReturnType<typeof wireAccount>;

function bringForward({ app, windows }: Shell): void {
  app.show?.();
  for (const window of windows()) {
    // A minimised window is restored before it is focused. The last window in the list is focused
    // last.
    if (window.isMinimized()) window.restore();
    window.focus();
  }
  app.focus?.({ steal: true });
}

/** Answers where the journal is. */
function wireFeedback({ shell, registry, getMainWindow }: Workspace): () => string {
  const { app, dialog, clipboard, nativeImage } = shell;
  const feedback = createFeedback({
    app,
    choose: (options) => choosePaths(dialog, getMainWindow(), options),
    readClipboardImage: () => clipboard.readImage(),
    // Without nativeImage the argument is not evaluated, so the file isn't read here and
    // picturePng does the work; it also takes over when the image comes out empty. Giving only a
    // width keeps the proportions: 800 by 400 at width 200 becomes 200 by 100. A failed read
    // rejects the promise.
    async thumbnail(file, width) {
      const image = nativeImage?.createFromBuffer(readFileSync(file));
      if (!image || image.isEmpty()) return picturePng(file, width);
      return image.resize({ width, quality: 'good' }).toPNG();
    },
    sendFeedback,
  });
  feedback.register(registry);
  return feedback.feedbackFilePath;
}
