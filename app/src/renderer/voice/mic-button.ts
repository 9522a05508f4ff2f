import { named } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { svgStopSquare } from '../base/icons.ts';
import { refreshSendState } from '../send/send-button.ts';
import type { Visit } from '../send/unsent-text.ts';
import { showComposerHint } from '../windows/agents.ts';
import { syncTabBusy } from '../windows/tabs.ts';

type MicPhase = 'idle' | 'preparing' | 'recording' | 'recognizing';

/** The dictation of one agent window. */
export interface Mic {
  readonly col: HTMLElement;
  readonly button: HTMLElement;
  readonly input: HTMLTextAreaElement;
  phase: MicPhase;
  /** Of the dictation or the retry under way. Once it is aborted, nothing of that reaches the field. */
  work: AbortController;
  /** The chat that it is for. */
  visit?: Visit;
  /** As soon as the text is there, unless another chat is open by then. */
  isToBeSent: boolean;
  /** The card that the person saw when they pressed Send. */
  cardInSight?: string | undefined;
}

const NAMES: Readonly<Record<MicPhase, string>> = {
  idle: 'composer.speak',
  preparing: 'composer.speak',
  recording: 'voice.micStop',
  recognizing: 'voice.recognizing',
};

export const isBusy = ({ phase }: Mic): boolean => phase === 'preparing' || phase === 'recognizing';

export function setPhase(mic: Mic, phase: MicPhase): void {
  const { col, button } = mic;
  mic.phase = phase;
  named(button, t(NAMES[phase]));
  button.classList.toggle('rec', phase === 'recording');
  button.classList.toggle('busy', isBusy(mic));
  button.replaceChildren(phase === 'recording' ? svgStopSquare() : icon('mic'));
  if (phase === 'recognizing') {
    const dots = el('span', 'mic-dots', el('i', ''), el('i', ''), el('i', ''));
    dots.ariaHidden = 'true';
    button.append(dots);
  }
  col.classList.toggle('is-dictating', phase === 'recording');
  const isWordsToCome = phase === 'recording' || phase === 'recognizing';
  col.classList.toggle('awaits-words', isWordsToCome && !mic.visit?.left.aborted);
  showComposerHint(col);
  syncTabBusy(col.dataset.instanceId ?? '');
  refreshSendState(col);
}
