import type { GitChange, ProjectDiff, RepoAnswer } from '../../shared/channels/git.ts';
import { gitStatusLabel } from '../../shared/utils-text.ts';
import { ask } from '../base/ask.ts';
import { button } from '../base/buttons.ts';
import { openDialog } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { t, tp } from '../base/i18n.ts';
import { drawLongList } from '../base/long-list.ts';
import { sundrel } from '../base/sundrel.ts';
import type { VersionsTarget } from './git-state.ts';

const PIECE_CHARS = 160;
const PIECE_MAX_CHARS = 1000;

/** Git puts a name with a blank in quotes. */
const QUOTED = /"((?:[^"\\]|\\.)*)"/g;

const LINE_KINDS = [
  [/^diff --(git|cc) /, 'diff-file'],
  [/^(@@|index |(\+\+\+|---) ("?[ab]\/|\/dev\/null))/, 'diff-place'],
  [/^\+/, 'diff-added'],
  [/^-/, 'diff-removed'],
] as const;

/** Where the pieces of a text begin: a few whole lines each, or a part of a very long one. */
function pieceStarts(text: string): number[] {
  const starts: number[] = [];
  let lineEnd = 0;
  for (let at = 0; at < text.length; at = Math.min(lineEnd, at + PIECE_MAX_CHARS)) {
    starts.push(at);
    if (lineEnd <= at) lineEnd = text.indexOf('\n', at + PIECE_CHARS) + 1 || text.length;
  }
  return starts;
}

/** Rows are made when they come near the eye, and only once. */
function longBlock<Item>(
  box: HTMLElement,
  items: readonly Item[],
  make: (item: Item) => Element,
): HTMLElement {
  const rows = new Map<Item, Element>();
  drawLongList(box, items, (item) => {
    const row = rows.get(item) ?? make(item);
    rows.set(item, row);
    return row;
  });
  return box;
}

function diffLine(line: string): HTMLElement {
  return el('div', LINE_KINDS.find(([shape]) => shape.test(line))?.[1] ?? '', line);
}

type Answer = RepoAnswer<ProjectDiff>;
type Read = (from: number) => Promise<Answer>;

/** The next portion is asked for when the person has come to the end of this one. */
function appendPortion(view: HTMLElement, answer: Answer, read: Read): void {
  if (!answer.ok) view.append(el('div', 'field-error', `${t('changes.failed')}: ${answer.error}`));
  if (!answer.ok || !answer.isRepo) return;
  const { diff, next } = answer;
  const starts = pieceStarts(diff);
  const pieceAt = (start: number) => {
    const end = starts[starts.indexOf(start) + 1];
    if (end === undefined && next !== undefined)
      void read(next).then((more) => appendPortion(view, more, read));
    return el(
      'div',
      'diff-piece',
      ...diff
        .slice(start, end)
        .split(/(?<=\n)/)
        .map(diffLine),
    );
  };
  view.append(longBlock(el('div', ''), starts, pieceAt));
}

export async function openGitChangesModal(
  { dir, name }: VersionsTarget,
  trigger: HTMLElement,
): Promise<void> {
  const title = `${t('changes.title')} — ${name}`;
  const { body } = openDialog({ title, className: 'changes-window', body: [t('changes.loading')], trigger });
  // So that the keys scroll a long diff.
  Object.assign(body, { tabIndex: 0, role: 'region' }).setAttribute('aria-label', t('changes.bodyAria'));
  const readerOf =
    (file?: string): Read =>
    (from) =>
      ask(() => sundrel().gitDiff(dir, from, file));
  const answer = await readerOf()(0);
  if (!answer.ok) return body.replaceChildren(`${t('changes.failed')}: ${answer.error}`);
  if (!answer.isRepo) return body.replaceChildren(t('changes.noGit'));
  const { inside, changes } = answer;
  const aside = inside ? [el('p', '', t('changes.inside', { folder: inside }))] : [];
  if (!changes[0]) return body.replaceChildren(...(aside[0] ? aside : [t('changes.clean')]));

  const view = el('pre', 'changes-diff');
  const show = (found: Answer, file?: string) => {
    const isBlank = found.ok && found.isRepo && !found.diff.trim();
    view.hidden = isBlank && !file;
    view.replaceChildren(...(isBlank ? [el('div', 'diff-place', t('changes.noText'))] : []));
    if (!isBlank) appendPortion(view, found, readerOf(file));
  };
  let chosen: HTMLElement | undefined;
  /** Its press leaves only this file's text below, the next one brings all of them back. */
  const changeRow = ({ code, file, files }: GitChange) => {
    const name = file.replace(QUOTED, '$1');
    const label = [el('span', 'changes-code', gitStatusLabel(code)), el('span', 'changes-file', name)];
    if (files) label.push(el('span', 'changes-code', `${files} ${tp('feed.word.file', files)}`));
    const row = button('changes-row', choose, ...label);
    async function choose(): Promise<void> {
      const next = chosen === row ? undefined : row;
      if (chosen) chosen.ariaPressed = 'false';
      if (next) next.ariaPressed = 'true';
      chosen = next;
      // The next name stays where it stands, however short this file's text is.
      body.style.minHeight = `${body.offsetHeight}px`;
      const only = next && file;
      const found = await readerOf(only)(0);
      if (chosen === next) show(found, only);
    }
    row.ariaPressed = 'false';
    return row;
  };
  body.replaceChildren(...aside, longBlock(el('div', 'changes-list'), changes, changeRow), view);
  show(answer);
}
