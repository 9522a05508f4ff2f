/*
 * Times a suggestion for a long text against merely cutting that text into tokens, and the sealing
 * of a payload with all profiles enabled against joining the skill bodies.
 */
import { tokensOf } from '../src/brain/router.ts';
import { suggest } from '../src/brain/suggest.ts';
import { getBrain, sealPayload } from '../src/main/services/brain/core-gateway.ts';
import { figure, median } from './figure.ts';

const brain = getBrain();
const bodies = brain.skills.items.map(({ body }) => body);
/**
 * The skill bodies themselves serve as the text, which gives the router plenty to match; the slice
 * caps it at 4,000 characters.
 */
const text = `почини кнопку входа ${bodies.join(' ')}`.slice(0, 4000);
figure(
  'a suggestion for 4,000 characters (a frame: 16 ms)',
  await median(50, () => suggest(text, getBrain())),
  await median(50, () => tokensOf(text)),
);

const event = { sender: { isDestroyed: () => false, send() {} } };
const brainState = { enabledProfiles: brain.profiles.items.map(({ id }) => id) };
figure(
  'a seal with every specialist on (a frame: 16 ms)',
  await median(50, () => sealPayload('claude', event, { id: 't', opts: { brainState } }, 'claude:stream')),
  await median(50, () => bodies.join('\n\n')),
);
