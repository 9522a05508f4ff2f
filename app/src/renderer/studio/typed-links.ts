// A link that shows its own address, such as a phone number, leads to what is typed over it.

interface Shown {
  readonly href: string;
  readonly text: string;
}

export const PHONE = /^\+?[\d\s()–-]+$/;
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
