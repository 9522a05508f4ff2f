// The fallback engine's own process. It has pocketsphinx hear each request's file, and ends when its input does.
import { execFile } from 'node:child_process';
import { readFile, writeFile } from 'node:fs/promises';
import { createInterface } from 'node:readline';
import { promisify } from 'node:util';
import { messageOf } from '../../../shared/errors.ts';
import { parseRecord, textOf } from '../../../shared/values.ts';
import { toPcm16 } from '../../../shared/voice/samples.ts';
import { tiedToParent } from '../../core/tied-to-parent.ts';

const PROGRAM = 'pocketsphinx_continuous';
/** How Node, and how `setpriv`, says that a program isn't there. */
const NOT_FOUND: readonly unknown[] = ['ENOENT', 127];

const unserved = (error: string) => ({ ok: false, unserved: true, error });

async function recognize(file: string, lang: string): Promise<object> {
  // Any other speech would come back as English words.
  if (lang !== 'en') return unserved('pocketsphinx recognises English only');
  const floats = new Float32Array(new Uint8Array(await readFile(file)).buffer);
  // It goes with the request's folder.
  const raw = `${file}.raw`;
  await writeFile(raw, toPcm16(floats), { mode: 0o600, flag: 'wx' });
  try {
    const args = ['-infile', raw, '-logfn', '/dev/null'];
    const { stdout } = await promisify(execFile)(...tiedToParent(PROGRAM, args));
    return { ok: true, text: stdout.replace(/\s+/g, ' ').trim() };
  } catch (error) {
    const { code } = error as { readonly code?: unknown };
    if (NOT_FOUND.includes(code)) return unserved('pocketsphinx is not installed');
    return { ok: false, error: `pocketsphinx failed (${code})` };
  }
}

for await (const line of createInterface({ input: process.stdin })) {
  const { id, file, lang } = parseRecord(line) ?? {};
  void recognize(textOf(file), textOf(lang))
    .catch((error) => ({ ok: false, error: messageOf(error) }))
    .then((reply) => process.stdout.write(`${JSON.stringify({ id, ...reply })}\n`));
}
process.exit(0);
