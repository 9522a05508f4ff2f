// A page is drawn anew after many edits. The person stays where they were: same view, same control.
import { isBegun } from '../base/comment-field.ts';
import { pressOver } from '../base/press-over.ts';

const CONTROLS = 'button, input, select, textarea';

/** Notes the place of `control` within its part of `root`; the answer finds what stands there in the new drawing. */
function placeOf(root: HTMLElement, parts: string, control: Element | null) {
  const partsOf = (box: HTMLElement) => [...box.querySelectorAll(parts)];
  const at = partsOf(root).findIndex((part) => part.contains(control));
  const controlsOf = (box: HTMLElement) => [
    ...(partsOf(box)[at]?.querySelectorAll<HTMLElement>(CONTROLS) ?? []),
  ];
  const before = controlsOf(root);
  const index = before.indexOf(control as HTMLElement);
  return (drawn: HTMLElement): HTMLElement | undefined => {
    const now = controlsOf(drawn);
    // "+ Add" is the last control of its part, also when the part has grown.
    return index === before.length - 1 ? now.at(-1) : now[index];
  };
}

/** Notes the focus by the part of `root` that holds it; the answer puts it into the same part of the new drawing. */
export function keepFocus(root: HTMLElement, parts: string): (drawn?: HTMLElement) => void {
  const find = placeOf(root, parts, root.ownerDocument.activeElement);
  return (drawn = root) => {
    const control = find(drawn);
    control?.focus({ preventScroll: true });
    if (control?.matches('input:not([type])')) {
      const field = control as HTMLInputElement;
      field.setSelectionRange(field.value.length, field.value.length);
    }
  };
}

/** Comments that aren't sent yet go over to the same rows of the new drawing. */
export function keepComments(root: HTMLElement): (drawn?: HTMLElement) => void {
  const begun = [...root.querySelectorAll<HTMLTextAreaElement>('.ds-comment')].flatMap((field) => {
    const { name } = field.closest<HTMLElement>('[data-name]')?.dataset ?? {};
    const { section } = field.closest<HTMLElement>('[data-section]')?.dataset ?? {};
    const row = name === undefined ? '' : ` [data-name="${CSS.escape(name)}"]`;
    return isBegun(field) && section ? [{ field, place: `[data-section="${section}"]${row}` }] : [];
  });
  return (drawn = root) => {
    for (const { field, place } of begun) drawn.querySelector(place)?.append(field);
  };
}

/** Redraws `root` when the press that is under way ends. A pressed button gets its click in the new drawing. */
export function redrawAfterPress(root: HTMLElement, parts: string, redraw: () => void): void {
  const waiting = new AbortController();
  const { signal } = waiting;
  const draw = () => {
    waiting.abort();
    redraw();
  };
  const onClick = (event: Event) => {
    const pressed = (event.target as Element).closest('button');
    if (!pressed) return;
    event.preventDefault();
    event.stopPropagation();
    const find = placeOf(root, parts, pressed);
    draw();
    const now = find(root);
    if (now?.className === pressed.className) now.click();
  };
  root.addEventListener('click', onClick, { capture: true, signal });
  void pressOver(root.ownerDocument).then(() => signal.aborted || draw());
}

/** Notes which section is in view; the answer scrolls a new drawing to the same place. */
export function keepScroll(scroller: HTMLElement): (drawn?: HTMLElement) => void {
  const sectionsOf = (box: HTMLElement) => [...box.querySelectorAll<HTMLElement>('.ds-sec')];
  const top = scroller.scrollTop;
  const sections = sectionsOf(scroller);
  const heights = new Map(sections.map(({ dataset, offsetHeight }) => [dataset.section, offsetHeight]));
  const seen = sections.findLast(({ offsetTop }) => offsetTop <= top);
  const into = top - (seen?.offsetTop ?? 0);
  return (drawn = scroller) => {
    // A section out of view isn't laid out: it takes the room that it had.
    for (const { style, dataset } of sectionsOf(drawn))
      if (heights.has(dataset.section))
        style.setProperty('contain-intrinsic-block-size', `auto ${heights.get(dataset.section)}px`);
    const same = sectionsOf(drawn).find(({ dataset }) => dataset.section === seen?.dataset.section);
    drawn.scrollTop = same ? same.offsetTop + into : top;
  };
}
