// Voice, music and own tracks. A piece gets a player shortly before it sounds, and hands it on afterwards.
import { type DuePiece, soundsAt } from '../../../shared/montage/preview.ts';
import type { SoundingPiece } from '../../../shared/montage/tracks.ts';
import { vidMeterHook, vidVolume } from '../video-meter.ts';
import type { VideoState } from '../video-state.ts';
import { progBlob, releaseBlob } from './addresses.ts';
import { progStill, progSync, unload } from './players.ts';

/** Sound files in memory, unless more are sounding at once. */
const PROG_BLOBS_MAX = 8;
const AHEAD_SEC = 1.5;

interface PiecePlayer {
  readonly audio: HTMLAudioElement;
  /** The piece that has it; empty while it is spare. */
  id: string;
  /** Its file, which it keeps while it is spare. */
  path: string;
  isOpen: boolean;
}

declare module '../video-state.ts' {
  interface VideoState {
    audios?: PiecePlayer[];
  }
}

function close(player: PiecePlayer): void {
  Object.assign(player, { id: '', path: '', isOpen: false });
  unload(player.audio);
}

/** Closes a file's players: its next piece opens the file afresh. */
export const closeSound = (film: VideoState, path: string): void =>
  film.audios?.filter((player) => player.path === path).forEach(close);

function releaseOldest(film: VideoState, players: readonly PiecePlayer[], keep: number): void {
  for (const path of film.blobs?.keys() ?? []) {
    if ((film.blobs?.size ?? 0) <= keep) return;
    const holders = players.filter((player) => player.path === path);
    if (holders.some(({ id }) => id)) continue;
    holders.forEach(close);
    releaseBlob(film, path);
  }
}

async function open(film: VideoState, player: PiecePlayer, { path, kind }: DuePiece): Promise<void> {
  Object.assign(player, { path, isOpen: false });
  const url = await progBlob(film, path, kind);
  if (player.path !== path || !url) return;
  player.audio.src = url;
  player.isOpen = true;
}

function playerFor(film: VideoState, players: PiecePlayer[], piece: DuePiece): PiecePlayer {
  const own = players.find(({ id }) => id === piece.x.id);
  if (own) return own;
  let player = players.find(({ id, path }) => !id && path === piece.path) ?? players.find(({ id }) => !id);
  if (!player) {
    const audio = Object.assign(new Audio(), { crossOrigin: 'anonymous', preload: 'auto' });
    player = { audio, id: '', path: '', isOpen: false };
    players.push(player);
  }
  player.id = piece.x.id;
  if (player.path !== piece.path || !player.isOpen || player.audio.error) void open(film, player, piece);
  return player;
}

/** Keeps the pieces in step with the playhead while the film plays; at rest it gets them ready. */
export function progAudio(film: VideoState, list: readonly SoundingPiece[], jump: boolean): void {
  film.audios ??= [];
  const due = soundsAt(film, list, film.prog.T, AHEAD_SEC);
  for (const player of film.audios) {
    if (!player.id || due.some(({ x, path }) => x.id === player.id && path === player.path)) continue;
    player.id = '';
    player.audio.pause();
  }
  for (const piece of due) {
    const { audio, isOpen } = playerFor(film, film.audios, piece);
    if (film.prog.playing) vidMeterHook(audio);
    vidVolume(audio, piece.volume);
    if (isOpen && piece.inside && film.prog.playing) progSync(audio, piece.second, jump);
    else if (isOpen) progStill(audio, piece.second);
  }
  releaseOldest(film, film.audios, PROG_BLOBS_MAX);
}

export function progAudioPause(film: VideoState): void {
  for (const player of film.audios ?? []) {
    player.id = '';
    player.audio.pause();
  }
}

export function progAudioRelease(film: VideoState): void {
  film.audios?.forEach(close);
  releaseOldest(film, [], 0);
}
