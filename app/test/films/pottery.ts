// What the films show: the files of an invented pottery.
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { Page } from 'playwright-core';

/**
 * The keys are paths inside the project folder. `setStage` turns the whole object into JSON,
 * translates that text and parses it again, so a translated phrase must leave the JSON valid. The
 * films lean on the wording too: `onboarding/all` replaces "to Friday" in index.html.
 */
export const PROJECT = {
  'README.md': '# Glina pottery\n\nThe site of our workshop.\n',
  'index.html': '<h1>Glina</h1>\n<p>Open Monday to Friday</p>\n',
  'prices.csv': 'item,price\nVase,48\nCup,14\n',
  'styles/site.css': 'body { font-family: serif; }\n',
};

/**
 * `intro/docs` finds two of these tasks by their text to tick them. The prices agree with
 * prices.csv (48 and 14), and the bowl's $26 with the answer in `onboarding/projects`.
 */
export const FAIR_PLAN = `# Spring fair

Saturday, 10:00 to 18:00, in the old market hall. We bring forty pieces and a wheel.

## Before the fair

- [x] Book the stall
- [ ] Fire the last vases
- [ ] Print the price tags
- [ ] Ask Boris for the van

## What we bring

| Piece | Count | Price |
|---|---|---|
| Tall vase | 12 | $48 |
| Cup | 20 | $14 |
| Bowl | 8 | $26 |
`;

const SCENES = [
  { wall: '#e9dcc9', glaze: '#2f6f73', sun: '#f6c177' },
  { wall: '#cfdcd6', glaze: '#c4623a', sun: '#fdf3dc' },
  { wall: '#e8cfc5', glaze: '#34487a', sun: '#fbe9d0' },
] as const;

/**
 * The sun moves left with the scene: `cx` is 96, 80 and 64 for 0, 1 and 2. `slice` fills the frame
 * and crops the rest. At 720x1280 about 51 of the 160 units stay, centred on 80, so the vase
 * remains while the cup and the bowl fall outside.
 */
function stillLife(scene: number): string {
  const { wall, glaze, sun } = SCENES[scene] ?? SCENES[0];
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 90" preserveAspectRatio="xMidYMid slice">
    <linearGradient id="s"><stop stop-color="#fff" stop-opacity=".3"/><stop offset=".4" stop-opacity="0"/><stop offset="1" stop-opacity=".3"/></linearGradient>
    <path id="v" d="M74 36h12c-2 8 9 12 9 22 0 8-5 14-8 16H73c-3-2-8-8-8-16 0-10 11-14 9-22z"/>
    <rect width="160" height="90" fill="${wall}"/><circle cx="${96 - 16 * scene}" cy="32" r="22" fill="${sun}"/>
    <rect y="68" width="160" height="22" fill="#a9784e"/><ellipse cx="86" cy="74" rx="18" ry="2.5" opacity=".2"/>
    <path d="M80 38Q78 22 69 13M80 38Q83 24 91 17" fill="none" stroke="#4d6240" stroke-width=".7"/>
    <path d="M77 26q-8 1-11-4 8-2 11 4M73 18q1-7 6-8 0 7-6 8M84 26q7 1 10-3-7-2-10 3M88 20q0-7 5-9 1 6-5 9M70 14q-6 0-7-5 6 0 7 5" fill="#5f7a4e"/>
    <use href="#v" fill="${glaze}"/><use href="#v" fill="url(#s)"/>
    <path d="M106 66h22q-1 10-8 11h-6q-7-1-8-11M38 64h13v9q0 3-3 3h-7q-3 0-3-3z" fill="#f7f1e6"/>
  </svg>`;
}

/** A vase on a table, in one of three colourings. The page draws it. */
export async function drawStillLife(page: Page, path: string, scene: number, width = 1280, height = 720) {
  // The callback runs in the browser and can't reach this module's variables, so the markup and
  // the size go in as its argument.
  const picture = await page.evaluate(
    async ({ svg, ...size }) => {
      // Without the escaping, the first `#` of a colour would end the data address.
      const image = Object.assign(new Image(), { src: `data:image/svg+xml,${encodeURIComponent(svg)}` });
      await image.decode();
      const canvas = Object.assign(document.createElement('canvas'), size);
      canvas.getContext('2d')?.drawImage(image, 0, 0, size.width, size.height);
      return canvas.toDataURL('image/jpeg', 0.95);
    },
    { svg: stillLife(scene).replace('<svg', `<svg width="${width}" height="${height}"`), width, height },
  );
  mkdirSync(dirname(path), { recursive: true });
  // Base64 has no commas, so the greedy cut takes off just the prefix of the data address.
  writeFileSync(path, Buffer.from(picture.replace(/.*,/, ''), 'base64'));
  return path;
}
