// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { STRINGS } from '../../shared/strings-dict.ts';
import { setUiLang } from '../base/i18n.ts';
import { NAMED_IN_RULES, studioRuleText } from './studio-rules.ts';

test('an agent calls the buttons as the window does', async () => {
  // Ties the quoted names to the dictionary: an English label that changes there fails here until
  // the rules follow.
  for (const [name, key] of Object.entries(NAMED_IN_RULES)) expect(STRINGS[key]?.en).toBe(name);
  setUiLang('ru');
  expect(await studioRuleText('/s')).toContain('"Build" is «Собрать»');
  setUiLang('en');
  // In English the line of translated names is left out.
  expect(await studioRuleText('/s')).not.toContain('«');
});
