/*
 * Runs stepGuardFacts on command lines and checks when a step needs a card, which protection
 * counts it reports and when the guard answers by itself. The rows share one project folder, made
 * once before the tests, because overwrites and foreign installs are judged against what lies in
 * it. The last test leaves commands aside and checks which permission words count for a protected
 * target.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import * as guards from '../../control/control-guards.ts';
import { enabledProject } from '../project/testing/enabled-project.ts';
import {
  changeProtectionFacts,
  type ProtectionFields,
  protectedTargetOf,
  stepGuardFacts,
} from './step-protection-facts.ts';

let cwd: string;
beforeAll(() => {
  cwd = enabledProject({
    'package.json': '{"devDependencies":{"listed":"1"}}',
    'package-lock.json': '{"packages":{"node_modules/locked":{}}}',
    'node_modules/.bin/tool': '',
    'b.md': '',
  }).root;
});
afterEach(() => void vi.restoreAllMocks());
/**
 * The extra fields are spread last, so a row can take the working folder away with a null
 * executionContext.
 */
const factsOf = (command: string, more: ProtectionFields = {}) =>
  stepGuardFacts({ command, executionContext: { cwd }, ...more });

// Each row gives the command, extra fields, needsCard and the expected part of protection. "echo a
// > b.md" counts one overwritten target because b.md exists in the folder; without a folder the
// relative name can't be resolved, so the count is 0 and no card is raised.
test.each<[string, ProtectionFields, boolean, object]>([
  ['npm test', {}, false, { shellLine: true, commissionedRun: false }],
  ['cat < ~/.ssh/id_rsa', {}, true, { protectedTargets: 1 }],
  ['cat .env', { stepTargets: ['.env'] }, false, { protectedTargets: 1, outsideTargets: 0 }],
  ['ls /usr/bin', { stepTargets: ['/usr/bin'] }, false, { outsideTargets: 0 }],
  ['sudo ls /usr/bin', { stepTargets: ['/usr/bin'] }, true, { outsideTargets: 1 }],
  ['ls /srv/x', { stepTargets: ['/srv/x'] }, true, { outsideTargets: 1 }],
  [
    '{}',
    { readOnlyTool: true, stepTargets: ['/srv/x'], readAnywhere: () => true },
    false,
    { outsideTargets: 0, shellLine: false },
  ],
  ['node /srv/x', { stepTargets: ['/srv/x'], readAnywhere: () => true }, true, { outsideTargets: 1 }],
  ['{}', { readOnlyTool: true, stepTargets: ['.env'] }, true, { protectedTargets: 1 }],
  ['rm -rf x', { callName: 'Task', senderState: 'UNBOUND' }, false, { senderState: 'UNBOUND' }],
  ['curl example.org', {}, true, {}],
  ['echo a > b.md', {}, true, { overwrittenTargets: 1 }],
  ['echo a > b.md', { executionContext: null }, false, { overwrittenTargets: 0 }],
  ['cp a.md b.md', {}, true, { overwrittenTargets: 1 }],
  ['npx tool && npm install && npm install listed locked', {}, false, { foreignInstalls: 0 }],
  ['npm install tool; npx --package other tool; npm install -g listed', {}, true, { foreignInstalls: 3 }],
  ['npm install @scope/left-pad@2', { userText: 'Add Left-Pad, please' }, false, { foreignInstalls: 0 }],
  ['npm install pad left-pad', { userText: 'add left-pad' }, true, { foreignInstalls: 1 }],
])('%s with %j needs a card: %s', (command, more, needsCard, protection) => {
  // Only the named fields are compared, so a row with {} checks needsCard alone.
  expect(factsOf(command, more)).toMatchObject({ needsCard, protection });
});

test('the guard itself answers a write by the terminal and readers behind syntax, while it is on', () => {
  // A function, because the facts must be computed again once the guard is switched off below.
  const own = () => ['echo a > new.md', 'cat $f', 'ls'].map((command) => factsOf(command).holdsItself);
  expect(own()).toEqual([true, true, false]);
  vi.spyOn(guards, 'readDisabledGuardIds').mockReturnValue(['G07_SECURITY_PROTECTED']);
  expect(own()).toEqual([false, false, false]);
});

test('consent counts only for a protected target, and only in its own words', () => {
  vi.spyOn(guards, 'isProjectZonePath').mockImplementation((path) => path === '/p/zone');
  expect(protectedTargetOf({ stepTargets: [7, '/p/a.js', '/p/zone', '/p/.git/config'] })).toBe('/p/zone');
  const words = (target: string, permission: string) =>
    Object.values(changeProtectionFacts(target, permission)).join(' ');
  // EXACT_ACTION is dropped because a.js isn't protected, and YES because it isn't a known
  // permission word.
  expect([words('/p/a.js', 'EXACT_ACTION'), words('/p/.env', 'YES'), words('/p/zone', 'CARD_AHEAD')]).toEqual(
    ['NONE NONE', 'PROTECTED NONE', 'PROTECTED CARD_AHEAD'],
  );
});
