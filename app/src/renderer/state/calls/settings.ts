export interface SettingsOptions {
  readonly tab?: string;
  /** Whose page the AI tab shows first, and whose row the connections bring into sight. */
  readonly agent?: string;
}

export interface SettingsCalls {
  /** The event's current target gets the focus back; without one, the account menu's line. */
  openAppSettings(event?: Pick<Event, 'currentTarget'> | null, options?: SettingsOptions): void;
}
