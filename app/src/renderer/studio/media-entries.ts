// The ways into the Media view: a button in every agent window's head, and the mark in the top bar.
import { button } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { planChatOf } from '../plan/plan-stage.ts';
import { calls } from '../state/calls/index.ts';
import { openAgentWindow } from '../windows/open-window.ts';
import { studioOf } from './studio-state.ts';

/** The agents that can write job files, and so run the Media view themselves. */
const MEDIA_AGENTS = ['claude', 'codex', 'gpt', 'deepseek', 'gemini', 'grok', 'varnolt'];

const inSight = (agents: readonly string[]) =>
  [...document.querySelectorAll<HTMLElement>('.agent-col:not(.is-closed, .is-bg)')].find(({ dataset }) =>
    agents.includes(dataset.agent ?? ''),
  );

/** A studio in a window of its own comes to the front as it is: whoever presses looks for what is open there. */
function openMedia(col: HTMLElement): void {
  const studio = studioOf(col);
  const isApart = studio?.stage._detach && studio.folder === planChatOf(col).chat?.studio;
  void calls.openStudio(col, null, isApart ? studio.view : 'media');
}

const mediaOpenInHands = (): void => openMedia(inSight(MEDIA_AGENTS) ?? openAgentWindow('claude'));

/** With the account's assistant, where this copy has one. */
export async function openMediaFromTop(): Promise<void> {
  const person = await calls.askAccountPerson('who');
  const col = inSight(['varnolt']) ?? (person && !person.unset && openAgentWindow('varnolt'));
  if (col) openMedia(col);
  else mediaOpenInHands();
}

export function mediaHeadButton(col: HTMLElement): HTMLElement {
  const open = (event: Event) => {
    event.stopPropagation();
    if (MEDIA_AGENTS.includes(col.dataset.agent ?? '')) openMedia(col);
    else mediaOpenInHands();
  };
  const made = button('btn small quiet media-head-btn', open, icon('film'), el('span', '', t('media.name')));
  made.title = t('media.open');
  return made;
}
