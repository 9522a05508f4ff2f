// What a player has: the person's window, files, microphone, disk and bad luck, and the desk of the agents' model.
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statfsSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as after } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { improved } from '../demo/mind.ts';
import { startBot } from '../doubles/bot.ts';
import { installRealClaude } from '../doubles/claude-program.ts';
import { startClaudeService } from '../doubles/claude-service.ts';
import { installRealCodex, logInToCodex } from '../doubles/codex-program.ts';
import { startCodexService } from '../doubles/codex-service.ts';
import { DOUBLE_KEY, startMediaService } from '../doubles/media-service.ts';
import { createPhone } from '../doubles/phone.ts';
import { startProviderService } from '../doubles/provider-service.ts';
import { copyApplication, startSpeechDouble } from '../doubles/speech-server.ts';
import { startSshServer } from '../doubles/ssh-server.ts';
import { addServices } from '../loopback-service.ts';
import { ownDisk } from '../own-disk.ts';
import { speakInto } from '../spoken-file.ts';
import { botSocketIn, startWorkspace, type Workspace } from '../workspace.ts';
import { createDesk, type Turn } from './desk.ts';

const { HOUR_SIZE = '1440x900', HOUR_LANG = 'en', HOUR_DISK = '' } = process.env;
const STEP_MS = 20_000;
const OUTLINE_LENGTH = 12_000;

/** Stands for the system's file dialog: it asks, and waits until the player has chosen. */
const DIALOG = (folder: string) => `#!/bin/sh
printf '%s\\n' "$*" > '${folder}/dialog-open'
while [ ! -e '${folder}/choice' ]; do sleep 0.2; done
rm -f '${folder}/dialog-open'
mv '${folder}/choice' '${folder}/chosen'
[ -s '${folder}/chosen' ] && cat '${folder}/chosen'
`;

/** The process and all that it has started. */
function familyOf(pid: number): number[] {
  const parents = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((name) => {
      try {
        const [, parent = ''] =
          /^\d+ \(.*\) \S (\d+)/s.exec(readFileSync(`/proc/${name}/stat`, 'utf8')) ?? [];
        return [[Number(name), Number(parent)] as const];
      } catch {
        return [];
      }
    });
  const family = [pid];
  for (const member of family)
    family.push(...parents.flatMap(([child, parent]) => (parent === member ? [child] : [])));
  return family;
}

/** Whether the process was still there: a short one may end meanwhile. */
function signal(pid: number, name: 'SIGSTOP' | 'SIGCONT'): boolean {
  try {
    return process.kill(pid, name);
  } catch {
    return false;
  }
}

