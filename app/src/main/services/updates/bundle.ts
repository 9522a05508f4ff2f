import { accessSync, constants, existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { refusal } from './refusal.ts';
import type { RunTool } from './run-tool.ts';

export const BUNDLE = 'VARNOLT.app';

/** The bundle that a program runs from; nothing when it can't be replaced where it stands. */
export function runningBundle(executable: string): string | undefined {
  const bundle = dirname(dirname(dirname(executable)));
  // The system runs a fresh download from a place of its own, and a disk image is read-only.
  const isElsewhere = bundle.includes('/AppTranslocation/') || bundle.startsWith('/Volumes/');
  return bundle.endsWith('.app') && existsSync(bundle) && !isElsewhere ? bundle : undefined;
}

export function mayReplace(bundle: string): boolean {
  try {
    for (const place of [dirname(bundle), bundle]) accessSync(place, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

/** What identifies the signer of a bundle; the empty text when nothing does. */
export async function requirementOf(runTool: RunTool, bundle: string): Promise<string> {
  const { ok, stdout, stderr } = await runTool('codesign', ['-d', '-r-', bundle]);
  return (ok && /designated => (.+)/.exec(`${stdout}\n${stderr}`)?.[1]) || '';
}

/** One text of the bundle's passport. */
export async function bundleInfo(runTool: RunTool, bundle: string, key: string): Promise<string> {
  const passport = join(bundle, 'Contents', 'Info.plist');
  const { ok, stdout } = await runTool('plutil', ['-extract', key, 'raw', passport]);
  return ok ? stdout.trim() : '';
}

interface Expected {
  readonly installed: string;
  readonly bundleId: string;
  readonly version: string;
}

/** Passes only a bundle of the expected name and version that the installed one's signer has signed. */
export async function verifyBundle(runTool: RunTool, fresh: string, expected: Expected): Promise<void> {
  const requirement = await requirementOf(runTool, expected.installed);
  // A bare digest identifies one build, not who made it.
  if (!requirement || requirement.includes('cdhash')) throw refusal('currentUnsigned');
  const { ok } = await runTool('codesign', ['--verify', '--deep', '--strict', `-R=${requirement}`, fresh]);
  if (!ok) throw refusal('signature');
  const info = (key: string) => bundleInfo(runTool, fresh, key);
  if ((await info('CFBundleIdentifier')) !== expected.bundleId) throw refusal('bundleId');
  if ((await info('CFBundleShortVersionString')) !== expected.version) throw refusal('version');
}
