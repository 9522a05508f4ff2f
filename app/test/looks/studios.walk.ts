// The plan's window and every view of the studios.
import { test } from 'vitest';
import { designViews, houseViews, planViews, textViews } from './studios/documents.ts';
import { photoViews, soundViews, videoViews } from './studios/media.ts';
import { setStudios } from './studios/stage.ts';
import { walk } from './walk.ts';

// Every area gets the same `studios`, so all views share one workspace, and what one area leaves
// behind is there for the next, in the order of `areas`.
test('the studios', async () => {
  const studios = await setStudios();
  const areas = [planViews, textViews, designViews, houseViews, photoViews, soundViews, videoViews];
  await walk(
    studios.workspace,
    areas.flatMap((viewsOf) => viewsOf(studios)),
  );
});
