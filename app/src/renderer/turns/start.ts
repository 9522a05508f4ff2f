/*
 * Connects the code that draws turns with the rest of the renderer. It hands functions to `offer`
 * for use elsewhere, then subscribes to the events of `sundrel()`. The Claude and Codex streams
 * share one receiver, while an outbox event reaches two listeners, of which `retellSaved` draws an
 * answer again if its turn is not pending here. Nothing is unsubscribed here.
 */
import { sundrel } from '../base/sundrel.ts';
import { onRightDrawerMode } from '../frame/side-drawers.ts';
import { forgetClaudeLimits } from '../limits/claude-limit-banner.ts';
import { offer } from '../state/calls/index.ts';
import { agentsDrawerRender, agentsRefresh } from './agents-drawer.ts';
import { noteAnswerSaved } from './answer-extras.ts';
import { openAnswer } from './joined-message.ts';
import { keepAllShown } from './keep-shown.ts';
import { dropThinking, dropThinkingInWindow } from './live-end.ts';
import { receiveTurnEvent } from './receiver.ts';
import { retellSaved, retellTurns } from './retell-turns.ts';
import { startThinking } from './timer-line.ts';

/** From here on running turns are drawn, and saved answers as they looked at their end. */
export function startTurns(): void {
  offer({
    agentsRefresh,
    openAnswer,
    dropThinking,
    dropThinkingInWindow,
    retellTurns,
    startThinking,
  });
  onRightDrawerMode(agentsDrawerRender);
  sundrel().onClaudeStream(receiveTurnEvent);
  sundrel().onCodexStream(receiveTurnEvent);
  sundrel().onOutboxEvent(noteAnswerSaved);
  sundrel().onOutboxEvent(retellSaved);
  sundrel().onConnectionsChanged(forgetClaudeLimits);
  window.addEventListener('pagehide', keepAllShown);
}
