/*
 * Builds the media desk from the shell's dialog, paths and trash, with the main window looked up
 * on demand.
 */
import { createDesk } from '../services/media/media-desk.ts';
import type { Workspace } from './workspace.ts';

export const wireDesk = ({ shell, getMainWindow }: Workspace) =>
  createDesk({
    dialog: shell.dialog,
    getMainWindow,
    getPath: (name) => shell.app.getPath(name),
    trashItem: (path) => shell.trashItem(path),
  });
