import type { StoredAttachment } from '../../../shared/chat-records.ts';
import { tellingName } from '../../../shared/telling-name.ts';
import { button, firstPress } from '../../base/buttons.ts';
import { openDialog } from '../../base/dialog.ts';
import { el, icon } from '../../base/el.ts';
import { keyActivate } from '../../base/elements.ts';
import { t } from '../../base/i18n.ts';
import { pressedAt } from '../../base/popup.ts';
import { refreshSendState } from '../../send/send-button.ts';
import { hasQueue } from '../../state/agents.ts';
import { calls } from '../../state/calls/index.ts';
import { knownInst } from '../../state/windows.ts';
import { colOfInstance, focusInput } from '../../windows/lookups.ts';
import { windowCaps } from '../provider-models.ts';

/** Shows above the window's input which files go with its next message. */
export function renderAttach(instanceId: string): void {
  const col = colOfInstance(instanceId);
  const { agent = '' } = col?.dataset ?? {};
  const inst = knownInst(agent, instanceId);
  if (!col || !inst) return;
  const chips = inst.attachments.map((attachment, at) => {
    const label = el('span', 'att-label', tellingName(attachment.name));
    makeAttachTrigger(label, attachment);
    const takeOut = () => {
      inst.attachments.splice(at, 1);
      renderAttach(instanceId);
      focusInput(col);
    };
    const remove = button('att-x', firstPress(takeOut), '✕');
    remove.ariaLabel = t('attach.removeAttach');
    const isCut = attachment.kind === 'text' && attachment.truncated;
    const cut = isCut ? [el('span', 'side-note whole', t('attach.beginning'))] : [];
    if (isCut && 'path' in attachment && attachment.path && !hasQueue(agent))
      void forgetCut(agent, instanceId, cut);
    return el(
      'span',
      'att-chip',
      icon(attachment.kind === 'image' ? 'image' : 'clip'),
      label,
      ...cut,
      remove,
    );
  });
  col.querySelector('.attach-row')?.remove();
  if (chips.length > 0) col.querySelector('.composer-top')?.before(el('div', 'attach-row', ...chips));
  refreshSendState(col);
}

/** A model with commands looks through the whole file, wherever the message cuts it. */
async function forgetCut(agent: string, instanceId: string, notes: readonly HTMLElement[]): Promise<void> {
  const { hasCommands } = await windowCaps(agent, instanceId);
  if (hasCommands) for (const note of notes) note.remove();
}

/** Makes an element open the attachment, by pointer and by keyboard. */
export function makeAttachTrigger(trigger: HTMLElement, attachment: StoredAttachment): void {
  const open = () => previewAttachment(attachment, trigger);
  trigger.classList.add('att-open');
  trigger.title = t('attach.open');
  trigger.addEventListener('click', firstPress(open));
  keyActivate(trigger, open);
}

function previewAttachment(
  { kind, name = '', path, content, truncated }: StoredAttachment,
  chip: HTMLElement,
): void {
  const trigger = pressedAt(chip);
  // Of a picture or a longer file the text only names the place, and a file for commands has none.
  const isWhole = kind === 'text' && !truncated && content && !content.includes(path ?? '');
  if (path && !isWhole) void calls.openFileViewer({ name, path, dir: false }, trigger);
  else if (typeof content === 'string')
    showTextPreview(name, content + (truncated ? t('attach.truncated') : ''), trigger);
}

/** The region has the focus, so that the keys scroll the text at once. */
function showTextPreview(name: string, text: string, trigger: HTMLElement): void {
  const region = el('div', 'viewer-body', el('pre', 'viewer-text', text));
  Object.assign(region, { tabIndex: 0, role: 'region', ariaLabel: t('attach.bodyAria') });
  const title = name || t('attach.textTitle');
  openDialog({ title, className: 'text-preview', body: [region], initialFocus: region, trigger });
}
