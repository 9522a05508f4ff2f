// "They are all in [letters 2026](old/letters%202026)": a folder that an answer names by its path opens at a press.
import { icon } from '../base/el.ts';
import { showInFolder } from '../base/show-in-folder.ts';
import { sundrel } from '../base/sundrel.ts';

const WHOLE_PATH = /^(?:\/|[a-z]:\\)/i;

/** A single word in code is seldom a folder, but a link is there to be pressed. */
const namedBy = (mark: HTMLElement): string =>
  mark.matches('.md-link') ? mark.title : (/^[^\n]*[/\\][^\n]*$/.exec(mark.textContent.trim())?.[0] ?? '');

async function entriesOf(path: string) {
  const listing = await sundrel()
    ?.listDir?.(path)
    .catch(() => undefined);
  return listing?.ok ? listing.entries : undefined;
}

/** Only a folder that is there becomes a link. `home` is the project of the chat. */
export async function linkFolders(answer: HTMLElement, home = ''): Promise<void> {
  for (const mark of answer.querySelectorAll<HTMLElement>('.md-link, code:not(pre code, .md-file)')) {
    const name = namedBy(mark);
    const path = WHOLE_PATH.test(name) ? name : name && home && `${home}/${name}`;
    if (!path || !(await entriesOf(path))) continue;
    // The answer may have been finished a second time meanwhile.
    if (mark.matches('.md-folder')) continue;
    mark.classList.add('md-folder');
    mark.dataset.folder = path;
    mark.setAttribute('role', 'link');
    mark.tabIndex = 0;
    mark.prepend(icon('folder'));
  }
}

/** The file manager shows what lies in it. */
export async function openFolder(link: HTMLElement): Promise<void> {
  const { folder = '' } = link.dataset;
  const [first] = (await entriesOf(folder)) ?? [];
  await showInFolder(first?.path ?? folder, link);
}
