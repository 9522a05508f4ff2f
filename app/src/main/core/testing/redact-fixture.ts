// Invented secrets for the tests of masking.
const letters = 'aB3dE5gH7jK9mN1pQ2sT4vW6yZ8bC0fG2hJ4kL6nP8rS0uV2xY4';
export const run = (length: number) => letters.repeat(2).slice(0, length);
const hex = (length: number) => '0123456789abcdef'.repeat(4).slice(0, length);
const pem = (label = '') =>
  `-----BEGIN ${label}PRIVATE KEY-----\n${run(64)}\n${run(30)}\n-----END ${label}PRIVATE KEY-----`;

/** Every kind of secret, with what it becomes. */
export const KINDS: Readonly<Record<string, readonly [secret: string, masked: string]>> = {
  'private key': [pem(), '[private-key]***'],
  'private key with an algorithm': [pem('RSA '), '[private-key]***'],
  'Claude login': [`CLAUDE_CODE_OAUTH_TOKEN = ${run(12)}`, 'CLAUDE_CODE_OAUTH_TOKEN = [token]***'],
  'Google variable': [`GEMINI_API_KEY="${run(12)}"`, 'GEMINI_API_KEY="[token]***"'],
  'bearer header': [`Authorization: Bearer ${run(12)}.x`, 'Authorization: Bearer [token]***'],
  ...Object.fromEntries(
    [
      `sk-${run(20)}`,
      `sk-proj-${run(20)}`,
      `sk-ant-oat01-${run(20)}`,
      `pplx-${run(20)}`,
      `AIza${run(35)}`,
      `xai-${run(20)}`,
      `gsk_${run(20)}`,
      `hf_${run(30)}`,
      `ghp_${run(36)}`,
      `github_pat_${run(40)}`,
      `glpat-${run(20)}`,
      `npm_${run(36)}`,
      `xoxb-${run(20)}`,
      `AKIA${'ABCD2345'.repeat(2)}`,
      `sk_live_${run(24)}`,
      `SG.${run(22)}.${run(43)}`,
      `ya29.${run(40)}`,
      `sk_${hex(48)}`,
      `eyJ${run(20)}.eyJ${run(30)}.${run(20)}`,
    ].map((key) => [key.slice(0, 9), [key, '[key]***']]),
  ),
};
