/*
 * Puts a row of action buttons on a message and a reaction mark under it. The first pointer or
 * focus on the bubble has the row built, so an unvisited message costs only its listeners. The
 * buttons for reacting, editing and more look up the message at the press, not at the drawing,
 * because it may have been saved in between. A changed reaction comes back as REACTION_EVENT on
 * the bubble, which repaints the mark.
 */
import type { AttachmentRecord } from '../../../shared/channels/files.ts';
import type { ChatMessage } from '../../../shared/chat-records.ts';
import { isEmojiReaction } from '../../../shared/emoji-reaction.ts';
import { mdToPlainPrompt } from '../../../shared/md-plain.ts';
import { button, iconButton } from '../../base/buttons.ts';
import { copyButton, copyWithFlash } from '../../base/clipboard.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { menuRow, menuSep } from '../../base/menu-pop.ts';
import { flashUndo } from '../../base/toast.ts';
import { takeFollowupBack } from '../../send/follow-ups.ts';
import { joinTexts, visitOf } from '../../send/unsent-text.ts';
import type { BarOf, PersistMessage } from '../../state/calls/composer.ts';
import { calls } from '../../state/calls/index.ts';
import { knownInst } from '../../state/windows.ts';
import { focusInput, writeInto } from '../../windows/lookups.ts';
import { quoteLabel } from '../../windows/user-bubble.ts';
import { addAttachments, holdingMessage } from '../attach/take-attachments.ts';
import { addQuote, QUOTE_AGENTS, replyWithQuote } from '../quote-chips.ts';
import { floatPop } from './float-pop.ts';
import { quickRow, REACTION_EVENT, type ShownMessage, setReaction, toggleReactions } from './reactions.ts';

/**
 * Holders that have been wired up, so that a second call for one adds no listeners. Held weakly,
 * so that a removed message can still be collected.
 */
const holders = new WeakSet<HTMLElement>();

/**
 * The actions of a message, shown while the pointer or the keyboard is at it. The bar is built when it is first wanted:
 * most messages are only read.
 */
export function msgHoverBar(
  bubble: HTMLElement,
  getText: () => string,
  msg: ChatMessage | null | undefined,
  persist: PersistMessage,
  more: BarOf = {},
): void {
  const { host } = more;
  const holder = host ?? bubble;
  if (holders.has(holder)) return;
  holders.add(holder);
  const local: ShownMessage = { bubble, msg: msg ?? { role: 'user' }, persist };
  // Without a record from the caller the saved one is looked for at each use; until it is found,
  // the local object keeps the reaction.
  const shown = () => (msg ? local : (savedMeanwhile(local) ?? local));
  const build = () => {
    // Each of the two listeners below fires once, so build can run twice; this check keeps the bar
    // single.
    if (!holder.querySelector(':scope > .msg-bar')) holder.append(drawBar(shown, getText, more));
  };
  bubble.addEventListener('pointerover', build, { once: true });
  bubble.addEventListener('focusin', build, { once: true });
  // With a host the bubble gets neither a tab stop nor a mark under it.
  if (host) return;
  bubble.tabIndex = 0;
  bubble.addEventListener(REACTION_EVENT, () => paintMark(shown()));
  if (msg?.reaction) paintMark(local);
}

const windowOf = (bubble: HTMLElement) => bubble.closest<HTMLElement>('.agent-col');

/** A message is drawn before the queue writes it into the chat; from then on its reaction is kept with it. */
function savedMeanwhile({ bubble, msg: local }: ShownMessage): ShownMessage | undefined {
  const { agent = '', instanceId = '' } = windowOf(bubble)?.dataset ?? {};
  const qid = bubble.parentElement?.dataset.qid;
  const chat = knownInst(agent, instanceId)?.chat;
  const msg = qid && chat?.messages.findLast(({ cid }) => cid === qid);
  if (!chat || !msg) return undefined;
  // Only undefined is filled in. A null is left by setReaction when a reaction is taken back, and
  // must not be overwritten with the older local one.
  if (local.reaction && msg.reaction === undefined) msg.reaction = local.reaction;
  return { bubble, msg, persist: (changed) => calls.persistMessagePatch(agent, chat, changed) };
}

function drawBar(
  shown: () => ShownMessage,
  getText: () => string,
  { host, atts = [], quotes = [] }: BarOf,
): HTMLElement {
  const edit = () => {
    const { bubble } = shown();
    const col = windowOf(bubble);
    // A message still waiting in the queue is taken out of it and joined in front of the unsent
    // text, so no draft is lost. Any other message replaces the draft.
    const waiting = takeFollowupBack(bubble.parentElement);
    if (col && waiting)
      visitOf(col).write(({ text, attachments, quotes }) => ({
        text: joinTexts(waiting.text, text),
        attachments: [...waiting.atts, ...attachments],
        quotes: [...waiting.quotes, ...quotes],
      }));
    else if (col) {
      // Read before writeInto replaces it, since the undo needs the old text. A blank draft, or
      // one equal to the message, gets no undo.
      const draft = col.querySelector<HTMLTextAreaElement>('.input')?.value ?? '';
      writeInto(col, getText());
      if (draft.trim() && draft !== getText()) flashUndo(t('msg.draftReplaced'), () => writeInto(col, draft));
      void holdingMessage(col, () => addAttachments(col, atts as readonly AttachmentRecord[]));
      // What the workspace quoted is quoted anew.
      for (const { text } of quotes) if (!quoteLabel(text)) addQuote(col, text);
    }
    focusInput(col);
  };
  const react = iconButton('smile', t('react.title'), () => toggleReactions(react, shown()), 'af-btn');
  // The name more is set on the next line only, which works because this runs at a press.
  const openMore = () => floatPop(more, 'msg-more-float', () => moreRows(shown(), getText()));
  const more = iconButton('more', t('msg.more'), openMore, 'af-btn');
  return el(
    'div',
    'msg-bar',
    react,
    copyButton('af-btn', 'copy.title', () => mdToPlainPrompt(getText())),
    ...(!host ? [iconButton('pencil', t('msg.edit'), edit, 'af-btn')] : []),
    more,
  );
}

function moreRows(shown: ShownMessage, text: string): HTMLElement[] {
  const col = windowOf(shown.bubble);
  const takesQuotes = col && QUOTE_AGENTS.includes(col.dataset.agent ?? '');
  return [
    quickRow(shown),
    menuSep(),
    menuRow(null, t('msg.copyPlain'), () => void copyWithFlash(mdToPlainPrompt(text))),
    menuRow(null, t('msg.copyMd'), () => void copyWithFlash(text)),
    ...(takesQuotes ? [menuRow(null, t('reply.title'), () => replyWithQuote(col, text))] : []),
  ];
}

/** The reaction under a message of the person; a press takes it back. */
function paintMark(shown: ShownMessage): void {
  const { bubble, msg } = shown;
  const { reaction } = msg;
  const old = bubble.parentElement?.querySelector(':scope > .react-mark');
  // The focus moves to the bubble before the focused mark is removed; otherwise it would be lost
  // from the message.
  if (old && old === bubble.ownerDocument.activeElement) bubble.focus({ preventScroll: true });
  old?.remove();
  if (!isEmojiReaction(reaction)) return;
  // Passing the reaction the message has already makes setReaction store null, and the event it
  // raises then removes this mark.
  const mark = button('react-mark', () => setReaction(shown, reaction), reaction);
  mark.title = t('react.remove');
  bubble.after(mark);
}
