import { validBrand } from '../services/design/colour-scale.ts';
import { buildStarter } from '../services/design/design-starter.ts';
import { writeFileAtomic } from '../services/files/atomic-write.ts';
import { hasSkippedSegment, isAllowedPath, writeDenyReason } from '../services/files/path-belt.ts';
import { registerOwnServer } from '../services/studio/own-server.ts';
import * as studio from '../services/studio/studio.ts';
import type { Workspace } from './workspace.ts';

export function wireStudio({ shell, registry, getMainWindow }: Workspace) {
  const deps: studio.StudioDeps = {
    isAllowedPath,
    hasSkippedSegment,
    writeDenyReason,
    openPath: (path) => shell.openPath(path),
    async pickSavePath(options) {
      const window = getMainWindow();
      const choice = await (window
        ? shell.dialog.showSaveDialog(window, options)
        : shell.dialog.showSaveDialog(options));
      return choice.canceled ? undefined : choice.filePath;
    },
  };
  studio.register(registry, deps);
  studio.registerStarter(registry, {
    ...deps,
    validBrand,
    buildStarter,
    writeNew: (path, text) => writeFileAtomic(path, text, { createOnly: true, checkParent: true }),
  });
  const server = registerOwnServer(registry, {
    ...deps,
    openExternal: (address) => shell.openExternal(address),
  });
  return { stopPublishing: server.stop };
}
