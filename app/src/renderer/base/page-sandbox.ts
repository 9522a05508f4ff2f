// A page that an agent or the person wrote is shown without running anything in it. Two defences stand one behind
// the other: its text is cleaned, and its frame allows no script and no network.
import { isBrowserKey } from '../../shared/browser-keys.ts';
import { getTheme, type Theme } from './appearance.ts';
import { t } from './i18n.ts';
import { sameKey } from './same-key.ts';
import { isShortcut } from './shortcuts.ts';

const VALUE = String.raw`(?:"[^"]*"|'[^']*'|[^\s>]*)`;
const tag = (names: string) => new RegExp(String.raw`</?(?:${names})(?![^\s/>])[^>]*(?:>|$)`, 'gi');

/** Whichever opens first: a script that is commented out needs no end, and a script may hold the start of a comment. */
const COMMENT_OR_CUT_WITH_BODY =
  /<!--(-?>|[\s\S]*?(?:--!?>|$))|<(script|iframe|object|applet|frameset)(?![^\s/>])[\s\S]*?(?:<\/\2\s*>|$)/gi;
/** `set` and `animate` could give a link of a drawing another address or target. */
const CUT_TAG_ONLY = tag(
  'script|iframe|object|applet|frameset|frame|embed|fencedframe|link|meta|base|set|animate',
);
const CUT_FORM_TAG = tag('form');
const START_TAG = /<[a-z](?:[^>=]+|=\s*(?:"[^"]*"|'[^']*')?)*/gi;
const ATTRIBUTE = new RegExp(String.raw`(?<=[\s/"'])([^\s/=]+)(?:\s*=\s*(${VALUE}))?`, 'g');
const URL_NAME = '(?:xlink:)?href|src|srcset|poster|action|formaction|background|data|ping';
const IS_URL_NAME = new RegExp(`^(?:${URL_NAME})$`, 'i');
const LOOKS_LIKE_ON_ATTR = /(?<=[\s/"'])on[a-z]+\s*=/gi;
const LOOKS_LIKE_URL_ATTR = new RegExp(String.raw`(?<=[\s/"'])(?:${URL_NAME})\s*=\s*(${VALUE})`, 'gi');
/** No honest page needs more; one that is built to need thousands would stall the window. */
const PASSES_MAX = 20;

const POLICY =
  "default-src 'none'; style-src 'unsafe-inline'; img-src data:; media-src data:; font-src data:; form-action 'none'";
/** The workspace's own variables don't reach into a frame. */
const BASE_LOOK: Readonly<Record<Theme, { ground: string; ink: string }>> = {
  dark: { ground: '#17181b', ink: '#e8e9ec' },
  light: { ground: '#fff', ink: '#1a1c20' },
};

function isRunnable(value: string): boolean {
  const address = value.replace(/^["']|[\s\p{Cc}]/gu, '').toLowerCase();
  return /^(?:(?:java|vb)script:|data:(?!(?:image|audio|video)\/))/.test(address);
}

const cutAttributes = (startTag: string) =>
  startTag.replace(ATTRIBUTE, (attribute, name: string, value?: string) =>
    value && (/^on[a-z]+$/i.test(name) || (IS_URL_NAME.test(name) && isRunnable(value))) ? '' : attribute,
  );

/** As a text it reads the same. Where the browser takes it for an attribute after all, that has no value. */
const defused = (words: string) => words.replace('=', '&#61;');

export function sanitizeHtmlDoc(raw?: string | null): string {
  let text = raw ?? '';
  // A removal can join a new tag out of the text around it.
  for (let pass = 0; pass < PASSES_MAX; pass += 1) {
    const cleaned = text
      .replace(COMMENT_OR_CUT_WITH_BODY, (_, comment?: string) =>
        comment === undefined ? '' : `<!--${comment.replaceAll('<', '&lt;')}`,
      )
      .replace(CUT_TAG_ONLY, '')
      .replace(CUT_FORM_TAG, '')
      .replace(START_TAG, cutAttributes)
      .replace(LOOKS_LIKE_ON_ATTR, defused)
      .replace(LOOKS_LIKE_URL_ATTR, (words, value: string) => (isRunnable(value) ? defused(words) : words));
    if (cleaned === text) return text;
    text = cleaned;
  }
  return text.replaceAll('<', '&lt;');
}

export function buildHtmlDocSrcdoc(text: string, theme: Theme, more = ''): string {
  // Every link asks for the whole window, which the frame forbids: so none navigates. Of two targets the first counts.
  const page = sanitizeHtmlDoc(text.replace(/^\uFEFF/, '')).replace(
    /<(?:a|area)(?=[\s/>])/gi,
    '$& target=_top ',
  );
  // Colours only: a size or a line height would move all that the page measures by them, unlike in a browser.
  const look = `:where(html){color-scheme:${theme};color:${BASE_LOOK[theme].ink}}`;
  const paper = `@media print{:where(html){color-scheme:light;color:${BASE_LOOK.light.ink}}}`;
  return `<!doctype html><meta http-equiv="Content-Security-Policy" content="${POLICY}"><style>${look}${paper}${more}</style>${page}`;
}

/** Says why a link that was clicked leads nowhere. */
const linkHint = () =>
  `@media screen{a[href]:focus::after{content:"${t('dev.linkHint', { button: t('dev.browser') })}";position:fixed;inset:auto 12px 12px;z-index:2147483647;padding:10px 14px;border-radius:8px;background:#17181b;color:#fff;font:14px/1.5 system-ui,sans-serif;text-align:center}}`;

/**
 * A page with colours of its own, or one that is made to be printed, looks as in a browser. In the dark look its links would be
 * too pale for its own light ground.
 */
const HAS_OWN_LOOK = /[\s;{"'](?:background|color)(?:-color)?\s*:|@page\b/i;

/** What else is pressed stays in the page, such as Ctrl+C: a film behind it would copy its clips. */
const OF_WINDOW = ['print', 'settings', 'terminal', 'saveFile'] as const;

/**
 * Once a page was pressed, it gets the keys: the window's own go on to the window, unless the page is edited. What guards
 * the window runs in no frame without scripts, so there Ctrl+W would close it.
 */
function shareKeys(frame: HTMLIFrameElement, isEdited: boolean): void {
  const view = frame.ownerDocument.defaultView;
  frame.contentDocument?.addEventListener('keydown', (event) => {
    const isOfWindow = event.key === 'Escape' || OF_WINDOW.some((name) => isShortcut(event, name));
    const isTaken = !isEdited && isOfWindow && !frame.dispatchEvent(sameKey(event, view));
    const underlines = isEdited && event.code === 'KeyU';
    if (isTaken || (isBrowserKey(event) && !underlines)) event.preventDefault();
  });
}

/** The window may listen inside the frame, which never gets scripts. `isEdited`: it keeps the keys, and its links. */
export function pageFrame(text: string, fileName: string, { isEdited = false } = {}): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-same-origin');
  frame.title = fileName;
  const theme = HAS_OWN_LOOK.test(text) ? 'light' : getTheme();
  // Not on the page's root: there it would keep the body's own background from filling the frame, as in a browser.
  Object.assign(frame.style, { colorScheme: theme, background: BASE_LOOK[theme].ground });
  frame.srcdoc = buildHtmlDocSrcdoc(text, theme, isEdited ? '' : linkHint());
  frame.addEventListener('load', () => shareKeys(frame, isEdited));
  return frame;
}
