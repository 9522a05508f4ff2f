import { isUiLang, sysUiLang, type UiLang } from '../../shared/ui-lang.ts';

/** The language that the page will choose, before it runs: the person's own, else the system's. */
export function pageLang(): UiLang {
  try {
    const chosen = localStorage.getItem('ui:lang');
    if (isUiLang(chosen)) return chosen;
  } catch {
    // An unreadable storage holds no choice.
  }
  return sysUiLang(navigator.language);
}
