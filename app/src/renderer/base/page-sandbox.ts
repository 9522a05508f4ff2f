// A page that an agent or the person wrote is shown without running anything in it. Two defences stand one behind
// the other: its text is cleaned, and its frame allows no script and no network.
import { getTheme, type Theme } from './appearance.ts';

const VALUE = String.raw`(?:"[^"]*"|'[^']*'|[^\s>]*)`;
const tag = (names: string) => new RegExp(String.raw`</?(?:${names})(?![^\s/>])[^>]*(?:>|$)`, 'gi');

const CUT_WITH_BODY = /<(script|iframe|object|applet|frameset)(?![^\s/>])[\s\S]*?(?:<\/\1\s*>|$)/gi;
/** `set` and `animate` could give a link of a drawing another address or target. */
const CUT_TAG_ONLY = tag(
  'script|iframe|object|applet|frameset|frame|embed|fencedframe|link|meta|base|set|animate',
);
const CUT_FORM_TAG = tag('form');
const CUT_ON_ATTR = new RegExp(String.raw`(?<=[\s/"'])on[a-z]+\s*=\s*${VALUE}`, 'gi');
const URL_ATTR = new RegExp(
  String.raw`(?<=[\s/"'])(?:(?:xlink:)?href|src|srcset|poster|action|formaction|background|data|ping)\s*=\s*(${VALUE})`,
  'gi',
);
/** No honest page needs more; one that is built to need thousands would stall the window. */
const PASSES_MAX = 20;

const POLICY =
  "default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:; form-action 'none'";
/** The workspace's own variables don't reach into a frame. */
const BASE_LOOK: Readonly<Record<Theme, string>> = {
  dark: 'color-scheme:dark;background:#17181b;color:#e8e9ec',
  light: 'color-scheme:light;background:#fff;color:#1a1c20',
};

function isRunnable(value: string): boolean {
  const address = value.replace(/^["']|[\s\p{Cc}]/gu, '').toLowerCase();
  return /^(javascript|vbscript|data):/.test(address) && !address.startsWith('data:image/');
}

export function sanitizeHtmlDoc(raw?: string | null): string {
  let text = raw ?? '';
  // A removal can join a new tag out of the text around it.
  for (let pass = 0; pass < PASSES_MAX; pass += 1) {
    const cleaned = [CUT_WITH_BODY, CUT_TAG_ONLY, CUT_FORM_TAG, CUT_ON_ATTR]
      .reduce((rest, pattern) => rest.replace(pattern, ''), text)
      .replace(URL_ATTR, (attribute, value: string) => (isRunnable(value) ? '' : attribute));
    if (cleaned === text) return text;
    text = cleaned;
  }
  return text.replaceAll('<', '&lt;');
}

export function buildHtmlDocSrcdoc(text: string, theme: Theme): string {
  // Every link asks for a new window, which the frame forbids: so none navigates. Of two targets the first counts.
  const page = sanitizeHtmlDoc(text).replace(/<(?:a|area)(?=[\s/>])/gi, '$& target=_blank ');
  const look = `:where(html){${BASE_LOOK[theme]};font:14px/1.6 system-ui,sans-serif}`;
  return `<!doctype html><meta http-equiv="Content-Security-Policy" content="${POLICY}"><style>${look}</style>${page}`;
}

/** With `isOpenToWindow` the window may listen inside the frame. No frame ever gets scripts. */
export function pageFrame(
  text: string,
  fileName: string,
  { isOpenToWindow = false } = {},
): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', isOpenToWindow ? 'allow-same-origin' : '');
  frame.title = fileName;
  frame.srcdoc = buildHtmlDocSrcdoc(text, getTheme());
  return frame;
}
