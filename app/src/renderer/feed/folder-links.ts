// "The 40 charts are ready: /p/reports/charts": a folder that an answer names by its whole path opens at a press.
import { icon } from '../base/el.ts';
import { showInFolder } from '../base/show-in-folder.ts';
import { sundrel } from '../base/sundrel.ts';

const WHOLE_PATH = /^(?:\/|[a-z]:\\)[^\n]*[/\\]/i;

const pathIn = (code: HTMLElement): string => code.textContent.trim();

async function entriesOf(path: string) {
  const listing = await sundrel()
    ?.listDir?.(path)
    .catch(() => undefined);
  return listing?.ok ? listing.entries : undefined;
}

/** Only a folder that is there becomes a link. */
export async function linkFolders(answer: HTMLElement): Promise<void> {
  for (const code of answer.querySelectorAll<HTMLElement>('code:not(pre code, .md-file)')) {
    if (!WHOLE_PATH.test(pathIn(code)) || !(await entriesOf(pathIn(code)))) continue;
    // The answer may have been finished a second time meanwhile.
    if (code.matches('.md-folder')) continue;
    code.classList.add('md-folder');
    code.setAttribute('role', 'link');
    code.tabIndex = 0;
    code.prepend(icon('folder'));
  }
}

/** The file manager shows what lies in it. */
export async function openFolder(link: HTMLElement): Promise<void> {
  const [first] = (await entriesOf(pathIn(link))) ?? [];
  await showInFolder(first?.path ?? pathIn(link), link);
}
