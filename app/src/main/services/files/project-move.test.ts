/*
 * When a project moves from `/all` to `/shop`, paths in keys and values must follow, except those
 * of `/all/other`, a project of its own.
 */
import { expect, onTestFinished, test } from 'vitest';
import { configurePlaces } from './places.ts';
import { inNewPlace } from './project-move.ts';

test('what is noted of a project follows its folder, and another project inside it stays', () => {
  configurePlaces({ getEnabledRoots: () => ['/all', '/all/other'] });
  onTestFinished(() => configurePlaces({ getEnabledRoots: () => [] }));
  // `/allies/c` begins with `/all` but not with `/all/`, so it stays.
  const sites = { '/all/Студия/A': '/all/a.md', '/all/other/Студия/B': '/all/other/b.md', '/allies/c': 1 };
  expect(inNewPlace(sites, '/all', '/shop')).toEqual({
    '/shop/Студия/A': '/shop/a.md',
    '/all/other/Студия/B': '/all/other/b.md',
    '/allies/c': 1,
  });
});
