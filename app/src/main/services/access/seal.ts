/** The seal over the protection settings: it tells a file that was changed behind the workspace's back. */
export interface Seal {
  readonly intact: (file: string) => boolean;
  readonly stamp: (file: string) => void;
}
