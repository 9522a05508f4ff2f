/** Folders of tools: never listed, searched, read or written. Compared in lower case. */
export const FS_SKIP: ReadonlySet<string> = new Set([
  ...['.git', '.hg', '.svn', 'node_modules', '__pycache__', '.venv', '.mypy_cache', '.pytest_cache'],
  ...['.gradle', '.next', '.turbo'],
]);

/** Extensions that count as text: text attachments, searched documents, the files an agent may propose to edit. */
export const ATTACH_TEXT_EXT: readonly string[] = [
  ...['.txt', '.md', '.mdx', '.markdown', '.rst', '.adoc', '.tex', '.log', '.csv', '.tsv', '.srt', '.vtt'],
  ...[
    '.json',
    '.jsonl',
    '.json5',
    '.jsonc',
    '.yaml',
    '.yml',
    '.toml',
    '.ini',
    '.cfg',
    '.conf',
    '.properties',
  ],
  ...['.xml', '.html', '.htm', '.css', '.scss', '.sass', '.less', '.styl', '.vue', '.svelte', '.astro'],
  ...[
    '.js',
    '.mjs',
    '.cjs',
    '.jsx',
    '.ts',
    '.mts',
    '.cts',
    '.tsx',
    '.py',
    '.rb',
    '.php',
    '.pl',
    '.lua',
    '.r',
  ],
  ...['.go', '.rs', '.zig', '.c', '.h', '.cc', '.cpp', '.hpp', '.cs', '.m', '.mm', '.java', '.kt', '.kts'],
  ...['.scala', '.swift', '.dart', '.ex', '.exs', '.erl', '.hs', '.clj', '.sh', '.bash', '.zsh', '.fish'],
  ...['.ps1', '.bat', '.sql', '.graphql', '.proto', '.gradle', '.cmake', '.mk', '.tf', '.diff', '.patch'],
];

export const IMG_MIME: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.bmp': 'image/bmp',
  '.svg': 'image/svg+xml',
};

/** The folder of a project that holds one studio for each chat. */
export const STUDIO_DIR = 'Студия';
/** In a studio: its documents in the order in which they appeared. */
export const STUDIO_ORDER_FILE = '.order.json';
