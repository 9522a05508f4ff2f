/** In these a system notes how it shows a folder, or its pictures. */
export const FOLDER_NOTES = ['.DS_Store', 'Thumbs.db'] as const;
/** Besides, the folders of tools: never listed, searched, read or written. Compared in lower case. */
export const FS_SKIP: ReadonlySet<string> = new Set([
  ...FOLDER_NOTES.map((name) => name.toLowerCase()),
  ...['.git', '.hg', '.svn', 'node_modules', '__pycache__', '.venv', '.mypy_cache', '.pytest_cache'],
  ...['.gradle', '.next', '.turbo'],
]);

const DISK_FOLDERS: ReadonlySet<string> = new Set([
  ...['lost+found', '.trashes', '.spotlight-v100', '.fseventsd', '.documentrevisions-v100'],
  ...['$recycle.bin', 'system volume information'],
]);
/** The trash of a disk, and of each person on it. A project's own `.trash` is a folder like any other. */
const TRASH = /^\.Trash(?:-\d+)?$/;

/** Where a project is a whole stick, these stand among its files. They are closed like those of tools, and some nobody may open. */
export const isDiskFolder = (name: string): boolean =>
  DISK_FOLDERS.has(name.toLowerCase()) || TRASH.test(name);

/** Extensions that count as text without a look at the bytes: text attachments, searched documents. */
export const ATTACH_TEXT_EXT: readonly string[] = [
  ...['.txt', '.md', '.mdx', '.markdown', '.rst', '.adoc', '.tex', '.log', '.csv', '.tsv', '.srt', '.vtt'],
  ...['.vcf', '.ics'],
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
  ...[
    '.prisma',
    '.csproj',
    '.fsproj',
    '.vbproj',
    '.sln',
    '.groovy',
    '.gemspec',
    '.podspec',
    '.nix',
    '.tfvars',
  ],
  ...['.hcl', '.hbs', '.ejs', '.pug', '.jinja', '.j2', '.liquid', '.twig', '.erb', '.haml', '.mustache'],
  ...['.glsl', '.wgsl', '.hlsl', '.sol', '.bzl', '.vb', '.fsx', '.elm', '.jl'],
];

/** Extensions of files that are never written as text; any other file is text when its bytes are. */
export const BINARY_EXT: ReadonlySet<string> = new Set([
  ...[
    '.png',
    '.jpg',
    '.jpeg',
    '.gif',
    '.webp',
    '.bmp',
    '.ico',
    '.icns',
    '.tif',
    '.tiff',
    '.heic',
    '.avif',
    '.psd',
  ],
  ...['.mp3', '.wav', '.ogg', '.flac', '.m4a', '.aac', '.mp4', '.mov', '.mkv', '.webm', '.avi'],
  ...['.pdf', '.doc', '.docx', '.xls', '.xlsx', '.ppt', '.pptx', '.odt', '.ods', '.odp', '.epub'],
  ...[
    '.zip',
    '.gz',
    '.tgz',
    '.bz2',
    '.xz',
    '.zst',
    '.7z',
    '.rar',
    '.tar',
    '.jar',
    '.war',
    '.whl',
    '.dmg',
    '.iso',
  ],
  ...['.exe', '.dll', '.so', '.dylib', '.a', '.o', '.class', '.pyc', '.wasm', '.node', '.apk', '.deb'],
  ...['.ttf', '.otf', '.woff', '.woff2', '.eot', '.sqlite', '.sqlite3', '.db', '.parquet'],
]);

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
/** Begins the name of a film or sound that is still being made. */
export const PART_NAME = '.vnt-part-';
/** In a studio: its documents in the order in which they appeared. */
export const STUDIO_ORDER_FILE = '.order.json';
