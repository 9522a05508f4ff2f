import { expect, test } from 'vitest';
import { isSecretFile, secretProjectDenyGlobs } from './secret-files.ts';

test.each([
  ...[
    '.env',
    '.env.local',
    '.env.example.local',
    '.env.myexample',
    '.key',
    'a/SERVER.PEM',
    'id_ed25519',
    'auth.JSON',
    '.npmrc',
    'credentials',
  ],
  ...[
    'github_token',
    'my-secret.txt',
    'credentials.json',
    'tokens.json',
    'token2',
    'token.json.bak',
    '.token',
    'design-tokens-password.txt',
    'tokens.snap',
  ],
])('%s is secret', (path) => expect(isSecretFile(path)).toBe(true));

test.each([
  ...['.envrc', 'prod.env', '.gitignore', 'id_rsa.pub', 'tokenizer.json', 'secretary.txt', 'key', ''],
  ...['.env.example', 'web/.env.test.sample', '.env.template', '.env.dist'],
  ...['password-reset.tsx', 'tokens.scss', 'credentials.py', 'secrets/readme.md'],
  ...['design-tokens.json', 'web/design.tokens.yaml'],
  ...['__snapshots__/tokens.test.ts.snap', 'dist/password-reset.js.map'],
])('%s is not', (path) => expect(isSecretFile(path)).toBe(false));

test('deny patterns close what is certain by name', () => {
  const globs = secretProjectDenyGlobs();
  expect(globs.slice(0, 2)).toEqual(['**/*.key', '**/.key']);
  expect(globs.at(-1)).toBe('**/.npmrc');
  expect(globs.join()).not.toContain('token');
  const signs = { '.': '\\.', '?': '[^/]', '*': '[^/]*', '**/': '(.*/)?' };
  const patterns = globs.map((glob) =>
    glob.replace(/\*\*\/|[*.?]/g, (sign) => signs[sign as keyof typeof signs]),
  );
  const isMatched = (name: string, flags: string) =>
    new RegExp(`^(${patterns.join('|')})$`, flags).test(name);
  // Claude's program takes capitals and small letters for the same, its search doesn't.
  const isClosed = (name: string) => isMatched(name, 'i');
  const secrets = [
    ...['.env', '.env.local', 'web/.env.late.test', '.env.myexample', 'id_rsa'],
    ...['.env.st', '.env.local~', '.env.local (1)', '.env.local копия'],
  ];
  expect(secrets.filter(isClosed)).toEqual(secrets);
  expect(['.env.PROD', '.env.TEST'].filter((name) => !isMatched(name, ''))).toEqual([]);
  expect(['.env.example', 'web/.env.test.sample', '.env.template', '.env.dist'].filter(isClosed)).toEqual([]);
});
