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
  /** This computer's disk is full. */
  | 'disk'
  | 'key'
  | 'hostkey'
  | 'host'
  | 'reach'
  | 'dir'
  /** The server's disk is. */
  | 'full'
  | 'other'
  | 'none'
  | 'projectOff'
  | 'gone'
  | 'big'
  | 'taken'
  | 'beside';

export type OwnAnswer<Done = unknown> =
  | ({ readonly ok: true } & Done)
  /** `taken`: files of that studio, or a start page from elsewhere, would be replaced. Nothing was sent. */
  | {
      readonly ok: false;
      readonly error?: OwnServerReason;
      readonly studio?: string | undefined;
      /** `taken`, `beside`: the page that the site would begin with from then on, if that changes. */
      readonly start?: string;
      /** `taken`: where this site is online, when it would now go into the folder of that studio's. */
      readonly before?: string;
      /** `beside`: these files would go online for the first time, and nothing leads to them but the choice of `start`. */
      readonly pages?: readonly string[];
    };

export interface PublishedSite {
  readonly count: number;
  /** Where the person sees what was published, or the empty text. */
  readonly url: string;
  /** The page's name there, when the site starts with another one. */
  readonly page: string;
  /** The page that the site begins with, when that is another one than was in view, or a new one. */
  readonly start: string;
  /** Pages that are online still, though the studio no longer has them. */
  readonly left: readonly string[];
  /** Files that its pages show and that lie elsewhere. */
  readonly missing: readonly string[];
}

export interface OwnServerStatus {
  readonly cfg: OwnServerConfig | null;
  /** The public key, or the empty text. */
  readonly pub: string;
  /** The studios whose last publishing did not come to its end. */
  readonly unfinished: readonly string[];
  /** The page with which each studio's site begins there; the empty text for the start page. None without an address. */
  readonly online: Readonly<Record<string, { readonly page: string; readonly url: string }>>;
}

export const ownServerBridge = {
  ownServerStatus: invoke<[], OwnAnswer<OwnServerStatus>>('own:status', BARE_NO),
  /** This computer's public key. The pair is made when there is none. */
  ownServerKey: invoke<[], OwnAnswer<{ pub: string }>>('own:key', BARE_NO),
  /** The record stays stored even when the login that checks it fails. */
  ownServerSave: invoke<[fields: OwnServerFields], OwnAnswer>('own:save', BARE_NO),
  ownServerForget: invoke<[], OwnAnswer>('own:forget', BARE_NO),
  /** `mayTakeAlong`: the files that the person has agreed to after the answer `beside`. */
  ownServerPublish: invoke<
    [studio: string, page: string, mayTakeAlong: readonly string[], mayReplace: boolean],
    OwnAnswer<PublishedSite>
  >('own:publish', BARE_NO),
  /** Or one page of it. */
  ownServerOpenSite: invoke<[page: string], OwnAnswer>('own:open-site', BARE_NO),
};
