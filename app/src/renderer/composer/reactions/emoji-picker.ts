/*
 * Builds an emoji picker whose list is drawn piece by piece. Typing or pressing a tab recomputes
 * the sections, and `show` lays them out as empty blocks that receive their buttons when an
 * observer sees them come near. A pick is written to the stored recent list and then handed to the
 * caller. Keyboard focus moves between the search field and the grid, where one button at a time
 * can be reached with Tab.
 */
import groups from '../../../../data/emoji.json' with { type: 'json' };
import { asSearched } from '../../../shared/as-searched.ts';
import { isEmojiReaction } from '../../../shared/emoji-reaction.ts';
import { button, named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { readStoredList, writeStored } from '../../base/stored.ts';
import { menuNote, menuTitle } from '../menu-rows.ts';

const RECENT_KEY = 'vnt.emojiRecent';
const RECENT_MAX = 16;
const COLUMNS = 8;
/** About what the list shows at once: only the blocks near the eye get their buttons. */
const BLOCK = COLUMNS * 8;

const EMOJI_GROUPS = groups.map(({ icon, titleKey, data }) => ({
  icon,
  titleKey,
  entries: data.split('|').map((entry) => {
    // An entry is the emoji, a blank, then its search words: "😀 grin smile" gives "😀" and "grin
    // smile", the latter normalised the same way as the query.
    const blank = entry.indexOf(' ');
    return { emoji: entry.slice(0, blank), words: asSearched(entry.slice(blank + 1)) };
  }),
}));
const ALL = EMOJI_GROUPS.flatMap(({ entries }) => entries);

/**
 * Filtered before it is cut, so invalid stored entries don't take up places.
 */
const recent = (): string[] => readStoredList(RECENT_KEY).filter(isEmojiReaction).slice(0, RECENT_MAX);

function emojiRemember(emoji: string): void {
  // A repeated emoji moves to the front instead of appearing twice. A new one on a full list makes
  // 17, and the cut below drops the oldest.
  const list = [emoji, ...recent().filter((other) => other !== emoji)];
  writeStored(RECENT_KEY, JSON.stringify(list.slice(0, RECENT_MAX)));
}

/** A search field, the emoji by groups, and a tab for each group. */
export function emojiPickerEl(onPick: (emoji: string) => void): HTMLElement {
  const search = el('input', '');
  search.placeholder = search.ariaLabel = t('emoji.search');
  const list = el('div', 'emoji-list');
  // The arrows scroll it, from emoji to emoji.
  list.tabIndex = -1;
  const sections = createSections(list, (emoji) => {
    emojiRemember(emoji);
    onPick(emoji);
  });
  const fill = () => sections.show(sectionsFor(asSearched(search.value.trim())));
  const tabs = EMOJI_GROUPS.map(({ icon, titleKey }) => {
    // The search is cleared and the list refilled first, because the results hold no group
    // sections to jump to.
    const jump = () => {
      search.value = '';
      fill();
      list.scrollTop = list.querySelector<HTMLElement>(`[data-title="${titleKey}"]`)?.offsetTop ?? 0;
    };
    return named(button('emoji', jump, icon), t(titleKey));
  });
  search.addEventListener('input', fill);
  search.addEventListener('keydown', (event) => {
    // While an input method is composing, Enter belongs to it and must not move the focus.
    if (event.isComposing || (event.key !== 'ArrowDown' && event.key !== 'Enter')) return;
    event.preventDefault();
    list.querySelector('button')?.focus();
  });
  list.addEventListener('keydown', (event) => moveInGrid(list, search, event));
  fill();
  return el('div', 'emoji-picker', el('label', 'field', search), list, el('div', 'emoji-tabs', ...tabs));
}

type Section = readonly [titleKey: string, emoji: readonly string[]];

/**
 * A query finds an emoji by the sign itself or by any part of its words. Without one, the recent
 * emoji come before the groups.
 */
function sectionsFor(query: string): Section[] {
  const signs = (entries: typeof ALL) => entries.map(({ emoji }) => emoji);
  const sections: Section[] = query
    ? [['emoji.found', signs(ALL.filter(({ emoji, words }) => emoji === query || words.includes(query)))]]
    : [
        ['emoji.recent', recent()],
        ...EMOJI_GROUPS.map(({ titleKey, entries }): Section => [titleKey, signs(entries)]),
      ];
  // Keeps titles without emoji away, such as the recent section before the first pick.
  return sections.filter(([, emoji]) => emoji.length > 0);
}

function createSections(list: HTMLElement, onPick: (emoji: string) => void) {
  // The emoji of blocks that have no buttons yet; drawing a block takes it out.
  const waiting = new Map<Element, readonly string[]>();
  const cellOf = (emoji: string) =>
    Object.assign(
      button('emoji', () => onPick(emoji), emoji),
      { tabIndex: -1 },
    );
  // Fills a block once: its entry is deleted and the observer lets go of it, so a later call for
  // the same block adds nothing.
  const draw = (block: Element | null) => {
    if (!block) return;
    block.append(...(waiting.get(block) ?? []).map(cellOf));
    waiting.delete(block);
    watcher.unobserve(block);
  };
  const watcher = new IntersectionObserver(
    (seen) => {
      for (const { target, isIntersecting } of seen) if (isIntersecting) draw(target);
    },
    { root: list, rootMargin: '64px 0px' },
  );
  const sectionOf = ([titleKey, emoji]: Section) => {
    const section = el('section', '', menuTitle(t(titleKey)));
    section.dataset.title = titleKey;
    // A block holds 64 emoji, so a group of 150 makes blocks of 64, 64 and 22.
    for (let from = 0; from < emoji.length; from += BLOCK) {
      const part = emoji.slice(from, from + BLOCK);
      const block = section.appendChild(el('div', 'emoji-grid'));
      // The row count is known before any button exists: 22 emoji in 8 columns make 3 rows.
      block.style.setProperty('--rows', String(Math.ceil(part.length / COLUMNS)));
      waiting.set(block, part);
      watcher.observe(block);
    }
    return section;
  };
  return {
    show(sections: readonly Section[]): void {
      // Lets go of the previous blocks before they are replaced, so neither the observer nor the
      // map holds on to them.
      watcher.disconnect();
      waiting.clear();
      list.replaceChildren(...(sections.length > 0 ? sections.map(sectionOf) : [menuNote(t('emoji.none'))]));
      // The observer reports only later, so the first block is drawn at once. That gives the next
      // line a button to make the Tab stop, and the search field one to focus.
      draw(list.querySelector('.emoji-grid'));
      list.querySelector('button')?.removeAttribute('tabindex');
      if (list.isConnected) list.scrollTop = 0;
    },
  };
}

const STEPS: Readonly<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -COLUMNS,
  ArrowDown: COLUMNS,
};

/** The whole list is one stop of the Tab key; the arrows move inside it. */
function moveInGrid(list: HTMLElement, search: HTMLElement, event: KeyboardEvent): void {
  const step = STEPS[event.key];
  if (!step) return;
  event.preventDefault();
  const cells = [...list.querySelectorAll('button')];
  const at = cells.indexOf(event.target as HTMLButtonElement);
  // Past the end it stops at the last cell: with 100 cells, Down from 97 gives 105, held to 99.
  // Before the start, Up from 3 gives -5, which finds no cell, and the focus returns to the search
  // field.
  const next = cells[Math.min(at + step, cells.length - 1)];
  if (next) {
    // The Tab stop moves along with the focus. On the way back to the search field it stays on the
    // cell just left.
    cells[at]?.setAttribute('tabindex', '-1');
    next.removeAttribute('tabindex');
  }
  (next ?? search).focus();
}
