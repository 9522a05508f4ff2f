// Words that are pasted into a page take its look. Those of a dark chat or of an office program have their own ground and type.
import { endWithWords, homeIn, standsInALine, typeLines } from './typed-words.ts';

const WITHIN_A_LINE = 'a, b, strong, i, em, u, s, sub, sup, br, img';
const BLOCKS = 'p, h1, h2, h3, h4, h5, h6, ul, ol, li, table, thead, tbody, tr, th, td';
const OTHER_BLOCKS =
  'div, section, article, header, footer, main, aside, blockquote, pre, figure, figcaption, address, dt, dd';
const NOT_WORDS = 'style, script, meta, link, title, template';
const KEPT_ATTRIBUTES =
  /^(?:href=(?:https?:|mailto:|tel:|#)|src=(?:https?:|data:image\/)|alt=|colspan=|rowspan=)/i;

const wordsIn = (text: string | null) => (text ?? '').replace(/\s+/g, ' ').trim();

/** What is left of copied markup: its words, lines, lists, tables, links and bold parts. */
export function plainMarkup(html: string): string {
  const { body } = new DOMParser().parseFromString(html.replace(/<!--[\s\S]*?-->/g, ''), 'text/html');
  for (const each of body.querySelectorAll(NOT_WORDS)) each.remove();
  for (const each of [...body.querySelectorAll('*')].reverse()) {
    for (const { name, value } of [...each.attributes])
      if (!KEPT_ATTRIBUTES.test(`${name}=${value.trim()}`)) each.removeAttribute(name);
    if (each.matches(`${WITHIN_A_LINE}, ${BLOCKS}`)) continue;
    const line = each.ownerDocument.createElement('p');
    if (each.matches(OTHER_BLOCKS) && !each.querySelector(BLOCKS)) {
      line.append(...each.childNodes);
      each.replaceWith(line);
    } else each.replaceWith(...each.childNodes);
  }
  // One line, or one cell of a table, goes into the line where the cursor stands.
  const [line, ...more] = [...body.querySelectorAll(BLOCKS)].filter((each) => !each.querySelector(BLOCKS));
  if (line && more.length === 0 && wordsIn(line.textContent) === wordsIn(body.textContent))
    body.replaceChildren(...line.childNodes);
  return body.innerHTML.replace(/^\s*[\r\n]\s*|\s*[\r\n]\s*$/g, '').replace(/\s*[\r\n]\s*/g, ' ');
}

/** Lines that are pasted over all of a heading would stand in it. */
function leaveHeading(page: Document): void {
  const selection = page.getSelection();
  const heading = homeIn(page)?.closest('h1, h2, h3, h4, h5, h6');
  if (!heading || !selection?.getRangeAt(0).toString().trim().startsWith(heading.textContent.trim())) return;
  if (!selection.isCollapsed) page.execCommand('delete');
  page.execCommand('formatBlock', false, 'p');
}

/** `page`: a page whose texts are being edited. */
export function takePastedWords(page: Document): void {
  let copied = '';
  let hasStayed = false;
  const note = () => {
    endWithWords(page, true);
    copied = wordsIn(String(page.getSelection()));
    hasStayed = true;
  };
  page.addEventListener('copy', note);
  page.addEventListener('cut', note);
  page.defaultView?.addEventListener('blur', () => {
    hasStayed = false;
  });
  page.addEventListener('paste', (event) => {
    const html = event.clipboardData?.getData('text/html') ?? '';
    const text = event.clipboardData?.getData('text/plain') ?? '';
    const markup = plainMarkup(html);
    const hasForm = markup.includes('<');
    // What stood in the page comes back as it was.
    const isOwn = hasStayed || (copied !== '' && copied === wordsIn(text));
    if (event.defaultPrevented || !(hasForm || text)) return;
    endWithWords(page);
    if (/<(?:p|h\d|ul|ol|table)>/.test(markup)) leaveHeading(page);
    if (isOwn && (hasForm || / class=/.test(html))) return;
    event.preventDefault();
    if (hasForm && (standsInALine(page) || !text)) page.execCommand('insertHTML', false, markup);
    else typeLines(page, text);
  });
}
