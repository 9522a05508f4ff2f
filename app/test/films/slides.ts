// The films of the slides at the first start.
import { execFile } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect } from 'vitest';
import { newChatInProject } from '../add-project.ts';
import { toolScript } from '../doubles/tool-script.ts';
import { film, SPOKEN, type Stage } from './stage.ts';

/**
 * Shared by three films: the prepared answer in two of them, and the end of the longer reply in
 * `onboarding/voice`.
 */
const INVITATION =
  'Come to the spring fair this Saturday! We bring new vases and cups, still warm from the kiln.';

/**
 * The opening hold matters: a glide shows the last still again, so a film needs one still before
 * its first click. Films that merely wait before calling this get that still here. The second
 * click returns once a settings section is visible.
 */
async function openSettings({ at, camera }: Stage, row = 'Settings'): Promise<void> {
  await camera.hold(0.6);
  await camera.click(at('.acct-line'), 0.6);
  await camera.click(at('.acct-menu .menu-row', row), 1.2, at('.settings-section:visible'));
}

// The agent reads the page, proposes a plan and edits the file after the plan is accepted on the
// card. The whole exchange is prepared before the question is typed, because the reply is looked
// up by the question's text.
film('onboarding/all', async ({ page, at, field, answers, camera, claude, project, tell }) => {
  const asked = 'Say on the site that we open on Saturdays too';
  const path = join(project, 'index.html');
  const tool = (name: string, input: object, say: string) => ({
    name: `mcp__task__varnolt_${name}`,
    input,
    say,
  });
  // `R1` ties the plan together: the `impact` entry names the requirement by this id, so both must
  // change together.
  const requirement = {
    id: 'R1',
    text: 'The page names Saturday',
    acceptance: 'It says “Monday to Saturday”',
  };
  const plan = {
    objective: 'Add Saturday to the opening days',
    requirements: [{ ...requirement, sourceRefs: ['{{sourceId}}'], checkRefs: [], needsAcceptance: true }],
    scope: { operations: ['edit_file'], targets: ['index.html'], exclusions: [], maxToolCalls: null },
    impact: [
      {
        target: 'index.html',
        owner: 'Anna',
        requirementIds: ['R1'],
        relatedTargets: [],
        checks: ['Read the page'],
      },
    ],
  };
  // "Open Monday to Friday" becomes "Open Monday to Saturday", which is what the requirement's
  // acceptance and the closing words say. `old_text` has to match the text of index.html in
  // `PROJECT`.
  const edit = tool(
    'file_edit',
    { path, old_text: 'to Friday', new_text: 'to Saturday' },
    'One line changes.',
  );
  // The key is translated because `camera.type` translates what it types. The script goes through
  // `tell` as a whole, as the project's files did, so the edit looks for its words in the language
  // of the film.
  claude.cues.set(
    tell(asked),
    tell(
      toolScript(
        { name: 'Read', input: { file_path: path }, say: 'The opening days are in index.html.' },
        tool('task_read', {}, 'It says “Monday to Friday”.'),
        tool('task_propose', { plan, taskId: null, expectedRevision: null }, 'Here is my plan.'),
        { ...edit, thenSay: 'The page now says **Open Monday to Saturday**. Please have a look at it.' },
      ),
    ),
  );
  // The 2500 ms are waited before the shot and add nothing to the film, which grows by 1.2 seconds
  // here.
  await camera.hold(1.2, 2500);
  await camera.click(field(), 0.2);
  await camera.type(asked);
  await page.keyboard.press('Enter');
  await camera.hold(0.8, 200);
  await at('.perm-card').waitFor();
  await camera.hold(2);
  await camera.click(at('.perm-option'), 0.4);
  await camera.click(at('.perm-foot .primary'), 2.2, at('.perm-btns button'));
  // Glide and press are separate because `camera.click` would record a still right after the
  // press. Here nothing is shown until the answer is finished and index.html is open, so the film
  // cuts straight to the result.
  await camera.glide(at('.perm-btns button'));
  await at('.perm-btns button').click();
  await answers().waitFor();
  await at('#toggle-folders').click();
  await at('.tree-row', 'index.html').click();
  await at('.viewer-head').waitFor();
  await camera.hold(3, 2500);
});

