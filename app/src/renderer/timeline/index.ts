// What the video section uses of the timeline.
export { vtlPut } from './actions.ts';
export { videoAiApply, videoAiSync } from './agent.ts';
export { endTyping } from './caption-field.ts';
export { forgetPictures } from './frames.ts';
export type { TimelineHost, TimelineState } from './host.ts';
export { VTL_ICON, withKey } from './icons.ts';
export { vtlSourceVideo } from './listen.ts';
export { vtlClipActList } from './menus.ts';
export { vtlAudioName, vtlAwayName, vtlPictureName } from './names.ts';
export { follow, zoomOf } from './pointer.ts';
export { keyOf, type ShortcutName } from './shortcuts.ts';
export { vtlSilenceBtn } from './silence.ts';
export { vtlSrcBar } from './source-bar.ts';
export { videoPaintTimeline, vtlNeed } from './timeline.ts';
export { vtlPaintTools } from './tools.ts';
export { settle, VTL_DRAG_TYPE, VTL_LENGTHS, VTL_PAD, vtlEdit, vtlLenLabel } from './view.ts';
export { vtlRecord } from './voice-record.ts';
export { videoTimelineHead, vtlScroller, vtlShow } from './zoom.ts';
