// What a person decides by shows nothing that could make a command read as another, on the desk and on the phone.

/** Characters that show nothing or turn the text around. */
const DECEIVING = /[^\P{Cc}\t\n\r]|[\u061c\u200b\u200e\u200f\u202a-\u202e\u2066-\u2069]/gu;
const BLANKS = /[\s\u115f\u1160\u2800\u3164\uffa0]{10,}/g;
const BLANKS_MAX = 100;
const LINES_MAX = 6;

/** Behind a page of nothing the rest of a command would be out of sight. */
function blanks(run: string): string {
  const lines = run.split('\n').length - 1;
  if (lines > LINES_MAX) return `\n⟨↵ × ${lines}⟩\n`;
  return run.length > BLANKS_MAX ? ` ⟨␣ × ${run.length}⟩ ` : run;
}

export const withPlainSigns = (text: string): string =>
  text
    .replace(DECEIVING, (char) => `⟨U+${char.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}⟩`)
    .replace(BLANKS, blanks);
