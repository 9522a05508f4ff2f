export interface CommandRequest {
  readonly executable: string;
  readonly argv: readonly string[];
  readonly cwd: string;
}

/** How a command sees its project: at the project's own path, behind a private folder that takes every change. */
export interface ProjectView {
  readonly project: string;
  /** The kernel's overlay, mounted by bubblewrap itself or in front of an older one; else a copy. */
  readonly road: 'OVERLAY' | 'OLDER_OVERLAY' | 'COPY';
  /** The names that vanish for the command. Laid right before the start. */
  readonly masks: string;
  /** What the command changed. On the road of a copy the copy itself. */
  readonly changes: string;
  readonly work: string;
  /** Private folders, each with the path at which the command finds it. */
  readonly folders: readonly Shown[];
  /** What the command may only read inside the project: the history of git, without its logins. */
  readonly readOnly: readonly Shown[];
  readonly home: string;
}

export interface Shown {
  readonly from: string;
  readonly at: string;
}

/** Handed in by the caller: nothing in a tool's arguments can widen it. */
export interface CommandPolicy {
  readonly readRoots: readonly string[];
  readonly writeRoots: readonly string[];
  readonly denyPaths: readonly string[];
  readonly timeoutMs: number;
  readonly maxOutputBytes: number;
  /** The command's own temporary folder, one of the write roots. */
  readonly scratchRoot?: string;
  /** Of a test run: the libraries it may read, and the folders whose programs it may call. */
  readonly run?: { readonly libraryRoots: readonly string[]; readonly programDirs: readonly string[] };
  /** Of one command, whether it has the network; of a turn, whether a card can open it to a command. */
  readonly network?: 'OPEN' | 'DENIED';
  /** The files that went with the messages of the turn's chat. */
  readonly attached?: readonly string[];
  /** Linux only. */
  readonly view?: ProjectView;
}

/** In the words of the macOS sandbox runtime. Its hash is the policy hash of a dispatch. */
interface SandboxConfig {
  readonly network: {
    readonly allowedDomains: string[];
    readonly deniedDomains: string[];
    readonly allowLocalBinding: boolean;
    readonly allowUnixSockets: string[];
  };
  readonly filesystem: Readonly<Record<'denyRead' | 'allowRead' | 'allowWrite' | 'denyWrite', string[]>>;
  readonly enableWeakerNestedSandbox: false;
  readonly enableWeakerNetworkIsolation: false;
}

/** One command with every path resolved, as it will run. */
export interface SandboxJob {
  readonly command: CommandRequest;
  /** The line of a shell's command, which also tells how the runs in it ended. */
  readonly shellLine: string | null;
  /** The command's program under the name by which it was called. */
  readonly program: string;
  /** The search path, and where the person's tools find their things. */
  readonly env: Readonly<Record<string, string>>;
  readonly config: SandboxConfig;
  readonly timeoutMs: number;
  readonly maxOutputBytes: number;
  readonly scratch: string | null;
  readonly run: boolean;
  readonly networkOpen: boolean;
  readonly view: ProjectView | null;
}

export interface CommandRunResult {
  readonly outcome: 'SUCCEEDED' | 'FAILED' | 'INTERRUPTED' | 'UNKNOWN';
  /** What the agent reads: `stdout`, `stderr`, `exitCode`, `signal`. */
  readonly value: Readonly<Record<string, unknown>> | null;
  /** What the journal's hash covers. */
  readonly summary: Readonly<Record<string, unknown>>;
  /** Why a command never ran. */
  readonly code?: string;
}

/** What can't be confirmed is never called failed or succeeded. */
export const unknownResult = (code: string): CommandRunResult => ({
  outcome: 'UNKNOWN',
  value: null,
  summary: { code },
  code,
});

export const CLEANUP_UNCONFIRMED = 'TASK_COMMAND_CLEANUP_UNCONFIRMED';
export const SYSTEM_BIN = ['/usr/bin', '/bin'] as const;

const MACOS_READ_ROOTS = [
  ...['/bin', '/usr', '/System', '/dev'],
  // The link through which /bin/sh picks its shell, the tools behind /usr/bin/git, the root certificates.
  ...['/private/var/select/sh', '/Library/Developer/CommandLineTools', '/private/etc/ssl'],
];
const LINUX_READ_ROOTS = [
  ...['/usr', '/bin', '/lib', '/lib64'],
  ...['alternatives', 'ld.so.cache', 'passwd', 'group', 'hosts', 'ssl/certs'].map((name) => `/etc/${name}`),
];

export const systemReadRoots = (platform: string): readonly string[] =>
  platform === 'darwin' ? MACOS_READ_ROOTS : LINUX_READ_ROOTS;

/** What every command may read besides its own places. */
export const SYSTEM_READ_ROOTS = systemReadRoots(process.platform);
