import { el } from '../base/el.ts';
import { t, tp } from '../base/i18n.ts';
import { setSub } from '../base/setting-row.ts';

const OVREL_TICK_MS = 1000;

export function codeLeftText(ms: number): string {
  if (!(ms > 0)) return t('ovrel.codeExpired');
  if (ms < 60_000) return t('ovrel.codeLeftSoon');
  const n = Math.ceil(ms / 60_000);
  return t('ovrel.codeLeft', { n, word: tp('memory.min', n) });
}

/** The code that the person types on the phone, with the time it has left. */
export function pairingCodeBox() {
  const value = el('output', 'ovrel-code-value');
  const left = setSub();
  const box = el('div', 'set-card ovrel-code', setSub(t('ovrel.codeHint')), value, left);
  let timer: number | undefined;
  box.hidden = true;

  function hide(): void {
    clearInterval(timer);
    box.hidden = true;
  }

  function paintLeft(ms: number): void {
    left.textContent = codeLeftText(ms);
    box.classList.toggle('is-expired', !(ms > 0));
    if (!(ms > 0) || !box.isConnected) clearInterval(timer);
  }

  function show(code: string, expiresAt: number): void {
    // Counted from the registry's moment: after a sleep of the computer the code shows as expired.
    const tick = () => paintLeft(expiresAt - Date.now());
    clearInterval(timer);
    value.textContent = code;
    box.hidden = false;
    timer = window.setInterval(tick, OVREL_TICK_MS);
    tick();
    box.scrollIntoView?.({ behavior: 'smooth', block: 'nearest' });
  }

  return {
    box,
    show,
    hide,
    /** Wrong guesses ended it before its time. */
    expire: () => paintLeft(0),
  };
}
