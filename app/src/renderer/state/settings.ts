/** The tabs that rooms fill, in the order of the side column. The owner's tab follows them. */
export const SETTINGS_TABS = [
  'cabinet',
  'common',
  'memory',
  'voice',
  'appearance',
  'ai',
  'connections',
  'pult',
  'specialists',
  'schedule',
  'feedback',
] as const;

export type SettingsTab = (typeof SETTINGS_TABS)[number];

/** `tokens` stands under the guards, `peopleFeedback` in the service pane; `specialists` above the brain's switches. */
type AdminPane = 'specialists' | 'design' | 'tokens' | 'peopleFeedback' | 'media' | 'releases';
type AgentSection = 'eleven' | 'mcp';
/** `designSystem` is a row of the Appearance card; `mediaKeys` are cards among the keys of the Connections tab. */
type SettingsRows = 'designSystem' | 'mediaKeys';

/** What the open settings window gives to whoever fills a part of it. */
export interface SettingsPlace {
  readonly overlay: HTMLElement;
  /** The one scroll area of all tabs. */
  readonly content: HTMLElement;
  /** Stop here whatever the part left running. */
  onClose(stop: () => void): void;
  /** Runs whenever that tab is shown again. */
  onShow(tab: SettingsTab, refresh: () => void): void;
  /** The agent that the latest opening asked for. It is told once. */
  takeAgent(): string | undefined;
  close(): void;
  /** For whoever loads the page anew: saves the keys that were typed, and answers whether all are stored now. */
  saveTyped(): Promise<boolean> | undefined;
  show(tab: SettingsTab): void;
}

/** Nothing leaves the place empty. A room that loads late answers with a promise. */
export type Built = Node | null | undefined | Promise<Node | null | undefined>;
type Build = (place: SettingsPlace) => Built;
type BuildForAgent = (agent: string, place: SettingsPlace) => Built;

export const settingsTabs = new Map<SettingsTab, Build>();
export const adminPanes = new Map<AdminPane, Build>();
export const agentSections = new Map<AgentSection, BuildForAgent>();
export const settingsRows = new Map<SettingsRows, Build>();

/** A tab is built when it is first shown in an opening. One that no room fills has no button. */
export const addSettingsTab = (id: SettingsTab, build: Build): void => void settingsTabs.set(id, build);

/** Built for the owner alone. */
export const addAdminPane = (key: AdminPane, build: Build): void => void adminPanes.set(key, build);

/** Asked for every agent's page; `mcp` gets the engine, which is `codex` for GPT by subscription. */
export const addAgentSection = (key: AgentSection, build: BuildForAgent): void =>
  void agentSections.set(key, build);

export const addSettingsRows = (key: SettingsRows, build: Build): void => void settingsRows.set(key, build);
