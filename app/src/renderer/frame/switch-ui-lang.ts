import { pickString, STRINGS } from '../../shared/strings-dict.ts';
import type { UiLang } from '../../shared/ui-lang.ts';
import { setUiLang, t, uiLang } from '../base/i18n.ts';
import { reloadPage } from '../base/reload-page.ts';
import { writeStored } from '../base/stored.ts';
import { flashStatus } from '../base/toast.ts';
import { anyAgentBusy } from '../send/busy.ts';

const RELOAD_AFTER_MS = 600;

/** The order of every list of languages; each is named in itself, under `settings.lang.` and its code. */
export const UI_LANGS: readonly UiLang[] = ['ru', 'hy', 'en'];

/** The page is loaded anew in the other language, so not while an agent answers. */
export function switchUiLang(lang: UiLang, reopenSettings: boolean): void {
  if (lang === uiLang()) return;
  if (anyAgentBusy()) {
    flashStatus(t('lang.busy'));
    return;
  }
  setUiLang(lang);
  flashStatus(pickString(STRINGS, 'lang.switched', lang));
  if (reopenSettings) writeStored('sundrel.reopenSettings', '1');
  setTimeout(reloadPage, RELOAD_AFTER_MS);
}
