/*
 * Registers the composer's functions in the shared table of calls, through which other parts of
 * the renderer reach them without importing them. Defaults are loaded first; the access levels and
 * permission modes arrive later, and registration does not wait for them. Closing a window comes
 * back through endComposer, which undoes what the composer holds for that instance outside its
 * element.
 */
import { offer } from '../state/calls/index.ts';
import { knownInst } from '../state/windows.ts';
import { accessLevelsList } from './access-list.ts';
import { makeAttachTrigger, renderAttach } from './attach/attach-chips.ts';
import { setupDropAttach } from './attach/drop-attach.ts';
import { loadDefaults } from './defaults.ts';
import { wireClaudeComposer, wireCodexComposer } from './engine-composer.ts';
import { modelMenus } from './model-menu.ts';
import { loadPermCache } from './perm-mode.ts';
import { closePopover } from './popover.ts';
import { wireProviderComposer } from './provider-composer.ts';
import { renderQuote } from './quote-chips.ts';
import { msgHoverBar } from './reactions/hover-bar.ts';
import { answerReactBtn } from './reactions/reactions.ts';
import { compactChatContext } from './ring/compact-chat.ts';
import { endCtxRing } from './ring/window-rings.ts';
import { claudeSendChoice, codexSendChoice } from './send-choice.ts';
import './composer.css';

/** What stands around each window's field: what its next message goes with, and how full its chat is. */
export function startComposer(): void {
  loadDefaults();
  void accessLevelsList();
  void loadPermCache();
  setupDropAttach();
  offer({
    answerReactBtn,
    claudeSendChoice,
    codexSendChoice,
    compactChatContext,
    endComposer,
    makeAttachTrigger,
    msgHoverBar,
    renderAttach,
    renderQuote,
    setupDropAttach,
    wireClaudeComposer,
    wireCodexComposer,
    wireProviderComposer,
  });
}

function endComposer(col: HTMLElement): void {
  const { agent = '', instanceId = '' } = col.dataset;
  // An expanded button shows that the open popover belongs to this window; one opened from another
  // window stays.
  if ([...col.querySelectorAll('button')].some(({ ariaExpanded }) => ariaExpanded === 'true')) closePopover();
  // Hiding the offer also clears its timer, which would otherwise fire for a window that is gone.
  knownInst(agent, instanceId)?.offerHide?.();
  endCtxRing(instanceId);
  modelMenus.delete(instanceId);
}
