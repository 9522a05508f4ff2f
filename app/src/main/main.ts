import { sysUiLang } from '../shared/ui-lang.ts';
import { setUiLang } from './core/i18n.ts';
import type { Shell } from './shell/index.ts';
import { runSteps, type Step } from './steps.ts';
import { wireAccess } from './wiring/access.ts';
import { wireAccount } from './wiring/account.ts';
import { wireBrain } from './wiring/brain.ts';
import { wireChats } from './wiring/chats.ts';
import { wireConnections } from './wiring/connections.ts';
import { wireControl } from './wiring/control.ts';
import { wireDesign } from './wiring/design.ts';
import { wireDesk } from './wiring/desk.ts';
import { wireEngines } from './wiring/engines.ts';
import { wireErrorNet } from './wiring/error-net.ts';
import { wireFiles } from './wiring/files.ts';
import { wireGit } from './wiring/git.ts';
import { wireMcp } from './wiring/mcp.ts';
import { wireMedia } from './wiring/media.ts';
import { wireMemory } from './wiring/memory.ts';
import { wireOutbox } from './wiring/outbox.ts';
import { wireProjectEvidence } from './wiring/project-evidence.ts';
import { wireProviders } from './wiring/providers.ts';
import { wireRemote } from './wiring/remote.ts';
import { wireSettings } from './wiring/settings.ts';
import { wireStudio } from './wiring/studio.ts';
import { wireTasks } from './wiring/tasks.ts';
import { wireTerminal } from './wiring/terminal.ts';
import { wireUpdates } from './wiring/updates.ts';
import { wireVideo } from './wiring/video.ts';
import { wireVoice } from './wiring/voice.ts';
import { wireWindow } from './wiring/window.ts';
import { createWorkspace } from './wiring/workspace.ts';

export function run(shell: Shell): void {
  const workspace = createWorkspace(shell);
  // The areas, each after those that it is handed.
  const settings = wireSettings(workspace);
  const account = wireAccount(workspace);
  const files = wireFiles(workspace, account);
  const git = wireGit(workspace);
  const terminal = wireTerminal(workspace);
  const projectEvidence = wireProjectEvidence(workspace);
  wireAccess(workspace);
  const control = wireControl(workspace);
  const desk = wireDesk(workspace);
  const chats = wireChats(workspace, desk);
  const brain = wireBrain(workspace, account);
  const tasks = wireTasks(workspace, brain);
  const tools = wireMcp(workspace);
  const design = wireDesign(workspace, account);
  const engines = wireEngines(workspace, tasks, design, tools);
  chats.connect(engines);
  const providers = wireProviders(workspace, tasks, brain, tools);
  providers.connect({ design });
  const memory = wireMemory(workspace, providers);
  const media = wireMedia(workspace, desk, account, providers);
  const video = wireVideo(workspace, desk);
  const voice = wireVoice(workspace);
  const remote = wireRemote(workspace, engines, files.getProjectPaths, voice.speech);
  const outbox = wireOutbox(workspace, engines, remote);
  const studio = wireStudio(workspace, desk);
  const connections = wireConnections(workspace, engines);
  const updates = wireUpdates(workspace);
  const window = wireWindow(workspace, engines, providers, memory);
  wireErrorNet(workspace, engines, providers);

  const { claude, codex } = engines;
  const onWake = [claude.rearmIdleWatchdogs, codex.rearmIdleWatchdogs, connections.keepLoginFresh];
  const start: Step[] = [
    // Until the page tells the person's own.
    { name: 'language', run: () => setUiLang(sysUiLang(shell.app.getPreferredSystemLanguages()[0] ?? '')) },
    { name: 'unfinished writes', run: files.clearUnfinishedWrites },
    { name: 'dock icon', run: window.setDockIcon },
    { name: 'menu', run: settings.installMenu },
    { name: 'secrets', run: settings.migrateSecrets },
    { name: 'github token', run: git.migratePlainToken },
    // Before anything reads a protection setting.
    { name: 'seal', run: control.verifySeal },
    // What a crash left in the clear: tool servers' keys and a login.
    { name: 'codex servers', run: engines.withdrawCodexServers },
    { name: 'claude servers', run: tools.sweepSecrets },
    { name: 'claude login', run: engines.removeCredsFile },
    { name: 'ready skills', run: engines.renewReadySkills },
    // Before the queue: an answer that it finds after a crash must meet its task.
    { name: 'telegram bridge', run: remote.start },
    // Before the window asks for its chats: a waiting message may be all there is of one.
    { name: 'queue', run: outbox.load },
    { name: 'telegram holds', run: remote.tellRestartHolds },
    { name: 'main window', run: window.open },
    { name: 'updates', run: updates.start },
    { name: 'account', run: account.checkSoon },
    { name: 'paid results', run: media.bringPaidHome },
    { name: 'cut-off copies', run: () => void desk.copyOn() },
    { name: 'room', run: () => void media.keepRoom() },
    { name: 'stale copies', run: projectEvidence.sweepStaleCopies },
    { name: 'wake', run: () => settings.watchWake(...onWake) },
    { name: 'speech engine', run: voice.warm },
    // Last: a press on the Dock's icon during the start must not open a second window.
    { name: 'dock', run: window.reopenOnRequest },
  ];
  const quit: Step[] = [
    { name: 'room', run: media.giveUpRoom },
    { name: 'queue', run: outbox.close },
    { name: 'last edits', run: window.saveLastEdits },
    { name: 'kept storage', run: window.saveKeptStorage },
    { name: 'window place', run: window.keepPlace },
    { name: 'updates', run: updates.stop },
    { name: 'installer', run: connections.stopInstall },
    { name: 'logins', run: connections.cancelLogins },
    { name: 'killClaude', run: claude.killClaude },
    { name: 'killAppServer', run: codex.killAppServer },
    { name: 'providers', run: providers.abortAll },
    { name: 'video', run: video.stopRuns },
    { name: 'media', run: media.stopRuns },
    { name: 'fallback speech engine', run: voice.killAsrEngine },
    { name: 'tool servers', run: tools.closeServers },
    { name: 'claude servers', run: tools.removeSecrets },
    { name: 'computer control', run: tools.closeComputer },
    { name: 'publishing', run: studio.stopPublishing },
    { name: 'terminal', run: terminal.killAll },
    { name: 'speech server', run: voice.killServer },
    { name: 'file changes', run: control.endFileChanges },
    { name: 'drafts', run: chats.flushDrafts },
    { name: 'watchers', run: files.stopWatchers },
  ];
  // The engines' last answers are in their chats by then.
  const last: Step[] = [
    { name: 'waiting writes', run: files.writeWaiting },
    // The page may have handed over its last edits only a moment ago.
    { name: 'kept last edits', run: window.saveKeptStorage },
    { name: 'chats', run: chats.saveIndexes },
  ];
  // Elsewhere the closing window asks; a quit with an open one is the end of the session, which waits for nobody.
  runSteps(workspace, { start, quit, last }, process.platform === 'darwin' ? desk.saved : undefined);
}
