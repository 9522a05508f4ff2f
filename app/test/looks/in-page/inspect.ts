// Runs in the page: everything that can be told of a view without eyes.
import axe from 'axe-core';
import { keyboardFaults, unstyledControls } from './controls.ts';
import { deadButtons } from './dead-buttons.ts';
import { layoutFaults } from './layout.ts';
import { nameOf, ownText, shownIn } from './seen.ts';

export { deadButtons };

interface Words {
  readonly lang: string;
  readonly keys: readonly string[];
  readonly foreign: readonly string[];
}

export interface Inspector {
  readonly inspector: {
    learn: typeof learn;
    inspect: typeof inspect;
    settled: typeof settled;
    scrollOn: typeof scrollOn;
    deadButtons: typeof deadButtons;
  };
}

/**
 * Three letters in a row of a script that the language doesn't use. English text may hold neither
 * Cyrillic nor Armenian, Russian no Armenian, Armenian no Cyrillic. Latin letters pass here in all
 * three; such words are found only through `foreign`.
 */
const OTHER_SCRIPTS: Record<string, RegExp> = { en: /[а-яա-ֆ]{3}/i, ru: /[ա-ֆ]{3}/i, hy: /[а-я]{3}/i };
/**
 * A language is listed under its own name whatever the window speaks, so these names are taken out
 * before the test.
 */
const LANGUAGE_NAMES = /Русский|Հայերեն/g;
let lang = '';
let keys = new Set<string>();
let foreign = new Set<string>();

/**
 * Has to be called before inspect() and again after a change of language: textFaults() judges by
 * what was learned last.
 */
export function learn(words: Words): void {
  [lang, keys, foreign] = [words.lang, new Set(words.keys), new Set(words.foreign)];
}

function* textFaults(elements: readonly Element[]): Generator<string> {
  for (const element of elements) {
    const hints = ['title', 'placeholder', 'aria-label'].map((name) => element.getAttribute(name) ?? '');
    for (const text of [ownText(element), ...hints]) {
      const where = `"${text.slice(0, 60)}" in ${nameOf(element)}`;
      // A key counts only as a whole word between spaces. With acct.lang among the keys, "Open
      // acct.lang now" is named, while "acct.lang," with its comma is not.
      if (text.split(/\s+/).some((word) => keys.has(word))) yield `raw key ${where}`;
      if (/\{[a-z]\w*\}|\bundefined\b|\bNaN\b|\[object /.test(text)) yield `unfilled text ${where}`;
      // `foreign` is matched against the whole text, so a longer sentence that merely contains one
      // of its entries passes.
      if (foreign.has(text) || OTHER_SCRIPTS[lang]?.test(text.replace(LANGUAGE_NAMES, '')))
        yield `other language ${where}`;
    }
  }
}

async function axeFaults(root: Element): Promise<string[]> {
  // What was moved into a window of its own is no node to that window's script.
  const { violations } = await axe.run(root instanceof Node ? root : document, {
    resultTypes: ['violations'],
    elementRef: true,
    selectors: false,
    iframes: false,
    preload: false,
  });
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) =>
      nodes.map(({ element, any }) => {
        // Only the contrast rule brings these numbers; for other rules the colours stay out of the
        // message.
        const { fgColor, bgColor, contrastRatio } = any[0]?.data ?? {};
        const colours = contrastRatio ? ` ${fgColor} on ${bgColor} is ${contrastRatio}` : '';
        return `axe ${id}: ${element ? nameOf(element) : ''}${colours}`;
      }),
    );
}

/**
 * The keyboard goes last because it moves the focus; the other checks see the view as it was
 * opened.
 */
export async function inspect(root: Element, withKeyboard: boolean): Promise<string[]> {
  const elements = shownIn(root);
  return [
    ...textFaults(elements),
    ...layoutFaults(elements),
    ...unstyledControls(elements),
    ...(await axeFaults(root)),
    ...(withKeyboard ? keyboardFaults(elements) : []),
  ];
}

/** Waits until the view has stopped filling itself. What never rests is taken as it is. */
export function settled(root: Element): Promise<void> {
  return new Promise((resolve) => {
    // Each added or removed node starts the 400 ms anew. Changes of attributes or of the text in a
    // node don't count as filling.
    let quiet = setTimeout(resolve, 400);
    const watcher = new MutationObserver(() => {
      clearTimeout(quiet);
      quiet = setTimeout(resolve, 400);
    });
    watcher.observe(root, { childList: true, subtree: true });
    // The latest end, after 3 seconds, and also the place where the watcher is let go. If the view
    // came to rest earlier, this second resolve() has no effect.
    setTimeout(() => resolve(watcher.disconnect()), 3000);
  });
}

/** Turns a long view to its next screenful, if it has one. */
export function scrollOn(root: Element): boolean {
  // Takes the first box that is taller than 250 pixels, scrolls by itself and has more than 40
  // pixels left below.
  const long = shownIn(root).find(
    (each) =>
      each.clientHeight > 250 &&
      each.scrollHeight - each.scrollTop - each.clientHeight > 40 &&
      getComputedStyle(each).overflowY === 'auto',
  );
  // Goes on by 20 pixels less than a screenful, so a line cut at the lower edge is seen whole next
  // time: a box 600 high moves by 580. The jump is instant, so no check falls in the middle of a
  // movement.
  long?.scrollBy({ top: long.clientHeight - 20, behavior: 'instant' });
  return long !== undefined;
}
