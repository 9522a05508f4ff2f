// Which file a text names, and how the person sees it named.
import { ATTACH_TEXT_EXT, IMG_MIME, STUDIO_DIR } from './file-types.ts';
import { tellingName } from './telling-name.ts';

const OTHER_FILES =
  'doc docx eml gif heic ico ipynb mov mp3 mp4 m4a odp ods odt otf pdf plist pptx prisma rtf sqlite tar ttf wasm wav woff2 xls xlsx zip';
// Code has these after a dot far more often than a file name does.
const AMBIGUOUS = new Set(['log', 'm', 'properties', 'r']);
const EXTENSIONS = new Set(
  [...ATTACH_TEXT_EXT, ...Object.keys(IMG_MIME), ...OTHER_FILES.split(' ')]
    .map((ext) => ext.replace('.', ''))
    .filter((ext) => !AMBIGUOUS.has(ext)),
);
/** Files that are known by their whole name. */
const WHOLE_NAME =
  /^(?:(?:Cargo|composer|poetry|uv|yarn)\.lock|Dockerfile|Gemfile(?:\.lock)?|Jenkinsfile|LICENSE|Makefile|Pipfile|Procfile|Rakefile|go\.(?:mod|sum|work)|\.(?:docker|eslint|git|prettier)ignore|\.editorconfig|\.env\.(?:example|sample)|\.gitattributes|\.nvmrc)$/;
/** Nothing in code looks like the whole path of a file: "/srv/depot/depot.service" is one, whatever its ending. */
const WHOLE_PATH = /^(?:~|\/[^/]+\/[^/]+)\/(?:.*\/)?[^/]+\.[a-z][a-z\d]{0,9}$/i;

const LINES = /(?::(\d[\d,-]*)|(?<!\s)\s*\(line (\d+)\)?)$/;
const SCHEME = /^[a-z][\w+.-]*:/i;
const CMD_RE =
  /^(?:\$\s+)?(?:sudo\s+)?(?:\S*bin\/)?(?:awk|bash|brew|bun|cargo|cat|cd|chmod|convert|cp|curl|deno|diff|docker|echo|ffmpeg|git|go|grep|head|jq|less|libreoffice|lp|ls|magick|make|mkdir|mv|nano|node|npm|npx|open|pandoc|pdftotext|pip3?|pnpm|prettier|python3?|rg|rm|sed|sh|soffice|sort|sqlite3|swift|tail|tee|touch|tsc|uniq|unzip|uv|vim?|wc|wget|xdg-open|yarn|zsh)\s+\S|\s(?:--?\w|~?\/)/;

/** People call a file "План похода.md" or "Mrs Keller, Bello.md". */
const TITLED = /^(?:[^{}=,;.]+, )*[^{}=,;]+$/;
/** What begins with a small Latin word or a script's name, and a blank, is more likely a command. */
const TYPED = /^(?:[a-z][\w.-]*,?|\S+\.[a-z]+)\s/;
/** But a table, a document or a picture is often called "class averages.csv". */
const SMALL_TITLE =
  /^[a-z][\w-]* [^.]+\.(?:csv|docx?|eml|gif|ics|jpe?g|md|od[pst]|pdf|png|pptx?|svg|txt|vcf|webp|xlsx?)$/;

interface FileRef {
  readonly name: string;
  readonly ext: string;
  readonly lines: string;
}

/** "a.ts:12-20" and "a.ts (line 12)" name lines behind the path. */
export function withoutLines(text: string): { readonly path: string; readonly lines: string } {
  const found = LINES.exec(text);
  return { path: text.slice(0, found?.index), lines: found?.[1] ?? found?.[2] ?? '' };
}

/** A path that ends in a known kind of file, with an optional line part. The address of a link is never a command. */
export function fileRef(text: string, isAddress = false): FileRef | undefined {
  const { path, lines } = withoutLines(text);
  if (
    SCHEME.test(path) ||
    // "Moves a.md → b.md" names two.
    /[\n<>|"*?→]/.test(path) ||
    !(
      isAddress ||
      /^~?\//.test(path) ||
      !/[\s{}=,;]/.test(path) ||
      (TITLED.test(path) && (!TYPED.test(path) || (SMALL_TITLE.test(path) && !CMD_RE.test(path))))
    )
  )
    return undefined;
  const name = path.slice(path.lastIndexOf('/') + 1);
  const dot = name.lastIndexOf('.');
  const ext = name.slice(dot + 1).toLowerCase();
  if (dot > 0 && EXTENSIONS.has(ext)) return { name: tellingName(path), ext, lines };
  return WHOLE_NAME.test(name) || WHOLE_PATH.test(path)
    ? { name: tellingName(path), ext: 'file', lines }
    : undefined;
}

/** A chat's own folder is called after its first message, which may hold a command. */
const CHAT_FOLDER = new RegExp(`(?<=(?:^|/)${STUDIO_DIR}/)[^/]+/`);

/** The file that an inline code names; a command that names one stays code. */
export const fileInCode = (code: string): FileRef | undefined =>
  CMD_RE.test(code.trim().replace(CHAT_FOLDER, '')) ? undefined : fileRef(code.trim());
