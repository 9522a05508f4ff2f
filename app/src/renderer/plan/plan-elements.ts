// Small pieces that the plan window and everything shown in it are built from.
import { button, named } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { readStored, writeStored } from '../base/stored.ts';

type OnClick = (event: MouseEvent) => void;

export function planButtonEl(cls: string, text: string, title: string, onClick: OnClick): HTMLButtonElement {
  const made = button(cls, onClick, text);
  if (title) made.title = title;
  return made;
}

export const planIconBtn = (cls: string, picture: Node, title: string, onClick: OnClick): HTMLButtonElement =>
  named(button(`plan-tool ${cls}`.trim(), onClick, picture), title);

export function planIconText(cls: string, picture: Node | null | undefined, text: string): HTMLElement {
  const label = el('span', cls, ...(picture ? [picture] : []), el('span', 'cut', text));
  label.title = text;
  return label;
}

export function planAgentIcon(agent: string): HTMLElement {
  const mark = el('i', 'plan-agent', icon(agent, 'mark-agent'));
  mark.dataset.agent = agent;
  return mark;
}

/** Null when the key is absent or its text is damaged. */
export function planLsGet(key: string): unknown {
  try {
    return JSON.parse(readStored(key) ?? 'null');
  } catch {
    return null;
  }
}

export const planLsSet = (key: string, value: unknown): void => writeStored(key, JSON.stringify(value));
