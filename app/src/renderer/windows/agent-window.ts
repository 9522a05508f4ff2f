import { firstPress } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { wireComposer } from '../send/composer.ts';
import { calls } from '../state/calls/index.ts';
import { agentLabel, showComposerHint } from './agents.ts';
import { closeOnPress } from './close-window.ts';

/** A working window of an agent, not yet in the page. Each one is drawn anew, never copied from another. */
export function drawAgentWindow(agent: string, instanceId: string): HTMLElement {
  const label = agentLabel(agent);
  const input = el('textarea', 'input');
  input.rows = 1;
  const send = el('button', 'send');
  const composer = el(
    'div',
    'composer',
    el('div', 'composer-top', input),
    el('div', 'composer-bottom', el('div', 'composer-actions'), send),
  );
  const close = el('button', 'iconbtn agent-close', icon('close'));
  close.type = 'button';
  close.title = t('windows.close');
  const col = el(
    'div',
    'agent-col',
    el('div', 'agent-head', el('span', 'agent-name for-readers', label), close),
    el('div', 'agent-history'),
    el('div', 'composer-row', composer),
  );
  col.dataset.agent = agent;
  col.dataset.instanceId = instanceId;
  showComposerHint(col);

  close.before(calls.mediaHeadButton(col));
  // The next window's cross comes under the pointer, and closing stops its agent.
  close.addEventListener(
    'click',
    firstPress(() => void closeOnPress(col)),
  );
  wireComposer(col);
  if (agent === 'claude') calls.wireClaudeComposer(col);
  else if (agent === 'codex') calls.wireCodexComposer(col);
  else calls.wireProviderComposer(col);
  calls.setupMic(col);
  calls.setupScrollDownBtn(col);
  calls.buildWelcomeInto(col);
  return col;
}
