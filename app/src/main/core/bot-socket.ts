const PATH_MAX = 4096;

/** Where the bot process listens. It is started apart from the workspace, which never makes or removes this file. */
export function botSocketPath(): string {
  const given = process.env.VARNOLT_LIVE_SESSION_SOCKET ?? '';
  if (given.startsWith('/') && given.length <= PATH_MAX) return given;
  return `/tmp/varnolt-live-session-${process.getuid?.() ?? 'user'}.sock`;
}
