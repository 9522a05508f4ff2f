/*
 * Runs real git in a small project and checks which file names of a command secretsIn gives back.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { enabledProject } from '../evidence/project/testing/enabled-project.ts';
import { secretsIn } from './project-secrets.ts';

test('a card names the secrets of a command that no yes opens, and none that git shows anyway', () => {
  const { root } = enabledProject({
    '.env': 'KEY=1',
    'keys/site.pem': '',
    'demo.pem': '',
    'a.js': '',
    'vendor/cacert.pem': '-----BEGIN CERTIFICATE-----\nMIIB\n-----END CERTIFICATE-----\n',
    'keys/public.pem': '-----BEGIN PUBLIC KEY-----\nMIIB\n-----END PUBLIC KEY-----\n',
  });
  const git = (...args: string[]) => execFileSync('git', args, { cwd: root });
  git('init', '-q');
  // Staging is enough, without a commit: git ls-files reads the index.
  git('add', 'demo.pem');
  // Names are compared and returned without their folders, so keys/site.pem comes back as
  // site.pem, although that file is empty.
  expect(secretsIn("grep -c '^KEY=.' .env; cat keys/site.pem").split(', ').sort()).toEqual([
    '.env',
    'site.pem',
  ]);
  expect(secretsIn('cat demo.pem vendor/cacert.pem keys/public.pem; grep -rn credentials a.js')).toBe('');
});
