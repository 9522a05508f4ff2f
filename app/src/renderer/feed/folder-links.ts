// "They are all in [letters 2026](old/letters%202026)": a folder that an answer names by its path opens at a press.
import { icon } from '../base/el.ts';
import { showInFolder } from '../base/show-in-folder.ts';
import { sundrel } from '../base/sundrel.ts';
import { projects } from '../state/projects.ts';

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

/** Where a folder may lie that is named so: where the turn has put files in another project, then in that of the chat. */
function placesOf(name: string, home: string, changed: readonly string[]): string[] {
  if (WHOLE_PATH.test(name)) return [name];
  const inner = `/${name.replace(/[/\\]+$/, '')}/`;
  const filled = changed
    .filter((path) => path.includes(inner))
    .map((path) => path.slice(0, path.lastIndexOf(inner) + inner.length - 1));
  const own = home && home + inner.slice(0, -1);
  const others = filled.includes(own) ? [] : filled.filter((path) => !path.startsWith(`${home}/`));
  // "board/letters", as one names what lies in another project.
  const named = projects
    .filter(({ path }) => inner.startsWith(`${path.slice(path.lastIndexOf('/'))}/`))
    .map(({ path }) => path.slice(0, path.lastIndexOf('/')) + inner.slice(0, -1));
  return [...new Set([...others, own, ...named])].filter(Boolean);
}

/** Only a folder that is there becomes a link. `home` is the project of the chat, `changed` what the turn has changed. */
export async function linkFolders(
  answer: HTMLElement,
  home = '',
  changed: readonly string[] = [],
): Promise<void> {
  for (const mark of answer.querySelectorAll<HTMLElement>('.md-link, code:not(pre code, .md-file)')) {
    const name = namedBy(mark);
    let path: string | undefined;
    for (const place of name ? placesOf(name, home, changed) : [])
      path ??= (await entriesOf(place)) ? place : undefined;
    if (!path) continue;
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
