/*
 * Starts the program on fresh folders with a chosen locale environment and checks which language
 * its window speaks, both in the drawn text and in the strings.json that the page fetches. One
 * test begins in Russian and changes the language twice through the settings; the other
 * double-clicks the choices of the first-run screen.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { tempFolder } from './temp-folder.ts';
import { openSettings, startWorkspace } from './workspace.ts';

test("the window speaks the system's language until the person chooses another", async () => {
  const folder = tempFolder();
  const workspace = await startWorkspace({
    home: join(folder, 'home'),
    data: join(folder, 'data'),
    env: { LANGUAGE: '', LC_ALL: '', LC_MESSAGES: '', LANG: 'ru_RU.UTF-8' },
  });
  onTestFinished(() => workspace.stop());
  const { page } = workspace;
  // Nobody has chosen a language yet, so this title follows LANG, which is ru_RU.UTF-8.
  expect(await page.locator('.drawer-title').first().innerText()).toBe('Проекты');

  const servedLanguage = () => page.evaluate(async () => (await (await fetch('strings.json')).json()).lang);
  const title = page.locator('.settings-title');
  await openSettings(page, 'common');
  await title.getByText('Общие').waitFor();
  expect(await servedLanguage()).toBe('ru');
  // The window loads anew, and the settings come back by themselves.
  for (const [list, name, lang, shown] of [
    ['Язык интерфейса', 'Հայերեն', 'hy', 'Ընդհանուր'],
    ['Միջերեսի լեզու', 'English', 'en', 'General'],
  ] as const) {
    // The list is found by its label in the language shown before the change, so the rows depend
    // on their order: Armenian is picked under the Russian label, English under the Armenian one.
    await page.getByRole('button', { name: list }).click();
    await page.getByRole('menuitemradio', { name }).click();
    // The new title shows that the window has loaded again; asked sooner, strings.json could still
    // be that of the old language.
    await title.getByText(shown).waitFor();
    expect(await servedLanguage()).toBe(lang);
  }
});

test('a double click on a language leaves the window alive', async () => {
  const folder = tempFolder();
  const workspace = await startWorkspace({
    home: join(folder, 'home'),
    data: join(folder, 'data'),
    env: { LANGUAGE: 'en' },
    firstRun: true,
  });
  onTestFinished(() => workspace.stop());
  const { page } = workspace;
  await page.getByRole('button', { name: 'Skip' }).click();
  for (const [name, title] of [
    ['Русский', 'Выберите язык'],
    ['English', 'Choose your language'],
    ['Русский', 'Выберите язык'],
  ] as const) {
    // Neighbouring rows differ in language, so each heading waited for is one that the row before
    // did not leave on the screen.
    await page.locator('.setup-choice', { hasText: name }).dblclick();
    await page.getByRole('heading', { name: title }).waitFor();
  }
});
