import { settledCites, stripCiteMarkers } from '../../../shared/cite-marks.ts';
import { growingKeyStart, privateKeyBlocks } from './private-keys.ts';
import { redactSecrets } from './redact.ts';
import { openLead, trimmedEnd } from './spaced-secrets.ts';

// No word and no key is that long: from here on a held text is looked at again only after it grew by a sixteenth.
const LONG_HOLD = 16_384;

export interface StreamRedactor {
  /** Takes the next piece and answers what can be shown now. */
  feed(chunk?: unknown): string;
  /** Answers the rest; the redactor is then as new. */
  flush(): string;
}

/** However a text is cut into pieces, the answers joined are the whole text cleaned of citation marks and secrets. */
export function makeStreamRedactor(): StreamRedactor {
  let carry = '';
  // The last character shown: what stands before a word or a mark decides how it is cleaned.
  let lead = '';
  let lookAgainAt = 0;

  const inContext = (clean: (text: string) => string, text: string) =>
    text === '' ? '' : clean(lead + text).slice(lead.length);

  return {
    feed(chunk) {
      carry += String(chunk ?? '');
      if (carry.length < lookAgainAt) return '';
      const cites = settledCites(carry);
      const text = inContext(stripCiteMarkers, carry.slice(0, cites));
      const cut = settledLength(text);
      const shown = inContext(redactSecrets, text.slice(0, cut));
      carry = text.slice(cut) + carry.slice(cites);
      lead = text[cut - 1] ?? lead;
      lookAgainAt = carry.length > LONG_HOLD ? carry.length * 1.0625 : 0;
      return shown;
    },
    flush() {
      const rest = inContext((text) => redactSecrets(stripCiteMarkers(text)), carry);
      carry = lead = '';
      lookAgainAt = 0;
      return rest;
    },
  };
}

/** How much of a growing text ends behind a whole word and outside everything that may be or become a secret. */
function settledLength(text: string): number {
  const blocks = privateKeyBlocks(text);
  let cut = wordStart(text, Math.min(text.length, growingKeyStart(text)));
  for (;;) {
    cut = trimmedEnd(text, cut);
    while ((blocks.at(-1)?.start ?? -1) >= cut) blocks.pop();
    const block = blocks.at(-1);
    const inBlock = block && cut <= (block.end ?? text.length) ? block.start : cut;
    const held = Math.min(inBlock, openLead(text, cut));
    if (held === cut) return cut;
    cut = wordStart(text, held);
  }
}

function wordStart(text: string, end: number): number {
  let at = end;
  while (at > 0 && text[at - 1]?.trim() !== '') at -= 1;
  return at;
}
