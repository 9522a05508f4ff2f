// ElevenLabs and fal outside a turn: the voices, a text read aloud, and an answer's sound or picture saved to a file.
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { answersBridge } from '../../../../shared/channels/answers.ts';
import { readAloudBridge } from '../../../../shared/channels/read-aloud.ts';
import { t } from '../../../core/i18n.ts';
import { type Registry, serve } from '../../../core/serve.ts';
import type { PageHandle } from '../../../core/shell-types.ts';
import { loadProviderKey } from '../../providers/provider-keys.ts';
import type { StreamRegistry } from '../../providers/stream-registry.ts';
import type { Desk } from '../media-desk.ts';
import { failure } from '../media-net.ts';
import { tooBig } from './direct-call.ts';
import { FAL_MEDIA_MAX_BYTES } from './fal.ts';
import {
  b64TooBig,
  capReadText,
  ELEVEN_TTS_MAX_BYTES,
  elevenTtsOnce,
  elevenVoices,
  voiceFor,
} from './provider-eleven.ts';

interface WindowEvent {
  readonly sender: PageHandle & { readonly id: number };
}

/** What the save dialog suggests, and the keys of its texts. */
interface SavedKind {
  /**
   * This is the finished text, already translated; `filter` and `missing` are still keys, resolved
   * in `save`.
   */
  readonly name: string;
  readonly filter: string;
  readonly extensions: string[];
  readonly maxBytes: number;
  readonly missing: string;
}

/**
 * The limit is the one used for the download, for a voice and for music alike.
 */
const audioKind = (music: boolean): SavedKind => ({
  name: t(music ? 'main.prov.saveMusicName' : 'main.prov.saveVoiceName'),
  filter: 'main.prov.audioFilter',
  extensions: ['mp3'],
  maxBytes: ELEVEN_TTS_MAX_BYTES,
  missing: 'main.prov.noAudio',
});

const videoKind = (): SavedKind => ({
  name: t('main.prov.saveVideoName'),
  filter: 'main.prov.videoFilter',
  extensions: ['mp4'],
  maxBytes: FAL_MEDIA_MAX_BYTES.video,
  missing: 'main.prov.noFile',
});

/**
 * Only PNG and WebP keep their own extension in the suggested name; 'image/jpeg', 'image/gif' and
 * a missing type all give jpg.
 */
const imageKind = (mime: unknown): SavedKind => ({
  name: t('main.prov.saveImageName', {
    ext: ['png', 'webp'].find((ext) => mime === `image/${ext}`) ?? 'jpg',
  }),
  filter: 'main.prov.imageFilter',
  extensions: ['png', 'jpg', 'jpeg', 'webp'],
  maxBytes: FAL_MEDIA_MAX_BYTES.image,
  missing: 'main.prov.noFile',
});

/** A reading stands among the providers' requests, so that closing the window and quitting end it too. */
export function registerMediaIpc<Event extends WindowEvent>(
  registry: Registry<Event>,
  streams: StreamRegistry,
  desk: Desk,
): void {
  // One reading per window: sender 3 gives 'eleven-speak:3'. Starting, releasing and stopping have
  // to build the same key, or a stop finds nothing to end.
  const readingOf = ({ sender }: Event) => `eleven-speak:${sender.id}`;

  async function speak(event: Event, given: unknown, voiceId: unknown) {
    const key = loadProviderKey('elevenlabs');
    // This test and the one for an empty text come before holdAbort, so a request that can't be
    // met leaves the window's current reading alone.
    if (!key) return failure('main.prov.noKeyEleven');
    const text = capReadText(given);
    if (!text) return failure('main.prov.elevenNoText');
    const controller = new AbortController();
    // This ends the window's earlier reading. Held before the voice is looked up, a stopped reading is never paid for.
    streams.holdAbort(streams.gptAbort, readingOf(event), controller, event.sender);
    try {
      const voice = await voiceFor(key, voiceId);
      const audio = voice.ok ? await elevenTtsOnce(key, voice.id, text, controller) : voice;
      // A stop passes through without a message, and so does a failure that has its own text. Only
      // a failure with neither gets the general one.
      return audio.ok || audio.stopped || audio.error ? audio : failure('main.prov.elevenSpeakFail');
    } finally {
      // The controller goes along with the key, since a newer reading of the same window may hold
      // that key by now. `finally` covers a thrown error too.
      streams.releaseAbort(streams.gptAbort, readingOf(event), controller);
    }
  }

  function save(base64: unknown, { name, filter, extensions, maxBytes, missing }: SavedKind) {
    // The type is settled first, because the size check below counts the characters of a string.
    if (typeof base64 !== 'string' || !base64) return failure(missing);
    if (b64TooBig(base64, maxBytes)) return tooBig(maxBytes);
    const options = {
      defaultPath: join(desk.getPath('documents'), name),
      filters: [{ name: t(filter), extensions }],
    };
    // Decoding waits inside the callback, so no buffer is built before there is a path to write
    // to.
    return desk.saveAs(options, (path) => writeFile(path, Buffer.from(base64, 'base64')));
  }

  serve(registry, readAloudBridge, {
    elevenVoices() {
      const key = loadProviderKey('elevenlabs');
      return key ? elevenVoices(key) : failure('main.prov.noKeyEleven');
    },
    // A missing payload becomes undefined, then an empty text, and is answered with a failure
    // instead of a thrown error.
    elevenSpeak: (event, speech) => speak(event, speech?.text, speech?.voiceId),
    elevenSpeakStop: (event) => streams.abortDeepseek(readingOf(event)),
  });
  serve(registry, answersBridge, {
    // Only a literal true counts as music; anything else is saved under the voice's name.
    elevenSaveAudio: (_event, audio) => save(audio?.dataBase64, audioKind(audio?.music === true)),
    // Everything but 'video' is treated as a picture, with the smaller set of choices made from
    // its mime type.
    falSaveMedia: (_event, media) =>
      save(media?.dataBase64, media?.mediaKind === 'video' ? videoKind() : imageKind(media?.mime)),
  });
}
