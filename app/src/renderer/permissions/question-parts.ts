// A question that the workspace wrote, drawn line by line. Its own words stand in headings and in the first column.
// What a person or an agent wrote stands in the second, where no line of theirs can pass for one of the card.
import type { CardPart } from '../../shared/channels/permissions.ts';
import { el } from '../base/el.ts';
import { detailBlock, scrolling, shortened, withCode } from './card-parts.ts';
import './question-parts.css';

/** What stands together in a box of its own. */
const boxOf = ({ look, isAside }: CardPart) =>
  look === 'words' ? 'perm-said' : isAside ? 'perm-asides' : 'perm-parts';

export function questionParts(parts: readonly CardPart[]): HTMLElement {
  const block = el('div', 'perm-parts');
  let box = block;
  for (const part of parts) {
    const name = boxOf(part);
    if (name === 'perm-parts') box = block;
    else if (!box.classList.contains(name)) box = block.appendChild(el('div', name));
    box.append(...cellsOf(part));
  }
  // A long message leaves the agent's bounds in sight: all that the person said scrolls by itself.
  for (const said of block.querySelectorAll<HTMLElement>('.perm-said')) scrolling(said);
  return block;
}

function cellsOf({ name = '', values = [], mark, look, warns, isInner }: CardPart): HTMLElement[] {
  if (look === 'heading') return [el('div', warns ? 'perm-heading is-warning' : 'perm-heading', name)];
  if (look === 'code') return values.map((value) => detailBlock(value));
  const looks = [look && `is-${look}`, warns && 'is-warning', isInner && 'is-inner']
    .filter(Boolean)
    .join(' ');
  const sign = mark ? [el('span', 'perm-mark', shortened(mark))] : [];
  const value =
    look === 'files'
      ? el('div', '', ...values.map((file) => detailBlock(file, 'perm-file')))
      : withCode(detailBlock(values.join(', '), ''), look === 'prose');
  value.className = `perm-value ${looks}`;
  if (!name) value.append(...sign);
  return [
    ...(name ? [el('div', `perm-name ${looks}`, name, ...sign)] : []),
    ...(values.length > 0 ? [value] : []),
  ];
}
