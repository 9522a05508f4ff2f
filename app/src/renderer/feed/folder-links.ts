// "They are all in [letters 2026](old/letters%202026)": a folder that an answer names by its path opens at a press.
import { fileRef } from '../../shared/file-ref.ts';
import { icon } from '../base/el.ts';
import { fileChipFrom } from '../base/render-md/file-chips.ts';
import { escapeHtml } from '../base/render-md/markup.ts';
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

/** `parent letters.py` may well be a command, unless the project has a file of that name. */
export async function linkTitledFiles(answer: HTMLElement, home = ''): Promise<void> {
  const marks = [...answer.querySelectorAll<HTMLElement>('code:not(pre code, .md-file)')].filter(
    ({ textContent }) => /^[^/\\]+\s[^/\\]+$/.test(textContent.trim()) && fileRef(textContent.trim(), true),
  );
  if (!home || marks.length === 0) return;
  const names = new Set(((await entriesOf(home)) ?? []).flatMap(({ name, dir }) => (dir ? [] : name)));
  for (const mark of marks) {
    const name = mark.textContent.trim();
    const { ext = '' } = fileRef(name, true) ?? {};
    if (names.has(name) && mark.isConnected)
      mark.outerHTML = fileChipFrom(escapeHtml(name), escapeHtml(name), ext, '');
  }
}

/** The file manager shows what lies in it. */
export async function openFolder(link: HTMLElement): Promise<void> {
  const { folder = '' } = link.dataset;
  const [first] = (await entriesOf(folder)) ?? [];
  await showInFolder(first?.path ?? folder, link);
}
