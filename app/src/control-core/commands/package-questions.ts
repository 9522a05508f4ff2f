// Programs that tell what is installed, what a project uses or what a library does. With another word they install or change.
import { tableOf } from './flags.ts';

// Words are parted by a zero byte.
const WORD = String.raw`\0(?!-)[^\0]+`;
const WORDS = `(?:${WORD})*`;
const VERSION = String.raw`\0(?:-v|-V|--version)`;
/** Any word but one that names a program, another place or a file to write. */
const CARGO_WORD = String.raw`\0(?!-[CZ]|--conf|--lockf|\+)[^\0]+`;
const GO_LIST_FLAG = String.raw`\0-(?:m|e|deps|test|find|versions|json(?:=[\w,]+)?|f=[^\0]+|f\0[^\0]+)`;

export const PACKAGE_QUESTIONS = tableOf<string>({
  // With -http it starts a server.
  go: String.raw`\0(?:doc(?:\0-(?:all|c|cmd|short|src|u))*${WORDS}|list(?:${GO_LIST_FLAG})*${WORDS}|mod\0(?:graph|verify|why(?:\0-m)?${WORDS})|help${WORDS})`,
  rustup: String.raw`${VERSION}|\0show(?:\0(?:active-toolchain|home|profile))?|\0which${WORD}|\0(?:toolchain|target|component)\0list(?:\0-[vq]|\0--installed|\0--toolchain${WORD})*`,
  cargo: String.raw`\0(?:tree|metadata)(?:${CARGO_WORD})*|\0(?:--list|locate-project)`,
  uv: String.raw`\0pip\0(?:list|show|freeze|check|tree)${WORDS}`,
  npm: String.raw`\0pkg\0get${WORDS}`,
  dotnet: String.raw`\0--(?:info|version|list-sdks|list-runtimes)`,
  mvn: VERSION,
  gradle: VERSION,
  php: String.raw`\0(?:-m|--version)`,
  composer: String.raw`${VERSION}|\0(?:show|info|why|depends|licenses)(?:\0-[^\0]+)*${WORDS}`,
  bundle: String.raw`${VERSION}|\0(?:list|info|show)(?:\0--(?:paths?|name-only))*${WORDS}`,
  gem: String.raw`${VERSION}|\0(?:list|which)(?:\0--local)?${WORDS}`,
  dpkg: String.raw`\0-[lsL]${WORDS}`,
  apt: String.raw`\0list(?:\0--installed)?${WORDS}`,
  'apt-cache': String.raw`\0(?:policy|show|search)${WORDS}`,
  brew: String.raw`${VERSION}|\0list(?:\0--versions)?${WORDS}`,
});
