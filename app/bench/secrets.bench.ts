/*
 * Measures what masking secrets costs beside reading each character once, for whole texts and for
 * a stream. The sizes of 1 and 10 MB show whether the cost grows in step with the length.
 */
import { makeStreamRedactor, redactSecrets } from '../src/main/core/safe/index.ts';
import { figure, median } from './figure.ts';

const sentence = 'An answer explains `const port = 8080;` in plain words, task by task.\n';

// The least that masking could cost: to look at every character once.
function lookOnce(text: string): number {
  let sum = 0;
  for (let at = 0; at < text.length; at += 1) sum += text.charCodeAt(at);
  return sum;
}

for (const megabytes of [1, 10]) {
  const text = sentence.repeat((megabytes * 1e6) / sentence.length);
  const bare = await median(5, () => lookOnce(text));
  figure(`masking ${megabytes} MB`, await median(5, () => redactSecrets(text)), bare);
}

const chunks = sentence.repeat(1e6 / sentence.length).match(/[\s\S]{1,5}/g) ?? [];
const stream = () => {
  const redactor = makeStreamRedactor();
  for (const chunk of chunks) redactor.feed(chunk);
  // The flush belongs to the run, because a redactor may hold back text until it knows what
  // follows.
  return redactor.flush();
};
figure(
  'masking 1 MB as a stream of 5 characters each',
  await median(3, stream),
  await median(3, () => lookOnce(chunks.join(''))),
);
