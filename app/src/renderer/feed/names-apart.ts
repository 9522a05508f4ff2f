// A project may have ten files called "style.css". Only the main process knows them all.
import { shownName } from '../../shared/done-work.ts';
import { tellingName } from '../../shared/telling-name.ts';
import { sundrel } from '../base/sundrel.ts';
import { projectWith } from '../state/projects.ts';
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

/**
 * A step's words, in which each file of another project is named with that project: the chat's own may have such a file, too.
 * `paths`: the files that they name, in this order.
 */
export function withProjects(words: string, paths: readonly string[], home = ''): string {
  let told = '';
  let rest = words;
  for (const path of paths) {
    const name = tellingName(path);
    const at = ` ${rest}`.indexOf(` ${name}`);
    if (at < 0) break;
    const isElsewhere = (projectWith(path)?.path ?? home) !== home;
    told += rest.slice(0, at) + (isElsewhere ? shownName([], path, home) : name);
    rest = rest.slice(at + name.length);
  }
  return told + rest;
}
