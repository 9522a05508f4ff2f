/*
 * Adds, lists, renews and removes agents and skills for several engines and checks the answers
 * together with the files on disk. Before each test the user data moves to a new temporary folder,
 * which also receives two ready skills that init is pointed to. The first tests cover ordinary
 * use, the later ones refusals, a full disk and links that an agent puts in the way.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { CustomDone } from '../../../shared/channels/engines.ts';
import * as i18n from '../../core/i18n.ts';
import { fillDisk } from '../files/testing/full-disk.ts';
import * as custom from './customizations.ts';
import { removeLeftovers } from './engine-homes.ts';
import { init } from './skills-catalog.ts';

let data: string;
/**
 * A valid request for an own skill; the tests spread it and change single fields.
 */
const item = { kind: 'skill', name: 'translate', description: 'When asked', text: 'Do it' };

function put(path: string, text = ''): string {
  const file = join(data, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
  return file;
}

/**
 * A failed listing and an empty one both give an empty array here.
 */
const names = (engine: string) => {
  const list = custom.listItems(engine);
  return list.ok
    ? list.items.map(({ kind, name, catalog }) => `${kind} ${name}${catalog ? ' ready' : ''}`)
    : [];
};
/**
 * Success gives the empty text, so a comparison with an expected message also fails when the call
 * went through.
 */
const errorOf = (answer: CustomDone) => (answer.ok ? '' : answer.error);

beforeEach(() => {
  data = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', data);
  put('ready/pdf/SKILL.md', '---\nname: pdf\ndescription: Reads "PDF" files\n---\n');
  // The mode is set separately because writeFileSync creates the file without execute rights; a
  // later test checks that the copy keeps them.
  chmodSync(put('ready/pdf/bin/run', '#!/bin/sh\n'), 0o755);
  put('ready/skill-creator/SKILL.md');
  init({ folder: join(data, 'ready') });
});
afterEach(() => void vi.unstubAllEnvs());

test('the Claude program finds agents and skills in one plug-in folder', () => {
  expect(custom.claudePluginInfo()).toBeNull();
  expect(custom.addItem('claude', { ...item, kind: 'agent' })).toEqual({ ok: true });
  const dir = join(data, 'claude-home/user-plugin');
  expect(custom.claudePluginInfo()).toEqual({ dir, agents: 1, skills: 0 });
  expect(custom.addItem('claude', item)).toEqual({ ok: true });
  expect(custom.claudePluginInfo()).toEqual({ dir, agents: 1, skills: 1 });
  expect(readFileSync(join(dir, 'agents/translate.md'), 'utf8')).toBe(
    '---\nname: translate\ndescription: "When asked"\n---\n\nDo it\n',
  );
  expect(JSON.parse(readFileSync(join(dir, '.claude-plugin/plugin.json'), 'utf8')).name).toBe('my');
  // For Claude an agent and a skill may share a name, so removing one must leave the other.
  custom.removeItem('claude', 'agent', 'translate');
  expect(names('claude')).toEqual(['skill translate']);
});

test('a description can never leave its line, and reads back as it was', () => {
  const description = 'Say "hi" \\ to\n---\nall';
  custom.addItem('gemini', { ...item, description });
  // Each line break became a space, while the quotes and the backslash were escaped on writing and
  // restored on reading.
  expect(custom.listItems('gemini')).toMatchObject({ items: [{ description: 'Say "hi" \\ to --- all' }] });
  // Index 3 is the line that closes the header, after the opening line, the name and the
  // description.
  expect(readFileSync(join(custom.skillsDir('gemini'), 'translate/SKILL.md'), 'utf8').split('\n')[3]).toBe(
    '---',
  );
});

test('one name is one item for Codex, whose own folders are left alone', () => {
  put('codex-home-codex/skills/.system/SKILL.md');
  put('codex-home-codex/skills/half/notes');
  // Neither folder counts as an item: .system is skipped although it has a SKILL.md, and half has
  // none. The fingerprint of no items is empty.
  expect([names('codex'), custom.codexSkillsFp()]).toEqual([[], '']);
  custom.addItem('codex', { ...item, name: 'a-skill' });
  custom.addItem('codex', { ...item, kind: 'agent' });
  // Agents come before skills, whatever their names.
  expect(names('codex')).toEqual(['agent translate', 'skill a-skill']);
  const before = custom.codexSkillsFp();
  custom.addItem('codex', { ...item, text: 'Do it better' });
  // For Codex both kinds live in skills/translate, so the new skill takes the agent's place
  // instead of standing beside it.
  expect(names('codex')).toEqual(['skill a-skill', 'skill translate']);
  expect(custom.codexSkillsFp()).not.toBe(before);
});

test('a ready skill never replaces an own one, and an own one makes the name its own', () => {
  expect(custom.addItem('claude', { kind: 'skill', catalog: 'pdf' })).toEqual({ ok: true });
  const folder = join(custom.skillsDir('claude'), 'pdf');
  // Skills may bring programs, which couldn't be started if the copy lost these bits.
  expect(statSync(join(folder, 'bin/run')).mode & 0o111).toBe(0o111);
  expect(custom.listItems('claude')).toEqual({
    ok: true,
    items: [{ kind: 'skill', name: 'pdf', description: 'Reads "PDF" files', catalog: true }],
  });
  // Adding it again is fine as long as the folder still holds the ready skill.
  expect(custom.addItem('claude', { kind: 'skill', catalog: 'pdf' })).toEqual({ ok: true });
  custom.addItem('claude', { ...item, name: 'pdf' });
  expect(names('claude')).toEqual(['skill pdf']);
  // The own skill has taken over the name, so the ready one is refused and the own text must
  // survive.
  expect(custom.addItem('claude', { kind: 'skill', catalog: 'pdf' }).ok).toBe(false);
  expect(readFileSync(join(folder, 'SKILL.md'), 'utf8')).toContain('Do it');
});

test('a connected skill follows the shipped one, until the person changes it', () => {
  const engines = ['claude', 'codex', 'grok'];
  const fileOf = (engine: string) => join(custom.skillsDir(engine), 'pdf/SKILL.md');
  for (const engine of engines) custom.addItem(engine, { kind: 'skill', catalog: 'pdf' });
  const anHourAgo = Date.now() / 1000 - 3600;
  utimesSync(join(dirname(fileOf('codex')), '.varnolt-catalog'), anHourAgo, anHourAgo);
  // As unpacked from an old archive.
  writeFileSync(fileOf('codex'), 'mine');
  // The edit is dated 1970, older than the mark set an hour back. A check that only looks for
  // files newer than the mark would miss it and overwrite the person's text.
  utimesSync(fileOf('codex'), 0, 0);
  custom.addItem('grok', { ...item, name: 'pdf' });
  const before = statSync(fileOf('claude')).ino;
  custom.renewReadySkills();
  // The same inode shows that an unchanged skill isn't copied again.
  expect(statSync(fileOf('claude')).ino).toBe(before);

  put('ready/pdf/SKILL.md', 'better');
  // It can't be copied whole, as on a full disk.
  const broken = join(data, 'ready/pdf/more');
  symlinkSync('nowhere', broken);
  // The link points nowhere, so the copy fails midway. The earlier version must still be in place,
  // not a half-filled folder.
  expect(custom.addItem('claude', { kind: 'skill', catalog: 'pdf' }).ok).toBe(false);
  expect(readFileSync(fileOf('claude'), 'utf8')).toContain('Reads');
  rmSync(broken);
  custom.renewReadySkills();
  // Claude gets the new version, Codex keeps the edited file, and Grok keeps the own skill that
  // took the name.
  expect(engines.map((engine) => readFileSync(fileOf(engine), 'utf8'))).toEqual([
    'better',
    'mine',
    expect.stringContaining('Do it'),
  ]);
  expect(names('claude')).toEqual(['skill pdf ready']);
});

// The long values lie one past their limit: 65 characters for a name, 201 for a description,
// 20,001 for a text. The ready skill-creator exists in the folder, yet Codex refuses it.
test.each<[string, object | undefined, string]>([
  ['nobody', item, 'main.custom.kindUnsupported'],
  ['gpt', { ...item, kind: 'agent' }, 'main.custom.kindUnsupported'],
  ['claude', undefined, 'main.custom.kindUnsupported'],
  ['claude', { ...item, name: 'Translate' }, 'main.custom.badName'],
  ['claude', { ...item, name: '../x' }, 'main.custom.badName'],
  ['claude', { ...item, name: 'a'.repeat(65) }, 'main.custom.badName'],
  ['claude', { ...item, description: ' \n' }, 'main.custom.needDescription'],
  ['claude', { ...item, description: 'a'.repeat(201) }, 'main.custom.needDescription'],
  ['claude', { ...item, text: 'a'.repeat(20_001) }, 'main.custom.needText'],
  ['codex', { kind: 'skill', catalog: 'skill-creator' }, 'main.custom.badName'],
  ['claude', { kind: 'agent', catalog: 'pdf' }, 'main.custom.badName'],
  ['claude', { kind: 'skill', catalog: '../pdf' }, 'main.custom.badName'],
])('%s refuses %j before anything is written', (engine, request, key) => {
  // Only the key ending in Text gets 20,000 as its limit; the others are given 200.
  const expected = i18n.t(key, { max: key.endsWith('Text') ? 20_000 : 200 });
  expect(errorOf(custom.addItem(engine, request))).toBe(expected);
  expect(existsSync(join(data, 'claude-home'))).toBe(false);
});

test('removing takes only what an add could have made, and a failure is told', () => {
  // Removing what isn't there succeeds, since the wanted state is already reached.
  expect(custom.removeItem('claude', 'skill', 'missing')).toEqual({ ok: true });
  for (const name of ['../claude-home', '.system', ' a', null]) {
    expect(errorOf(custom.removeItem('codex', 'skill', name))).toBe(i18n.t('main.custom.badNameRemove'));
  }
  // A plain file now stands where Grok's skills need a folder, so creating anything below it fails
  // with ENOTDIR.
  put('provider-skills', 'in the way');
  expect(errorOf(custom.addItem('grok', item))).toContain('ENOTDIR');
});

test('a full disk is named as such when an own skill is saved', () => {
  custom.listItems('codex');
  fillDisk(data);
  expect(errorOf(custom.addItem('codex', item))).toContain(i18n.t('main.files.diskFull'));
});

test('a link that an agent swaps in while a skill is being removed costs the person no file', async () => {
  custom.addItem('codex', item);
  const skill = join(data, 'codex-home-codex/skills/translate');
  const mine = join(data, 'notes');
  // So many files keep the removal busy long enough for the other process to notice the first
  // missing one and swap the folder. The person's folder gets the same names, so a removal that
  // followed the link would find them there.
  const files = Array.from({ length: 5000 }, (_, index) => `file-${index}`);
  for (const folder of [mine, join(skill, 'part')]) {
    mkdirSync(folder);
    for (const file of files) writeFileSync(join(folder, file), '');
  }
  // Waits in a busy loop until the number of files in part changes, then moves part away and puts
  // a link to the person's folder under its name.
  const swap = `const { existsSync, readdirSync, renameSync, symlinkSync } = require('fs');
    console.log('ready');
    while (existsSync('part') && readdirSync('part').length === ${files.length});
    renameSync('part', 'gone');
    symlinkSync('${mine}', 'part');`;
  const agent = spawn(process.execPath, ['-e', swap], { cwd: skill, stdio: ['ignore', 'pipe', 'ignore'] });
  // removeItem blocks this process, so the agent must be watching before it begins.
  await once(agent.stdout, 'data');
  const answer = custom.removeItem('codex', 'skill', 'translate');
  // The loop would run on if the count never changed. Nothing is awaited between the start of the
  // removal and the wait for exit, so that event can't pass unheard.
  agent.kill('SIGKILL');
  await once(agent, 'exit');
  expect(readdirSync(mine).length).toBe(files.length);
  expect([answer, names('codex')]).toEqual([{ ok: true }, []]);
  // The swap may keep the removal from finishing its work on disk; whatever is left under removed
  // must go here.
  removeLeftovers();
  expect(existsSync(join(data, 'removed'))).toBe(false);
});

test('a link that an agent put in place of a mark empties no file of the person', () => {
  const agent = { ...item, kind: 'agent' };
  expect(custom.addItem('codex', agent)).toEqual({ ok: true });
  const notes = put('notes', 'mine');
  const mark = join(data, 'codex-home-codex/skills/translate/.varnolt-agent');
  rmSync(mark);
  symlinkSync(notes, mark);
  // Adding the agent again writes its mark anew. Writing through the link would replace the
  // content of notes.
  expect(custom.addItem('codex', agent)).toEqual({ ok: true });
  expect(readFileSync(notes, 'utf8')).toBe('mine');
  expect(names('codex')).toEqual(['agent translate']);
});

test('a link that an agent put in place of the folder leads nothing outside', () => {
  const other = put('notes/translate/SKILL.md', 'mine');
  // Nothing has created the Codex home yet, and the link needs its parent folder.
  mkdirSync(join(data, 'codex-home-codex'));
  symlinkSync(join(data, 'notes'), join(data, 'codex-home-codex/skills'));
  // The three calls run while the array is built, before the first check, so the last line of the
  // test sees the effect of them together.
  for (const answer of [
    custom.removeItem('codex', 'skill', 'translate'),
    custom.addItem('codex', item),
    custom.addItem('codex', { kind: 'skill', catalog: 'pdf' }),
  ]) {
    expect(errorOf(answer)).toContain(i18n.t('main.files.destOutside'));
  }
  expect([readFileSync(other, 'utf8'), existsSync(join(data, 'notes/pdf'))]).toEqual(['mine', false]);
});
