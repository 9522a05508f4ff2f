// What a window can't send is refused when it is attached, so that nothing is lost at the send.
import type { AttachmentRecord } from '../../../shared/channels/files.ts';
import { ATTS_MAX } from '../../../shared/channels/outbox.ts';
import { messageOf } from '../../../shared/errors.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { saveTypedFiles } from '../../base/typed-files.ts';
import { fileKind } from '../../files/file-kinds.ts';
import { visitOf } from '../../send/unsent-text.ts';
import { hasQueue, runsOnCodex } from '../../state/agents.ts';
import type { Attachment } from '../../state/windows.ts';
import { windowCaps } from '../provider-models.ts';

// For any other format an engine or a service refuses the whole message.
const USUAL_PICTURES = { ending: /\.(png|jpe?g|gif|webp)$/i, formats: 'PNG, JPEG, GIF, WebP' };
const FEWER_PICTURES = { ending: /\.(png|jpe?g)$/i, formats: 'PNG, JPEG' };
/** The queue carries no such picture. As a file it comes along all the same: Claude opens it and sees it. */
const OPENED_PICTURES = /\.(gif|webp)$/i;

/** Claude and Codex open a document themselves; the other models get its text. */
export const attachOptionsOf = (col: HTMLElement) => ({ extractDocs: !hasQueue(col.dataset.agent ?? '') });

const WAIT_SHOWN_AFTER_MS = 400;
/** Of the files that are refused for one reason. */
const NAMED = 3;
const underWay = new WeakMap<HTMLElement, number>();

/** A long document is read for seconds: until then the window's message waits for it. With `asks` a dialog comes first. */
export async function holdingMessage(
  col: HTMLElement,
  attaching: () => Promise<void>,
  asks = false,
): Promise<void> {
  const count = (by: number) => {
    const files = (underWay.get(col) ?? 0) + by;
    underWay.set(col, files);
    col.classList.toggle('is-attaching', files > 0);
    if (files === 0) col.querySelector('.attach-wait')?.remove();
  };
  const tellThatItWaits = () => {
    if (!underWay.get(col) || col.querySelector('.attach-wait')) return;
    const note = Object.assign(el('div', 'attach-wait side-note', t('attach.adding')), { role: 'status' });
    col.querySelector('.composer-top')?.before(note);
  };
  const tellSoon = () => setTimeout(tellThatItWaits, WAIT_SHOWN_AFTER_MS);
  // The system's dialog has the focus until the files are chosen.
  if (asks) window.addEventListener('focus', tellSoon, { once: true });
  else tellSoon();
  count(1);
  try {
    await attaching();
  } finally {
    window.removeEventListener('focus', tellSoon);
    count(-1);
  }
}

/** Asks the person for files. */
export const pickAttachments = (col: HTMLElement, kind: 'image' | 'file'): Promise<void> =>
  holdingMessage(col, () => pick(col, kind), true);

async function pick(col: HTMLElement, kind: 'image' | 'file'): Promise<void> {
  const visit = visitOf(col);
  // Done long before the person has chosen.
  void saveTypedFiles();
  const picked = await recordsOrWord(col, sundrel().attachFile(kind, attachOptionsOf(col)));
  const picturesOnly = kind === 'image' && col.dataset.agent === 'codex';
  await addAttachments(col, picturesOnly ? picked?.map(asPicture) : picked, visit);
}

const asPicture = (record: AttachmentRecord): AttachmentRecord =>
  record.kind === 'file' || record.kind === 'text'
    ? { name: record.name, kind: 'doc-error', error: t('attach.asFile', { formats: FEWER_PICTURES.formats }) }
    : record;

/** Nothing after an error, which the person is told. */
export const recordsOrWord = (
  col: HTMLElement,
  asked: Promise<readonly AttachmentRecord[]>,
): Promise<readonly AttachmentRecord[] | undefined> =>
  asked.catch((error) => void flashStatus(messageOf(error) || t('common.error'), col));

/** Adds to the window's next message what its model can take, and names each file that it can't. */
export async function addAttachments(
  col: HTMLElement,
  records: readonly AttachmentRecord[] = [],
  visit = visitOf(col),
): Promise<void> {
  const { agent = '', instanceId = '' } = col.dataset;
  if (records.length === 0) return;
  const { vision, hasCommands } = hasQueue(agent)
    ? { vision: true, hasCommands: false }
    : await windowCaps(agent, instanceId);
  /** The names of the files by the reason. */
  const refused = new Map<string, string[]>();
  /** Why the model itself gets nothing of a file that goes along all the same. */
  const unread = new Set<string>();
  visit.write((words) => {
    const attachments = [...words.attachments];
    for (const record of records) {
      if (attachments.some((attached) => isSameFile(attached, record))) continue;
      const isFull = hasQueue(agent) && attachments.length >= ATTS_MAX;
      const msg = refusalOf(record, agent, vision) ?? (isFull && t('attach.tooMany', { n: ATTS_MAX }));
      // What a model by key can neither read nor see is still a file for its commands.
      if (msg && hasCommands && record.path) {
        attachments.push({ content: '', truncated: false, ...record, kind: 'text' });
        if (record.kind !== 'file') unread.add(msg);
      } else if (msg) refused.set(msg, [...(refused.get(msg) ?? []), record.name]);
      else if (record.kind === 'image' && agent === 'claude' && OPENED_PICTURES.test(record.path))
        attachments.push({ ...record, kind: 'file' });
      else if (record.kind !== 'doc-error') attachments.push(record);
    }
    return { ...words, attachments };
  });
  const said = [...refused].map(refusalLine);
  for (const msg of unread) said.push(t('provider.forCommands', { msg }));
  if (said.length > 0) flashStatus(said.join('\n'), col);
}

/** A toast has room for three lines, and a dropped folder's worth of files may be refused. */
function refusalLine([msg, names]: readonly [string, readonly string[]]): string {
  const [name = ''] = names;
  if (names.length === 1) return t('provider.attachErr', { name, msg });
  const more = names.length - NAMED;
  const named = names.slice(0, NAMED).join(', ') + (more > 0 ? ` ${t('perm.what.more', { n: more })}` : '');
  return t('provider.attachErrMany', { names: named, msg });
}

const sourceOf = ({ path, source = path }: { path?: string; source?: string }) => source;

/** Dropped once more, a file is still one file. */
const isSameFile = (attached: Attachment, record: AttachmentRecord): boolean =>
  'path' in record && record.path
    ? 'path' in attached && sourceOf(attached) === sourceOf(record)
    : 'content' in record &&
      'content' in attached &&
      attached.name === record.name &&
      attached.content === record.content;

function refusalOf(record: AttachmentRecord, agent: string, hasVision: boolean): string | undefined {
  if (record.kind === 'text') return undefined;
  if (record.kind === 'doc-error') return record.error || t('common.error');
  if (record.kind === 'file' && hasQueue(agent)) return undefined;
  // A photo from an iPhone is called a picture, though no model reads its format.
  if (record.kind === 'file' && fileKind(record.name, false) !== 'image')
    return t(`provider.badFileFormat${hasVision ? '' : 'Blind'}`);
  if (!hasVision) return t('provider.noVision');
  const { ending, formats } = agent === 'grok' || runsOnCodex(agent) ? FEWER_PICTURES : USUAL_PICTURES;
  // The copy's name tells the truth about its bytes.
  return ending.test(record.path) ? undefined : t('provider.badImgFormat', { formats });
}
