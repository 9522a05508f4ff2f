/*
 * Gathers the string tables of the separate areas into the one dictionary that lookups read. The
 * tables are listed in an array and merged once, when the module is loaded; after that a key is
 * found directly, with no trace of the area it came from. For example, 'unit.bytes' is written in
 * the base table and read as STRINGS['unit.bytes']. A new area needs both its import and its place
 * in the list: with the import alone its keys are absent from the dictionary, lookups show the
 * bare key, and the dictionary tests do not look at its entries.
 */
import type { UiLang } from '../ui-lang.ts';
import { accessStrings } from './access.ts';
import { accountStrings } from './account.ts';
import { accountOwnerStrings } from './account-owner.ts';
import { adminTabStrings } from './admin-tab.ts';
import { agentSettingsStrings } from './agent-settings.ts';
import { answerPartsStrings } from './answer-parts.ts';
import { baseStrings } from './base.ts';
import { brainStrings } from './brain.ts';
import { changesStrings } from './changes.ts';
import { chatsStrings } from './chats.ts';
import { claudeStrings } from './claude.ts';
import { codexStrings } from './codex.ts';
import { commonStrings } from './common.ts';
import { composerStrings } from './composer.ts';
import { composerBarStrings } from './composer-bar.ts';
import { computerStrings } from './computer.ts';
import { connectionsStrings } from './connections.ts';
import { contextRingStrings } from './context-ring.ts';
import { designStrings } from './design.ts';
import { designWordsStrings } from './design-words.ts';
import { documentsStrings } from './documents.ts';
import { doorStrings } from './door.ts';
import { editsStrings } from './edits.ts';
import { enginesStrings } from './engines.ts';
import type { Strings } from './entry.ts';
import { feedStrings } from './feed.ts';
import { feedbackStrings } from './feedback.ts';
import { filesStrings } from './files.ts';
import { firstRunStrings } from './first-run.ts';
import { frameStrings } from './frame.ts';
import { gitStrings } from './git.ts';
import { githubStrings } from './github.ts';
import { guardsStrings } from './guards.ts';
import { historyStrings } from './history.ts';
import { houseStrings } from './house.ts';
import { houseChoicesStrings } from './house-choices.ts';
import { houseItemsStrings } from './house-items.ts';
import { houseStagesStrings } from './house-stages.ts';
import { iconsStrings } from './icons.ts';
import { limitsStrings } from './limits.ts';
import { loginsStrings } from './logins.ts';
import { mcpStrings } from './mcp.ts';
import { mcpCatalogStrings } from './mcp-catalog.ts';
import { mediaDocsStrings } from './media-docs.ts';
import { mediaExportStrings } from './media-export.ts';
import { mediaOwnerStrings } from './media-owner.ts';
import { mediaPhotoStrings } from './media-photo.ts';
import { mediaRunsStrings } from './media-runs.ts';
import { mediaTurnsStrings } from './media-turns.ts';
import { mediaViewStrings } from './media-view.ts';
import { memoryStrings } from './memory.ts';
import { outboxStrings } from './outbox.ts';
import { ownServerStrings } from './own-server.ts';
import { ownSkillsStrings } from './own-skills.ts';
import { pagePartsStrings } from './page-parts.ts';
import { permCardsStrings } from './perm-cards.ts';
import { permPhrasesStrings } from './perm-phrases.ts';
import { permStepsStrings } from './perm-steps.ts';
import { phoneStrings } from './phone.ts';
import { planWindowStrings } from './plan-window.ts';
import { plansStrings } from './plans.ts';
import { projectEvidenceStrings } from './project-evidence.ts';
import { projectsStrings } from './projects.ts';
import { providerModelsStrings } from './provider-models.ts';
import { providersStrings } from './providers.ts';
import { reactionsStrings } from './reactions.ts';
import { safeStrings } from './safe.ts';
import { scheduleStrings } from './schedule.ts';
import { selectionStrings } from './selection.ts';
import { sendStrings } from './send.ts';
import { settingsStrings } from './settings.ts';
import { settingsWindowStrings } from './settings-window.ts';
import { shellStrings } from './shell.ts';
import { soundStrings } from './sound.ts';
import { soundWordsStrings } from './sound-words.ts';
import { specialistsStrings } from './specialists.ts';
import { studioStrings } from './studio.ts';
import { studioIntroStrings } from './studio-intro.ts';
import { tasksStrings } from './tasks.ts';
import { terminalStrings } from './terminal.ts';
import { timeAgoStrings } from './time-ago.ts';
import { timelineStrings } from './timeline.ts';
import { toolsStrings } from './tools.ts';
import { turnsStrings } from './turns.ts';
import { updateWindowStrings } from './update-window.ts';
import { updatesStrings } from './updates.ts';
import { versionsStrings } from './versions.ts';
import { videoBinStrings } from './video-bin.ts';
import { videoCreateStrings } from './video-create.ts';
import { videoGuideStrings } from './video-guide.ts';
import { videoModelsStrings } from './video-models.ts';
import { videoMonitorStrings } from './video-monitor.ts';
import { videoPropertiesStrings } from './video-properties.ts';
import { videoRunsStrings } from './video-runs.ts';
import { videoServicesStrings } from './video-services.ts';
import { viewerStrings } from './viewer.ts';
import { voiceStrings } from './voice.ts';
import { voiceSettingsStrings } from './voice-settings.ts';
import { welcomeStrings } from './welcome.ts';
import { windowsStrings } from './windows.ts';

