import { validBrand } from '../services/design/colour-scale.ts';
import { buildStarter } from '../services/design/design-starter.ts';
import { writeFileAtomic } from '../services/files/atomic-write.ts';
import { hasSkippedSegment, isAllowedPath, writeDenyReason } from '../services/files/path-belt.ts';
import type { Desk } from '../services/media/media-desk.ts';
import { registerOwnServer } from '../services/studio/own-server.ts';
import * as studio from '../services/studio/studio.ts';
import type { Workspace } from './workspace.ts';

export function wireStudio({ shell, registry }: Workspace, desk: Desk) {
  const deps: studio.StudioDeps = {
    isAllowedPath,
    hasSkippedSegment,
    writeDenyReason,
    openPath: (path) => shell.openPath(path),
    saveAs: desk.saveAs,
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
