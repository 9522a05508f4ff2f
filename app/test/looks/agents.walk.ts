// An agent's window with turns of the real program: its cards, its answer, the composer and what opens from them.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'vitest';
import { newChatInProject } from '../add-project.ts';
import { agentAtWork } from '../agents-at-work.ts';
import type { ClaudeService } from '../doubles/claude-service.ts';
import { toolScript } from '../doubles/tool-script.ts';
import { PROJECT } from '../films/pottery.ts';
import { tempFolder } from '../temp-folder.ts';
import { handsOn } from './hands.ts';
import { SATURDAY_PLAN } from './saturday-plan.ts';
import { type View, walk } from './walk.ts';

/**
 * The same string is the key of the script below and the text typed into the composer, so the two
 * can't drift apart.
 */
const ASKED = 'Say on the site that we open on Saturdays too';
/**
 * One answer with a heading, a list, a link, a block of code and a table, so that a single view
 * shows them all. The chat-quote view needs the list, for it selects a list item.
 */
const ANSWER = `## Saturday is on the page\n\nI changed \`index.html\`, and all tests pass.\n\n- one line changed\n- see [the fair](https://glina.example)\n\n\`\`\`html\n<p>Open Monday to Saturday</p>\n\`\`\`\n\n| Day | Hours |\n|---|---|\n| Saturday | 10 to 18 |`;
test('an agent at work', async () => {
  // The switch gives Chromium a made-up microphone, so the dictation view can listen on a machine
  // that has none.
  const desk = await agentAtWork('claude', PROJECT, {}, ['--use-fake-device-for-media-stream']);
  const { workspace, service, person, tool, read } = desk;
  const { page } = workspace;
  const { at, press, pressInRow } = handsOn(page);
  // The card views below give the answers themselves when they close. An answer from here would
  // take a card away before it was looked at.
  person.answer = () => undefined;
  // This file lies in a folder of its own and not in the project, which is why reading it at the
  // end of the script brings up a card.
  const outside = join(tempFolder(), 'notes.txt');
  writeFileSync(outside, 'Saturday\n');
  const edit = desk.edit('index.html', 'Open', 'We are open');
  const options = ['All year', 'Only in spring'].map((label) => ({
    label,
    description: 'The page says so.',
  }));
  const question = tool('task_question', {
    id: 'q1',
    question: 'All year, or only in spring?',
    recommendation: 'All year',
    options,
  });
  // The order of these steps is tied to the card views further down. Those wait for whatever card
  // is there, so a step that asks something must have its view at the same place in the row:
  // helper, plan, edit, command, acceptance, question, outside. A step added or moved here without
  // its view makes every later name belong to another card.
  (service as ClaudeService).cues.set(
    ASKED,
    toolScript(
      ...['Read the page', 'Add Saturday'].map((subject) => ({
        name: 'TaskCreate',
        input: { subject, description: subject },
      })),
      { ...read('index.html'), say: 'The opening days are in index.html.' },
      {
        name: 'Agent',
        input: {
          description: 'Look at the other pages',
          prompt: 'Say hello.',
          subagent_type: 'general-purpose',
          run_in_background: false,
        },
      },
      tool('task_read', {}),
      {
        ...tool('task_propose', { plan: SATURDAY_PLAN, taskId: null, expectedRevision: null }),
        say: 'Here is my plan.',
      },
      edit,
      // A command that only reads would need no card.
      tool('command', { executable: 'node', argv: ['-e', 'console.log(6 + 6)'], cwd: desk.project }),
      tool('task_accept', { resultText: 'The page names Saturday.' }),
      question,
      // A question doesn't hold the turn; this card does.
      { name: 'Read', input: { file_path: outside }, thenSay: ANSWER },
    ),
  );

  // For what opens by one press on its opener and goes away with Escape.
  const popup = (name: string, within: string, opener: string): View => ({
    name,
    within,
    open: () => press(opener),
    close: 'escape',
  });
  // Opening a card presses nothing: the running script brings it, and the long timeout leaves the
  // agent time to get there. Closing it gives the answer, which lets the script run on to the next
  // card.
  const card = (name: string, answer: () => Promise<unknown>): View => ({
    name: `card-${name}`,
    open: () => at('.perm-card').waitFor({ timeout: 120_000 }),
    close: async () => {
      // The id is read before the answer, because afterwards the first card on the page may
      // already be the next one. Waiting for this very id to go keeps the next view from taking
      // the old card for its own.
      const id = await at('.perm-card').getAttribute('data-perm-id');
      await answer();
      await page.locator(`.perm-card[data-perm-id="${id}"]`).waitFor({ state: 'detached' });
    },
  });
  // For cards that offer options: the first visible one is clicked, then the main button in the
  // foot sends the choice.
  const chooseFirst = async () => {
    await at('.perm-option').click();
    await press('.perm-foot .primary');
  };

  /** No script sees into the shell's menu over a selected word: its lines are counted. */
  async function fromShellMenu(line: number): Promise<void> {
    // The word has to be selected before the right click, and the click must land on it, so it
    // goes close to the start of the field.
    await at('.composer .input').fill('kiln');
    await at('.composer .input').selectText();
    await at('.composer .input').click({ button: 'right', position: { x: 12, y: 10 } });
    // An empty div with neither class nor id at the end of the body is taken as the sign that the
    // menu is up. Keys pressed earlier would go to the field.
    await page.waitForFunction(() => document.body.lastElementChild?.matches('div:empty:not([class], [id])'));
    // Lines count from one: 5 presses the down arrow five times and then Enter. A line put in or
    // taken out of the menu above the wanted one shifts the numbers that the views pass.
    for (const key of [...Array(line).fill('ArrowDown'), 'Enter']) await page.keyboard.press(key);
  }

  // The views build on each other and must keep their order. The composer's popups need the new
  // chat, the cards need the running turn, and the views of the answer, its reactions and its
  // quote need the turn to be over.
  const views: View[] = [
    {
      name: 'chat-new',
      // The script's edit changes index.html, so the page gets its first text again before a new
      // chat is opened.
      open: async () => {
        writeFileSync(desk.at('index.html'), PROJECT['index.html']);
        await newChatInProject(page, 'Claude');
      },
    },
    popup('composer-plus', '.planpop', '.composer .plus'),
    popup('composer-access', '.planpop', '.cur-access'),
    popup('composer-model', '.planpop', '.cur-model'),
    {
      name: 'chat-running',
      // Enter in the field sends the request, and the view is ready once the first card is there.
      // That card stays unanswered here; the helper view after it gives the answer.
      open: async () => {
        await at('.composer .input').fill(ASKED);
        await press('.composer .input');
        await at('.perm-card').waitFor({ timeout: 120_000 });
      },
      within: '.composer',
    },
    card('helper', () => press('.perm-foot .primary')),
    card('plan', chooseFirst),
    card('edit', () => press('.perm-btns button')),
    card('command', () => press('.perm-btns button')),
    card('acceptance', chooseFirst),
    card('question', chooseFirst),
    card('outside', () => press('.perm-btns button')),
    { name: 'chat-answer', open: () => at('.answer-foot').waitFor({ timeout: 120_000 }) },
    { name: 'chat-work-log', open: () => press('.works-summary'), within: '.agent-col' },
    popup('composer-ring', '#popups > *', '.ctx-ring'),
    popup('chat-reactions', '#popups > *', '.answer-foot .react-btn'),
    {
      name: 'chat-emoji',
      // The picker is reached in two steps: the reaction button opens a short row, and the last
      // thing in that row opens the full choice.
      open: async () => {
        await press('.answer-foot .react-btn');
        await press('.react-row > :last-child');
      },
      within: '.emoji-picker',
      close: 'escape',
    },
    { name: 'chat-menu', open: () => pressInRow('.chat-row', 'more'), within: '.menu-pop', close: 'escape' },
    {
      name: 'chat-delete',
      // Goes only as far as the dialog that asks. The chat must outlive this view, since the
      // quote, the plan and the dictation after it use the same one.
      open: async () => {
        await pressInRow('.chat-row', 'more');
        await press('.menu-pop .danger');
      },
      within: '.modal',
      close: 'escape',
    },
    { name: 'chat-quote', open: () => at('.answer li').click({ clickCount: 3 }), within: '.quote-add-btn' },
    {
      name: 'chat-plan',
      open: () => press('.plan-strip-open'),
      within: '.plan-window',
      close: () => press('.plan-window .win-dot-close'),
    },
    { name: 'voice-dictation', open: () => press('.mic'), within: '.composer', close: () => press('.mic') },
    { name: 'voice-fix-word', open: () => fromShellMenu(5), within: '.modal', close: 'escape' },
    { name: 'chat-translation', open: () => fromShellMenu(6), within: '.tr-pop', close: 'escape' },
    popup('composer-improve', '.planpop', '.composer .improve'),
    popup('window-new', '#popups > *', '.g-add'),
    {
      name: 'window-helpers',
      open: () => press('#toggle-agents'),
      within: '#right-drawer',
      close: () => press('#toggle-agents'),
    },
    {
      name: 'window-codex',
      open: () => press('.agent-toggle[data-agent="codex"]'),
      close: () => press('[data-agent="codex"] .agent-close'),
    },
    {
      name: 'chat-beside-another',
      // Opens a second agent, makes room for two screens and sends it a greeting, so that the
      // chats stand side by side.
      open: async () => {
        await press('.agent-toggle[data-agent="gemini"]');
        await press('.vt[data-screens="2"]');
        await at('[data-agent="gemini"] .composer .input').fill('Hello');
        await press('[data-agent="gemini"] .composer .input');
      },
      // Both steps are undone, the window of the agent and the number of screens.
      close: async () => {
        await press('[data-agent="gemini"] .agent-close');
        await press('.vt[data-screens="1"]');
      },
    },
  ];
  // The way down floats over the feed.
  await walk(
    workspace,
    views.map((view) => ({
      meant: /is covered by .*scroll-down-btn/,
      ...view,
    })),
  );
});
