import { existsSync, mkdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { callHere, callWith } from '../../core/safe/patient-fs.ts';
import { fillDisk } from '../files/testing/full-disk.ts';
import { approve, gate, init, isApprovedRoot, leadsElsewhere } from './approved-roots.ts';

let dir: string;
let [one, two, three] = ['', '', ''];
const data = (name: string) => join(dir, 'data', name);
const restart = () => init({});

beforeEach(() => {
  dir = tempFolder();
  [one, two, three] = [join(dir, 'one'), join(dir, 'two'), join(dir, 'three')];
  for (const folder of [one, two, three, data('')]) mkdirSync(folder);
  vi.stubEnv('VARNOLT_USER_DATA', data(''));
  restart();
});
afterEach(() => void vi.unstubAllEnvs());

test('the first call with content seeds the list; then the window adds nothing', () => {
  expect(gate([], [])).toEqual({ accepted: [], rejected: [] });
  expect(existsSync(data('project-roots.json'))).toBe(false);
  expect(gate([one], [one, two])).toEqual({ accepted: [one], rejected: [] });
  restart();
  expect(gate([two, three], [three])).toEqual({ accepted: [two], rejected: [three] });
  expect(statSync(data('project-roots.json')).mode & 0o777).toBe(0o600);
  expect(existsSync(data('project-roots.initialized'))).toBe(true);
});

test('a chosen folder is the same root through a link; one that leads nowhere is not kept', () => {
  gate([one]);
  symlinkSync(two, join(dir, 'link'));
  symlinkSync('loop', join(dir, 'loop'));
  approve(join(dir, 'link'));
  approve(join(dir, 'loop'));
  restart();
  expect([one, two, join(dir, 'link'), three, join(dir, 'loop')].map((path) => isApprovedRoot(path))).toEqual(
    [...[true, true, true, false, false]],
  );
  expect(JSON.parse(readFileSync(data('project-roots.json'), 'utf8')).roots).toEqual([one, two]);
});

test('a folder that a link has replaced is open no more, also after a restart, until the person chooses it again', () => {
  gate([one, two]);
  rmSync(one, { recursive: true });
  symlinkSync(three, one);
  for (const start of [() => undefined, restart]) {
    start();
    expect(gate([one, two])).toEqual({ accepted: [two], rejected: [one] });
    expect([one, two, three].map((path) => leadsElsewhere(path))).toEqual([true, false, false]);
  }
  approve(one);
  expect(gate([one])).toEqual({ accepted: [one], rejected: [] });
  expect(leadsElsewhere(one)).toBe(false);
});

test('a folder that is chosen while the disk is full is refused, and taken once there is room', () => {
  gate([one]);
  fillDisk(data(''));
  expect(() => approve(two)).toThrow('ENOSPC');
  expect(isApprovedRoot(two)).toBe(false);
  callWith(callHere);
  approve(two);
  restart();
  expect([one, two].map((path) => isApprovedRoot(path))).toEqual([true, true]);
});

test('approving before the first call leaves the seeding open', () => {
  approve(three);
  restart();
  expect(gate([one])).toEqual({ accepted: [one], rejected: [] });
  expect(isApprovedRoot(three)).toBe(true);
});

test.each([
  ['damaged', '{"version":1,"roo'],
  ['no record', '[]'],
  ['made to look new', '{"version":1,"initialized":false,"roots":[]}'],
  ['gone', undefined],
])('a list that is %s beside its marker is never seeded again', (_name, text) => {
  gate([one]);
  if (text === undefined) rmSync(data('project-roots.json'));
  else writeFileSync(data('project-roots.json'), text);
  restart();
  expect(gate([one], [one, two])).toEqual({ accepted: [], rejected: [one] });
  if (text !== undefined) expect(readFileSync(data('project-roots.json.corrupt'), 'utf8')).toBe(text);
  approve(two);
  restart();
  expect(gate([one, two], [one])).toEqual({ accepted: [two], rejected: [one] });
});

test('a list that can not be read is set aside when a new one is written', () => {
  gate([one]);
  const file = data('project-roots.json');
  rmSync(file);
  mkdirSync(file);
  restart();
  expect(isApprovedRoot(one)).toBe(false);
  expect(existsSync(file)).toBe(true);
  approve(two);
  restart();
  expect([one, two].map((path) => isApprovedRoot(path))).toEqual([false, true]);
  expect(statSync(`${file}.corrupt`).isDirectory()).toBe(true);
});

test('without a marker a damaged list is a first start, and an empty one heals', () => {
  writeFileSync(data('project-roots.json'), '{');
  expect(gate([one])).toEqual({ accepted: [one], rejected: [] });
  writeFileSync(data('project-roots.json'), '{"version":1,"initialized":true,"roots":[]}');
  restart();
  expect(gate([one, two], [one])).toEqual({ accepted: [one], rejected: [two] });
});

test('a change behind the seal closes the list', () => {
  gate([one]);
  const stamped: string[] = [];
  init({ seal: { intact: (file) => !file.endsWith('.json'), stamp: (file) => stamped.push(file) } });
  expect(gate([one], [one])).toEqual({ accepted: [], rejected: [one] });
  approve(two);
  expect(stamped).toEqual([data('project-roots.json')]);
});
