// What the desktop shell gives beyond windows: media addresses, devices, and a window worked as a person would.

/** Answers a player's request: `range` is its Range header. The shell reads only as much of the body as it passes on. */
export type MediaAnswer = (key: string, range: string | undefined) => Response | Promise<Response>;

/** Files streamed to the page's players. Store keys or paths, never addresses: each shell has its own. */
export interface MediaAddresses {
  handle(answer: MediaAnswer): void;
  address(key: string): string;
}

export type DeviceKind = 'microphone' | 'camera' | 'screen';

export interface Devices {
  /** Shows the system's question when it has not been answered yet. */
  mediaAccess(kind: 'microphone' | 'camera'): Promise<'granted' | 'denied'>;
  /** Opens the system's privacy settings, unless the access is granted already. True when they were opened. */
  openPrivacy(kind: DeviceKind): Promise<boolean>;
}

export type Modifier = 'alt' | 'control' | 'meta' | 'shift';
export type EditCommand = 'selectAll' | 'copy' | 'cut' | 'paste' | 'undo' | 'redo';

/** In points of the page. */
export interface Point {
  x: number;
  y: number;
}

export interface KeyInput {
  type: 'keyDown' | 'keyUp' | 'char';
  /** One character, F1 to F12, or Enter, Tab, Space, Backspace, Delete, Escape, Home, End, PageUp, PageDown, Left, Right, Up, Down. */
  keyCode: string;
  modifiers?: Modifier[];
}

export type InputEvent =
  | KeyInput
  | (Point & { type: 'mouseMove' })
  | (Point & { type: 'mouseDown' | 'mouseUp'; button: 'left' | 'right'; clickCount: number })
  /** A negative `deltaY` scrolls down. */
  | (Point & { type: 'mouseWheel'; deltaX: number; deltaY: number });

export interface Capture {
  jpeg: Buffer;
  width: number;
  height: number;
  /** Points of the page for each pixel of the picture. */
  scale: number;
}

/** Looks at one window's page and works in it. Its events are trusted ones, and never leave that page. */
export interface WindowDriver {
  /** Of the page, in points. */
  size(): Promise<{ width: number; height: number }>;
  /** Nothing when the window shows no picture, as a minimised one does. */
  capture(options: { maxWidth: number; quality: number }): Promise<Capture | undefined>;
  sendInputEvent(event: InputEvent): Promise<void>;
  insertText(text: string): Promise<void>;
  edit(command: EditCommand): Promise<void>;
  /** Whether the element at the point, or without one the focused element, lies in one that `selector` matches. */
  isInside(selector: string, point?: Point): Promise<boolean>;
}