/** Set in a page whose dictionary speaks one language alone. */
export const ONLY_LANG: UiLang | undefined = undefined;

/** One file for each service or window area: a key belongs to the area that shows it. */
export const AREAS: readonly Strings[] = [
  commonStrings,
  accessStrings,
  accountStrings,
  accountOwnerStrings,
  adminTabStrings,
  agentSettingsStrings,
  baseStrings,
  brainStrings,
  changesStrings,
  chatsStrings,
  claudeStrings,
  codexStrings,
  composerStrings,
  connectionsStrings,
  composerBarStrings,
  contextRingStrings,
  ownSkillsStrings,
  reactionsStrings,
  designStrings,
  designWordsStrings,
  documentsStrings,
  editsStrings,
  doorStrings,
  enginesStrings,
  feedStrings,
  welcomeStrings,
  answerPartsStrings,
  githubStrings,
  firstRunStrings,
  planWindowStrings,
  feedbackStrings,
  filesStrings,
  frameStrings,
  gitStrings,
  guardsStrings,
  historyStrings,
  houseStrings,
  houseStagesStrings,
  houseChoicesStrings,
  houseItemsStrings,
  iconsStrings,
  limitsStrings,
  loginsStrings,
  mediaRunsStrings,
  mediaTurnsStrings,
  computerStrings,
  mcpStrings,
  mcpCatalogStrings,
  memoryStrings,
  outboxStrings,
  ownServerStrings,
  pagePartsStrings,
  permCardsStrings,
  permPhrasesStrings,
  permStepsStrings,
  phoneStrings,
  plansStrings,
  projectEvidenceStrings,
  projectsStrings,
  providerModelsStrings,
  providersStrings,
  safeStrings,
  scheduleStrings,
  selectionStrings,
  sendStrings,
  settingsStrings,
  settingsWindowStrings,
  shellStrings,
  soundStrings,
  soundWordsStrings,
  specialistsStrings,
  studioStrings,
  mediaDocsStrings,
  mediaViewStrings,
  mediaPhotoStrings,
  mediaExportStrings,
  mediaOwnerStrings,
  tasksStrings,
  timeAgoStrings,
  terminalStrings,
  timelineStrings,
  videoBinStrings,
  videoPropertiesStrings,
  videoCreateStrings,
  videoRunsStrings,
  videoModelsStrings,
  videoGuideStrings,
  studioIntroStrings,
  videoMonitorStrings,
  toolsStrings,
  turnsStrings,
  updateWindowStrings,
  updatesStrings,
  versionsStrings,
  videoServicesStrings,
  viewerStrings,
  voiceStrings,
  voiceSettingsStrings,
  windowsStrings,
];

/**
 * The target has no prototype, so a key such as "constructor" finds nothing unless an area defines
 * it. Object.assign copies the areas in the order of the list, and on a repeated key the later
 * area would win without a word; the test for unique keys keeps the order from mattering. The copy
 * is shallow: STRINGS holds the same entry objects as the area tables. Freezing is shallow too, so
 * no key can be added, removed or pointed at another entry, but the entries themselves are not
 * frozen by it.
 */
export const STRINGS: Strings = Object.freeze(Object.assign(Object.create(null), ...AREAS) as Strings);