export async function createHands(folder: string, log: string) {
  const disk = join(folder, 'disk');
  const [home, data, temp, tools] = ['home', 'data', 'tmp', 'tools'].map((name) => join(disk, name)) as [
    ...[string, string, string, string],
  ];
  const small = HOUR_DISK ? ownDisk(disk, HOUR_DISK) : undefined;
  for (const each of [home, data, temp, tools]) mkdirSync(each, { recursive: true });
  for (const name of ['choice', 'dialog-open']) rmSync(join(folder, name), { force: true });
  writeFileSync(join(tools, 'zenity'), DIALOG(folder), { mode: 0o755 });
  writeFileSync(join(tools, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${folder}/opened'\n`, { mode: 0o755 });
  writeFileSync(join(home, '.gitconfig'), '[user]\n\tname = Me\n\temail = me@home.example\n');

  const [claude, codex, keyed, media] = await Promise.all([
    startClaudeService('A short chat'),
    startCodexService('A short chat'),
    startProviderService('A short chat'),
    startMediaService(),
  ]);
  keyed.seat.errand = improved;
  codex.hurry();
  const desk = createDesk(log);
  const desks = await Promise.all([
    desk.stand('claude', claude),
    desk.stand('codex', codex),
    desk.stand('deepseek', { url: keyed.hosts.deepseekHost ?? '', seat: keyed.seat }),
  ]);
  installRealClaude(home, desks[0].url);
  installRealCodex(home, desks[1].url);
  logInToCodex(data);
  keyed.pointAt(data);
  media.pointAt(data);
  addServices(data, { deepseekHost: desks[2].url });

  const application = join(folder, 'application');
  rmSync(application, { recursive: true, force: true });
  const dist = copyApplication(application);
  const speech = await startSpeechDouble(application, data, '');
  const microphone = join(folder, 'microphone.wav');
  speakInto(microphone, ['nothing yet']);
  const bot = await startBot(botSocketIn(data));
  const clock = join(folder, 'clock');
  writeFileSync(clock, '0');

  let workspace: Workspace;
  let pictures = 0;
  const seen = new Map<string, number>();

  const hands = {
    ...{ folder, disk, home, data, desk, media, speech, bot, phone: createPhone(bot) },
    /** For whatever a later step needs. */
    keep: {} as Record<string, unknown>,
    get ws() {
      return workspace;
    },
    get page() {
      return workspace.page;
    },
    get pages() {
      return workspace.page.context().pages();
    },
    wait: (seconds: number) => after(seconds * 1000),

    /** Starts the workspace, the first time and after each end. */
    async open(): Promise<string> {
      workspace = await startWorkspace({
        ...{ home, data, dist },
        env: {
          ...media.env,
          PATH: `${tools}:${process.env.PATH}`,
          ...{ TMPDIR: temp, LANGUAGE: HOUR_LANG, LANG: `${HOUR_LANG}.UTF-8`, SHELL: '/bin/bash' },
          // This machine has no other locale, and without one the terminal shows no Cyrillic.
          LC_ALL: 'C.UTF-8',
          ...{ HOUR_CLOCK: clock, NODE_OPTIONS: `--require=${resolve('app/test/hour/clock.cjs')}` },
        },
        switches: [
          '--use-fake-device-for-media-stream',
          `--use-file-for-fake-audio-capture=${microphone}%noloop`,
        ],
      });
      const [width = 1440, height = 900] = HOUR_SIZE.split('x').map(Number);
      workspace.page.context().setDefaultTimeout(STEP_MS);
      await workspace.page.setViewportSize({ width, height });
      return 'open';
    },
    quit: () => workspace.stop(),
    kill9: () => workspace.kill9(),

    /** A picture of every window, and in words what stands there. With a selector only that part, whole. */
    async see(selector = ''): Promise<string> {
      const told: string[] = [];
      for (const each of workspace.page.context().pages()) {
        if (each.isClosed()) continue;
        pictures += 1;
        const path = join(folder, `${pictures}.png`);
        const shot = await each.screenshot({ path, timeout: STEP_MS }).then(
          () => path,
          () => 'no picture',
        );
        const outline = await outlineOf(each, selector);
        told.push(`== ${each.url().slice(-60)} ${shot}\n${outline}`);
      }
      const asking = join(folder, 'dialog-open');
      if (existsSync(asking))
        told.push(`== THE SYSTEM'S FILE DIALOG IS OPEN: ${readFileSync(asking, 'utf8')}`);
      return told.join('\n');
    },

    /** Answers the system's file dialog, also before it opens; without a path it is cancelled. */
    choose(...paths: string[]): void {
      // It reads the list of several as the system's dialog writes it.
      writeFileSync(join(folder, 'choice'), paths.join('\n'));
    },

    /** What the microphone picks up once it is on: with each phrase the words that the speech engine hears in it. */
    dictate(...phrases: string[]): void {
      speakInto(
        microphone,
        phrases.map((phrase) =>
          phrase
            .split(/\s+/)
            .map(() => 'one')
            .join(' '),
        ),
      );
      speech.answers.splice(0, Number.POSITIVE_INFINITY, ...phrases);
    },

    /** The next request that a model has to answer, and in words what it was told since its last move. */
    async turn(seconds = 60): Promise<Turn | undefined> {
      for (let left = seconds * 5; left > 0 && desk.waiting.length === 0; left -= 1) await after(200);
      return desk.waiting[0];
    },
    /** The same in words. */
    async told(seconds = 60): Promise<string> {
      const turn = await hands.turn(seconds);
      if (!turn) return 'No request';
      const { engine, conversation, tools, body } = turn;
      writeFileSync(join(folder, 'request.json'), JSON.stringify(body, null, 1));
      const last = conversation.findLastIndex(({ from }) => from === 'model');
      const key = `${engine} ${conversation[0]?.text.slice(0, 200)}`;
      const names =
        seen.get(key) === tools.length ? '' : `\nTOOLS: ${tools.map(({ name }) => name).join(' ')}`;
      seen.set(key, tools.length);
      const news = conversation.slice(last + 1).map(({ from, text }) => `[${from}] ${text.slice(0, 6000)}`);
      return `${engine} (whole request: ${join(folder, 'request.json')})${names}\n${news.join('\n')}`;
    },
    say: async (text: string) => (await hands.turn())?.say(text),
    call: async (name: string, input: object | string, say?: string) =>
      (await hands.turn())?.call(name, input, say),

    /** The lid is closed for so many seconds: more than ten, or nothing takes it for a sleep. */
    async sleep(seconds = 15): Promise<void> {
      const family = familyOf(workspace.pid).filter((pid) => signal(pid, 'SIGSTOP'));
      desk.drop();
      await after(seconds * 1000);
      writeFileSync(clock, String(Number(readFileSync(clock, 'utf8')) + seconds * 1000));
      for (const pid of family.reverse()) signal(pid, 'SIGCONT');
    },

    /** Leaves so many megabytes on the disk; without a number it has its room again. */
    fill(megabytes?: number): string {
      if (!small) throw new Error('Start the hour with --disk 3G');
      if (megabytes === undefined) small.makeRoom();
      else small.fill(megabytes);
      const { bavail, bsize } = statfsSync(disk);
      return `${Math.floor((bavail * bsize) / 2 ** 20)} MB free`;
    },

    /** A server to publish to: what the person types, and `authorize` for the key that the workspace shows. */
    server: once(startSshServer),
  };

  await hands.open();
  for (const provider of ['deepseek', 'wavespeed'])
    await hands.page.evaluate((to) => window.sundrel.saveProviderKey(to.provider, to.key), {
      provider,
      key: DOUBLE_KEY,
    });
  await hands.ws.reload();

  return {
    hands,
    async close(): Promise<void> {
      await workspace.stop().catch(() => undefined);
      for (const service of [claude, codex, keyed, media, speech, ...desks]) service.close();
      await bot.stop();
      small?.remove();
    },
  };
}

async function outlineOf(page: Page, selector: string): Promise<string> {
  const outline = await page
    .locator(selector || 'body')
    .first()
    .ariaSnapshot({ timeout: STEP_MS })
    .catch((error) => `no outline: ${error.message.split('\n')[0]}`);
  return selector || outline.length < OUTLINE_LENGTH
    ? outline
    : `${outline.slice(0, OUTLINE_LENGTH)}\n... (name a selector for the rest)`;
}

function once<Result>(make: () => Promise<Result>): () => Promise<Result> {
  let made: Promise<Result> | undefined;
  return () => {
    made ??= make();
    return made;
  };
}
