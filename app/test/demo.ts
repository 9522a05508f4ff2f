/*
 * Runs the workspace as a demo, with local doubles for the services it talks to. The doubles start
 * first, and the programs, the data folder or the environment are pointed at them. Then a fresh
 * copy of the application is started as a child process with a home and data folder of its own.
 * The doubles live in this process, so it stays until the child exits and closes them then.
 */
import { spawn } from 'node:child_process';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { startAccountService } from './doubles/account-service.ts';
import { installRealClaude } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { installRealCodex } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import { startMediaService } from './doubles/media-service.ts';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { copyApplication, startSpeechDouble } from './doubles/speech-server.ts';

// Kept between starts, so that chats and windows come back; not in /tmp, which every user of the machine shares.
const folder = process.env.VARNOLT_DEMO ?? resolve('.demo');
const home = join(folder, 'home');
// The mode counts only for folders created here; one left from an earlier start keeps the mode it
// has.
mkdirSync(home, { recursive: true, mode: 0o700 });

const service = await startClaudeService('Привет! Я двойник Claude: настоящая программа, но ответ придуман.');
installRealClaude(home, service.url);
const codexService = await startCodexService(
  'Привет! Я двойник Codex: настоящая программа, но ответ придуман.',
);
installRealCodex(home, codexService.url);
// A thread of Codex goes on only for the account that began it.
const codexHome = join(folder, 'data', 'codex-home-codex');
mkdirSync(codexHome, { recursive: true });
// The same id is written at each start, so threads kept from the last run still belong to the
// account that is signed in.
writeFileSync(join(codexHome, 'auth.json'), JSON.stringify({ tokens: { account_id: 'demo' } }));
const providerService = await startProviderService('Привет! Я двойник модели по ключу: ответ придуман.');
providerService.pointAt(join(folder, 'data'));
const mediaService = await startMediaService();
mediaService.pointAt(join(folder, 'data'));
mediaService.trustHere();
const accountService = await startAccountService(mediaService.url);
accountService.pointAt(join(folder, 'data'));
const application = join(folder, 'application');
// The folder outlives a start, so the old copy has to go before the new one is made; `force` lets
// the first start pass, when there is none.
rmSync(application, { recursive: true, force: true });
const dist = copyApplication(application);
// English is left to the fallback engine, which really listens.
const speech = await startSpeechDouble(application, join(folder, 'data'), (response, { fields }) =>
  fields.language === 'en'
    ? response.writeHead(503).end()
    : response.end(JSON.stringify({ text: 'Это двойник речи запятая он всегда слышит гитхаб точка' })),
);
console.log(`For a model by key or a media provider, paste this key in the settings: ${DOUBLE_KEY}`);
console.log(
  'Marks in a message choose the answer: @@think  @@slow  @@long 20  @@cut  @@fail 500  @@tool {"name":"Read","input":{"file_path":"/etc/hostname"}}',
);

console.log(
  "In a project's chat with Claude, open the studio with /студия and send @@house for a furnished house.",
);

// The demo's sign-in must not take the links from the person's own copy.
const ownDesktop = { HOME: home, XDG_CONFIG_HOME: undefined, XDG_DATA_HOME: undefined };
/**
 * Later entries win: the person's environment may override `VARNOLT_OWNER`, but not the home, the
 * data folder or what the media double sets. The two XDG names are `undefined`, which `spawn`
 * leaves out, so the child doesn't inherit the person's values.
 */
const env = {
  VARNOLT_OWNER: '1',
  ...process.env,
  ...mediaService.env,
  ...ownDesktop,
  VARNOLT_USER_DATA: join(folder, 'data'),
};
const child = spawn(process.execPath, [join(dist, 'main.mjs')], {
  stdio: 'inherit',
  env,
});
// A listener replaces Node's default of ending at once. The signal is only handed on, and this
// process ends when the child has, through the handler below.
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => child.kill(signal));
child.on('exit', () => {
  service.close();
  codexService.close();
  providerService.close();
  mediaService.close();
  accountService.close();
  speech.close();
  process.exit(0);
});
