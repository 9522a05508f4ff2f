// Textures painted by formula: the same bricks at every start, and a height for each pixel to give them relief.

export const ARCH3D_TEX_PX = 512;
const N = ARCH3D_TEX_PX;

/** Red, green, blue from 0 to 255, and the height from 0 to 1. */
type Pixel = readonly [number, number, number, number];
/** `n` is the fine grain at the pixel. */
type Painter = (x: number, y: number, n: number) => Pixel;

/**
 * A fixed fraction from 0 up to 1 for a pair of numbers. The large factor spreads neighbouring
 * inputs apart, and subtracting the floor keeps negative values in range too.
 */
function hash(a: number, b: number): number {
  const value = Math.sin(127.1 * a + 311.7 * b) * 43758.5453;
  return value - Math.floor(value);
}
/**
 * All pixels of one cell of `size` by `size` share a value.
 */
const noise = (x: number, y: number, size: number) => hash(Math.floor(x / size), Math.floor(y / size));
const grey = (v: number, height: number): Pixel => [v, v, v, height];
const GROUT: Pixel = [120, 118, 112, 0];

/** Pieces laid in rows, every other row shifted: the place within the piece, and the piece's own chance. */
function laid(x: number, y: number, length: number, height: number, shift = length / 2) {
  const row = Math.floor(y / height);
  // A brick is 106.7 by 32 pixels. At x 100, y 40 the row is 1, so the shift of 53.3 gives 153.3
  // along it, the second brick, with u 46.7 and v 8. Clear of the joints, that pixel is brick.
  const along = x + (row % 2) * shift;
  return { u: along % length, v: y % height, k: hash(Math.floor(along / length), row) };
}

const boards =
  (rows: number, length: number, joint: number, hasButts: boolean): Painter =>
  (x, y, n) => {
    const width = N / rows;
    const row = Math.floor(y / width);
    const along = x + hash(row, 3) * length;
    // The joint between rows is a share of the board's width, 2 pixels for siding; the butts are 2
    // pixels wide. Height 0 sinks both below the wood, which lies at 0.6 or more.
    if (y % width < width * joint || (hasButts && along % length < 2)) return [70, 60, 52, 0];
    const k = hash(row, Math.floor(along / length));
    const fibre = 0.5 + 0.5 * Math.sin(0.06 * x + 3 * Math.sin(0.15 * y + 9 * k) + 20 * k);
    // The factors peak at 1.07 and 1.02, so v stays below 252.
    const v = (0.75 + 0.2 * k + 0.12 * fibre) * (0.92 + 0.1 * n) * 230;
    return [v, 0.9 * v, 0.78 * v, 0.6 + 0.2 * fibre];
  };

const blades: Painter = (x, y) => {
  const blade = noise(x, y, 2);
  const v = 0.55 + 0.35 * blade + 0.15 * noise(x + 7, y + 3, 9) + 0.1 * noise(x, y, 64);
  return [210 * v, 235 * v, 200 * v, blade];
};

const grain: Painter = (_x, _y, n) => grey(238 * (0.94 + 0.08 * n), n);

