// A second pass over an answer, by the checklist of the skills that apply. It runs only on the person's click.
import type { BrainState } from '../../shared/brain-state.ts';
import type { VerifyAnswer } from '../../shared/channels/brain.ts';
import { messageOf } from '../../shared/errors.ts';
import { button } from '../base/buttons.ts';
import { addCopyBtn } from '../base/clipboard.ts';
import { el } from '../base/el.ts';
import { t, tp } from '../base/i18n.ts';
import { setMd } from '../base/set-md.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { sundrel } from '../base/sundrel.ts';
import { buildBrainState } from '../brain/brain-selections.ts';
import type { Chat } from '../state/chats.ts';

interface VerifyContext {
  readonly agent: string;
  readonly task: string;
  /**
   * A function, since the text is read at the click and not when the button is added.
   */
  getSolution(): string;
  /** The selections that the message was sent with; else the present ones. */
  readonly state?: BrainState | undefined;
}

/** The question that the chat's last answer belongs to. */
export function lastQuestionOf(chat: Chat | null): string {
  const messages = chat?.messages ?? [];
  const answerAt = messages.findLastIndex(({ role }) => role === 'bot');
  // A question sent after the last answer is passed over: user A, bot, user B gives A. Without an
  // answer the index is -1, no message stands before it, and the result is empty.
  return messages.findLast(({ role }, at) => role === 'user' && at < answerAt)?.text ?? '';
}

/** Whatever goes wrong here, the answer stays as it is. */
export async function maybeAddVerifyButton(bubble: HTMLElement, ctx: VerifyContext): Promise<void> {
  // The default is worked out once here and handed on, so the look for a checklist and the later
  // check use the same selections.
  const { agent, task, state = buildBrainState(agent) } = ctx;
  if (!task.trim()) return;
  // A failed or unavailable call leaves answer undefined, and then no button appears.
  const answer = await sundrel()
    ?.brainHasAcceptance?.({ agent, state })
    .catch(() => undefined);
  if (answer && answer.count > 0) addVerifyButton(bubble, { ...ctx, state });
}

function addVerifyButton(bubble: HTMLElement, ctx: VerifyContext & { state: BrainState }): void {
  const follow = () => scrollDown(bubble.closest<HTMLElement>('.agent-history'));
  const status = el('span', 'verify-status');
  status.role = 'status';
  const say = (text: string, isError = false) => {
    status.textContent = text;
    status.classList.toggle('err', isError);
  };
  const verify = async () => {
    // Keeps a second click from starting another check while this one runs.
    start.disabled = true;
    say(t('verify.checking'));
    const answer: VerifyAnswer | undefined = await sundrel()
      .brainVerify({ task: ctx.task, solution: ctx.getSolution(), agent: ctx.agent, state: ctx.state })
      .catch((error) => ({ status: 'error', error: messageOf(error) }) as const);
    // Any other status, and no answer at all, frees the button for another try; the text of the
    // error falls back to a general one.
    if (answer?.status !== 'ok' && answer?.status !== 'skip') {
      start.disabled = false;
      return say(t('verify.failed', { err: answer?.error || t('common.error') }), true);
    }
    // Both ok and skip are final: the button goes away and is not enabled again.
    start.hidden = true;
    say(answer.status === 'skip' ? t('verify.noAcceptance') : '');
    if (answer.status === 'ok') bubble.append(resultBlock(answer.improved, answer.checklistSize));
    follow();
  };
  const start = button('linkbtn verify-btn', verify, t('verify.button'));
  bubble.append(el('div', 'verify-wrap', start, status));
  follow();
}

function resultBlock(improved: string, size: number): HTMLElement {
  // A size of 0 leaves the head without a count; 3 adds " · 3 " and the word that tp picks for it.
  const count = size > 0 ? ` · ${size} ${tp('verify.items', size)}` : '';
  const body = el('div', 'answer');
  setMd(body, improved);
  const block = el(
    'div',
    'verify-block',
    el('div', 'verify-block-head', t('verify.afterHead') + count),
    body,
  );
  // biome-ignore lint/performance/useDomNodeTextContent: paragraphs and cells must stay apart
  addCopyBtn(block, () => body.innerText);
  return block;
}