// The first answer is made off camera. The second agent needs no cue here: its service was started
// with its reply in `setStage`.
film('onboarding/split', async ({ page, at, field, answers, camera, talk }) => {
  await talk('Write an invitation to the fair', INVITATION);
  await camera.hold(1.2);
  await camera.click(at('.agent-toggle[data-agent="codex"]'), 1);
  await camera.click(at('.vt[data-screens="2"]'), 1.2);
  await camera.click(field('codex'), 0.2);
  await camera.type('What is missing in our invitation?');
  await page.keyboard.press('Enter');
  // This wait accepts exactly one match, which holds because the second agent has been asked one
  // question.
  await answers('codex').waitFor();
  await camera.hold(2.2);
  await camera.click(at('.agent-toggle[data-agent="gemini"]'), 0.6);
  await camera.click(at('.vt[data-screens="3"]'), 2.5);
});

// Two chats are filled off camera, the second in a new chat, so the first click on film can go
// back to the one about the invitation.
film('onboarding/projects', async ({ page, at, camera, talk, label, tell }) => {
  await talk('Write an invitation to the fair', INVITATION);
  await newChatInProject(page, 'Claude');
  await talk(
    'What should a large bowl cost?',
    'A cup is $14 and a vase $48. With its clay and its firing, **$26** is fair for a bowl.',
  );
  await camera.hold(1, 2500);
  await camera.click(at('.chat-row', 'invitation'), 1.2);
  // The project's folder got its name from the same `tell('Glina pottery')`, so the row is found
  // in every language.
  await camera.click(at('.proj-row').getByText(tell('Glina pottery')), 1.6, at('#folder-tree', 'README'));
  await camera.click(at('.proj-row button:has([href="#more"])'), 0.6);
  await camera.click(at('.menu-pop .menu-row', 'Edit…'), 0.8);
  await camera.click(at('.proj-ed-mark'), 0.6);
  await camera.click(at('.proj-ed').getByTitle(label('Orange', true)), 0.3);
  await camera.click(at('.proj-ed [data-icon="i:palette"]'), 0.6);
  await camera.click(at('.proj-ed .primary'), 2);
});

// The reply is keyed by the transcript, since that is the text that gets sent.
film('onboarding/voice', async ({ page, at, field, answers, button, camera, claude, tell }) => {
  claude.cues.set(tell(SPOKEN), tell(`@@say Dear friends! ${INVITATION}`));
  await camera.hold(1, 2500);
  await camera.glide(at('.mic'));
  await at('.mic').click();
  await at('.mic-wave').waitFor();
  // Fourteen stills of 0.2 seconds make 2.8 seconds of film. The short settling time keeps them
  // close together, so the wave is seen moving.
  for (let frame = 0; frame < 14; frame++) await camera.hold(0.2, 50);
  // Six more seconds of listening before the microphone is pressed again, none of them in the
  // film.
  await page.waitForTimeout(6000);
  await camera.glide(at('.mic'));
  await at('.mic').click();
  // The text must be complete before it is sent, or it would not match the cue set above.
  await expect.poll(() => field().inputValue()).toBe(tell(SPOKEN));
  await camera.hold(2);
  await camera.click(at('.send'), 1.5, answers());
  // The pointer rests on the button without pressing it.
  await camera.glide(button('Read aloud'));
  await camera.hold(2);
});

film('onboarding/agentset', async (stage) => {
  const { page, at, button, camera, label } = stage;
  // `label` gives a regular expression, and its source goes into the larger pattern below.
  const loading = ['Checking…', 'Reading the limits…'].map((text) => label(text).source);
  await camera.hold(0.6, 2500);
  await camera.click(at('.cur-access'), 1.8);
  await page.keyboard.press('Escape');
  await openSettings(stage);
  // The still waits until the section has some text and neither loading phrase is left in it. The
  // lookahead searches the whole text, and the `s` flag lets it cross line breaks: "Checking…" on
  // the second line is enough to keep waiting.
  await camera.click(
    at('.settings-tabs [data-tab="ai"]'),
    1.5,
    at('.agent-sections', new RegExp(`^(?!.*(?:${loading.join('|')})).+`, 's')),
  );
  await camera.click(at('.settings-section:visible textarea:visible'), 0.4);
  await camera.type('Answer briefly. Give prices in dollars.');
  await camera.click(button('Save'), 2);
});

