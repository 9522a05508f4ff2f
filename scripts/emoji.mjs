// Makes app/data/emoji.json. Its sources are large and rarely needed, so they are installed elsewhere:
//   npm install --prefix FOLDER unicode-emoji-json@0.9.0 cldr-annotations-full@49.0.0
//   node scripts/emoji.mjs FOLDER
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { transformSync } from 'esbuild';

const TAB_ICONS = ['😀', '👋', '🐻', '🍎', '🚗', '⚽', '💡', '🔣', '🏁'];

const [folder] = process.argv.slice(2);
if (!folder) throw new Error('Name the folder in which the two packages are installed.');
const read = (path) => JSON.parse(readFileSync(join(folder, 'node_modules', path), 'utf8'));

const rule = transformSync(readFileSync('app/src/shared/emoji-reaction.ts', 'utf8'), { loader: 'ts' });
const { isEmojiReaction } = await import(`data:text/javascript,${encodeURIComponent(rule.code)}`);

const annotations = ['ru', 'en', 'hy'].map(
  (lang) => read(`cldr-annotations-full/annotations/${lang}/annotations.json`).annotations.annotations,
);

/** Flags and joined people have no annotations: their English name is all they get. */
function entryOf({ emoji, name }) {
  const key = emoji.replaceAll('\uFE0F', '');
  const phrases = annotations.flatMap((known) => [
    ...(known[key]?.tts ?? []),
    ...(known[key]?.default ?? []),
  ]);
  const kept = [];
  for (const phrase of [...phrases, name].map((text) => text.toLowerCase().replaceAll('|', ' ')))
    if (!kept.some((longer) => longer.includes(phrase))) kept.push(phrase);
  return `${emoji} ${kept.join(' ')}`;
}

const groups = read('unicode-emoji-json/data-by-group.json').map(({ slug, emojis }, at) => ({
  icon: TAB_ICONS[at],
  titleKey: `emoji.group.${slug}`,
  data: emojis
    .filter(({ emoji }) => isEmojiReaction(emoji))
    .map(entryOf)
    .join('|'),
}));
writeFileSync('app/data/emoji.json', `${JSON.stringify(groups, null, 2)}\n`);
