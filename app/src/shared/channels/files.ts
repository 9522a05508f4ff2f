import { BARE_NO, event, invoke } from './contract.ts';

export interface Refusal {
  readonly ok: false;
  readonly error: string;
}

export interface DirEntry {
  readonly name: string;
  readonly path: string;
  /** A link to a folder is no folder here: the tree would leave the project through it. */
  readonly dir: boolean;
}

export type DirListing =
  { readonly ok: true; readonly dir: string; readonly entries: readonly DirEntry[] } | Refusal;

export type FileView =
  | {
      readonly ok: true;
      readonly kind: 'text';
      readonly name: string;
      readonly content: string;
      readonly truncated: boolean;
      /** Its letters can't be shown as they are, so it is not to be edited. */
      readonly notUtf8?: true;
      /** The copy that went with a message, or an old version: it stays as it is. */
      readonly attached?: true;
      /** Sent back with a save, which is refused when the file has changed since. */
      readonly mtimeMs: number;
    }
  | { readonly ok: true; readonly kind: 'image'; readonly name: string; readonly dataUrl: string }
  | { readonly ok: true; readonly kind: 'binary'; readonly name: string; readonly note: string }
  | Refusal;

export type SaveAnswer =
  { readonly ok: true; readonly mtimeMs: number } | (Refusal & { readonly conflict?: true });

export type AttachmentRecord =
  | {
      readonly name: string;
      readonly kind: 'image' | 'file';
      readonly path: string;
      /** Of a copy: the same for two copies of one unchanged file. */
      readonly source?: string;
      /** What stands in a table that a model by key gets only beside its commands. */
      readonly content?: string;
      readonly truncated?: boolean;
    }
  | {
      readonly name: string;
      readonly kind: 'text';
      readonly content: string;
      readonly truncated: boolean;
      /** Of a text that is cut, and of a document: where the whole file lies, for the commands of an agent. */
      readonly path?: string;
      readonly source?: string;
    }
  | {
      readonly name: string;
      readonly kind: 'doc-error';
      readonly error: string;
      /** Of a document without a readable text: where its copy lies, for the commands of an agent. */
      readonly path?: string;
      readonly source?: string;
    };

export interface AttachOptions {
  /** For windows whose model can't read documents from the disk. */
  readonly extractDocs?: boolean;
}

export type ResolvedFile =
  | { readonly ok: true; readonly path: string; readonly moved: boolean }
  | { readonly ok: false; readonly reason: 'noRoots' | 'notFound' }
  | { readonly ok: false; readonly reason: 'many'; readonly candidates: readonly string[] };

export interface DocSearchHit {
  readonly path: string;
  readonly name: string;
  /** Begins with the project folder's name. */
  readonly rel: string;
  /** The line around the match; empty when the name matched. */
  readonly snippet: string;
}

export type DocSearchAnswer =
  | {
      readonly ok: true;
      readonly hits: readonly DocSearchHit[];
      readonly more: boolean;
      /** It only took too long to keep the hits back: a patient search finds the rest. */
      readonly isEarly?: boolean;
      /** The names of the texts that were left out, where nothing else was. */
      readonly tooLarge?: readonly string[];
    }
  | { readonly ok: false };

export interface FsChange {
  readonly root: string;
  /** The folders whose entries changed. */
  readonly dirs?: readonly string[];
  /** In place of `dirs` when the system didn't say what changed. */
  readonly all?: true;
}

export interface CloudPlace {
  readonly id: string;
  readonly name: string;
  readonly path: string;
}

export interface StorageState {
  readonly ok: boolean;
  readonly kind: 'local' | 'cloud' | 'folder';
  readonly id: string;
  /** Where a new project goes right now. */
  readonly path: string;
  readonly local: string;
  readonly missing: boolean;
  readonly cloud: readonly CloudPlace[];
}

export const filesBridge = {
  pickFolder: invoke<[], string | null>('dialog:pickFolder', { foreign: null }),
  attachFile: invoke<[kind?: string, options?: AttachOptions], readonly AttachmentRecord[]>('attach:add', {
    foreign: [],
  }),
  attachPaths: invoke<[paths: readonly string[], options?: AttachOptions], readonly AttachmentRecord[]>(
    'attach:paths',
    { foreign: [] },
  ),
  attachDropped: invoke<[paths: readonly string[], options?: AttachOptions], readonly AttachmentRecord[]>(
    'attach:dropped',
    { foreign: [] },
  ),
  /** A picture that was copied as such, and so lies in no file. */
  attachPasted: invoke<[picture: Uint8Array, options?: AttachOptions], readonly AttachmentRecord[]>(
    'attach:pasted',
    { foreign: [] },
  ),
  /** The dialog opens where the folder lay that is looked for. */
  chooseProject: invoke<[lost?: string], string | null>('project:choose', { foreign: null }),
  createProjectFolder: invoke<[name: string], string | null>('project:create', { foreign: null }),
  projectFromDrop: invoke<[path: string], string | null>('project:dropped', { foreign: null }),
  /** `elsewhere`: a link has taken the folder's place since the person chose it. */
  pathExists: invoke<[path: string], { ok: true; exists: boolean; elsewhere?: boolean } | { ok: false }>(
    'path:exists',
    BARE_NO,
  ),
  listDir: invoke<[dir?: string], DirListing>('fs:list'),
  searchDocs: invoke<[query: string, isPatient?: boolean], DocSearchAnswer>('fs:search', BARE_NO),
  resolveFile: invoke<[name: string, home?: string], ResolvedFile | Refusal>('file:resolve'),
  /** For those paths whose name other files have, too: the name with as many folders as tell it from them. */
  namesApart: invoke<
    [paths: readonly string[], home?: string],
    readonly (readonly [path: string, name: string])[]
  >('file:namesApart', { foreign: [] }),
  readFile: invoke<[path: string], FileView>('file:read'),
  /** `keepsOld`: what stands there is newer than what the person has worked on. */
  writeFile: invoke<
    [path: string, content: string, expectedMtimeMs?: number | null, keepsOld?: boolean],
    SaveAnswer
  >('file:write'),
  onFsChanged: event<[change: FsChange]>('fs:changed'),
  /** A crash had left it half done. With one of its files. */
  onChangeUndone: event<[file: string]>('files:change-undone'),
  storageGet: invoke<[], StorageState | { ok: false }>('storage:get', BARE_NO),
  storageSet: invoke<[kind: string, id?: string], StorageState | { ok: false }>('storage:set', BARE_NO),
};
