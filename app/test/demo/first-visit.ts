// What a person would do first, done for them by a script in the demo's own copy of the page.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type {} from '../../src/renderer/base/sundrel.ts';
import { DOUBLE_KEY } from '../doubles/provider-service.ts';

const KEYED = [
  'deepseek',
  'gemini',
  'grok',
  'perplexity',
  'openai',
  'wavespeed',
  'apimart',
  'fal',
  'elevenlabs',
];

/** Runs in the page, so it may use nothing of this module. */
function visit(project: string, key: string, keyed: readonly string[]): void {
  // From then on all is as the person left it.
  if (localStorage.getItem('sundrel.projects')) return;
  localStorage.setItem('sundrel.projects', JSON.stringify([{ path: project, enabled: true }]));
  // The slides and the setup stay within reach, under Help.
  for (const flag of ['onb:seen2', 'setup:done']) localStorage.setItem(flag, '1');
  // An intro card would cover the document that has just come; the studio's question mark shows it.
  localStorage.setItem('varnolt.intro.seen3', '["docs","design","arch","photo","video","sound","dev"]');
  for (const provider of keyed) void window.sundrel.saveProviderKey(provider, key);
  // Only a chat of a project can have a studio.
  const waiting = setInterval(() => {
    const newChat = document.querySelector<HTMLElement>('.proj-row button:has([href="#newchat"])');
    if (!newChat) return;
    clearInterval(waiting);
    newChat.click();
    const rows = [...document.querySelectorAll<HTMLElement>('.menu-pop .menu-row')];
    rows.find((row) => row.textContent?.includes('Claude'))?.click();
  }, 50);
}

export function prepareFirstVisit(dist: string, project: string): void {
  const page = join(dist, 'renderer', 'index.html');
  const given = JSON.stringify([project, DOUBLE_KEY, KEYED]);
  writeFileSync(join(dist, 'renderer', 'demo.js'), `(${visit})(...${given});`);
  writeFileSync(
    page,
    readFileSync(page, 'utf8').replace('<script ', '<script src="demo.js"></script>\n<script '),
  );
}
