// A link that shows its own address, such as a phone number, leads to what is typed over it.

interface Shown {
  readonly href: string;
  readonly text: string;
}

const PHONE = /^\+?[\d\s()–-]+$/;
const digitsOf = (text: string) => text.replace(/\D/g, '');

function phoneOf({ href, text }: Shown, now: string): string | undefined {
  const [before, after] = [digitsOf(text), digitsOf(now)];
  const whole = `${href.includes('+') ? '+' : ''}${digitsOf(href)}`;
  // The page may show the number without its country.
  const isOwn = PHONE.test(text) && before !== '' && whole.endsWith(before);
  if (!isOwn || !PHONE.test(now) || !after) return undefined;
  const start = now.startsWith('+') ? '+' : whole.slice(0, -before.length);
  return `tel:${start}${after}`;
}

function addressOf({ href, text }: Shown, now: string): string | undefined {
  const [, scheme = '', address = '', rest = ''] =
    /^(mailto:|https?:\/\/)(.*?)(\/?|\?subject=.*)$/i.exec(href) ?? [];
  const isOwn = [address, scheme + address, scheme + address + rest].includes(text);
  if (!scheme || !isOwn || !/^\S+[.@]\S+$/.test(now)) return undefined;
  return /^https?:/i.test(now) ? now : scheme + now + rest;
}

/** Where the link leads once it shows `now`. */
export function followText({ href, text }: Shown, now: string): string {
  const shown = { href: href.trim(), text: text.trim() };
  const find = /^tel:/i.test(shown.href) ? phoneOf : addressOf;
  return (text.trim() !== now.trim() && find(shown, now.trim())) || href;
}

/**
 * The browser puts what is typed at the end of a link behind it, also where that end was just taken away to be typed
 * anew. A word over the link's last letter stays in it. A space ends the link, unless it stands in a phone number.
 */
export function typeInLink(page: Document, event: InputEvent): void {
  const { data, inputType, isComposing } = event;
  const selection = page.getSelection();
  const text = selection?.anchorNode;
  if (inputType !== 'insertText' || isComposing || !data || !selection?.isCollapsed) return;
  if (text?.nodeType !== Node.TEXT_NODE || !text.nodeValue) return;
  const link = text.parentElement?.closest('a');
  const rest = page.createRange();
  if (link) rest.selectNodeContents(link);
  const { length } = text.nodeValue;
  if (!link || selection.anchorOffset !== length) return;
  rest.setStart(text, length);
  const isPhone = /^tel:/i.test(link.getAttribute('href') ?? '');
  if (rest.toString() || !(isPhone ? PHONE.test(`0${data}`) : data.trim())) return;
  event.preventDefault();
  const last = [...text.nodeValue].at(-1) ?? '';
  selection.setBaseAndExtent(text, length - last.length, text, length);
  // With a plain space the browser would go behind the link again.
  page.execCommand('insertText', false, last + data.replace(' ', '\u00a0'));
}
