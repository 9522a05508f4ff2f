/*
 * Lays one sign file in a fresh folder and asks whether `invoice.docx`, which itself is never
 * written, counts as open.
 */
import { utimesSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { isOpenElsewhere } from './open-elsewhere.ts';

const [here] = hostname().split('.');

// Two letters cut from `invoice.docx` leave `voice.docx`; no cut gives `letter.docx`.
test.each([
  ['.~lock.invoice.docx#', here, 'today', true],
  // It was open there when the computer was shut down.
  ['.~lock.invoice.docx#', here, 'long ago', false],
  ['.~lock.invoice.docx#', 'another', 'long ago', true],
  ['~$voice.docx', '', 'today', true],
  ['~$letter.docx', '', 'today', false],
])('by the sign %s, which %s has made %s, invoice.docx is open: %s', (sign, computer, when, isOpen) => {
  const folder = tempFolder();
  writeFileSync(
    join(folder, sign),
    `,ann,${computer},02.01.2027 03:45,file:///home/ann/.config/libreoffice/4;`,
  );
  // One second after the start of 1970 is earlier than this computer's start, so only the name in
  // the sign still decides.
  if (when === 'long ago') utimesSync(join(folder, sign), 1, 1);
  expect(isOpenElsewhere(join(folder, 'invoice.docx'))).toBe(isOpen);
});
