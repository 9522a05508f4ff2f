/*
 * Creates the default design service with its storage, owner check and way of telling the page,
 * registers its channels and returns it.
 */
import { userDataDir } from '../core/user-data.ts';
import { createDesignDefault } from '../services/design/design-default.ts';
import { writeFileAtomic } from '../services/files/atomic-write.ts';
import type { Account } from './account.ts';
import type { Workspace } from './workspace.ts';

/** Gives the default design system, which the agents are told of. */
export function wireDesign({ registry, tellPage }: Workspace, { isOwner }: Account) {
  const design = createDesignDefault({
    getUserDataDir: () => userDataDir(),
    isOwner,
    send: tellPage,
    // Mode 0o600 asks for read and write for the file's owner and nothing for other users.
    writeWhole: (path, text) => writeFileAtomic(path, text, { mode: 0o600 }),
    writeNew: (path, text) => writeFileAtomic(path, text, { mode: 0o600, createOnly: true }),
  });
  design.register(registry);
  return design;
}
