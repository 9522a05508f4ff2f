// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import {
  buildBrainState,
  getRule,
  isCoreOn,
  isShowTokenCostOn,
  migrateCoreDisabledIds,
  onBrainChange,
  setCoreItem,
  setPersonal,
  setProfileEnabled,
  setRule,
  setShowTokenCost,
  setSkillDisabled,
} from './brain-selections.ts';
import { buildTokenCostRow } from './token-cost-row.ts';

const bridge: Record<string, unknown> = {};
beforeEach(() => {
  // The catalogue module keeps its request and its agents in module variables. Forgetting loaded
  // modules gives each later dynamic import a fresh pair.
  vi.resetModules();
  localStorage.clear();
  // The same object serves every test, so a method left on it would answer in the next one.
  for (const name of Object.keys(bridge)) delete bridge[name];
  Object.assign(window, { sundrel: bridge });
});

test('only choices are stored, never a default or a blank', () => {
  setRule('claude', ' own ', 'default');
  expect(getRule('claude')).toBe(' own ');
  // The default, a blank and undefined each make setRule write null, which leaves no key behind.
  for (const text of ['default', '   ', undefined]) {
    setRule('claude', text, 'default');
    expect(localStorage.getItem('rules:claude')).toBeNull();
  }
  setPersonal('claude', 'note');
  setPersonal('claude', ' ');
  expect(localStorage.getItem('personal:claude')).toBeNull();
  // Off is stored as '0' and not removed, so a choice stays distinct from no choice.
  setShowTokenCost(false);
  expect([localStorage.getItem('brain:showTokenCost'), isShowTokenCostOn()]).toEqual(['0', false]);
});

test('the record of a message holds the choices of its agent and its own profiles', () => {
  let redrawn = 0;
  onBrainChange(() => {
    redrawn += 1;
  });
  // False switches the skill off. The repeat adds no second entry, yet it still tells the
  // followers.
  setSkillDisabled('skill', false);
  setSkillDisabled('skill', false);
  setProfileEnabled('writer', true);
  setCoreItem('old', false);
  setPersonal('claude', 'note');
  // 'writer' is both stored and asked for, and appears once, at its stored place.
  expect(buildBrainState('claude', ['once', 'writer'])).toEqual({
    coreDisabled: ['old'],
    enabledProfiles: ['writer', 'once'],
    disabledSkills: ['skill'],
    personal: { claude: 'note' },
    baseRules: {},
  });
  setSkillDisabled('skill', true);
  // Five redraws: three skill calls, one profile and one core item. setPersonal tells nobody.
  expect([buildBrainState('codex').disabledSkills, buildBrainState('codex').personal, redrawn]).toEqual([
    [],
    {},
    5,
  ]);
});

test('a renamed rule keeps the choice made under its old name', () => {
  // 'old', 'new' and 'old2' all become 'new' and merge into one entry, while 'unknown' stays as it
  // is.
  localStorage.setItem('core:disabled', '["unknown","old","new","old2"]');
  expect(migrateCoreDisabledIds([{ id: 'new', legacyIds: ['old', 'old2'] }])).toEqual(['unknown', 'new']);
  expect([isCoreOn({ id: 'new', type: 'preference' }), isCoreOn({ id: 'new', type: 'protected' })]).toEqual([
    false,
    true,
  ]);
});

test('the catalogue is asked once for all, and again after a failure', async () => {
  const { ensureAgents, ensureBrainCatalog } = await import('./brain-catalog.ts');
  await expect(ensureBrainCatalog()).rejects.toThrow('brainCatalog bridge unavailable');
  // The first answer fails and clears the kept request; the second serves both ensureAgents calls,
  // which makes two requests in all.
  const answers = [{ ok: false }, { ok: true, agents: [{ id: 'claude', name: 'Claude', more: 1 }] }];
  const brainCatalog = vi.fn(async () => answers.shift());
  bridge.brainCatalog = brainCatalog;
  await expect(ensureBrainCatalog()).rejects.toThrow('brain catalog validation failed');
  expect(await Promise.all([ensureAgents(), ensureAgents()])).toEqual(
    Array(2).fill([{ id: 'claude', name: 'Claude' }]),
  );
  expect(brainCatalog).toHaveBeenCalledTimes(2);
});

test('a send stops without its rules, a display keeps its number', async () => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const { brainWeightTokens, effectiveSkills } = await import('./brain-catalog.ts');
  bridge.brainAgents = () => [{ id: 'claude', name: 'Claude' }];
  // 'video' isn't among the brain's agents, so it gets no prompt and no error. 'claude' is, but
  // can't be assembled yet, which a display answers with null.
  expect([await effectiveSkills('video'), await brainWeightTokens('claude')]).toEqual(['', null]);
  await expect(effectiveSkills('claude')).rejects.toThrow(
    'Обязательные правила мозга недоступны. Запрос не отправлен. Причина: мост brainAssemble недоступен',
  );
  bridge.brainAssemble = async () => '0123456789';
  // Ten characters at four to a token make 2.5, rounded up to 3.
  expect(await brainWeightTokens('claude')).toEqual({ chars: 10, tokens: 3 });
});

test('the token-cost row stores its switch', () => {
  document.body.append(buildTokenCostRow());
  // Storage is empty and the default is off, so one click must turn it on.
  document.querySelector<HTMLElement>('.set-row input')?.click();
  expect(isShowTokenCostOn()).toBe(true);
});
