// A file's type is what its first bytes say, never its name or a server's word.

export interface FileType {
  readonly mime: string;
  readonly ext: string;
}

export type TypedBytes = FileType & { readonly buf: Buffer };

const HEAD_BYTES = 12;

type Signature = readonly [head: RegExp, type: FileType];

// Tested against the first bytes in hexadecimal.
const IMAGES: readonly Signature[] = [
  [/^89504e47/, { mime: 'image/png', ext: 'png' }],
  [/^ffd8ff/, { mime: 'image/jpeg', ext: 'jpg' }],
  [/^52494646.{8}57454250/, { mime: 'image/webp', ext: 'webp' }],
];
const SOUNDS: readonly Signature[] = [
  [/^(494433|ff[ef])/, { mime: 'audio/mpeg', ext: 'mp3' }],
  [/^52494646.{8}57415645/, { mime: 'audio/wav', ext: 'wav' }],
  [/^664c6143/, { mime: 'audio/flac', ext: 'flac' }],
];

const sniffer =
  (signatures: readonly Signature[]) =>
  (bytes: Uint8Array): FileType | null => {
    if (bytes.length < HEAD_BYTES) return null;
    const head = Buffer.from(bytes.subarray(0, HEAD_BYTES)).toString('hex');
    return signatures.find(([pattern]) => pattern.test(head))?.[1] ?? null;
  };

export const sniffImage = sniffer(IMAGES);
export const sniffAudio = sniffer(SOUNDS);
