// @ts-expect-error: it comes without types, and one call needs none
import MarkdownIt from 'markdown-it';
import { renderMd, settledLength } from '../src/renderer/base/render-md/index.ts';
import { figure, median } from './figure.ts';

/**
 * The sample mixes a heading, inline marks, a link, nested lists, fenced code, a table and a
 * quote, so both renderers meet each of these constructs in every copy. The blank line at its end
 * keeps the quote of one copy apart from the heading of the next.
 */
const PART = `## Why the letter is sent twice

Two places send it: the order form and \`src/mail/paid.ts:12\`. I kept **one** of them, see [the docs](https://example.org/a_b).

- a second notice of the bank causes *no* second letter;
- the numbers are kept in \`sent.ts\`
  1. first the lock
  2. then the letter

\`\`\`ts
if (sent.has(order.id)) return;
await mail.send('paid', order);
\`\`\`

| Check | Before | After |
|:--|--:|:-:|
| Card | 2 letters | 1 letter |
| Repeated by the bank | 3 letters | 1 letter |

> It was so since the first version.

`;
/**
 * Rounding the count up makes the text at least 200,000 characters long, with less than one PART
 * to spare.
 */
const answer = PART.repeat(Math.ceil(200_000 / PART.length));
const good = new MarkdownIt({ linkify: true, breaks: true });

figure(
  'render an answer of 200 KB (bare: markdown-it)',
  await median(15, () => renderMd(answer)),
  await median(15, () => good.render(answer)),
);

const tail = answer.slice(settledLength(answer));
let settled = settledLength(answer);
figure(
  'draw a growing answer of 200 KB again (bare: its last block)',
  await median(200, () => {
    // The last offset goes back in, so a run starts from the boundary found before it and not from
    // zero. The answer itself stays the same between runs.
    settled = settledLength(answer, settled);
    return renderMd(answer.slice(settled));
  }),
  await median(200, () => good.render(tail)),
);
