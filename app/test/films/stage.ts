// A workspace set up for one film: the pottery's project, real agent programs, doubles of every service.
import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished, test } from 'vitest';
import { MEDIA_FOLDERS } from '../../src/shared/media/names.ts';
import { UI_LOCALES, type UiLang } from '../../src/shared/ui-lang.ts';
import { addProject, newChatInProject, offerProject } from '../add-project.ts';
import { startAccountService } from '../doubles/account-service.ts';
import { installRealClaude } from '../doubles/claude-program.ts';
import { startClaudeService } from '../doubles/claude-service.ts';
import { installRealCodex, logInToCodex } from '../doubles/codex-program.ts';
import { startCodexService } from '../doubles/codex-service.ts';
import { DOUBLE_KEY, startMediaService } from '../doubles/media-service.ts';
import { copyApplication, startSpeechDouble } from '../doubles/speech-server.ts';
import { speakInto } from '../spoken-file.ts';
import { tempFolder } from '../temp-folder.ts';
import { startWorkspace } from '../workspace.ts';
import { createCamera, WINDOW } from './camera.ts';
import { PROJECT } from './pottery.ts';
import { inLanguage } from './words.ts';

/**
 * Taken from the locales, so a language added there gets its films without a change here.
 */
const UI_LANGS = Object.keys(UI_LOCALES) as UiLang[];

const CODEX_SAYS =
  'The text is clear. I would add the address of the hall and say that children may try the wheel.';
/**
 * Spoken into the microphone file as it stands, in every language. The transcript is its
 * translation, which `onboarding/voice` compares letter for letter.
 */
export const SPOKEN = 'please tell our customers that we are open on saturday';

/**
 * Files, services and environment are all prepared before the workspace starts, as it is given
 * them at launch. Then the page gets its size, name and key, and is reloaded before the project is
 * added.
 */
