// Takes a page to the person's browser, where it runs whole.
import { ask } from './ask.ts';
import { button, firstPress } from './buttons.ts';
import { t } from './i18n.ts';
import { sundrel } from './sundrel.ts';
import { flashStatus } from './toast.ts';
import { saveTypedFiles } from './typed-files.ts';

/** What no frame of the workspace shows: scripts, and files that lie beside the page. */
const NEEDS_BROWSER = /<script[\s>]|<link\s[^>]*stylesheet|<img\s[^>]*src=(?!\s*["']?\s*data:)/i;

export const needsBrowser = (page: string): boolean => NEEDS_BROWSER.test(page);

/** `place`: the window that tells a failure. */
export function browserButton(folder: string, path: string, place: HTMLElement): HTMLButtonElement {
  const browse = async () => {
    await saveTypedFiles();
    if (!(await ask(() => sundrel().studioOpenPage(folder, path))).ok)
      flashStatus(t('dev.browserFail'), place);
  };
  const made = button('btn small quiet', firstPress(browse), t('dev.browser'));
  made.title = t('dev.browserHint');
  return made;
}
