import { expect, test } from 'vitest';
import { isBuiltKind, mayRunMacro } from './made-file.ts';
import { odfWith } from './testing/documents.ts';

test.each([
  ['assets/logo-BSCNiteP.png', true],
  ['logo.8a3f01c2.png', true],
  ['index.html', true],
  ['my-holidays.png', false],
  ['chart-2026-Q4.png', false],
  ['scan-20261224.jpg', false],
  ['plan-kitchen2.png', false],
  ['quarter-report-2026-Q4.docx', false],
  ['bill-8a3f01c2.pdf', false],
])('%s is part of a build: %s', (name, isBuilt) => {
  expect(isBuiltKind(name)).toBe(isBuilt);
});

const CALL = '<script:event-listener xlink:href="vnd.sun.star.script:Tools.Start"/>';
test.each([
  ['letter.odt', { 'content.xml': '<p>The macro is in Basic/Standard</p>' }, false],
  ['letter.odt', { 'content.xml': '', 'Basic/script-lc.xml': '' }, true],
  ['list.ods', { 'content.xml': CALL }, true],
  ['list.ods', { 'content.xml': CALL.replace('script:T', 'script&#58;T') }, true],
  ['list.ods', { 'content.xml': '<a xlink:href="macro:///Tools.Start"/>' }, true],
  [
    'list.ods',
    { 'content.xml': '<script:event-listener script:macro-name="application:Tools.Start"/>' },
    true,
  ],
  ['list.ods', { 'content.xml': '<?xml version="1.0" encoding="UTF-7"?><p/>' }, true],
  ['list.ods', { 'content.xml': Buffer.from(`\ufeff${CALL}`, 'utf16le') }, true],
  // LibreOffice goes by what is in it. Word and Excel keep macros in files of other names.
  ['letter.docx', { 'content.xml': CALL }, true],
  ['letter.docx', { 'word/styles.xml': CALL }, false],
])('%s with the parts %j may run a macro: %s', async (name, parts, mayRun) => {
  expect(mayRunMacro(name, await odfWith(parts))).toBe(mayRun);
});
