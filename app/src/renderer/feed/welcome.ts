// What an empty agent window shows. The style sheet shows it only while the feed before it is empty.
import { capitalized } from '../../shared/utils-text.ts';
import { button } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { t, tp } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { chatsOf } from '../state/chats.ts';
import { enabledPaths } from '../state/projects.ts';
import { welcomeUserName } from '../state/user-name.ts';
import { feedOf, writeInto } from '../windows/lookups.ts';

/** Each agent's four chips. A chip's label is `welcome.chipName`, its draft `welcome.chipNameDraft`. */
export const WELCOME_AGENTS: Readonly<Record<string, string>> = {
  claude: 'doc search codeWrite wrench',
  codex: 'wrench code search pen',
  gpt: 'pen ideas translate doc',
  deepseek: 'pen code ideas doc',
  gemini: 'pen doc ideas translate',
  perplexity: 'web fact sources news',
  grok: 'pen ideas code doc',
  varnolt: 'pen ideas code doc',
  ollama: 'pen ideas simple doc',
  fal: 'image logo illustration cover',
  elevenlabs: 'voice voiceVideo audioPost voiceSample',
};
/**
 * Checked against the window's own agent, not the profile whose chips it borrows: an agent without
 * chips of its own shows claude's chips and still gets counts.
 */
const WELCOME_NO_STATS_AGENTS = ['elevenlabs', 'fal'];

/**
 * `chipOf` takes whatever begins with a capital M for a path and anything else for the name of a
 * sign, so a path here must open with M and a sign's name must not.
 */
const BRACKETS = 'M8.5 7l-5 5 5 5M15.5 7l5 5-5 5';
/** One of the page's signs, or a path of its own. */
const CHIP_ICONS: Readonly<Record<string, string>> = {
  doc: 'doc',
  search: 'search',
  pen: 'pencil',
  wrench: 'wrench',
  code: BRACKETS,
  codeWrite: BRACKETS,
  ideas: 'M12 3.5c.7 5 3.5 7.8 8.5 8.5-5 .7-7.8 3.5-8.5 8.5-.7-5-3.5-7.8-8.5-8.5 5-.7 7.8-3.5 8.5-8.5z',
  translate: 'language',
  web: 'web',
  fact: 'M12 3.5l7 2.5v5.5c0 4.2-2.8 7.3-7 9-4.2-1.7-7-4.8-7-9V6zM9 12l2.2 2.2L15 10',
  sources: 'copy',
  news: 'M19.5 12a7.5 7.5 0 1 1-2.4-5.5L19.5 9M19.5 4.5V9H15',
  simple: 'M12 7c-2-1.5-5-2-8.5-1.5V18c3.5-.5 6.5 0 8.5 1.5 2-1.5 5-2 8.5-1.5V5.5C17 5 14 5.5 12 7zv12.5',
  image: 'image',
  logo: 'M12 3.5l4 6.5H8zM13.5 14h6.5v6.5h-6.5zM10.5 17.2a3.4 3.4 0 1 1-6.8 0 3.4 3.4 0 0 1 6.8 0z',
  illustration:
    'M12 3.5a8.5 8.5 0 0 0 0 17c2.5 0 1-3.2 2.5-4.5 1.7-1.4 6 1 6-4A8.5 8.5 0 0 0 12 3.5zM7.5 12h.3M10 8h.3M15 8.5h.3',
  cover: 'film',
  voice: 'speaker',
  voiceVideo: 'film',
  audioPost: 'M4 10.5v3M8 7.5v9M12 4.5v15M16 7.5v9M20 10.5v3',
  voiceSample: 'mic',
};

function welcomeGreeting(): string {
  const name = welcomeUserName();
  return name ? t('welcome.hiName', { name }) : t('welcome.hi');
}

/** Builds the block afresh, with the present name and counts. */
export function buildWelcomeInto(col: HTMLElement): void {
  const feed = feedOf(col);
  // This stands before the removal: a window without a feed or a composer row keeps the block it
  // has.
  if (!feed || !col.querySelector('.composer-row')) return;
  col.querySelector('.agent-welcome')?.remove();
  const { agent = '' } = col.dataset;
  // `hasOwn` keeps an agent called, say, `constructor` from finding a member that each object
  // inherits. An agent missing from the table, or a window without one, takes claude's chips and
  // subtitle.
  const profile = Object.hasOwn(WELCOME_AGENTS, agent) ? agent : 'claude';
  const head = el(
    'div',
    'welcome-head',
    el('div', 'welcome-hi', welcomeGreeting()),
    el('div', 'welcome-sub', t(`welcome.sub.${profile}`)),
    el('div', 'welcome-voice', t('welcome.voice')),
  );
  const chips = (WELCOME_AGENTS[profile] ?? '').split(' ').map((id) => chipOf(col, id));
  const block = el('div', 'agent-welcome', head, el('div', 'welcome-qa', ...chips));
  // The raw `agent` is counted, not `profile`: under borrowed chips, claude's chats would be the
  // wrong number.
  if (!WELCOME_NO_STATS_AGENTS.includes(agent)) block.append(el('div', 'welcome-stats', ...statsOf(agent)));
  // The block goes right behind the feed as its sibling, because the style sheet decides by the
  // feed before it whether it is seen.
  feed.after(block);
}

function chipOf(col: HTMLElement, id: string): HTMLElement {
  // The id `codeWrite` gives `welcome.chipCodeWrite` for the label and
  // `welcome.chipCodeWriteDraft` for the draft, so a new chip needs both texts.
  const key = `welcome.chip${capitalized(id)}`;
  const drawing = CHIP_ICONS[id] ?? '';
  const picture = el('span', 'welcome-chip-ic', drawing.startsWith('M') ? svgIcon([drawing]) : icon(drawing));
  // The draft is looked up when the chip is pressed, the label when it is built.
  return button(
    'welcome-chip',
    () => welcomeInsertDraft(col, t(`${key}Draft`)),
    picture,
    el('span', '', t(key)),
  );
}

/** What the person has written stays; nothing is sent. */
function welcomeInsertDraft(col: HTMLElement, draft: string): void {
  const input = col.querySelector<HTMLTextAreaElement>('.input');
  if (!input) return;
  // Only blanks at the end of the person's text go. "Hello  " becomes "Hello", one space and the
  // draft; an empty field is filtered out, so the draft then has no space before it.
  writeInto(col, [input.value.trimEnd(), draft].filter(Boolean).join(' '));
  input.focus();
  // The length is read again after the writing, so the caret lands behind the draft, ready for
  // more words.
  input.setSelectionRange(input.value.length, input.value.length);
}

/**
 * The chats are counted for this agent alone, the projects without regard to it.
 */
function statsOf(agent: string): HTMLElement[] {
  const stat = (key: string, n: number) => el('div', 'welcome-stat', el('b', '', String(n)), tp(key, n));
  return [
    stat('welcome.statChats', chatsOf(agent).length),
    stat('welcome.statProjects', enabledPaths().length),
  ];
}

/** The counts and the person's name have changed. */
export function refreshWelcome(): void {
  // Texts are changed in place and the chips are left alone, so a chip that has the focus keeps
  // it. Agents without counts have no `welcome-stats` box and are passed over by the second loop.
  for (const hello of document.querySelectorAll('.welcome-hi')) hello.textContent = welcomeGreeting();
  for (const box of document.getElementsByClassName('welcome-stats'))
    box.replaceChildren(...statsOf(box.closest<HTMLElement>('.agent-col')?.dataset.agent ?? ''));
}
