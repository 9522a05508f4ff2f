import { BARE_NO, invoke } from './contract.ts';

export interface OwnServerConfig {
  readonly host: string;
  readonly user: string;
  readonly port: number;
  /** The site's folder on the server. */
  readonly dir: string;
  /** The site's address, or the empty text. */
  readonly url: string;
}

/** As the person typed it. */
export type OwnServerFields = Readonly<Record<keyof OwnServerConfig, string>>;

export type OwnServerReason =
  | 'fields'
  | 'keygen'
  | 'key'
  | 'hostkey'
  | 'host'
  | 'reach'
  | 'dir'
  | 'other'
  | 'none'
  | 'projectOff'
  | 'gone'
  | 'big';

export type OwnAnswer<Done = unknown> =
  ({ readonly ok: true } & Done) | { readonly ok: false; readonly error?: OwnServerReason };

export const ownServerBridge = {
  ownServerStatus: invoke<[], OwnAnswer<{ cfg: OwnServerConfig | null; pub: string }>>('own:status', BARE_NO),
  /** This computer's public key. The pair is made when there is none. */
  ownServerKey: invoke<[], OwnAnswer<{ pub: string }>>('own:key', BARE_NO),
  /** The record stays stored even when the login that checks it fails. */
  ownServerSave: invoke<[fields: OwnServerFields], OwnAnswer>('own:save', BARE_NO),
  ownServerForget: invoke<[], OwnAnswer>('own:forget', BARE_NO),
  ownServerPublish: invoke<[studio: string, page: string], OwnAnswer<{ count: number; url: string }>>(
    'own:publish',
    BARE_NO,
  ),
  ownServerOpenSite: invoke<[], OwnAnswer>('own:open-site', BARE_NO),
};
