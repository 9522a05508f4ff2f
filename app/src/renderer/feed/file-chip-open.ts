// A file that an answer names is only a question to the main process: nothing opens that it did not find.

import { isWholePath } from '../../shared/done-work.ts';
import { messageOf } from '../../shared/errors.ts';
import { withoutLines } from '../../shared/file-ref.ts';
import { listOf, recordOf, textOf } from '../../shared/values.ts';
import { firstPress } from '../base/buttons.ts';
import { t } from '../base/i18n.ts';
import { pressedAt } from '../base/popup.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { calls } from '../state/calls/index.ts';
import { projectOfWindow } from '../state/projects.ts';
import { knownInst } from '../state/windows.ts';
import { openFolder } from './folder-links.ts';
import { changedIn } from './step-row.ts';

export interface FileTarget {
  readonly path: string;
  readonly name: string;
  /** The first that is named behind the path. */
  readonly line?: number;
}

export function fileTargetFrom(title: string | null | undefined): FileTarget | undefined {
  const { path, lines } = withoutLines((title ?? '').trim());
  const line = lines && { line: Number.parseInt(lines, 10) };
  return path ? { path, name: path.split('/').findLast(Boolean) ?? path, ...line } : undefined;
}

/** Only the three verdicts of the main process may say that a file isn't there. */
const chipFailText = (reason: string, name: string): string =>
  t(`chip.${['noRoots', 'many', 'notFound'].includes(reason) ? reason : 'noCheck'}`, { name });

function studioOf(near: Element): string | undefined {
  const { agent = '', instanceId = '' } = near.closest<HTMLElement>('.agent-col')?.dataset ?? {};
  return knownInst(agent, instanceId)?.chat?.studio;
}

/** Every chat's studio may have its "plan.md": of several files the one in the studio of this chat is meant. */
function inOwnStudio(candidates: unknown, near: Element): string {
  const studio = studioOf(near);
  const isThere = (path: string) => path.replace(/[/\\][^/\\]*$/, '') === studio;
  return listOf(candidates).map(textOf).find(isThere) ?? '';
}

/**
 * Every package of a project may have its "package.json", and the chat's studio a "план.md" like the project's. A bare
 * name means the one that this turn changed, or else the one that was last changed or named in full above. So does
 * "src/lib.rs", but in the chat's own project that is one file only. Gives what to look for, the likeliest first.
 */
export function placesMeant(path: string, near: Element): string[] {
  const col = near.closest<HTMLElement>('.agent-col');
  if (!col || isWholePath(path)) return [path];
  const [studio, home] = [studioOf(near), homeOf(near)];
  const isBare = !/[/\\]/.test(path);
  const isMeant = (file: string) =>
    file.endsWith(`/${path}`) && (isBare || file === `${home}/${path}` || !file.startsWith(`${home}/`));
  const own = studio && `${studio}/${path}`;
  const isAbove = (other: Element) => other.compareDocumentPosition(near) & Node.DOCUMENT_POSITION_FOLLOWING;
  for (const bubble of [...col.querySelectorAll('.bubble')].filter(isAbove).reverse()) {
    const all = changedIn(bubble, home);
    const changed = all.filter(isMeant);
    const isOwnTurn = bubble.contains(near);
    const [only = path] = changed;
    if (changed.length === 1) return only === own || isOwnTurn ? [only, path] : [path, only];
    const inFull = [...bubble.querySelectorAll<HTMLElement>('.md-file')]
      .filter((each) => isAbove(each) && !each.closest('.step'))
      .map(({ title }) => fileTargetFrom(title))
      .findLast((named) => named && isMeant(named.path));
    if (inFull) return own && `/${own}`.endsWith(`/${inFull.path}`) ? [own, path] : [path, inFull.path];
    // "All 30 `package.json` files": the project's own is none of them, unless it was changed as well.
    const isOneOfThem = !isOwnTurn || all.includes(`${home}/${path}`);
    if (changed.length > 1) return isOneOfThem ? [path, ...changed] : [...changed, path];
  }
  return [path];
}

/** The project of the chat around it. */
export function homeOf(near: Element): string | undefined {
  const col = near.closest<HTMLElement>('.agent-col');
  return col ? projectOfWindow(col)?.path : undefined;
}

/** The file's real path, or else the reason; both are empty when nothing could be verified. `near` is what names it. */
export async function findFile({ path }: FileTarget, near: Element) {
  const home = homeOf(near);
  let isBroken = false;
  const failed = (error: unknown) => {
    isBroken = true;
    // biome-ignore lint/suspicious/noConsole: seen in the developer tools
    console.warn('[chip] path resolve failed:', messageOf(error));
  };
  const ask = async (name: string) => recordOf(await sundrel().resolveFile(name, home).catch(failed));
  let answer: Readonly<Record<string, unknown>> = {};
  for (const place of placesMeant(path, near)) {
    answer = await ask(place);
    // What was moved or deleted since is found by its name alone, or not at all.
    if (isBroken || (answer.ok === true && answer.moved !== true)) break;
  }
  const isFound = answer.ok === true;
  const own = isFound ? '' : inOwnStudio(answer.candidates, near);
  return {
    real: isFound ? textOf(answer.path).trim() : own,
    reason: isFound || own ? '' : textOf(answer.reason),
    moved: answer.moved === true,
    isBroken,
  };
}

/** `chip` gets the focus back when the viewer closes. */
export async function openChipFile(target: FileTarget, chip: HTMLElement): Promise<void> {
  const pressed = pressedAt(chip);
  const { real, reason, moved } = await findFile(target, chip);
  if (!real) return flashStatus(chipFailText(reason, target.name), pressed);
  const name = real.split(/[/\\]/).findLast(Boolean) ?? target.name;
  void calls.openFileViewer({ path: real, name, dir: false }, pressed, target.line);
  if (moved) flashStatus(t('chip.moved', { path: real }), pressed);
}

function onPress(event: Event): void {
  const folder = (event.target as Element).closest?.<HTMLElement>('.md-folder');
  // Who has marked its path wants to copy it.
  if (folder && document.getSelection()?.isCollapsed !== false) return void openFolder(folder);
  const chip = (event.target as Element).closest?.<HTMLElement>('.md-file');
  const target = fileTargetFrom(chip?.title);
  if (!chip || !target || chip.closest('.file-card')) return;
  event.preventDefault();
  void openChipFile(target, chip);
}

const onClick = firstPress(onPress);

/** The second press of a double click would select a word of the name, and offer to quote it. */
function keepSelection(event: MouseEvent): void {
  if (event.detail > 1 && (event.target as Element).closest?.('.md-file, .file-card')) event.preventDefault();
}

/** A few listeners serve every chip of the page. */
export function setupFileChipOpen(): void {
  document.addEventListener('mousedown', keepSelection);
  document.addEventListener('click', onClick);
  document.addEventListener('keydown', (event) => event.key === 'Enter' && onPress(event));
}
