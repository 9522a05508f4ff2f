/*
 * Checks which path is chosen for a program by laying out empty files in a temporary home. The
 * helpers build the editor extension's folders, a linked local build and plain programs, and each
 * test adds files step by step to see the choice move. The machine is passed in, so the system
 * that runs the tests doesn't decide the platform or processor.
 */
import { chmodSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../test/temp-folder.ts';
import { findBin, findCodex } from './cli-paths.ts';

let home: string;
beforeEach(() => {
  home = tempFolder();
});

const mac = () => ({ home, platform: 'darwin', arch: 'arm64' });

function program(path: string, mode = 0o755): string {
  const full = join(home, path);
  mkdirSync(dirname(full), { recursive: true });
  writeFileSync(full, '');
  chmodSync(full, mode);
  return full;
}

const extension = (version: string, arch = 'arm64', mode?: number) =>
  program(
    `.vscode/extensions/anthropic.claude-code-${version}-darwin-${arch}/resources/native-binary/claude`,
    mode,
  );

/**
 * The version is read from the path behind the link, so the name of the target decides whether
 * this build can be compared.
 */
function localBuild(target: string): string {
  const link = join(home, '.local/bin/claude');
  mkdirSync(dirname(link), { recursive: true });
  symlinkSync(program(`versions/${target}`), link);
  return link;
}

test('the newest complete build for this processor starts the agent', () => {
  extension('2.0.9');
  const newest = extension('2.0.10');
  // Passed over although newer: this one isn't executable, and the next is for another processor.
  extension('2.0.11', 'arm64', 0o644);
  extension('2.0.12', 'x64');
  expect(findBin('claude', mac())).toBe(newest);
  const local = localBuild('2.1.0');
  expect(findBin('claude', mac())).toBe(local);
  // On a tie the extension wins: the local build is added last, and sorting keeps the order of
  // equals.
  const equal = extension('2.1.0');
  expect(findBin('claude', mac())).toBe(equal);
});

test('without an extension, or on another system, the usual folders are searched', () => {
  // "nightly" holds no version, and the missing extensions folder makes the comparison give up, so
  // the usual folders decide.
  const local = localBuild('nightly');
  expect(findBin('claude', mac())).toBe(local);
  extension('2.0.9');
  expect(findBin('claude', { ...mac(), platform: 'linux' })).toBe(local);
});

test('the absolute folders of the search path come last', () => {
  const [near, managed] = [program('project/agent-x'), program('versions/20/bin/agent-x')];
  // The relative folder stands first and does hold the program, yet it is skipped.
  vi.stubEnv('PATH', [relative('.', dirname(near)), dirname(managed)].join(':'));
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(findBin('agent-x', mac())).toBe(managed);
  const local = program('.local/bin/agent-x');
  expect(findBin('agent-x', mac())).toBe(local);
});

test('what is not installed keeps its bare name', () => {
  expect(findBin('no-such-program', mac())).toBe('no-such-program');
  program('.local/bin/codex');
  expect(findCodex(mac())).toBe(join(home, '.local/bin/codex'));
});
