// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { startTermSession } from './term-screen.ts';

const written = vi.hoisted((): string[] => []);
vi.mock('@xterm/xterm', () => ({
  Terminal: class {
    loadAddon() {}
    open() {}
    onData = () => ({ dispose() {} });
    onResize() {}
    attachCustomKeyEventHandler() {}
    write(text: string) {
      written.push(text);
    }
  },
}));

test('a prompt that comes before the number of its shell is shown, and no other shell’s', async () => {
  let hear = (_batch: object): void => undefined;
  const sundrel = {
    onTermExit: () => () => undefined,
    onTermData(listener: typeof hear) {
      hear = listener;
      return () => undefined;
    },
    async termCreate() {
      await null;
      hear({ id: 1, data: 'old$ ' });
      hear({ id: 2, data: 'new$ ' });
      return { ok: true, id: 2, cwd: '/' };
    },
  };
  Object.assign(window, { sundrel });
  await startTermSession(document.body, document.createElement('textarea'), () => undefined);
  // The listener awaits the shell's id before it writes, so the text may come after the session
  // has started.
  await expect.poll(() => written).toEqual(['new$ ']);
});
