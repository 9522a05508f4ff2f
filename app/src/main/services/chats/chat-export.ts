/*
 * Saves a chat or a ready document to a file that the person picks. The request is first checked
 * for something to save, then the dialog opens, and only after that is the content made, because
 * the picked extension decides between Markdown and plain text. A PDF is printed from a page,
 * while a document is written as given. Messages are formatted when no ready text applies.
 * Refusals before the dialog are returned; those after it are thrown inside the desk's callback.
 */
import { writeFile } from 'node:fs/promises';
import { extname } from 'node:path';
import { chatsBridge, type ExportAnswer, type ExportRequest } from '../../../shared/channels/chats.ts';
import { BINARY_EXT } from '../../../shared/file-types.ts';
import { t } from '../../core/i18n.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { SaveDialogOptions } from '../../core/shell-types.ts';
import { safeBaseName } from '../../core/text.ts';
import type { Desk } from '../media/media-desk.ts';
import { formatChat } from './chat-text.ts';

export { safeBaseName } from '../../core/text.ts';
export { formatChat } from './chat-text.ts';

/**
 * Printing is all that is asked of a page, so the sender and a detached window can take each
 * other's place.
 */
interface PrintablePage {
  printToPDF(options: { preferCSSPageSize: boolean; printBackground: boolean }): Promise<Uint8Array>;
}

/** Ready documents that are saved as files of their own kind. */
const OWN_KINDS: Readonly<Record<string, { readonly filter: string; readonly extension: string }>> = {
  'design.json': { filter: 'main.export.dsFilter', extension: 'json' },
  'arch.json': { filter: 'main.export.archFilter', extension: 'json' },
  pdf: { filter: 'main.export.pdfFilter', extension: 'pdf' },
  html: { filter: 'main.export.htmlFilter', extension: 'html' },
};

export function register<Event extends { readonly sender: PrintablePage }>(
  registry: Registry<Event>,
  desk: Pick<Desk, 'saveAs'>,
  detachedPage: (name: unknown) => PrintablePage | undefined,
): void {
  serve(registry, chatsBridge, {
    // A request that names no window, or one that `detachedPage` doesn't find, prints the page
    // that sent it.
    exportChat: (event, request) =>
      exportChat(detachedPage(request?.window) ?? event.sender, request ?? {}, desk),
  });
}

/** The only path ever written is the one the person picks in the dialog. */
async function exportChat(
  page: PrintablePage,
  request: ExportRequest,
  { saveAs }: Pick<Desk, 'saveAs'>,
): Promise<ExportAnswer> {
  // Blank text counts as no document, so the messages get their turn. Any other text is kept
  // untrimmed.
  const doc = typeof request.doc === 'string' && request.doc.trim() !== '' ? request.doc : undefined;
  const messages = Array.isArray(request.messages) ? request.messages : [];
  if (doc === undefined && messages.length === 0) return { ok: false, error: t('main.export.empty') };
  // For a PDF the text of `doc` only has to be there; what is saved is the printed page.
  const isPdf = doc !== undefined && request.ext === 'pdf';

  return saveAs(saveOptions(request, doc !== undefined), async (place, path) => {
    // Text under the name of a Word file would open nowhere.
    if (!isPdf && BINARY_EXT.has(extname(path).toLowerCase())) throw new Error(t('main.export.textOnly'));
    // `plain` replaces the document only under a `.txt` name, and `doc` serves there too when no
    // `plain` was sent.
    const ready = isPlainText(path) ? (request.plain ?? doc) : doc;
    const content = isPdf
      ? await page.printToPDF({ preferCSSPageSize: true, printBackground: true })
      : (ready ?? chatText(request, messages, path));
    // The bytes go to `place`; `path` is used only to tell the format.
    await writeFile(place, content);
  });
}

const isPlainText = (path: string) => extname(path).toLowerCase() === '.txt';

function saveOptions({ title, ext = '' }: ExportRequest, isDocument: boolean): SaveDialogOptions {
  const name = safeBaseName(title, t('main.export.fallbackName'));
  // `hasOwn` keeps an inherited name such as `constructor` from passing for a kind. A chat ignores
  // `ext` and is offered as Markdown or text.
  const kind = isDocument && Object.hasOwn(OWN_KINDS, ext) ? OWN_KINDS[ext] : undefined;
  // The name takes the whole `ext`, the filter only its last part: `design.json` suggests
  // `name.design.json` and filters by `json`.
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

/**
 * An empty label or a blank title falls back to the translated one, hence `||` and not `??`.
 */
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
