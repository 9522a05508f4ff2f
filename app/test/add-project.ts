import type { Page } from 'playwright-core';

/** Makes the folder that the system's dialog answers (a `zenity` on the PATH) a project, as a person would. */
export async function addProject(page: Page): Promise<void> {
  await page.locator('#new-project').click();
  await page.locator('.proj-ed-folder button').first().click();
  await page.locator('.proj-ed .primary').click();
  await page.locator('.proj').first().waitFor();
}