film('onboarding/term', async ({ page, at, button, camera, talk }) => {
  await talk(
    'Which files belong to the site?',
    'The page is index.html, its look is in styles/site.css, and prices.csv holds the prices.',
  );
  await camera.hold(1.2);
  await camera.click(at('#toggle-term'), 1.2, button('Understood'));
  // Waits for the prompt that `setStage` wrote into the shell's start files, so the typing doesn't
  // begin before the shell is ready.
  await camera.click(button('Understood'), 0.6, at('.xterm-rows > div', '$'));
  await camera.click(at('.term-screen .xterm'), 0.2);
  // `git log` has one commit of ours to show, the one `setStage` made with the message "Site".
  for (const line of ['ls', 'cat prices.csv', 'git log --oneline']) {
    await camera.type(line);
    await page.keyboard.press('Enter');
    await camera.hold(1.1);
  }
  await camera.click(at('.term-pos-btn[data-pos="right"]'), 2);
});

// Its own part lasts 0.8 + 0.55 + 1.6 = 2.95 seconds. Six joined pieces of 2 seconds bring it to
// 14.95, within the 10 to 20 that `encode` accepts. The intro films must already exist in the same
// language.
film(
  'onboarding/varnolt',
  async ({ at, camera }) => {
    await camera.hold(0.8, 2500);
    await camera.click(at('.media-top-mark'), 1.6, at('.photo-start'));
  },
  ['docs', 'design', 'arch', 'photo', 'video', 'sound'].map((section) => `intro/${section}`),
);

film('onboarding/settings', async (stage) => {
  const { page, at, camera, label } = stage;
  // Limited to the visible section, because `first()` could otherwise settle on a hidden one.
  const choice = (name: string) => at('.settings-section:visible').getByText(label(name, true)).first();
  await page.waitForTimeout(2500);
  await openSettings(stage);
  await camera.click(at('.settings-tabs [data-tab="connections"]'), 0.3);
  // The tab is shown at once for 0.3 seconds. Its content then gets four seconds to arrive, off
  // the film.
  await camera.hold(2, 4000);
  await camera.click(at('.settings-tabs [data-tab="appearance"]'), 1.2);
  await camera.click(choice('Light'), 1.8);
  await camera.click(choice('Dark'), 1.2);
});

film('onboarding/cabinet', async (stage) => {
  const { page, at, camera, account, home, opened, label, tell } = stage;
  // Takes the last match, for the case that several buttons carry the same name.
  const last = (name: string) => page.getByRole('button', { name: label(name, true) }).last();
  Object.assign(account.people.tester.profile, { name: tell('Anna') });
  account.people.tester.email = 'anna@glina.example';
  await page.waitForTimeout(2500);
  await openSettings(stage, 'Account');
  await camera.click(last('Sign in'), 1.2);
  await camera.click(last('Sign in with the browser'), 0.8);
  // The file is written by the `xdg-open` script from `setStage`, so the address the application
  // wanted to open can be read here.
  await expect.poll(() => readFileSync(opened, 'utf8')).toContain('/login');
  // Without a display the desktop's program doesn't look for a handler.
  const desktop = { PATH: process.env.PATH, HOME: home, DISPLAY: ':none', VARNOLT_HEADLESS: '1' };
  // Runs with the test's own PATH. The workspace's PATH begins with the folder of the recording
  // script, which would write the link to a file and not pass it on. `trim` drops the newline that
  // `echo` added.
  await promisify(execFile)('xdg-open', [account.linkFor(readFileSync(opened, 'utf8').trim(), 'tester')], {
    env: desktop,
  });
  await at('.gate', 'anna@glina.example').waitFor();
  await camera.hold(1.2);
  await camera.click(last('Continue'), 3.5, at('.settings-section:visible', 'credits'));
});
