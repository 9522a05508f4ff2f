export { ATTACH_TEXT_EXT, IMG_MIME } from '../../../shared/file-types.ts';
export { AI_TEXT_LIMIT } from '../../core/text.ts';
export { folderWithRules, lookForAgentRules } from './agent-rules.ts';
export {
  type AtomicWriteOptions,
  type CommitReceipt,
  fsyncDirSafe,
  inPieces,
  prepareFile,
  temporaryStem,
  type WaitingFile,
  writeFileAtomic,
  writeLargeFile,
} from './atomic-write.ts';
export { attachedPicture, type FitPicture } from './attached-picture.ts';
export { copyForChat } from './attachments.ts';
export { unfitCellsAtEnd, unfitRows } from './changes/added-rows.ts';
export { changedTable } from './changes/changed-tables.ts';
export { losingLines, signedLines, without } from './changes/changed-words.ts';
export { type DocumentChange, inShort } from './changes/document-change.ts';
export { type FileStates, type HandEdit, type HandWork, handWork, UNSURE } from './changes/hand-edits.ts';
export { misread } from './changes/new-forms.ts';
export { otherWords } from './changes/other-words.ts';
export {
  hasSamePainter,
  hasSameWriter,
  isOfSameRun,
  isSameDocument,
  namesWriter,
} from './changes/same-document.ts';
export { hasColumns } from './changes/table-text.ts';
export {
  chatUploads,
  chatUploadsDir,
  giveToChat,
  isChatUploads,
  keepShownPictures,
  pictureFileNote,
  pictureNote,
  removeUploads,
  withoutShownPictures,
} from './chat-uploads.ts';
export { isRepository } from './closed-names.ts';
export { isCloudPlaceholder } from './cloud-placeholder.ts';
export {
  changedInLongTable,
  configureDocReaders,
  documentChange,
  documentLines,
  documentWork,
} from './documents/doc-extract.ts';
export { copyDurable, fsyncDirs, mkdirsDurable, setMode } from './durable.ts';
export { ATTACH_MAX_FILES, type FilesDeps, register } from './file-channels.ts';
export { closedNames, type FsEvent, onFsChange, syncWatchRoots } from './fs-watch.ts';
export { isWaiting, writeInTheEnd, writeWaiting } from './late-writes.ts';
export { listDirSafe } from './list-dir.ts';
export {
  hasHashedName,
  isBuiltKind,
  isData,
  isDatabase,
  isKeptKind,
  isLongData,
  isMadeFile,
  isMadeKind,
  isMail,
  isOfficeKind,
  isPageKind,
  isTable,
  isTypedKind,
  MADE_MAX_BYTES,
} from './made-file.ts';
export { assertProjectThere, makeFolders } from './make-folders.ts';
export { isOpenElsewhere, OPEN_SIGNS } from './open-elsewhere.ts';
export { openedLinks } from './opened-links.ts';
export {
  hasSkippedSegment,
  isAllowedPath,
  isSkippedName,
  isWritablePath,
  type WriteDenyReason,
  writeDenyReason,
} from './path-belt.ts';
export {
  asListed,
  awayRoots,
  backupsDir,
  closedFolders,
  configurePlaces,
  enabledRoots,
  ensureUploadsDir,
  isChatAttachment,
  isInUploads,
  isUploadedFile,
  missingProject,
  oldVersionsDir,
  realRootOf,
  realRoots,
  rememberProjects,
  settleProjects,
  silentRoots,
  spoolDir,
  textOfUpload,
  uploadsDir,
  wholeOfUpload,
} from './places.ts';
export { createProjectList, type OpenRoot } from './project-list.ts';
export { inNewPlace, onProjectMove, placeAfterMove, tellProjectMove } from './project-move.ts';
export { type AiChunk, type AiRead, readTextForAi } from './read-for-ai.ts';
export { indented, recordFile } from './record-file.ts';
export { branchAt, repositoryOf } from './repository.ts';
export { resolveProjectFile } from './resolve-file.ts';
export { keptName, stampedName } from './safe-name.ts';
export { type Acting, actingIn, actsLike, isMacroKind } from './same-macros.ts';
export { type Seal, writeSealed } from './sealed-write.ts';
export { isTooLong, namesPicture, pictureLines, shortPictures } from './short-pictures.ts';
export {
  AI_FILE_MAX_BYTES,
  isBinaryName,
  isNotebook,
  isStudio,
  isStudioPage,
  isStudioText,
  JUDGED_MAX_BYTES,
  movesWhole,
  readableText,
  textMaxBytes,
  WRITE_TEXT_LIMIT,
} from './text-file.ts';
export { watchTree } from './tree-watcher.ts';
export { mailAsRead, typedText } from './typed-text.ts';
export { clearUnfinishedWrites } from './unfinished-writes.ts';
export { VIEW_IMG_MAX_BYTES } from './viewer.ts';
export { walkProjects } from './walk-projects.ts';
