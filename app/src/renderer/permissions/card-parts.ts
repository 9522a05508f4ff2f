// What all cards are made of.
import type { PermissionCard } from '../../shared/channels/permissions.ts';
import { fileRef } from '../../shared/file-ref.ts';
import { withPlainSigns } from '../../shared/plain-signs.ts';
import { textOf } from '../../shared/values.ts';
import { button, firstPress } from '../base/buttons.ts';
import { endDoubleClick } from '../base/double-click.ts';
import { el } from '../base/el.ts';
import { fileLink } from '../base/file-names.ts';
import { t } from '../base/i18n.ts';
import { keepUnsent } from '../send/unsent-text.ts';

export interface Decision {
  readonly allow: boolean;
  /** Until the answer ends, actions of the card's class are allowed with it. */
  readonly allSuch?: boolean;
  readonly message?: string;
  readonly choice?: string;
  /** The chosen option in words. It stays in the window. */
  readonly label?: string;
  readonly marks?: Readonly<Record<string, boolean>>;
  /** Words that hold the next wish: a message of its own. */
  readonly next?: string;
}

/** What the queue hands to the body of a card. */
export interface CardHost {
  decide(decision: Decision): void;
  /** The one element that says how many cards wait behind this one. */
  readonly queueMark: HTMLElement;
}

export const rowsOf = <Row>(list: readonly Row[] | undefined): readonly Row[] =>
  Array.isArray(list) ? list : [];

const LINE_MAX = 600;
const PORTION = 4_000;

export const hasReview = (card: PermissionCard): boolean => textOf(card.reviewText) !== '';

/** What a question of the workspace itself is about. An agent's question has none: its review repeats its label. */
export const ownTitleOf = ({ label, reviewText }: PermissionCard): string =>
  label && reviewText && !reviewText.includes(label) ? label : '';

/** A name may be of any length. Its middle goes, since a sentence may end with what will be lost. */
export const shortened = (text: string): string =>
  withPlainSigns(
    text.length > LINE_MAX ? `${text.slice(0, LINE_MAX / 2)}…${text.slice(-LINE_MAX / 2)}` : text,
  );

export const cardLine = (className: string, text: string): HTMLElement =>
  el('div', className, shortened(text));

/** "reports/sales.png" among other words. */
const PATH = /(?<![^\s("«“])(~?(?:[\p{L}\p{N}_.-]*\/)+[\p{L}\p{N}_.-]*\.[a-z]\w{0,5})(?![\p{L}\p{N}/])/iu;

/**
 * Draws what stands in backticks as code. No other mark of an agent gives its words a look. A file may open at a press:
 * a chart can be seen before it is accepted.
 */
export function withCode(box: HTMLElement, opensFiles = false): HTMLElement {
  const portions = box.querySelectorAll('.perm-portion');
  const codeOf = (piece: string) => (opensFiles && fileRef(piece) ? fileLink(piece) : el('code', '', piece));
  const wordsOf = (piece: string) =>
    opensFiles ? piece.split(PATH).map((part, at) => (at % 2 === 1 ? codeOf(part) : part)) : [piece];
  for (const portion of portions.length > 0 ? portions : [box]) {
    const pieces = (portion.textContent ?? '').split(/(?<!`)`([^`\n]+)`(?!`)/);
    const drawn = pieces.flatMap((piece, at) => (at % 2 === 1 ? [codeOf(piece)] : wordsOf(piece)));
    portion.replaceChildren(...drawn);
  }
  return box;
}

/** A text that may be longer than its box: Tab stops there, so that the arrows can scroll it. */
export const scrolling = (box: HTMLElement): HTMLElement => Object.assign(box, { tabIndex: 0 });

/** A text shown whole. A long one comes in portions, of which the engine lays out only those in sight. */
export function detailBlock(text: string, className = 'perm-raw'): HTMLElement {
  const block = el('div', className);
  const whole = withPlainSigns(text);
  if (whole.length <= PORTION) block.append(whole);
  else {
    for (let at = 0; at < whole.length; ) {
      const end = portionEnd(whole, at);
      block.append(el('div', 'perm-portion', whole.slice(at, end)));
      at = end;
    }
  }
  return block;
}

function portionEnd(text: string, start: number): number {
  const piece = text.slice(start, start + PORTION);
  if (piece.length < PORTION) return text.length;
  return start + (piece.lastIndexOf('\n') + 1 || PORTION - (/[\ud800-\udbff]$/.test(piece) ? 1 : 0));
}

/** The card may go with the press: the rest of a double click is then meant for nothing behind it. */
const pressOnce = (onClick: () => void) =>
  firstPress(({ view }) => {
    onClick();
    if (view) endDoubleClick(view.document);
  });

export const permBtn = (text: string, look: '' | 'primary' | 'quiet', onClick: () => void) =>
  button(`btn small ${look}`.trim(), pressOnce(onClick), text);

export function permLinkBtn(text: string, hint: string, onClick: () => void): HTMLButtonElement {
  const link = button('linkbtn', firstPress(onClick), text);
  if (hint) link.title = hint;
  return link;
}

/** Shows or hides a block, and says so on the button that controls it. */
export function setShown(toggle: HTMLElement, block: HTMLElement, isShown: boolean): void {
  block.hidden = !isShown;
  toggle.setAttribute('aria-controls', block.id);
  toggle.setAttribute('aria-expanded', String(isShown));
}

export function permDisclosure(showText: string, text: string, id: string) {
  const block = detailBlock(text);
  block.id = id;
  const show = (isShown: boolean) => {
    setShown(toggle, block, isShown);
    toggle.textContent = isShown ? t('perm.card.hideRaw') : showText;
  };
  const toggle = button('linkbtn', () => show(Boolean(block.hidden)));
  show(false);
  return { toggle, block };
}

/** A one-line field for the person's own words; Enter sends them. */
export function wordsField(name: string, placeholder: string, onEnter: () => void): HTMLInputElement {
  const field = el('input', '');
  field.placeholder = placeholder;
  field.autocomplete = 'off';
  field.setAttribute('aria-label', name);
  field.addEventListener('input', keepUnsent);
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    if (!event.repeat) onEnter();
  });
  return field;
}
