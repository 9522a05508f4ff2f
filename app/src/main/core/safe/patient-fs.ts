// Node's own functions for files, under their own names, for whoever reads or writes in a project while the workspace
// stands still for it. On a disk of the network they wait only for as long as it answers: see `patient-looks.ts`.
import fs from 'node:fs';
import { dirname } from 'node:path';
import { isMissing } from '../../../shared/errors.ts';

export type FileCall =
  | 'chmodSync'
  | 'closeSync'
  | 'fchmodSync'
  | 'fstatSync'
  | 'fsyncSync'
  | 'ftruncateSync'
  | 'linkSync'
  | 'lstatSync'
  | 'mkdirSync'
  | 'openSync'
  | 'readdirSync'
  | 'readFileSync'
  | 'readlinkSync'
  | 'renameSync'
  | 'rmdirSync'
  | 'rmSync'
  | 'statfsSync'
  | 'statSync'
  | 'unlinkSync'
  | 'utimesSync'
  | 'writeSync';

type Caller = (name: FileCall, given: readonly unknown[]) => unknown;

export const callHere: Caller = (name, given) => (fs[name] as (...each: unknown[]) => unknown)(...given);

let call = callHere;
export function callWith(other: Caller): void {
  call = other;
}

const patient = <Name extends FileCall>(name: Name) =>
  ((...given: unknown[]) => call(name, given)) as unknown as (typeof fs)[Name];

export const chmodSync = patient('chmodSync');
export const closeSync = patient('closeSync');
export const fchmodSync = patient('fchmodSync');
export const fstatSync = patient('fstatSync');
export const fsyncSync = patient('fsyncSync');
export const ftruncateSync = patient('ftruncateSync');
export const linkSync = patient('linkSync');
export const lstatSync = patient('lstatSync');
export const openSync = patient('openSync');
export const readdirSync = patient('readdirSync');
export const readFileSync = patient('readFileSync');
export const readlinkSync = patient('readlinkSync');
export const renameSync = patient('renameSync');
export const rmdirSync = patient('rmdirSync');
export const rmSync = patient('rmSync');
export const statfsSync = patient('statfsSync');
export const statSync = patient('statSync');
export const unlinkSync = patient('unlinkSync');
export const utimesSync = patient('utimesSync');
export const writeSync = patient('writeSync');

const makeFolder = patient('mkdirSync');

/** Asked for a folder and those above it on a read-only disk, Node calls them missing. The first alone says what is wrong. */
export const mkdirSync = ((path: string, options?: fs.MakeDirectoryOptions) => {
  try {
    return makeFolder(path, options);
  } catch (error) {
    if (!options?.recursive || !isMissing(error)) throw error;
    let first = path;
    while (!statSync(dirname(first), { throwIfNoEntry: false })) first = dirname(first);
    makeFolder(first, { mode: options.mode });
    return makeFolder(path, options);
  }
}) as typeof fs.mkdirSync;
