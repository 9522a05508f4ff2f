import type { ChromiumWindow } from './window.ts';

/** A larger picture would hold up the browser's pipe, or break it. */
const MAX_IMAGE_BYTES = 32 * 2 ** 20;

const READ_IMAGE = `(async () => {
  const item = (await navigator.clipboard.read()).find(({ types }) => types.includes('image/png'));
  const picture = await item?.getType('image/png');
  if (!picture || picture.size > ${MAX_IMAGE_BYTES}) return '';
  const reader = new FileReader();
  await new Promise((resolve) => { reader.onloadend = resolve; reader.readAsDataURL(picture); });
  return reader.result.slice(reader.result.indexOf(',') + 1);
})()`;

/** The browser opens its clipboard only to a page, and only to the one that has the focus. */
export function createClipboard(windows: () => ChromiumWindow[]) {
  const page = () => (windows().find((open) => open.isFocused()) ?? windows()[0])?.webContents;
  return {
    async writeText(text: string): Promise<void> {
      await page()?.evaluate(`navigator.clipboard.writeText(${JSON.stringify(text)})`);
    },
    async readImage(): Promise<Buffer | undefined> {
      const base64 = (await page()?.evaluate(READ_IMAGE)) as string | undefined;
      return base64 ? Buffer.from(base64, 'base64') : undefined;
    },
  };
}
