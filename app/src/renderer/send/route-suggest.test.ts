// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { cInst } from '../state/windows.ts';
import { openPage } from './fixture.ts';

// Each row gives the case name, whether the chat changes while the answer is pending, and the text
// expected in the field afterwards.
test.each([
  ['leaves', false, ''],
  ['stays when the window shows another chat by then', true, 'Fix the build'],
])('a message that waits for its specialists %s', async (_name, isSwitched, left) => {
  localStorage.setItem('brain:specHints', '1');
  const { chats, input, type } = openPage();
  let answer = (_suggestion: object) => {};
  const asked = new Promise<object>((resolve) => {
    answer = resolve;
  });
  Object.assign(window.sundrel, { brainAgents: () => [{ id: 'claude' }], brainSuggest: () => asked });
  type('Fix the build');
  expect(input.value).toBe('Fix the build');
  // The change falls between question and answer, so the chat id read before the wait no longer
  // matches.
  if (isSwitched) cInst('claude-1').chat = chats[1];
  answer({ status: 'none' });
  // A timer runs after the pending promise callbacks, so the send has had its chance before the
  // field is read.
  await new Promise((resolve) => setTimeout(resolve));
  expect(input.value).toBe(left);
});
