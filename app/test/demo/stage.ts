// Sets the demo up in one folder: a home, a data folder, the sample project and a double of every service.
import { mkdirSync, rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Tongue } from '../day/projects.ts';
import { startAccountService } from '../doubles/account-service.ts';
import { installRealClaude } from '../doubles/claude-program.ts';
import { startClaudeService } from '../doubles/claude-service.ts';
import { installRealCodex, logInToCodex } from '../doubles/codex-program.ts';
import { startCodexService } from '../doubles/codex-service.ts';
import { startMediaService } from '../doubles/media-service.ts';
import { startProviderService } from '../doubles/provider-service.ts';
import { copyApplication, startSpeechDouble } from '../doubles/speech-server.ts';
import { prepareFirstVisit } from './first-visit.ts';
import { whatICanDo } from './guide.ts';
import { demoMind, improved } from './mind.ts';
import { layOutProject } from './sample.ts';

/**
 * Builds the folder tree, starts the doubles, and returns what a caller needs to launch the
 * workspace against them: the copied build, the environment and a `close` for the six services.
 * The home and the project come first, then the doubles, whose addresses are written into the home
 * and the data folder before the environment is handed out. This sentence is what the speech
 * double answers for languages other than English.
 */
const HEARD = 'Это двойник речи запятая он всегда слышит гитхаб точка';

export async function setUpDemo(folder: string, tongue: Tongue) {
  const [home, data, application] = [join(folder, 'home'), join(folder, 'data'), join(folder, 'application')];
  const project = join(home, 'glina-pottery');
  mkdirSync(home, { recursive: true, mode: 0o700 });
  // Node leaves variables that are `undefined` out of a child's environment. Spread over
  // `process.env`, they therefore remove an inherited XDG_CONFIG_HOME and its like, and programs
  // fall back to folders under the new HOME.
  const ownHome = {
    HOME: home,
    ...Object.fromEntries(
      ['CONFIG', 'DATA', 'CACHE', 'STATE'].map((kind) => [`XDG_${kind}_HOME`, undefined]),
    ),
    // The screen's key is looked for in the home.
    XAUTHORITY: process.env.XAUTHORITY ?? join(homedir(), '.Xauthority'),
  };
  layOutProject(project, { PATH: process.env.PATH, ...ownHome });

  const usual = whatICanDo(tongue);
  const [claude, codex, keyed, media] = await Promise.all([
    startClaudeService(usual),
    startCodexService(usual),
    startProviderService(usual),
    startMediaService(),
  ]);
  // Waits for the four above, because it needs the media double's address.
  const account = await startAccountService(media.url);
  for (const { seat } of [claude, codex, keyed]) seat.mind = demoMind(project);
  keyed.seat.errand = improved;
  // A real service ends its response with the answer.
  codex.hurry();
  installRealClaude(home, claude.url);
  installRealCodex(home, codex.url);
  logInToCodex(data, 'demo');
  for (const { pointAt } of [keyed, media, account]) pointAt(data);
  media.trustHere();

  // The application is copied afresh at each start, while the home and the data folder keep what
  // earlier runs left in them.
  rmSync(application, { recursive: true, force: true });
  const dist = copyApplication(application);
  prepareFirstVisit(dist, project);
  // English is left to the fallback engine, which really listens.
  const speech = await startSpeechDouble(application, data, (response, { fields }) =>
    fields.language === 'en' ? response.writeHead(503).end() : response.end(JSON.stringify({ text: HEARD })),
  );

  // Later spreads win: `ownHome` overrides the same names in `media.env`, and the data folder
  // comes last.
  return {
    dist,
    env: { VARNOLT_OWNER: '1', ...media.env, ...ownHome, VARNOLT_USER_DATA: data },
    close(): void {
      for (const service of [claude, codex, keyed, media, account, speech]) service.close();
    },
  };
}
