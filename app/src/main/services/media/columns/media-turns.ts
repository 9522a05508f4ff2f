// The turns of the ElevenLabs and fal agent windows. One request gives one file, and every turn ends with one `done`.
import type { ProviderAsk } from '../../../../shared/channels/providers.ts';
import { STOP_MARK } from '../../../../shared/turn-events.ts';
import { recordOf } from '../../../../shared/values.ts';
import { formatDuration, t } from '../../../core/i18n.ts';
import { deliverFeatureUnavailable } from '../../control/control-delivery-runtime.ts';
import {
  observeControlShadowFalRoute,
  observeControlShadowRoute,
} from '../../control/control-shadow-runtime.ts';
import { loadProviderKey } from '../../providers/provider-keys.ts';
import type { PageEvent, ProviderAdditions } from '../../providers/provider-ports.ts';
import { askIid, type StreamRegistry } from '../../providers/stream-registry.ts';
import { failure, type Result, STOPPED } from '../media-net.ts';
import { downloadMedia, falImageOnce, resolveFalModel } from './fal.ts';
import { elevenMusicOnce, elevenTtsOnce, resolveMusicLength, voiceFor } from './provider-eleven.ts';

type Send = (event: object) => boolean;
type Turn = ProviderAdditions['media']['fal'];

/**
 * What one turn hands to its `make`. `prompt` and `opts` come from the window and are unchecked,
 * so each `make` narrows what it uses.
 */
interface Making {
  readonly key: string;
  readonly prompt: unknown;
  readonly opts: Readonly<Record<string, unknown>>;
  readonly controller: AbortController;
  note(text: string): void;
}

/**
 * What sets one window apart from another; `turnOf` does the rest. `noKey` is the key of the text
 * for a missing provider key, and `observe` hears the outcome once, after `done` was sent.
 */
interface Column {
  readonly provider: 'elevenlabs' | 'fal';
  readonly noKey: string;
  observe(outcome: 'DELIVERED' | 'ERROR' | 'STOPPED'): void;
  /** The event that carries the file to the window. */
  make(making: Making): Promise<Result<{ type: 'audio' | 'media' }>>;
}

/** False once the window is gone; the turn goes on to its end all the same. */
const senderOf =
  ({ sender }: PageEvent, { id }: ProviderAsk): Send =>
  (event) => {
    // Sending to a destroyed window would throw and break off the turn before its remaining steps.
    if (sender.isDestroyed()) return false;
    sender.send('codex:stream', { id, ...event });
    return true;
  };

/**
 * Builds a turn from a column: it registers the abort, makes the file, sends one event for the
 * outcome and then `done`. A file, a stop and a failure all take this path, so a `make` reports
 * its result and leaves these closing events alone.
 */
const turnOf =
  ({ provider, noKey, observe, make }: Column): Turn =>
  async (event: PageEvent, ask: ProviderAsk, streams: StreamRegistry) => {
    const send = senderOf(event, ask);
    const key = loadProviderKey(provider);
    const controller = new AbortController();
    // Before any request, so that no Stop is lost.
    streams.holdAbort(streams.gptAbort, ask.id, controller, event.sender, askIid(ask), provider);
    try {
      const note = (text: string) => void send({ type: 'note', text });
      // A missing key becomes an ordinary failure, so the window still gets its error and `done`,
      // and no request is made.
      const made = key
        ? await make({ key, prompt: ask.prompt, opts: recordOf(ask.opts), controller, note })
        : failure(noKey);
      // The result doubles as the event, with `ok` blanked because it means nothing to the window.
      // Fields that `make` adds, such as `voice` or `music`, travel along.
      if (made.ok) send({ ...made, ok: undefined });
      else if (made.stopped) send({ type: 'answer', text: `\n\n${STOP_MARK}` });
      else send({ type: 'error', text: made.error, ...(made.connect && { connect: true }) });
      send({ type: 'done' });
      observe(made.ok ? 'DELIVERED' : made.stopped ? 'STOPPED' : 'ERROR');
    } finally {
      // In `finally`, so that the abort is released even if `make` throws. The controller is
      // passed too, to say which registration is meant.
      streams.releaseAbort(streams.gptAbort, ask.id, controller);
    }
  };

const runElevenTts = turnOf({
  provider: 'elevenlabs',
  noKey: 'main.prov.noKeyEleven',
  observe: (outcome) => observeControlShadowRoute('ROUTE-BINDING-ELEVENLABS-COLUMN-TTS-V1', outcome),
  async make({ key, prompt, opts, controller }) {
    // The speech request needs a voice id, so the voice is settled first, and a failure here ends
    // the turn before any speech is ordered.
    const voice = await voiceFor(key, opts.voiceId, opts.voiceName);
    if (!voice.ok) return voice;
    // `voiceFor` isn't given the controller, so a stop during the search shows only here. Without
    // this check the speech request would still be started.
    if (controller.signal.aborted) return STOPPED;
    const audio = await elevenTtsOnce(key, voice.id, prompt, controller);
    return audio.ok ? { ...audio, type: 'audio', voice: voice.name } : audio;
  },
});

const runElevenMusic = turnOf({
  provider: 'elevenlabs',
  noKey: 'main.prov.noKeyEleven',
  observe: (outcome) => observeControlShadowRoute('ROUTE-BINDING-ELEVENLABS-MUSIC-V1', outcome),
  async make({ key, prompt, opts, controller, note }) {
    // The length is settled before the note, so the window names the length that is really
    // ordered: 30 000 ms is announced as 30 seconds.
    const lengthMs = resolveMusicLength(opts.musicLengthMs);
    note(t('main.prov.elevenComposing', { len: formatDuration(Math.round(lengthMs / 1000)) }));
    const audio = await elevenMusicOnce(key, prompt, lengthMs, controller);
    return audio.ok ? { ...audio, type: 'audio', music: true } : audio;
  },
});

const runFalImage = turnOf({
  provider: 'fal',
  noKey: 'main.media.noKeyFal',
  observe: (outcome) => observeControlShadowFalRoute('image', outcome),
  async make({ key, prompt, opts, controller, note }) {
    note(t('main.media.drawing'));
    // The drawing answers with an address, not with the file, so a second step fetches it. One
    // controller serves both, and a stop works in either. If the drawing fails, its failure is
    // passed on and nothing is downloaded.
    const drawn = await falImageOnce(key, resolveFalModel(opts.model), prompt, opts, controller);
    const picture = drawn.ok ? await downloadMedia(drawn.url, 'image', controller) : drawn;
    return picture.ok ? { ...picture, type: 'media', mediaKind: 'image' } : picture;
  },
});

/** This window makes no videos: it says so through the answer door, without a key or a request. */
const runFal: Turn = (event, ask, streams) => {
  // Anything but 'video' counts as a picture, including a missing mode.
  if (recordOf(ask.opts).mode !== 'video') return runFalImage(event, ask, streams);
  const send = senderOf(event, ask);
  deliverFeatureUnavailable({ providerId: 'fal', mode: 'video', requestId: ask.id, send });
  // This branch bypasses `turnOf`, so it must send the closing `done` itself or the window would
  // go on waiting.
  send({ type: 'done' });
  return observeControlShadowFalRoute('video', 'DELIVERED');
};

/**
 * The turns by the kind of window. Each takes the page's event, the ask and the registry that
 * holds its abort.
 */
export const mediaTurns: ProviderAdditions['media'] = {
  speech: runElevenTts,
  music: runElevenMusic,
  fal: runFal,
};
