// Cards above the chat of a window, and a main process that hears the answers.
import type { CardClosed, PermissionCard } from '../../shared/channels/permissions.ts';
import { setCurrentLang } from '../../shared/ui-lang.ts';
import { permReply } from '../bridge/perm-reply.ts';
import { openPage } from '../send/fixture.ts';
import { colOfInstance } from '../windows/lookups.ts';
import { answerOpenQuestion, onPermClosed, onPermRequest } from './permission-center.ts';

export const replies: Record<string, unknown>[] = [];
/** What the agent reads beside a yes. */
export const besides: string[] = [];
/**
 * Never reset, so ids go on from one test to the next (p1, p2 and so on) and openCards can close
 * every card that ask has raised so far.
 */
let raised = 0;

export const col = () => colOfInstance('claude-1') as HTMLElement;
export const one = <T extends HTMLElement>(selector: string) => document.querySelector(selector) as T;
export const textOf = (selector: string) => one(selector)?.textContent;
export const close = (permId: string, reason: CardClosed['reason']) =>
  onPermClosed({ permId, instanceId: 'claude-1', reason });

/**
 * An option's button holds its number and its label, so its textContent reads "1Accept". The label
 * is therefore looked up by itself as a third name. No match gives undefined, despite the cast.
 */
export const buttonOf = (name: string) =>
  [...col().querySelectorAll('button')].find((button) =>
    [
      button.textContent,
      button.ariaLabel,
      button.querySelector('.perm-number + span > div')?.textContent,
    ].includes(name),
  ) as HTMLButtonElement;
export const press = (name: string) => buttonOf(name).click();

export function type(text: string): void {
  // Setting the value fires no event, so the input event is sent by hand; the card's listeners
  // depend on it.
  const field = one<HTMLInputElement>('.perm-card .field input');
  field.value = text;
  field.dispatchEvent(new Event('input'));
}

/**
 * Fields in "more" win over the defaults, but the id returned is the counted one, so "more" must
 * not bring its own permId.
 */
export function ask(detail: string, more?: Partial<PermissionCard>): string {
  raised += 1;
  onPermRequest({
    permId: `p${raised}`,
    instanceId: 'claude-1',
    kind: 'command',
    label: '',
    detail,
    ...more,
  });
  return `p${raised}`;
}

/** Types words into the chat's field, or leaves the same ones there, and sends them. */
export function say(words: string): boolean {
  const input = one<HTMLTextAreaElement>('.input');
  // Words that stand there already cause no input event, just as if the person had typed nothing
  // new.
  if (input.value !== words) {
    input.value = words;
    input.dispatchEvent(new Event('input'));
  }
  return answerOpenQuestion(col(), words, input);
}

export const speak = (lang: string) => {
  localStorage.setItem('ui:lang', lang);
  setCurrentLang(lang);
};

/** Nothing asks, nothing was answered, and the window speaks English. */
export function openCards(): ReturnType<typeof openPage> {
  // Cards outlive a test, so those of earlier tests are closed before the new page opens.
  for (let at = 1; at <= raised; at++) close(`p${at}`, 'stop');
  speak('en');
  const page = openPage();
  // Emptied in place, since the tests hold these very arrays.
  replies.length = 0;
  besides.length = 0;
  Object.assign(window.sundrel, {
    // What is recorded is the record permReply builds, not the bare arguments.
    sendPermReply: (...args: Parameters<typeof permReply>) => replies.push(permReply(...args)),
    sayBeside: (_: string, words: string) => besides.push(words),
    resolveFile: async () => ({ ok: false, reason: 'notFound' }),
    permChange: async () => '',
  });
  return page;
}
