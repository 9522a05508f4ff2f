// The brain as the settings show it: names and switches, no bodies.
import type { BrainCatalog } from '../shared/channels/brain.ts';
import { listOf, recordOf, textOf } from '../shared/values.ts';
import type { Brain, Kind } from './brain-types.ts';
import { defaultBrainDir, readDataFile } from './loader.ts';

/**
 * The order here has no effect on the screen: categories are sorted by their specialists. An id
 * that is missing here is shown as its own title.
 */
const CATEGORY_TITLES = new Map([
  ['leadership', 'Руководство проекта'],
  ['programming', 'Программирование'],
  ['research', 'Исследование и поиск'],
  ['design', 'Дизайн и медиа'],
  ['content', 'Контент и продвижение'],
  ['documents', 'Документы'],
  ['product', 'Продукт и аналитика'],
  ['business', 'Бизнес и право'],
  ['internal', 'Внутренние'],
]);

const textsOf = (value: unknown) => listOf(value).map(textOf);

/** A file that can't be read leaves its own list empty and no other. */
function rawItems(kind: Kind, folder: string) {
  try {
    // The file has passed only the checks of its JSON and its `kind`, not the schema, so each
    // field is turned into text or a record before use.
    return listOf(readDataFile(kind, folder).items)
      .map(recordOf)
      .map(({ id, title, description, metadata }) => ({
        names: { id: textOf(id), title: textOf(title), description: textOf(description) },
        metadata: recordOf(metadata),
      }));
  } catch {
    // The error goes no further: buildCatalog still answers with `ok: true` and fills the other
    // lists.
    return [];
  }
}

/** Core rules and agent bases come from the loaded brain: the settings show exactly what prompts are made of. */
export function buildCatalog(brain: Brain, folder = defaultBrainDir()): BrainCatalog {
  // Built before the specialists, who count their skills from this list. Only a real `true`
  // switches a skill on by default; a missing value or the text "true" gives false.
  const skills = rawItems('skills', folder).map(({ names, metadata }) => ({
    ...names,
    profileId: textOf(metadata.profileId),
    enabledByDefault: metadata.enabledByDefault === true,
    targetAgents: textsOf(metadata.targetAgents),
  }));
  // Specialists keep the order of their file. Their `order`, 0 when it isn't a number, serves to
  // sort the categories below.
  const specialists = rawItems('profiles', folder).map(({ names, metadata }) => ({
    ...names,
    category: textOf(metadata.category),
    enabledByDefault: metadata.enabledByDefault === true,
    skillCount: skills.filter(({ profileId }) => profileId === names.id).length,
    order: typeof metadata.order === 'number' ? metadata.order : 0,
  }));
  // A Set keeps the place of the first entry, so a category stands where its specialist with the
  // lowest order puts it. With design 3, research 1 and design 0 the result is design, research.
  // `toSorted` works on a copy and leaves the list of specialists as it was.
  const categories = new Set(
    specialists.toSorted((a, b) => a.order - b.order).map(({ category }) => category),
  );
  // A specialist without a category stays in the list, but the empty name makes no category.
  // Switched-off core rules are counted too, because no selections are known here.
  return {
    ok: true,
    categories: [...categories].filter(Boolean).map((id) => ({ id, title: CATEGORY_TITLES.get(id) ?? id })),
    specialists,
    skills,
    core: brain.core.items.map(({ id, legacyIds = [], title, summary, i18n = {}, icon = '', metadata }) => ({
      ...{ id, legacyIds, title, summary, i18n, icon },
      type: metadata?.type ?? '',
      locked: metadata?.lock === true,
    })),
    coreCount: brain.core.items.length,
    agents: brain.agents.items.map(({ id, name }) => ({ id, name })),
    agentBase: brain['agent-base'].items.map(({ agent, title = '', body }) => ({ agent, title, body })),
    legacySpecialists: rawItems('roles', folder).map(({ names, metadata }) => ({
      ...names,
      skillCount: listOf(metadata.skillIds).length,
      targetAgents: textsOf(metadata.targetAgents),
      status: textOf(metadata.status) || 'draft',
    })),
    roadmap: rawItems('roadmap', folder).map(({ names, metadata: { category, note } }) => ({
      ...names,
      ...(typeof category === 'string' && { category }),
      note: textOf(note),
    })),
  };
}
