import { readFileSync, readlinkSync } from 'node:fs';
import { homedir, userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { unescape as unescapePath } from 'node:querystring';
import { botSocketPath } from '../../core/bot-socket.ts';
import { namesIn } from '../../core/look-up.ts';
import { userDataDir } from '../../core/user-data.ts';

// The developer tools' caches under ~/Library must stay readable, so only its sensitive folders stand here.
const MAC_PLACES = [
  'Library/Keychains',
  'Library/Cookies',
  'Library/Application Support/Google/Chrome',
  'Library/Application Support/Microsoft Edge',
  'Library/Application Support/BraveSoftware',
  'Library/Application Support/Firefox',
  'Library/Safari',
  'Library/Messages',
  'Library/Mail',
];
// Browsers that came as a snap or a flatpak keep their profiles in places of their own.
const LINUX_PLACES = ['.mozilla', 'snap/firefox', 'snap/chromium', '.var/app'];
const KEY_PLACES = [
  '.ssh',
  '.aws',
  '.gnupg',
  '.config',
  '.netrc',
  '.git-credentials',
  '.npmrc',
  '.docker',
  '.kube',
  '.pypirc',
  '.zsh_history',
  '.bash_history',
  // The person's own logins to the same agents, outside the workspace.
  '.claude/.credentials.json',
  '.codex/auth.json',
];
const PERSONAL_DIRS = ['Documents', 'Desktop', 'Downloads', 'Pictures', 'Movies', 'Music'];

export const KEYCHAINS = () => join(homedir(), 'Library/Keychains');

/** The person's key, password, history and browser places: closed to the agents at every access level. */
export function homeDenyPaths(): string[] {
  const own = process.platform === 'darwin' ? MAC_PLACES : LINUX_PLACES;
  return [...KEY_PLACES, ...own].map((name) => join(homedir(), name));
}

/**
 * Linux: behind these sockets programs outside the cage do what they are asked: the session's bus and the terminal
 * multiplexers start others, a browser loads apps, the X server presses the person's keys.
 */
export function sessionPlaces(): string[] {
  const { uid, username } = userInfo();
  const { XDG_RUNTIME_DIR = '' } = process.env;
  const multiplexers = [`/tmp/tmux-${uid}`, `/run/screen/S-${username}`];
  return [XDG_RUNTIME_DIR, `/run/user/${uid}`, '/tmp/.X11-unix', ...multiplexers, ...browserSockets()];
}

// Here the system's manager starts whatever root asks for, outside every cage.
const SYSTEM_SOCKETS = ['/run/dbus/system_bus_socket', '/run/systemd/private'];

/**
 * Sockets of the same kind that lie among the files of other programs, so that each is closed alone: the session's bus
 * where there is no session folder, the system's in a workspace that root has started, and the bot's, where an agent
 * could pose as the workspace and be handed a phone's PIN.
 */
export function busSockets(): string[] {
  const addresses = (process.env.DBUS_SESSION_BUS_ADDRESS ?? '').matchAll(/\bpath=([^,;]+)/g);
  // The address writes unusual characters as "%20".
  const session = [...addresses].map(([, path = '']) => unescapePath(path));
  return [...session, botSocketPath(), ...(userInfo().uid === 0 ? SYSTEM_SOCKETS : [])];
}

const CONTAINER_SOCKETS = [
  '/run/docker.sock',
  '/var/run/docker.sock',
  '/run/cri-dockerd.sock',
  '/run/docker/containerd/containerd.sock',
  '/run/containerd/containerd.sock',
  '/run/containerd/containerd.sock.ttrpc',
  '/run/k3s/containerd/containerd.sock',
  '/run/podman/podman.sock',
  '/run/crio/crio.sock',
  '/run/buildkit/buildkitd.sock',
  '/run/libvirt/libvirt-sock',
  '/run/libvirt/virtqemud-sock',
  '/var/lib/incus/unix.socket',
  '/var/lib/lxd/unix.socket',
  '/var/snap/lxd/common/lxd/unix.socket',
];
const OWN_CONTAINER_SOCKETS = ['.colima/default/docker.sock', '.rd/docker.sock'];

/** A container engine mounts the whole machine for whoever asks. Those without root listen in the session's folder. */
export function containerSockets(): string[] {
  const named = ['DOCKER_HOST', 'CONTAINER_HOST', 'BUILDKIT_HOST'].flatMap(
    (name) => /^unix:\/\/(\/.+)/.exec(process.env[name] ?? '')?.[1] ?? [],
  );
  return [...CONTAINER_SOCKETS, ...OWN_CONTAINER_SOCKETS.map((name) => join(homedir(), name)), ...named];
}

/** A running browser keeps its socket in a temporary folder, to which a link in its profile leads. */
function browserSockets(): string[] {
  const config = join(homedir(), '.config');
  const names = [...namesIn(config), 'BraveSoftware/Brave-Browser'];
  return [join(userDataDir(), 'browser'), ...names.map((name) => join(config, name))].flatMap((profile) => {
    try {
      return [dirname(readlinkSync(join(profile, 'SingletonSocket')))];
    } catch {
      return [];
    }
  });
}

/** Closed too, until a project, a card's Allow or the right to read anywhere opens them. */
export function personalDirs(): string[] {
  const named = PERSONAL_DIRS.map((name) => join(homedir(), name));
  return [...new Set([...named, ...(process.platform === 'darwin' ? [] : desktopDirs())])];
}

/** Linux desktops name these folders in the person's language ("~/Документы") and keep the list in a file. */
function desktopDirs(): string[] {
  let list: string;
  try {
    list = readFileSync(join(homedir(), '.config/user-dirs.dirs'), 'utf8');
  } catch {
    return [];
  }
  const lines = list.matchAll(
    /^XDG_(?:DESKTOP|DOWNLOAD|DOCUMENTS|MUSIC|PICTURES|VIDEOS)_DIR="\$HOME\/([^"/]+)"/gm,
  );
  return [...lines].map(([, name = '']) => join(homedir(), name));
}
