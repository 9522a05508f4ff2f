/*
 * Runs the entry channels against a registry kept in a map, with the folder dialog, the projects
 * and the model replaced by small fakes. Calls go straight to the stored handlers with a sender
 * that passes the check. The fakes record the enabled projects and the instructions sent, so a
 * test can also prove that something was not called.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { register } from './entry-channels.ts';

type Event = { sender: object; trusted: boolean };
const own: Event = { sender: {}, trusted: true };

let folder: string;
beforeEach(() => {
  folder = tempFolder();
  // A fresh folder per test keeps a stored choice from reaching the next one.
  vi.stubEnv('VARNOLT_USER_DATA', folder);
});
afterEach(() => void vi.unstubAllEnvs());

function open(answer = 'Rewrite the message below.\n\nA cat in a hat') {
  const handlers = new Map<string, (event: Event, ...args: unknown[]) => unknown>();
  const enabled: (readonly string[])[] = [];
  const asked: string[] = [];
  let picked: string | undefined;
  register<Event>(
    {
      handle: (channel, handler) => handlers.set(channel, handler as never),
      on: () => undefined,
      validateSender: ({ trusted }) => trusted,
    },
    {
      getDocumentsDir: () => '/home/user/Documents',
      pickFolder: async () => picked,
      setProjects: async (paths) => {
        enabled.push(paths as string[]);
        return paths as string[];
      },
      fallbackDir: '/safe',
      // Undefined for other modes makes the channel fall back to the dictation instruction.
      promptInstruction: (mode, text) => (mode === 'prompt' ? `make: ${text}` : undefined),
      runOnce: async (instruction) => {
        asked.push(instruction);
        return { ok: true, text: answer };
      },
    },
  );
  const call = (channel: string, ...args: unknown[]) => handlers.get(channel)?.(own, ...args);
  // The picked path is read when the dialog is called, so a test can change it between two calls.
  return { call, handlers, enabled, asked, pick: (path: string | undefined) => (picked = path) };
}

test('the first open project is the working folder; without one the fallback folder serves', async () => {
  const { call, enabled, handlers } = open();
  expect(await call('projects:set', ['/a', '/b'])).toEqual({ ok: true, projectDir: '/a', extra: ['/b'] });
  expect(await call('projects:set', [])).toEqual({ ok: true, projectDir: '/safe', extra: [] });
  // The refused call never reaches setProjects, which is why two entries remain and not three.
  expect(handlers.get('projects:set')?.({ ...own, trusted: false }, ['/a'])).toMatchObject({ ok: false });
  expect(enabled).toHaveLength(2);
});

test('a cleaned text loses the echo of its instruction only where there was one', async () => {
  const { call, asked } = open();
  // Blank text is answered before the model is asked, so it leaves no trace in the asked list.
  expect(await call('clean:text', '  ')).toMatchObject({ ok: false });
  expect(await call('clean:text', 'cat', 'prompt')).toEqual({ ok: true, text: 'A cat in a hat' });
  // Without a mode the text is cleaned as 'clean', which is no echo mode, so the answer keeps its
  // first line.
  expect(await call('clean:text', 'cat')).toMatchObject({ text: expect.stringContaining('Rewrite') });
  expect(asked).toEqual(['make: cat', expect.stringContaining('"""\ncat\n"""')]);
});

test('the folder for measurements is chosen, kept and given back', async () => {
  const { call, pick } = open();
  // Nothing is picked yet, so this stands for a closed dialog: the current folder comes back,
  // marked as canceled.
  expect(await call('measure:choose')).toEqual({
    ok: true,
    dir: '/home/user/Documents',
    isCustom: false,
    canceled: true,
  });
  pick('/data/figures');
  expect(await call('measure:choose')).toEqual({ ok: true, dir: '/data/figures', isCustom: true });
  expect(call('measure:get')).toMatchObject({ isCustom: true });
  expect(call('measure:reset')).toMatchObject({ dir: '/home/user/Documents', isCustom: false });
});
