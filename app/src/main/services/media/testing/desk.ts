import { createDesk } from '../media-desk.ts';

/** The desk of a person who picks that path in the save dialog, or closes it. */
export const deskOf = (pick: (options: unknown) => string | undefined) =>
  createDesk({
    dialog: {
      showSaveDialog: async (...given: unknown[]) => {
        const filePath = pick(given.at(-1));
        return filePath ? { canceled: false, filePath } : { canceled: true, filePath: '' };
      },
      showOpenDialog: async () => ({ canceled: true, filePaths: [] }),
      showMessageBox: async () => ({ response: 1 }),
    },
    getMainWindow: () => undefined,
    getPath: () => '',
    trashItem: async () => undefined,
  });
