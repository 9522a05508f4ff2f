// The system's dialogs and trash. A closing window knows of whatever is saved through here, and asks.
import { rm } from 'node:fs/promises';
import { basename, dirname, extname, isAbsolute, join, parse } from 'node:path';
import { isNoSpace, messageOf } from '../../../shared/errors.ts';
import type { MediaAnswer, MediaRefusal, Trashed } from '../../../shared/media/runs.ts';
import { choosePaths } from '../../core/choose-paths.ts';
import { writeChosen } from '../../core/chosen-file.ts';
import { t } from '../../core/i18n.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import type {
  Dialogs,
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
  Window,
} from '../../core/shell-types.ts';
import { safeBaseName } from '../../core/text.ts';
import { writeDenyReason } from '../files/index.ts';
import { counted } from './at-work.ts';
import { clearCutOffCopies, copyInto, leaveCopies, type OrderedCopy } from './copies-under-way.ts';
import { copyWhole, freePath, sweepLeftovers } from './media-ffmpeg.ts';

interface DeskPorts {
  readonly dialog: Pick<Dialogs, 'showOpenDialog' | 'showSaveDialog' | 'showMessageBox'>;
  getMainWindow(): Window | undefined;
  getPath(name: 'downloads' | 'documents'): string;
  trashItem(path: string): Promise<void>;
}

type Filter = NonNullable<SaveDialogOptions['filters']>[number];

export const CANCELED: MediaRefusal = { ok: false, canceled: true };

/** Without `why` a failure is answered in the system's own words. */
async function answered<Payload>(
  work: () => Promise<Payload>,
  why = messageOf,
): Promise<MediaAnswer<Payload>> {
  try {
    return { ok: true, ...(await work()) };
  } catch (error) {
    return { ok: false, error: why(error) };
  }
}

export function createDesk({ dialog, getMainWindow, getPath, trashItem }: DeskPorts) {
  const saving = new Set<Promise<MediaAnswer>>();
  let isQuitting = false;
  const choose = (options: OpenDialogOptions) => choosePaths(dialog, getMainWindow(), options);

  function ask(question: Omit<MessageBoxOptions, 'type' | 'title'>) {
    const options = { type: 'warning', title: 'VARNOLT', ...question } as const;
    const window = getMainWindow();
    return window ? dialog.showMessageBox(window, options) : dialog.showMessageBox(options);
  }

  const chooseFiles = (filter: Filter, several = true) =>
    choose({ properties: several ? ['openFile', 'multiSelections'] : ['openFile'], filters: [filter] });

  function save(path: string, write: () => Promise<void>): Promise<MediaAnswer<{ path: string }>> {
    const saved = counted(() => answered(() => write().then(() => ({ path })), whyNotSaved));
    saving.add(saved);
    return saved.finally(() => saving.delete(saved));
  }

  async function copy(order: OrderedCopy, place: string, finalName?: () => string): Promise<void> {
    const make = () => copyWhole(order.source, place, undefined, finalName);
    const copied = await copyInto(dirname(place), make, order);
    if (!copied.ok) throw new Error(copied.error);
  }

  /** Beside what has its name by now. Nobody waits for it any more, so a failure is told by itself. */
  async function copyAgain(order: OrderedCopy): Promise<void> {
    const { path } = order;
    const copied = await save(path, () => copy(order, path, () => freePath(path)));
    if (copied.ok || isQuitting) return;
    const told = await ask({
      message: t('main.mstudio.notCopied', { name: basename(path) }),
      detail: [path, copied.error].join('\n'),
      buttons: [t('mstudio.retry'), t('common.close')],
      defaultId: 0,
      cancelId: 1,
    });
    if (told.response === 0) await copyAgain(order);
  }

  /** The path to write to comes only from the person's choice. */
  async function saveAs(
    options: SaveDialogOptions,
    write: (place: string, path: string) => Promise<void>,
  ): Promise<MediaAnswer<{ path: string }>> {
    const window = getMainWindow();
    const choice = await (window ? dialog.showSaveDialog(window, options) : dialog.showSaveDialog(options));
    if (choice.canceled || !choice.filePath) return CANCELED;
    const path = choice.filePath;
    return save(path, () => writeChosen(path, (place) => write(place, path)));
  }

  return {
    chooseFiles,
    chooseFolder: async (start: string): Promise<string | undefined> =>
      (
        await choose({
          properties: ['openDirectory', 'createDirectory'],
          ...(start && { defaultPath: start }),
        })
      )?.[0],
    saveAs,
    /** Ends with the last file that is being saved for the person, and tells whether all are; nothing when there is none. */
    saved: () =>
      saving.size > 0 ? Promise.all(saving).then((answers) => answers.every(({ ok }) => ok)) : undefined,
    getPath,
    /** The absolute paths among those that the window sent; without a list the dialog asks. */
    droppedOrChosen: async (dropped: unknown, filter: Filter): Promise<string[] | undefined> =>
      Array.isArray(dropped)
        ? dropped.filter((path) => typeof path === 'string' && isAbsolute(path))
        : chooseFiles(filter),
    /** Under its title, as the person knows it. */
    saveCopy: async (file: string, title = parse(file).name): Promise<MediaAnswer<{ path: string }>> => {
      const defaultPath = join(getPath('downloads'), safeBaseName(title) + extname(file));
      if (writeDenyReason(file)) return { ok: false };
      return saveAs({ defaultPath }, (place, path) => {
        sweepLeftovers(dirname(place));
        return copy({ source: file, path }, place);
      });
    },
    /** Makes the copies that the end of the workspace cut off. */
    copyOn: () => clearCutOffCopies(copyAgain),
    quit(): void {
      isQuitting = true;
      leaveCopies();
    },
    async trash(file: string): Promise<Trashed> {
      try {
        await trashItem(file);
        return { ok: true };
      } catch (error) {
        if (!isNoSpace(error)) return { ok: false, error: messageOf(error) };
      }
      // The trash notes where each file was. Whoever wants to free a full disk would be stuck.
      const answer = await ask({
        message: t('main.mstudio.trashFull'),
        detail: t('main.mstudio.trashFullDetail'),
        buttons: [t('common.delete'), t('common.cancel')],
        defaultId: 1,
        cancelId: 1,
      });
      if (answer.response !== 0) return CANCELED;
      return answered(async () => {
        await rm(file);
        return { isGone: true } as const;
      });
    },
  };
}

export type Desk = ReturnType<typeof createDesk>;
