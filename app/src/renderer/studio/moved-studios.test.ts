// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { renderProjects } from '../files/files-panel.ts';
import { refreshProjectsAvailability } from '../files/project-availability.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { videoSavePrefs } from '../video/cut-file.ts';
import { keepFilm, storedFilms } from '../video/runs/unfinished.ts';
import { videoPrefs } from '../video/video-prefs.ts';
import { videoState } from '../video/video-state.ts';
import { type StudioState, studioOf } from './studio-state.ts';
import { openStudio } from './studio-window.ts';
import { one, openStudioPage, STUDIO } from './testing/studio-page.ts';

test('a film that was edited while its project was away is whole, and open, where the person finds the folder', async () => {
  const { col } = openStudioPage({
    pathExists: async (path: string) => ({ ok: true, exists: path === '/moved' }),
    chooseProject: async () => '/moved',
  });
  document.body.insertAdjacentHTML('beforeend', '<div id="projects-tree"></div>');
  playCalls({ renderProjects });
  renderProjects();
  const film = videoState((await openStudio(col)) as StudioState);
  film.cut.marks.push({ id: 'm', at: 2 });
  film.cutRead = true;
  videoSavePrefs(film);
  const job = { kind: 'video', prompt: 'A beach' } as Parameters<typeof keepFilm>[1]['job'];
  keepFilm(film, { job, n: 2, each: 5, price: 1, prompts: ['Waves'] });

  await refreshProjectsAvailability();
  one('button.proj-warn').click();
  const found = STUDIO.replace('/shop', '/moved');
  await expect.poll(() => studioOf(col)?.folder).toBe(found);
  const { cut, cutLocal } = videoPrefs(found);
  expect([cutLocal, cut.marks, storedFilms(found)]).toMatchObject([
    true,
    [{ at: 2 }],
    [{ prompts: ['Waves'] }],
  ]);
  expect([videoPrefs(STUDIO).cutLocal, storedFilms(STUDIO)]).toEqual([false, []]);
});
