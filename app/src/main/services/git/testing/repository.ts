/*
 * Sets up a real git repository on the disk by running the git command synchronously, so a failing
 * command throws at once and fails the test.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { tempFolder } from '../../../../../test/temp-folder.ts';

/**
 * Goes with each command as -c options, so commits work while the repository's own configuration
 * stays without a name.
 */
const AUTHOR = ['-c', 'user.name=Ann', '-c', 'user.email=ann@localhost'];

/** A real repository with one version, "first", of these files. It knows no author of its own. */
export function repository(files: Record<string, string> = { 'a.md': 'one\n' }, root = tempFolder()) {
  const git = (...args: string[]) =>
    execFileSync('git', [...AUTHOR, ...args], { cwd: root })
      .toString()
      .trim();
  function write(changed: Record<string, string>, mode = 0o644): void {
    for (const [name, text] of Object.entries(changed)) {
      mkdirSync(dirname(join(root, name)), { recursive: true });
      writeFileSync(join(root, name), text, { mode });
    }
  }
  /** Answers the new version's hash. */
  function save(message: string, changed: Record<string, string> = {}): string {
    // Without any change git has nothing to commit and exits with an error, so a save needs
    // different content each time.
    write(changed);
    git('add', '-A');
    git('commit', '-qm', message);
    return git('rev-parse', 'HEAD');
  }
  mkdirSync(root, { recursive: true });
  git('init', '-q', '-b', 'main');
  return {
    root,
    git,
    write,
    save,
    first: save('first', files),
    read: (name: string) => readFileSync(join(root, name), 'utf8'),
    // Git runs a hook only if it is executable, hence the mode 755.
    hook: (name: string, line: string) => write({ [`.git/hooks/${name}`]: `#!/bin/sh\n${line}\n` }, 0o755),
  };
}