const PAINTERS = {
  brick(x, y, n) {
    const [length, course] = [N / 4.8, N / 16];
    const { u, v, k } = laid(x, y, length, course);
    if (v < 0.13 * course || u < 0.04 * length) return [182 - 20 * n, 176 - 20 * n, 165 - 20 * n, 0];
    const light = 0.82 + 0.3 * n;
    return [(150 + 50 * k) * light, (62 + 22 * k) * light, (45 + 14 * k) * light, 0.7 + 0.3 * n];
  },
  plaster: grain,
  siding: boards(10, N, 0.04, false),
  tiles_roof(x, y, n) {
    const size = N / 5;
    const { u, v, k } = laid(x, y, size, size);
    const down = v / size;
    // Height and brightness grow with v and drop back where the next row starts, which makes the
    // step of overlapping tiles. The sine bulges each tile across its width.
    return grey(
      (0.7 + 0.25 * down + 0.1 * k) * (0.9 + 0.1 * n) * 235,
      0.6 * down + 0.4 * Math.sin((Math.PI * u) / size),
    );
  },
  metal_roof(x, _y, n) {
    // Above 0 only in the middle third of each strip of 85.3 pixels, and 1 along its centre line.
    const ridge = Math.max(0, 1 - 6 * Math.abs((x % (N / 6)) / (N / 6) - 0.5));
    return grey(215 + 25 * ridge - 10 * n, ridge);
  },
  concrete: (x, y, n) => grey(200 * (0.94 + 0.08 * n + 0.05 * noise(x, y, 40)), n),
  wood_floor: boards(10, N / 1.6, 0.04, true),
  tile(x, y, n) {
    const { u, v, k } = laid(x, y, N / 4, N / 4, 0);
    const light = 232 - 10 * k - 6 * n;
    return u < 3 || v < 3 ? GROUT : [light, light, light + 3, 0.8];
  },
  grass: blades,
  paver(x, y, n) {
    const { u, v, k } = laid(x, y, N / 7.5, N / 15);
    const light = (150 + 40 * k) * (0.85 + 0.2 * n);
    return u < 4 || v < 4 ? GROUT : [light, 0.96 * light, 0.9 * light, 0.8];
  },
  deck: boards(14, N, 0.08, true),
  bark(x, y, n) {
    const furrow = 0.5 + 0.5 * Math.sin(0.25 * x + 4 * Math.sin(0.03 * y) + 2 * noise(x, y, 8));
    const v = (0.55 + 0.4 * furrow) * (0.85 + 0.2 * n) * 150;
    return [v, 0.82 * v, 0.68 * v, furrow];
  },
  fabric(x, y, n) {
    const weave = (Math.floor(x / 2) + Math.floor(y / 2)) % 2;
    return grey(215 + 18 * weave + 15 * n, 0.5 * weave + 0.5 * n);
  },
  paint: grain,
  leaves: blades,
} satisfies Record<string, Painter>;

export type TextureSet = keyof typeof PAINTERS;

/** Every set has the same grain, and it is most of the work. */
let sharedGrain: Float32Array | undefined;
/**
 * The weights add up to 1, which keeps the grain between 0 and 1 as the painters expect.
 */
const grainAt = (x: number, y: number) =>
  0.6 * noise(x, y, 1) + 0.25 * noise(x, y, 4) + 0.15 * noise(x, y, 16);

export function arch3dPaint(set: TextureSet) {
  // Computed at the first call and kept for all later sets, so nobody may write to it.
  sharedGrain ??= new Float32Array(N * N).map((_, at) => grainAt(at % N, Math.floor(at / N)));
  // Filled with 255 because the loop writes only three channels and alpha must stay opaque.
  // Clamped storage also rounds the fractions.
  const pixels = new Uint8ClampedArray(N * N * 4).fill(255);
  const heights = new Float32Array(N * N);
  const painter: Painter = PAINTERS[set];
  for (let at = 0; at < N * N; at++) {
    const pixel = painter(at % N, Math.floor(at / N), sharedGrain[at] ?? 0);
    for (let channel = 0; channel < 3; channel++) pixels[4 * at + channel] = pixel[channel] ?? 0;
    heights[at] = pixel[3];
  }
  return { pixels, heights };
}

/** The relief picture of a height field. Neighbours wrap round the edges, so the tile has no seam. */
export function arch3dNormal(heights: Float32Array, strength: number) {
  const pixels = new Uint8ClampedArray(N * N * 4).fill(255);
  // N is added first because -1 % N is -1 in JavaScript: column -1 becomes 511.
  const height = (x: number, y: number) => heights[((y + N) % N) * N + ((x + N) % N)] ?? 0;
  for (let at = 0; at < N * N; at++) {
    const [x, y] = [at % N, Math.floor(at / N)];
    const dx = (height(x - 1, y) - height(x + 1, y)) * strength;
    const dy = (height(x, y - 1) - height(x, y + 1)) * strength;
    // Scales the vector (dx, dy, 1) to length 1 and maps -1 to 1 onto 0 to 255. Level ground gives
    // 127.5, 127.5, 255, and a greater strength tilts the slopes more.
    const half = 127.5 / Math.sqrt(dx * dx + dy * dy + 1);
    pixels[4 * at] = dx * half + 127.5;
    pixels[4 * at + 1] = dy * half + 127.5;
    pixels[4 * at + 2] = half + 127.5;
  }
  return pixels;
}
