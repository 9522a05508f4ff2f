// A question that the workspace wrote, drawn line by line. Its own words stand in headings and in the first column.
// What a person or an agent wrote stands in the second, where no line of theirs can pass for one of the card.
import type { CardPart } from '../../shared/channels/permissions.ts';
import { el } from '../base/el.ts';
import { detailBlock, scrolling, shortened } from './card-parts.ts';
import './question-parts.css';

export function questionParts(parts: readonly CardPart[]): HTMLElement {
  const isSaid = ({ look }: CardPart) => look === 'words';
  const said = parts.filter(isSaid);
  const start = parts.findIndex(isSaid);
  return el(
    'div',
    'perm-parts',
    ...parts.slice(0, Math.max(start, 0)).flatMap(cellsOf),
    // All that the person said scrolls by itself: a long message leaves the agent's bounds in sight.
    ...(said.length > 0 ? [scrolling(el('div', 'perm-said', ...said.flatMap(cellsOf)))] : []),
    ...parts
      .slice(Math.max(start, 0))
      .filter((part) => !isSaid(part))
      .flatMap(cellsOf),
  );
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
      : detailBlock(values.join(', '), '');
  value.className = `perm-value ${looks}`;
  if (!name) value.prepend(...sign);
  return [
    ...(name ? [el('div', `perm-name ${looks}`, name, ...sign)] : []),
    ...(values.length > 0 ? [value] : []),
  ];
}
