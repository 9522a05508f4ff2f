// A project may have ten files called "style.css". Only the main process knows them all.
import { sundrel } from '../base/sundrel.ts';
import { fileTargetFrom, homeOf } from './file-chip-open.ts';

/** Puts as many folders before the names of files as tell them from the others in their project. */
export async function tellApartInProject(part: HTMLElement): Promise<void> {
  const links = [...part.querySelectorAll<HTMLElement>('.md-file')];
  const pathOf = ({ title }: HTMLElement) => fileTargetFrom(title)?.path ?? '';
  const paths = [...new Set(links.map(pathOf))].filter((path) => path.includes('/'));
  if (paths.length === 0) return;
  const names = new Map(await sundrel().namesApart(paths, homeOf(part)));
  for (const link of links) {
    const name = names.get(pathOf(link)) ?? '';
    const shown = link.querySelector('.md-file-name') ?? link;
    if (name.length > shown.textContent.length) shown.textContent = name;
  }
}
