import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import claudeModels from '../../../../data/claude-models.json' with { type: 'json' };
import { tempFolder } from '../../../../test/temp-folder.ts';
import { providerAgent } from '../../../shared/provider-agent.ts';
import { STRINGS } from '../../../shared/strings-dict.ts';
import { outsideAddress } from '../../core/outside-services.ts';
import { stripPromptEcho } from '../../core/text.ts';
import { modelPrices } from '../usage/pricing.ts';
import { modelCapabilities, PROVIDERS, providerOf } from './contract.ts';
import { promptInstruction } from './prompt-maker.ts';

const addresses = () =>
  Object.values(PROVIDERS).flatMap((record) =>
    Object.values(record).filter((value) => /^https?:/.test(String(value))),
  );

test('a pasted key is enough: third parties have their public addresses, the maker has none', () => {
  const data = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', data);
  expect([
    ...addresses(),
    ...['githubHost', 'githubApiHost', 'falMediaHost'].map((host) => outsideAddress(host, '/')),
  ]).toEqual([
    'https://api.openai.com/v1/chat/completions',
    'https://api.deepseek.com/chat/completions',
    'https://generativelanguage.googleapis.com/v1beta/openai/chat/completions',
    'https://generativelanguage.googleapis.com/v1beta/models/',
    'https://api.x.ai/v1/chat/completions',
    'https://api.x.ai/v1/responses',
    'https://api.perplexity.ai/chat/completions',
    'https://api.perplexity.ai/v1/responses',
    'http://127.0.0.1:11434',
    'http://127.0.0.1:11434/v1/chat/completions',
    'http://127.0.0.1:11434/api/tags',
    'https://api.elevenlabs.io/v1/text-to-speech',
    'https://api.elevenlabs.io/v2/voices',
    'https://api.elevenlabs.io/v1/music',
    'https://fal.run/',
    'https://api.wavespeed.ai/api/v3/',
    'https://api.apimart.ai/v1/',
    'https://github.com/',
    'https://api.github.com/',
    'https://fal.media/',
  ]);
  writeFileSync(join(data, 'services.json'), '{"accountHost":"account.example"}');
  expect(PROVIDERS.varnolt.apiUrl).toBe('https://account.example/v1/assistant/chat/completions');
});

test('every listed model has a passport, a price and its two menu lines', () => {
  for (const id of Object.keys(PROVIDERS))
    for (const { id: model, ru, lim } of providerOf(id)?.models ?? [])
      expect([
        model,
        modelCapabilities(id, model).confidence,
        model in modelPrices(providerAgent(id), [model]),
        ru in STRINGS,
        lim in STRINGS,
      ]).toEqual([model, 'exact', true, true, true]);
  const ids = claudeModels.map(({ id }) => id);
  expect(Object.keys(modelPrices('claude', ids))).toEqual(ids);
});

test.each([
  [
    'gemini',
    'gemini-2.5-pro',
    { contextWindow: 1_048_576, maxOutputTokens: 65_536, verifiedAt: '2026-08-29' },
  ],
  ['deepseek', 'deepseek-flash', { verifiedAt: '2026-09-13', vision: false }],
  ['ollama', 'any', { contextWindow: 4096, confidence: 'estimate' }],
  ['grok', 'grok-next', { contextWindow: 128_000, confidence: 'estimate', source: '', verifiedAt: '' }],
  ['constructor', 'x', { contextWindow: 0, confidence: 'estimate' }],
])('the passport of %s %s', (provider, model, passport) => {
  expect(modelCapabilities(provider, model)).toMatchObject(passport);
});

test.each(['prompt', 'media', 'song', 'video', 'scenes'])(
  'an echo of the instruction for %s is cut from the answer',
  (mode) => {
    const [rules, ...rest] = promptInstruction(mode, 'a cat')?.split('\n\n') ?? [];
    expect([stripPromptEcho(`${rules}\n\nA cat.`), rest.at(-1)]).toEqual(['A cat.', 'a cat']);
  },
);
