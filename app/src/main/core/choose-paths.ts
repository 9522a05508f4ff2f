import type { Dialogs, OpenDialogOptions, Window } from './shell-types.ts';

/** Asks for files or a folder, above the window when there is one. Nothing when the person chose nothing. */
export async function choosePaths(
  dialog: Pick<Dialogs, 'showOpenDialog'>,
  window: Window | undefined,
  options: OpenDialogOptions,
): Promise<string[] | undefined> {
  const choice = await (window ? dialog.showOpenDialog(window, options) : dialog.showOpenDialog(options));
  return choice.canceled || choice.filePaths.length === 0 ? undefined : choice.filePaths;
}
