import { typeOver } from '../base/type-over.ts';

/** The window's element anywhere in the page, closed ones included. */
export function colOfInstance(instanceId: string | null | undefined): HTMLElement | null {
  if (!instanceId) return null;
  return document.querySelector(`.agent-col[data-instance-id="${CSS.escape(instanceId)}"]`);
}

/** The agent's primary window, open or closed. */
export const colOf = (agent: string): HTMLElement | null => colOfInstance(`${agent}-1`);

export const toggleOf = (agent: string): HTMLElement | null =>
  document.querySelector(`.agent-toggle[data-agent="${CSS.escape(agent)}"]`);

/** The agents that the person can open, in the order of the top bar. */
export const offeredAgents = (): string[] =>
  [...document.querySelectorAll<HTMLElement>('.agent-toggle:not([hidden])')].map(
    ({ dataset }) => dataset.agent ?? '',
  );

/** The agent's open windows in page order, background tabs included. */
export const openWindowsOf = (agent: string): HTMLElement[] =>
  openIn(document).filter((col) => col.dataset.agent === agent);

export const groupOf = (element: Element | null | undefined): HTMLElement | null =>
  element?.closest<HTMLElement>('.group') ?? null;

export const gbodyOf = (screen: Element | null | undefined): HTMLElement | null =>
  screen?.querySelector<HTMLElement>('.gbody') ?? null;

export const allGroups = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>('.agents > .group')];

export const winsInGroup = (screen: Element | null | undefined): HTMLElement[] =>
  screen ? openIn(screen) : [];

export const feedOf = (col: Element | null | undefined): HTMLElement | null =>
  col?.querySelector<HTMLElement>('.agent-history') ?? null;

/** The card by which the window's agent waits for the person, and not its copy beside the studio. */
export const askingCardOf = (col: Element | null | undefined): HTMLElement | null =>
  col?.querySelector<HTMLElement>('.composer-row:not(.composer-ghost) > .perm-card') ?? null;

/** What stands in the card's own fields and isn't sent. */
export const wordsOnCard = (col: Element | null | undefined): string =>
  [...(askingCardOf(col)?.querySelectorAll<HTMLInputElement>('.field input:not([type="password"])') ?? [])]
    .map(({ value }) => value.trim())
    .join('');

/** Who opens a window wants to write there. The field is in sight: to look for it would cost as much as a frame. */
export const focusInput = (col: Element | null | undefined): void =>
  col?.querySelector<HTMLElement>('.input')?.focus({ preventScroll: true });

/** An edited page in a frame counts, too. */
export const isWriting = (page = document): boolean =>
  Boolean(page.activeElement?.matches('textarea, input, iframe, [contenteditable]'));

/** For what comes late: whoever writes in another field by now goes on there, and no half-typed name is taken for whole. */
export function offerFocus(input: HTMLElement | null | undefined): void {
  if (!isWriting(input?.ownerDocument)) input?.focus({ preventScroll: true });
}

/** Puts words into a window's field as if the person had typed them: an unsent draft comes back with Ctrl+Z. */
export function writeInto(col: Element | null | undefined, text: string): void {
  const input = col?.querySelector<HTMLTextAreaElement>('.input');
  if (!input || !text) return;
  if (input.value && replaceDraft(input, text)) return;
  input.value = text;
  input.dispatchEvent(new Event('input', { bubbles: true }));
}

const begun = new Set<string>();

/** Puts the beginning of a request before what the person has written. One that was put there before makes room for it. */
export function beginRequest(col: Element | null | undefined, beginning: string): void {
  const written = col?.querySelector<HTMLTextAreaElement>('.input')?.value ?? '';
  // Another chat may hold an older one. After a new start only the same one is known.
  const known = [...begun.add(beginning)].map((each) => each.trimEnd());
  const lengths = known.filter((each) => written.startsWith(each)).map((each) => each.length);
  const own = written.slice(Math.max(0, ...lengths)).trimStart();
  writeInto(col, own && !beginning.endsWith(' ') ? `${beginning}\n${own}` : beginning + own);
}

/** Ctrl+Z brings back what the field held. False where it can't, and while the person writes in another field. */
export function replaceDraft(input: HTMLTextAreaElement, text: string): boolean {
  const page = input.ownerDocument;
  const before = page.activeElement;
  if (before !== input && isWriting(page)) return false;
  input.focus({ preventScroll: true });
  input.select();
  const isTyped = typeOver(input, text);
  if (before instanceof HTMLElement && before !== input) before.focus({ preventScroll: true });
  return isTyped;
}

const openIn = (root: ParentNode): HTMLElement[] => [
  ...root.querySelectorAll<HTMLElement>('.agent-col:not(.is-closed)'),
];
