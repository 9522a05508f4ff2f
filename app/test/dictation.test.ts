// A spoken file is the microphone: from the button to the agent, through both engines.
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { makeMedia } from './clips.ts';
import { startBot } from './doubles/bot.ts';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { DOUBLE_KEY, startMediaService } from './doubles/media-service.ts';
import { createPhone } from './doubles/phone.ts';
import { copyApplication, crash, startSpeechDouble } from './doubles/speech-server.ts';
import { processesWith } from './processes.ts';
import { speakInto } from './spoken-file.ts';
import { tempFolder } from './temp-folder.ts';
import { botSocketIn, openSettings, startWorkspace } from './workspace.ts';

/** What an engine that punctuates hears in an address, a list and three paragraphs, and what the person meant. */
const AS_SAID: readonly (readonly [code: string, heard: readonly string[], written: string])[] = [
  [
    'ru',
    [
      'Открой 127 точка 0 точка 0 точка 1, двоеточие, 8080. Новый абзац.',
      'Проверь, двоеточие, новая строка, дефис, вход, новая строка, дефис, код семь семь два.',
      'Новый абзац. Всё ли работает?',
    ],
    'Открой 127.0.0.1:8080.\n\nПроверь:\n- вход\n- код семь семь два.\n\nВсё ли работает?',
  ],
  [
    'en',
    [
      'Open localhost, port eight zero eight zero.',
      'New paragraph. Check, colon, new line, hyphen, the login',
      'Comma, then the code. New line, hyphen, the logs.',
      'New paragraph. Does it all work, question mark.',
    ],
    'Open localhost, port eight zero eight zero.\n\nCheck:\n- the login, then the code.\n- the logs.\n\nDoes it all work?',
  ],
];

