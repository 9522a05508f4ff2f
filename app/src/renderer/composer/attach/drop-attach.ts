// What is dropped or pasted on an agent window becomes what the person would have made by hand. Nothing is sent.
import type { AttachmentRecord } from '../../../shared/channels/files.ts';
import { withoutLines } from '../../../shared/file-ref.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { saveTypedFiles } from '../../base/typed-files.ts';
import { inputOf } from '../../send/send-button.ts';
import { visitOf } from '../../send/unsent-text.ts';
import { calls } from '../../state/calls/index.ts';
import { DRAG_DIR_TYPE, DRAG_PATH_TYPE, PLAN_DRAG_TYPE } from '../../state/drag-types.ts';
import { projectOfWindow } from '../../state/projects.ts';
import { CHAT_DRAG_TYPE, WINDOW_DRAG_TYPE } from '../../windows/drop.ts';
import { focusInput, writeInto } from '../../windows/lookups.ts';
import { addAttachments, attachOptionsOf, holdingMessage, recordsOrWord } from './take-attachments.ts';

const TAKEN_TYPES = [PLAN_DRAG_TYPE, DRAG_DIR_TYPE, DRAG_PATH_TYPE, 'Files', 'text/plain'];
/** A tab or a chat is the screen's to take. */
const SCREEN_TYPES = [WINDOW_DRAG_TYPE, CHAT_DRAG_TYPE];

/** The windows that take attachments. */
export const dropAttachTargets = new WeakSet<HTMLElement>();

const installed = new WeakSet<Document>();

/** Listens on the page, or on the document of a separate window. */
export function setupDropAttach(page = document): void {
  if (installed.has(page)) return;
  installed.add(page);
  let marked: HTMLElement | undefined;
  const mark = (col?: HTMLElement) => {
    if (col === marked) return;
    marked?.classList.remove('drop-ready');
    col?.classList.add('drop-ready');
    marked = col;
  };
  page.addEventListener('dragstart', startDrag);
  page.addEventListener('dragover', (event) => {
    const col = dropTargetCol(event);
    mark(col);
    if (!col || !event.dataTransfer) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
  });
  page.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!marked?.contains(relatedTarget as Node | null)) mark();
  });
  page.addEventListener('dragend', () => mark());
  page.addEventListener('drop', (event) => {
    mark();
    const col = dropTargetCol(event);
    if (!col || !event.dataTransfer) return;
    event.preventDefault();
    take(col, event.dataTransfer);
  });
  page.addEventListener('paste', (event) => {
    const field = elementOf(event)?.closest('.composer .input');
    const col = field && colAround(field);
    const picture = col && pictureAlone(event.clipboardData);
    if (!picture) return;
    event.preventDefault();
    void attach(col, recordsOfPicture(picture, attachOptionsOf(col)));
  });
}

/** An office program sends a picture of the words along with them, and the field takes the words. */
const pictureAlone = (data: DataTransfer | null): File | undefined =>
  data?.getData('text/plain')
    ? undefined
    : [...(data?.files ?? [])].find(({ type }) => type.startsWith('image/'));

const recordsOfPicture = async (picture: File, options: object): Promise<readonly AttachmentRecord[]> =>
  sundrel().attachPasted(new Uint8Array(await picture.arrayBuffer()), options);

/** A dragged selection starts at a text, and a separate window has element classes of its own. */
const elementOf = ({ target }: Event): Element | undefined =>
  (target as Node | null)?.nodeType === Node.ELEMENT_NODE ? (target as Element) : undefined;

function startDrag(event: DragEvent): void {
  const element = elementOf(event);
  if (!element || !event.dataTransfer) return;
  const folder = element.closest<HTMLElement>('.tree-row.is-dir')?.dataset.dpath;
  const path = folder || dragPathOf(element);
  if (!path) return;
  event.dataTransfer.setData(folder ? DRAG_DIR_TYPE : DRAG_PATH_TYPE, path);
  event.dataTransfer.effectAllowed = 'copy';
}

/** A row of the tree and the name of a studio document carry `data-dpath`; chips and pictures their hint. */
const dragPathOf = (element: Element): string =>
  element.closest<HTMLElement>('[data-dpath]')?.dataset.dpath ??
  withoutLines(element.closest<HTMLElement>('.md-file, .md-img')?.title ?? '').path;

function dropTargetCol(event: DragEvent): HTMLElement | undefined {
  const carries = (type: string) => event.dataTransfer?.types.includes(type);
  const element = elementOf(event);
  return element && TAKEN_TYPES.some(carries) && !SCREEN_TYPES.some(carries) ? colAround(element) : undefined;
}

function colAround(element: Element): HTMLElement | undefined {
  const col = element.closest<HTMLElement>('.agent-col') ?? calls.planWindowCol(element);
  return col && dropAttachTargets.has(col) ? col : undefined;
}

function take(col: HTMLElement, data: DataTransfer): void {
  const [planId, folder, path] = [PLAN_DRAG_TYPE, DRAG_DIR_TYPE, DRAG_PATH_TYPE].map((type) =>
    data.getData(type),
  );
  const options = attachOptionsOf(col);
  const files = [...data.files];
  if (planId) calls.planHandOff(col, planId);
  // A folder can't be attached: the agent opens it by its path.
  else if (folder) dropText(col, folder);
  else if (path) void attach(col, recordsOfPath(col, path, options));
  else if (files.length > 0) void attach(col, sundrel().attachDropped(files, options));
  else dropText(col, data.getData('text/plain'));
}

async function recordsOfPath(
  col: HTMLElement,
  path: string,
  options: object,
): Promise<readonly AttachmentRecord[]> {
  await saveTypedFiles();
  const found = await sundrel().resolveFile(path, projectOfWindow(col)?.path);
  return found.ok ? sundrel().attachPaths([found.path.trim()], options) : [];
}

function attach(col: HTMLElement, asked: Promise<readonly AttachmentRecord[]>): Promise<void> {
  // Whoever goes on typing means the message, not the row that the file was dragged from.
  focusInput(col);
  return holdingMessage(col, () => takeRecords(col, asked));
}

async function takeRecords(col: HTMLElement, asked: Promise<readonly AttachmentRecord[]>): Promise<void> {
  const visit = visitOf(col);
  const records = await recordsOrWord(col, asked);
  if (records?.length === 0) flashStatus(t('drop.failed'), col);
  else await addAttachments(col, records, visit);
}

function dropText(col: HTMLElement, text: string): void {
  if (!text.trim()) return;
  const written = inputOf(col)?.value.trimEnd();
  focusInput(col);
  writeInto(col, written ? `${written}\n${text}` : text);
}
