// "Family history/Names.csv": in plain words only the disk tells where a name begins that holds blanks.
import { fileTargetFrom, findFile } from '../feed/file-chip-open.ts';

/** Takes into each link of a card the words before it that belong to its folder's name. */
export async function takeWholeNames(card: HTMLElement): Promise<void> {
  for (const link of card.querySelectorAll<HTMLElement>('.md-file')) {
    const [before, target] = [link.previousSibling, fileTargetFrom(link.title)];
    if (!target || !before?.textContent?.endsWith(' ')) continue;
    const { real } = await findFile(target, link);
    const start = real.endsWith(target.path) ? real.slice(0, -target.path.length) : '';
    const words = start.split(/[/\\]/).at(-1) ?? '';
    if (!words || !before.textContent.endsWith(words)) continue;
    before.textContent = before.textContent.slice(0, -words.length);
    link.prepend(words);
    link.title = words + link.title;
  }
}
