export interface SettingsCalls {
  /** Shows the settings, at the page of this agent. */
  openAppSettings(tab: string, agent: string): void;
}
