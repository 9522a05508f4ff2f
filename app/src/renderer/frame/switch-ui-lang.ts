import { pickString, STRINGS } from '../../shared/strings-dict.ts';
import type { UiLang } from '../../shared/ui-lang.ts';
import { confirmDialog } from '../base/dialog.ts';
import { setUiLang, t, uiLang } from '../base/i18n.ts';
import { reloadPage } from '../base/reload-page.ts';
import { answerOf } from '../base/setting-row.ts';
import { writeStored } from '../base/stored.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { anyAgentBusy } from '../send/busy.ts';

const RELOAD_AFTER_MS = 600;

/** The order of every list of languages; each is named in itself, under `settings.lang.` and its code. */
export const UI_LANGS: readonly UiLang[] = ['ru', 'hy', 'en'];

/** The page is loaded anew in the other language: not while an agent answers, nor unasked over a program in the terminal. */
export async function mayChangeLang(): Promise<boolean> {
  const isRunning = await answerOf(() => sundrel().termIsRunning());
  const question = { title: t('lang.endsTitle'), text: t('lang.endsText'), yes: t('lang.endsYes') };
  if (isRunning && !(await confirmDialog(question))) return false;
  if (anyAgentBusy()) flashStatus(t('lang.busy'));
  return !anyAgentBusy();
}

export async function switchUiLang(lang: UiLang, reopenSettings: boolean): Promise<void> {
  if (lang === uiLang() || !(await mayChangeLang())) return;
  setUiLang(lang);
  flashStatus(pickString(STRINGS, 'lang.switched', lang));
  if (reopenSettings) writeStored('sundrel.reopenSettings', '1');
  setTimeout(reloadPage, RELOAD_AFTER_MS);
}