async function setStage(name: string, lang: UiLang) {
  const { tell, label } = inLanguage(lang);
  const folder = tempFolder('anna-');
  const [home, data, project] = [
    join(folder, 'home'),
    join(folder, 'data'),
    join(folder, tell('Glina pottery')),
  ];
  for (const each of [home, data, project]) mkdirSync(each);
  const claude = await startClaudeService(tell('The task stays open until you accept the result.'));
  const codex = await startCodexService(tell(CODEX_SAYS));
  // Must come before the account service, which is given its address.
  const media = await startMediaService();
  const account = await startAccountService(media.url);
  // `close` is taken off its object and called alone, so these functions can't rely on `this`.
  for (const { close } of [claude, codex, media, account]) onTestFinished(close);
  installRealClaude(home, claude.url);
  installRealCodex(home, codex.url);
  logInToCodex(data);
  media.pointAt(data);
  // The order of the spreads counts: `media.env` wins over the project's variables, and the
  // language and shell win over both. PATH comes from the spreads and is used below.
  const env: NodeJS.ProcessEnv = {
    ...offerProject(project, JSON.parse(tell(JSON.stringify(PROJECT)))),
    ...media.env,
    LANGUAGE: lang,
    SHELL: '/bin/bash',
  };
  // The identity is passed on the command line, so the commit works on a machine where git has
  // none set. The folder must be a repository by now, since nothing here creates one.
  execFileSync(
    'sh',
    ['-c', 'git add . && git -c user.name=Anna -c user.email=anna@glina.example commit -qm Site'],
    { cwd: project },
  );
  const opened = join(folder, 'opened');
  // Placed in the first folder of PATH, so it is found before any other program of that name. It
  // writes down the address and opens nothing; a later address replaces the earlier one.
  writeFileSync(join(env.PATH?.split(':')[0] ?? '', 'xdg-open'), `#!/bin/sh\necho "$1" > '${opened}'\n`, {
    mode: 0o755,
  });
  // Login and other interactive shells read different files, so both get the prompt, the folder's
  // name and `$`. `onboarding/term` waits for that sign.
  for (const file of ['.bashrc', '.bash_profile']) writeFileSync(join(home, file), "PS1='\\W $ '\n");
  if (name === 'onboarding/cabinet') account.pointAt(data);
  const microphone = join(folder, 'microphone.wav');
  speakInto(microphone, [SPOKEN]);
  const app = tempFolder();
  // The voice film runs from its own copy of the application, into which the speech double is put.
  // The other films share `dist`.
  const dist = name === 'onboarding/voice' ? copyApplication(app) : 'dist';
  if (dist !== 'dist') onTestFinished((await startSpeechDouble(app, data, tell(SPOKEN))).close);
  // The browser hears the recording in place of a microphone, and `%noloop` plays it once, so the
  // sentence isn't repeated.
  const switches = [
    '--use-fake-device-for-media-stream',
    `--use-file-for-fake-audio-capture=${microphone}%noloop`,
  ];
  const workspace = await startWorkspace({ home, data, dist, env, switches });
  const { page } = workspace;
  // The picture has to be taken before the workspace stops. The slash is replaced because the name
  // becomes part of a file name.
  onTestFinished(async ({ task }) => {
    if (task.result?.state === 'fail') await workspace.shot(`film-failed-${name.replace('/', '-')}`);
    await workspace.stop();
  });
  // The camera reckons its pointer in pixels of `WINDOW`, so the page must have exactly this size.
  await page.setViewportSize(WINDOW);
  await page.evaluate(
    ([name, key]) => {
      localStorage.setItem('user:name', name);
      return window.sundrel.saveProviderKey('wavespeed', key);
    },
    [tell('Anna'), DOUBLE_KEY] as const,
  );
  await workspace.reload();
  await addProject(page);
  await newChatInProject(page, 'Claude');

  // A string is looked up as a label of the film's language, while a regular expression is used as
  // given. `first()` means that several matches raise no error, so a loose selector quietly takes
  // the first.
  const at = (selector: string, hasText: string | RegExp = '') =>
    page.locator(selector, { hasText: typeof hasText === 'string' ? label(hasText) : hasText }).first();
  const field = (agent = 'claude') =>
    at(`.agent-col[data-agent="${agent}"] .composer-row:not(.composer-ghost) .input`);
  // Left without `first()`, so that `talk` can count the answers and wait for the next.
  const answers = (agent = 'claude') => page.locator(`.agent-col[data-agent="${agent}"] .answer-foot`);
  return {
    ...{ workspace, page, home, project, opened, claude, media, account, at, field, answers },
    ...{ tell, label },
    camera: createCamera(page, lang),
    button: (name: string) => page.getByRole('button', { name: label(name, true) }).first(),
    /** A question and its answer, off camera. */
    async talk(question: string, answer: string): Promise<void> {
      // The cue is set before the question is sent. With one answer already there, `before` is 1
      // and `nth(1)` is the second, so an old answer can't end the wait.
      claude.cues.set(tell(question), `@@say ${tell(answer)}`);
      const before = await answers().count();
      await field().fill(tell(question));
      await field().press('Enter');
      await answers().nth(before).waitFor();
    },
    /** Opens the chat's studio, and gives its folder. */
    async openStudio(section: string): Promise<string> {
      await at('.media-head-btn').click();
      await page.locator('.plan-window .win-dot').last().click();
      await at(`.sections [data-section="${section}"]`).click();
      const studios = join(project, MEDIA_FOLDERS.studio);
      // Takes the first folder that isn't the shared one, which suits a project with a single
      // studio.
      return join(studios, readdirSync(studios).find((each) => each !== MEDIA_FOLDERS.shared) ?? '');
    },
  };
}

export type Stage = Awaited<ReturnType<typeof setStage>>;

/**
 * One test for each language. The film is saved after `play` has finished, so a failed scene
 * writes no film. `save` also fails the test if the film is shorter than 10 seconds, longer than
 * 20, or not under a million bytes.
 */
export const film = (name: string, play: (stage: Stage) => Promise<void>, joined: readonly string[] = []) =>
  test.each(UI_LANGS)(`${name} in %s`, async (lang) => {
    const stage = await setStage(name, lang);
    await play(stage);
    stage.camera.save(name, joined);
  });
