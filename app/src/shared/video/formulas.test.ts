import { describe, expect, test } from 'vitest';
import { gradeCurve, gradeFx, gradeNeedsGl, gradeParseCube } from './video-grade.ts';
import { kfAt, kfExpr, kfNorm, kfValue } from './video-kf.ts';
import { frameCss, motionAt, motionEase } from './video-motion.ts';
import { speedNow, speedNum, speedPts, speedRamp, speedSrc } from './video-speed.ts';
import { textFxAt } from './video-textfx.ts';
import { pipBox, timeFx } from './video-time.ts';

describe('keyframes', () => {
  // biome-ignore format: one case a line
  test.each([
    [null, {}],
    [{ zoom: 'x', px: [[1], [1, 2, 3]] }, {}],
    [{ zoom: [[5, 900], ['abc', 'abc']] }, { zoom: [[0, 100], [5, 400]] }],
    [{ rot: [[-1, 7], [0, 8]] }, { rot: [[0, 7]] }],
    [{ vol: [[0, 1], [0.0008, 2], [0.0016, 3]] }, { vol: [[0, 1]] }],
    [{ vol: [[0, 1], [0.0011, null]] }, { vol: [[0, 1], [0.0011, 0]] }],
  ])('%j is made valid', (raw, valid) => expect(kfNorm(raw)).toEqual(valid));

  test('the first 32 keys by time stay', () => {
    const { px } = kfNorm({ px: Array.from({ length: 40 }, (_, i) => [40 - i, 0]) });
    expect([px?.length, px?.at(-1)?.[0]]).toEqual([32, 32]);
  });

  test('a value runs straight from key to key and stands still outside them', () => {
    const keys = kfNorm(JSON.parse('{"zoom":[[0,100],[2,150],[5,120]]}')).zoom ?? [];
    expect([-1, 1, 2, 3.5, 9].map((t) => kfAt(keys, t))).toEqual([100, 125, 150, 135, 120]);
    expect(kfExpr(keys)).toBe(
      'if(lt(t,0),100,if(lt(t,2),100+(50)*(t-0)/2,if(lt(t,5),150+(-30)*(t-2)/3,120)))',
    );
    expect([kfValue({}, 'vol', 0), kfValue({ vol: 40 }, 'vol', 0), kfValue({ fx: {} }, 'zoom', 0)]).toEqual([
      100, 40, 100,
    ]);
  });
});

describe('speed', () => {
  test('is read to hundredths within its range', () => {
    const given = [0, -2, 'abc', null, 0.05, 12, 1.234, 0.125, '2'];
    expect(given.map((value) => speedNum(value))).toEqual([1, 1, 1, 1, 0.1, 10, 1.23, 0.13, 2]);
    expect([speedRamp(1.004, 1), speedRamp(1.13, 1.12), speedRamp('abc', 1)]).toEqual([0, 1.13, 0]);
  });

  test('a ramp uses up the whole source, also a slow one over ten minutes', () => {
    const clip = { speed: 1, ramp: 1.1 };
    expect([speedNow(clip, -1, 600), speedNow(clip, 700, 600)]).toEqual([1, 1.1]);
    const formula = speedPts(clip, 600)[1]?.slice("setpts='".length, -1);
    const clipTime = new Function('T', 'TB', 'sqrt', 'max', `return ${formula}`);
    expect(clipTime(speedSrc(clip, 600, 600), 1, Math.sqrt, Math.max)).toBeCloseTo(600, 2);
  });
});

test('motion and frame', () => {
  expect([motionAt('', 20, 0), motionAt('constructor', 20, 0), frameCss({}, 0.5)]).toEqual([null, null, '']);
  expect([motionEase('out', -1), motionEase('', 2), motionEase('punch', 0.3)]).toEqual([0, 1, 1]);
  expect(frameCss({ move: 'panright', moveAmt: 25, zoom: 50, px: 100, rot: 9, mirror: true }, 0)).toBe(
    'scale(1.25) translate(10%, 0%) scale(0.5) translate(50%, 0%) rotate(9deg) scaleX(-1)',
  );
});

test('time effects and the picture in a corner', () => {
  expect(timeFx({ rev: 1, hold: '2', pip: { name: '' } })).toEqual({ rev: false, hold: 0, pip: null });
  expect(timeFx({ pip: { name: 'a', size: 40, corner: 'x' } }).pip).toMatchObject({ corner: 'tr', size: 33 });
  expect(pipBox({ corner: 'tr', size: 33 }, 1920, 1080, 0)).toEqual({ x: 1243, y: 43, w: 634, h: 356 });
  expect(pipBox({ corner: 'bl', size: 25 }, 1080, 1920, 9 / 16)).toEqual({ x: 43, y: 1397, w: 270, h: 480 });
  // A phone's upright picture in a wide film stays inside it.
  expect(pipBox({ corner: 'br', size: 33 }, 1920, 1080, 9 / 16)).toEqual({ x: 1317, y: 43, w: 560, h: 994 });
});

test('a short caption takes a third of its time to enter and to leave', () => {
  const text = { dur: 0.75, anim: 'up', out: 'pop' };
  expect(textFxAt(text, 0.125)).toEqual({ a: 0.5, dx: 0, dy: 0.015, s: 1 });
  expect(textFxAt(text, 0.25)).toEqual({ a: 1, dx: 0, dy: 0, s: 1 });
  expect(textFxAt(text, 0.75)).toEqual({ a: 0, dx: 0, dy: 0, s: 0.85 });
});

describe('grade', () => {
  test('is made valid', () => {
    const fx = gradeFx({
      crop: { l: 60 },
      lut: 'look.png',
      key: { color: '#00FF00', sim: 0 },
      blend: 'normal',
    });
    expect(fx).toMatchObject({
      crop: { l: 45 },
      lut: '',
      key: { color: '#00ff00', sim: 1, soft: 10 },
      blend: '',
    });
    expect(gradeNeedsGl(gradeFx({ crop: { l: 5 }, blend: 'screen', key: { color: '#0f0' } }))).toBe(false);
    expect(gradeNeedsGl(gradeFx({ lut: 'Film.CUBE' }))).toBe(true);
  });

  test.each([
    [{ s: 20 }, [0.1985, 0.3509, 0.5014, 0.7532]],
    [{ s: -50, h: 50 }, [0, 0.001, 0.5049, 1]],
  ])('the curve of %j', (curve, values) => {
    const table = gradeCurve(gradeFx({ curve }));
    expect([32, 64, 128, 192].map((i) => Number(table[i]?.toFixed(4)))).toEqual(values);
  });

  test('a cube file gives its first n³ triples, or nothing', () => {
    const cube = (size: number, rows: number) =>
      gradeParseCube(`# note\r\nTITLE "x"\nlut_3d_size  ${size}\n0.1 0.2\n${'1 0 .5\r\n'.repeat(rows)}`);
    expect([...(cube(2, 9)?.data ?? [])]).toEqual(Array(8).fill([1, 0, 0.5]).flat());
    expect([cube(2, 7), cube(1, 8), cube(66, 8)]).toEqual([null, null, null]);
  });
});
