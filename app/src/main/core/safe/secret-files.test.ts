import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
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
    ...[
      'Passwords.csv',
      'my secret.docx',
      'secret key.docx',
      'accessKeys.csv',
      'wifi-password.jpg',
      'secret passwords.xlsx',
    ],
  ],
])('%s is secret', (path) => expect(isSecretFile(path)).toBe(true));

test.each([
  ...['.envrc', 'prod.env', '.gitignore', 'id_rsa.pub', 'tokenizer.json', 'secretary.txt', 'key', ''],
  ...['.env.example', 'web/.env.test.sample', '.env.template', '.env.dist'],
  ...['password-reset.tsx', 'tokens.scss', 'credentials.py', 'secrets/readme.md'],
  ...['Drink tokens 2027.xlsx', 'Secret Santa.csv', 'secret-garden.png', 'token.png'],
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

test('what a file holds decides where colours and chapters have such names, too', () => {
  const dir = tempFolder('secret-files-');
  const isSecret = ([name, text]: readonly [string, string]) => {
    writeFileSync(join(dir, name), text);
    return isSecretFile(join(dir, name));
  };
  const open = [
    ['tokens.json', '{"color":{"moss":{"$value":"#4f7a4a"},"ink":"0xFF1C2326"},"space":{"2xl":"1.5rem"}}'],
    [
      'token.yaml',
      'type: { h1: "{font.size.500}", shadow: "0 1px 2px rgba(0,0,0,.1)", from: 2026-12-01T08:00:00Z }',
    ],
    [
      'password.json',
      '{"title": "Reset your password", "password": "Passwort", "short": "At least 12 signs"}',
    ],
    [
      'password-reset.md',
      '# Reset\nOpens https://acme.example/api/v2/reset by OAuth2.\n```json\n{"password": "S3cretPass99"}\n```',
    ],
    ['password-help.md', '# Help\n\nTell us.\n'],
    ['auth.json', '{"signIn": "Anmelden", "github": "GitHub-Anmeldung"}'],
    ['chapter.asc', '= How keys work'],
  ] as const;
  const closed = [
    ['token.json', '{"token": "b7d2c19aa0f34e"}'],
    ['secrets.yaml', 'wifi_password: hunter2'],
    ['Passwords.md', 'bank: Summer2024!'],
    ['credentials.json', '{"private_key": "-----BEGIN PRIVATE KEY-----\\nMIIEvQIBADANBgkqhkiG9w0B\\n"}'],
    ['password.txt', 'butterfly'],
    ['wifi-password.md', '# Wi-Fi\n\nbutterfly\n'],
    ['guest-password.md', 'Network: Farm\nPassword: butterfly\n'],
    ['my-passwords.md', 'bank: butterfly'],
    ['wallet-secret.md', 'orbit velvet candle river'],
    ['db-credentials.yaml', 'user: anna\npassword: butterfly'],
    ['auth.json', '{"http-basic": {"a.example": {"username": "ann", "password": "abc"}}}'],
    ['ann.asc', '-----BEGIN PGP PRIVATE KEY BLOCK-----'],
  ] as const;
  expect(open.filter(isSecret)).toEqual([]);
  expect(closed.filter(isSecret)).toEqual(closed);
  mkdirSync(join(dir, 'tokens'));
  expect(['tokens', 'new/tokens.json'].filter((name) => isSecretFile(join(dir, name)))).toEqual([]);
  symlinkSync(join(dir, 'Passwords.md'), join(dir, 'token.md'));
  expect(isSecretFile(join(dir, 'token.md'))).toBe(true);
});
