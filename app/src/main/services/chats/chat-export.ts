import { writeFile } from 'node:fs/promises';
import { extname } from 'node:path';
import { chatsBridge, type ExportAnswer, type ExportRequest } from '../../../shared/channels/chats.ts';
import { BINARY_EXT } from '../../../shared/file-types.ts';
import { writeChosen } from '../../core/chosen-file.ts';
import { t } from '../../core/i18n.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { SaveDialogOptions } from '../../core/shell-types.ts';
import { safeBaseName } from '../../core/text.ts';
import { formatChat } from './chat-text.ts';

export { safeBaseName } from '../../core/text.ts';
export { formatChat } from './chat-text.ts';

interface PrintablePage {
  printToPDF(options: { preferCSSPageSize: boolean; printBackground: boolean }): Promise<Uint8Array>;
}

/** The system's save dialog, over a window or free-standing. */
interface SaveDialog<Window> {
  showSaveDialog(window: Window, options: SaveDialogOptions): Promise<SaveChoice>;
  showSaveDialog(options: SaveDialogOptions): Promise<SaveChoice>;
}
interface SaveChoice {
  readonly canceled: boolean;
  readonly filePath?: string;
}

export interface ChatExportDeps<Window> {
  readonly dialog: SaveDialog<Window>;
  getMainWindow(): Window | null | undefined;
}

/** Ready documents that are saved as files of their own kind. */
const OWN_KINDS: Readonly<Record<string, { readonly filter: string; readonly extension: string }>> = {
  'design.json': { filter: 'main.export.dsFilter', extension: 'json' },
  'arch.json': { filter: 'main.export.archFilter', extension: 'json' },
  pdf: { filter: 'main.export.pdfFilter', extension: 'pdf' },
  html: { filter: 'main.export.htmlFilter', extension: 'html' },
};

export function register<Event extends { readonly sender: PrintablePage }, Window>(
  registry: Registry<Event>,
  deps: ChatExportDeps<Window>,
): void {
  serve(registry, chatsBridge, {
    exportChat: async (event, request): Promise<ExportAnswer> => {
      try {
        return await exportChat(event.sender, request ?? {}, deps);
      } catch (error) {
        return { ok: false, error: whyNotSaved(error) };
      }
    },
  });
}

/** The only path ever written is the one the person picks in the dialog. */
async function exportChat<Window>(
  page: PrintablePage,
  request: ExportRequest,
  { dialog, getMainWindow }: ChatExportDeps<Window>,
): Promise<ExportAnswer> {
  const doc = typeof request.doc === 'string' && request.doc.trim() !== '' ? request.doc : undefined;
  const messages = Array.isArray(request.messages) ? request.messages : [];
  if (doc === undefined && messages.length === 0) return { ok: false, error: t('main.export.empty') };

  const options = saveOptions(request, doc !== undefined);
  const window = getMainWindow();
  const { canceled, filePath } = await (window
    ? dialog.showSaveDialog(window, options)
    : dialog.showSaveDialog(options));
  if (canceled || !filePath) return { ok: false, canceled: true };

  const isPdf = doc !== undefined && request.ext === 'pdf';
  // Text under the name of a Word file would open nowhere.
  if (!isPdf && BINARY_EXT.has(extname(filePath).toLowerCase()))
    return { ok: false, error: t('main.export.textOnly') };
  const ready = isPlainText(filePath) ? (request.plain ?? doc) : doc;
  const content = isPdf
    ? await page.printToPDF({ preferCSSPageSize: true, printBackground: true })
    : (ready ?? chatText(request, messages, filePath));
  await writeChosen(filePath, (place) => writeFile(place, content));
  return { ok: true, path: filePath };
}

const isPlainText = (path: string) => extname(path).toLowerCase() === '.txt';

function saveOptions({ title, ext = '' }: ExportRequest, isDocument: boolean): SaveDialogOptions {
  const name = safeBaseName(title, t('main.export.fallbackName'));
  const kind = isDocument && Object.hasOwn(OWN_KINDS, ext) ? OWN_KINDS[ext] : undefined;
  if (kind)
    return {
      defaultPath: `${name}.${ext}`,
      filters: [{ name: t(kind.filter), extensions: [kind.extension] }],
    };
  return {
    defaultPath: `${name}.md`,
    filters: [
      { name: t('main.export.mdFilter'), extensions: ['md'] },
      { name: t('main.export.txtFilter'), extensions: ['txt'] },
    ],
  };
}

function chatText(
  { title, labels }: ExportRequest,
  messages: NonNullable<ExportRequest['messages']>,
  path: string,
): string {
  return formatChat({
    title: title?.trim() || t('main.export.chatHead'),
    messages,
    labels: { you: labels?.you || t('export.you'), agent: labels?.agent || t('export.agent') },
    format: isPlainText(path) ? 'txt' : 'md',
  });
}
