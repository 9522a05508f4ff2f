import { expect, test } from 'vitest';
import { isSecretFile, secretProjectDenyGlobs } from './secret-files.ts';

test.each([
  ...['.env', '.env.local', '.key', 'a/SERVER.PEM', 'id_ed25519', 'auth.JSON', '.npmrc', 'credentials'],
  ...[
    'github_token',
    'my-secret.txt',
    'credentials.json',
    'tokens.json',
    'token2',
    'token.json.bak',
    '.token',
  ],
])('%s is secret', (path) => expect(isSecretFile(path)).toBe(true));

test.each([
  ...['.envrc', 'prod.env', '.gitignore', 'id_rsa.pub', 'tokenizer.json', 'secretary.txt', 'key', ''],
  ...['password-reset.tsx', 'tokens.scss', 'credentials.py', 'secrets/readme.md'],
])('%s is not', (path) => expect(isSecretFile(path)).toBe(false));

test('deny patterns close what is certain by name', () => {
  const globs = secretProjectDenyGlobs();
  expect(globs).toHaveLength(29);
  expect(globs.slice(0, 2)).toEqual(['**/*.key', '**/.key']);
  expect(globs.slice(18, 21)).toEqual(['**/.env', '**/.env.*', '**/id_rsa']);
  expect(globs.at(-1)).toBe('**/.npmrc');
  expect(globs.join()).not.toContain('token');
});