// One long scenario: each step builds on what the former ones left behind, namely the text in the
// field, the stored language, the answers still queued in the speech server and the corrected
// words. Moving a step changes what the later ones find.
test.runIf(realClaudeMayRun())('what a person says reaches the field and the agent', async () => {
  const app = tempFolder();
  const home = tempFolder();
  const data = tempFolder();
  const dist = copyApplication(app);
  const microphone = join(home, 'microphone.wav');
  const claude = await startClaudeService('Готово. All done.');
  onTestFinished(claude.close);
  installRealClaude(home, claude.url);
  const media = await startMediaService();
  onTestFinished(media.close);
  media.pointAt(data);
  // Long enough to be cut short by whoever speaks.
  makeMedia(join(media.folder, '330-1.mp3'), { sound: 'sine=330', seconds: 600 });
  // Runs twice over the same three folders, so the second workspace finds the model and settings
  // that the first one left. Each start registers its own stop, which also covers a test that
  // fails halfway.
  const start = async () => {
    // With `%noloop` the browser plays the file once. Repeated sound would bring further
    // recognitions, and the exact count in `say` would not hold.
    const switches = [
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${microphone}%noloop`,
    ];
    const started = await startWorkspace({
      home,
      data,
      dist,
      switches,
      env: { LANGUAGE: 'en', ...media.env },
    });
    onTestFinished(started.stop);
    return started;
  };
  // The processes are looked up anew on each call, so `expect.poll` can wait for the list to
  // become empty.
  const engines = () => [
    ...processesWith(join(app, 'engines')),
    ...processesWith(join(app, 'dist/asr-engine')),
  ];
  const workspace = await start();
  const { page } = workspace;
  const [mic, input, note] = [
    page.locator('.mic'),
    page.locator('.composer .input'),
    page.locator('.mic-note'),
  ];
  // Splitting at a marker gives one piece more than there are markers: two markers make three
  // pieces, hence the minus one. The output only grows, so callers compare with an earlier count.
  const recognitions = () => workspace.output().split('[voice-timing]').length - 1;
  const setLanguage = (code: string) =>
    page.evaluate((value) => localStorage.setItem('voice:lang', value), code);
  /** Speaks until every phrase has been to an engine. The dictation is still running then. */
  async function say(phrases: readonly string[], meanwhile?: () => Promise<void>): Promise<void> {
    // The file has to be written before the click that opens the microphone, and the count taken
    // before it too, or a quick recognition would already be part of `before`.
    speakInto(microphone, phrases);
    const before = recognitions();
    await mic.click();
    await meanwhile?.();
    // With two recognitions so far and three phrases, this waits for exactly five. A phrase cut in
    // two by the pause detection would make six and fail.
    await expect.poll(recognitions).toBe(before + phrases.length);
  }
  const NUMBERS = ['eight zero eight zero'];

  // English needs no model.
  await say(NUMBERS, async () => {
    await page.waitForFunction(() =>
      [...document.querySelectorAll('.mic-wave i')].some((bar) => bar.getBoundingClientRect().height > 10),
    );
    await workspace.shot('dictation-wave');
  });
  // Nothing is written into the field while the dictation runs, yet Send can already be pressed.
  expect([await input.inputValue(), await page.locator('.send').isEnabled()]).toEqual(['', true]);
  // The click ends the dictation and Enter follows at once, without a wait for the text. The
  // message must therefore hold back until the recognition is through, which the request to the
  // agent proves.
  await mic.click();
  await page.keyboard.press('Enter');
  await page.locator('.answer-foot').waitFor();
  // On a busy machine the sound has holes, so that a word may be misheard.
  expect(JSON.stringify(claude.requests.at(-1)?.messages)).toMatch(/eight zero|zero eight/);

  // This browser has no voices.
  await page.getByRole('button', { name: 'Read aloud' }).click();
  await page.locator('.toast', { hasText: 'speech-dispatcher' }).getByRole('button').click();

  // Russian does: what was said waits in the chip until the model is there.
  await setLanguage('ru');
  // An attempt without a model is counted as a recognition as well, otherwise `say` would never
  // return here.
  await say(NUMBERS);
  await expect.poll(() => note.innerText()).toMatch(/this language yet.*npm run voice/);
  await workspace.shot('dictation-no-engine');
  const server = await startSpeechDouble(app, data);
  onTestFinished(server.close);
  // The answer is queued before the retry is pressed, because the press is what sends the waiting
  // phrase to the server.
  server.answers.push('Привет.');
  await page.locator('.retry-chip').click();
  await expect.poll(() => input.inputValue()).toBe('Привет.');

  // Four answers for three phrases: the second phrase meets a 500, and the last answer is left for
  // the retry of that phrase.
  server.answers.push(
    'открой гитхаб запятая пожалуйста точка',
    (response) => response.writeHead(500).end(),
    'Спроси клод код. Продолжение следует...',
    'про кубернетис',
  );
  // The server answers from its queue, so the spoken words don't matter here, only that they
  // arrive as three separate phrases.
  await say(['the first phrase', 'the second phrase', 'the third phrase']);
  await page.keyboard.press('Enter');
  await expect.poll(() => note.innerText()).toContain('could not be recognised');
  // The dictation is added to the text already there. Spoken punctuation becomes signs, known
  // names get their spelling, and the closing words about a continuation, which nobody said, are
  // dropped.
  const dictated = 'Привет. открой GitHub, пожалуйста. Спроси Claude Code.';
  expect(await input.inputValue()).toBe(dictated);
  await page.locator('.retry-chip').click();
  // The retried phrase was spoken second but lands at the end, behind the third, which was already
  // written.
  await expect.poll(() => input.inputValue()).toBe(`${dictated} про кубернетис`);
  // The note is gone, and there is still only the first answer: the Enter pressed while a phrase
  // had failed sent nothing.
  expect([await note.count(), await page.locator('.answer-foot').count()]).toEqual([0, 1]);

  // The microphone opens while the last answer is being read, and the person pauses where nobody would expect it.
  await page.evaluate((key) => window.sundrel.saveProviderKey('elevenlabs', key), DOUBLE_KEY);
  // Reading aloud now goes through the media service, whose ten-minute sound can't end by itself
  // during the dictation.
  await page.evaluate(() => localStorage.setItem('voice:readEngine', 'eleven'));
  const silence = page.getByRole('button', { name: 'Stop reading' });
  for (const [code, heard, written] of AS_SAID) {
    await setLanguage(code);
    // Dictation adds to what stands in the field, so it must be empty for the comparison with the
    // whole text.
    await input.fill('');
    await page.getByRole('button', { name: 'Read aloud' }).click();
    await silence.waitFor();
    server.answers.push(...heard);
    // One short phrase is spoken for each queued answer, so that every answer is fetched by a
    // phrase of its own.
    await say(heard.map(() => 'one two'));
    // The button to stop reading has vanished, so opening the microphone silenced the voice.
    expect(await silence.count()).toBe(0);
    await mic.click();
    await expect.poll(() => input.inputValue()).toBe(written);
    await workspace.shot(`dictation-as-said-${code}`);
  }
  await setLanguage('ru');

  // The page is busy from the end of the first phrase until after the press on Stop.
  await input.fill('');
  const heard = server.requests.length;
  server.answers.push('Раз.', 'Два.', 'Три.');
  speakInto(microphone, ['one two', 'one two', 'one two']);
  await mic.click();
  await expect.poll(() => server.requests.length).toBeGreaterThan(heard);
  // The loop holds the page's only thread, so no event is handled meanwhile. The other two phrases
  // are spoken during the eight seconds, and the click runs before whatever has piled up. All
  // three must still arrive, in order.
  await mic.evaluate((button: HTMLElement) => {
    const work = (ms: number) => {
      for (const until = performance.now() + ms; performance.now() < until; );
    };
    work(8000);
    button.click();
    work(1000);
  });
  await expect.poll(() => input.inputValue()).toBe('Раз. Два. Три.');

  await input.fill('кубернетис');
  await input.selectText();
  await input.click({ button: 'right', position: { x: 20, y: 10 } });
  // No script sees into the shell's menu: its fifth line fixes the word.
  await page.waitForFunction(() => document.body.lastElementChild?.matches('div:empty:not([class], [id])'));
  for (const key of [...Array(5).fill('ArrowDown'), 'Enter']) await page.keyboard.press(key);
  await page.getByRole('textbox', { name: 'The right spelling' }).fill('Kubernetes');
  await workspace.shot('dictation-fix-word');
  await page.keyboard.press('Enter');
  server.answers.push('и снова кубернетис');
  await say(NUMBERS);
  await mic.click();
  // The first word was corrected in the field itself, the second by the remembered correction when
  // the server again gave the misheard form.
  await expect.poll(() => input.inputValue()).toBe('Kubernetes и снова Kubernetes');
  expect(server.requests.at(-1)?.fields).toMatchObject({
    language: 'ru',
    prompt: expect.stringMatching(/Kubernetes\.$/),
  });

  // The server dies over an English phrase. What was misheard is said again, as a person would.
  await setLanguage('en');
  for (let tries = 0; tries < 5 && (await input.inputValue()) !== 'eight zero eight zero'; tries++) {
    await input.fill('');
    // Replaces the whole queue by a single crash. Without this, a crash left over from an earlier
    // try would add up.
    server.answers.splice(0, Infinity, crash);
    await say(NUMBERS);
    await mic.click();
    await expect.poll(() => input.inputValue()).not.toBe('');
  }
  expect(await input.inputValue()).toBe('eight zero eight zero');
  // An unused crash must not hit the requests further down.
  server.answers.length = 0;

  // The one phrase is repeated ten times, so that sound is still coming when the settings are open
  // and the test is pressed.
  speakInto(microphone, [`${NUMBERS} `.repeat(10)]);
  await openSettings(page, 'voice');
  await page.getByRole('button', { name: 'Test', exact: true }).click();
  await page.waitForFunction(() => (document.querySelector('.mic-meter i')?.clientWidth ?? 0) > 10);
  await workspace.shot('dictation-settings');
  expect(await page.locator('.my-word').innerText()).toMatch(/Kubernetes[\s\S]*кубернетис/);

  const wakeServer = () => page.evaluate(() => window.sundrel.transcribe(new Float32Array(99), 'ru', []));
  // The server crashed above. An almost empty recording is enough to have it running again, so
  // that both engines are alive before the kill.
  await wakeServer();
  expect(engines()).toHaveLength(2);
  // A killed workspace can't clean up after itself, so the engines have to notice its end on their
  // own.
  await workspace.kill9();
  await expect.poll(engines).toEqual([]);

  // With a model the server is started unasked.
  const bot = await startBot(botSocketIn(data));
  onTestFinished(bot.stop);
  const again = await start();
  await expect.poll(again.output).toContain('[whisper-server] прогрет');
  expect(engines()).toHaveLength(1);

  // A phone's speech comes in chunks, and goes to the same server, in the language of the window.
  const phone = createPhone(bot);
  await again.page.evaluate(() => window.sundrel.ovrelSwitchesSet({ remoteEnabled: true }));
  const pairing = await again.page.evaluate(() => window.sundrel.ovrelPairBegin());
  // Until the workspace is connected, the bot answers a phone's calls with `desktop-offline`, and
  // the pairing would fail.
  await expect.poll(bot.isConnected).toBe(true);
  await phone.pair(pairing.ok ? pairing.code : '', '4815');
  await phone.unlock('4815');
  server.answers.push(' Check the tests. ');
  // A sine of 80,000 samples with two bytes each, 160,000 bytes in all. The typed array cuts the
  // fractions off.
  const speech = Buffer.from(new Int16Array(80_000).map((_, at) => 8000 * Math.sin(at / 9)).buffer);
  expect(await phone.upload('', speech, 'dictate')).toEqual({ ok: true, text: 'Check the tests.' });
  expect(server.requests.at(-1)?.fields).toMatchObject({ language: 'en' });
  await again.stop();
  await expect.poll(engines).toEqual([]);
});
