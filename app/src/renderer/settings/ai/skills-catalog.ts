/*
 * Shows the shipped skills as cards that can be added to an engine or removed from it, with a
 * filter by category. Which skills are on is held in the set `connected`, and each card's `draw`
 * reads that set to choose its badge and button text. After a change the set is built anew from
 * the engine's list and all cards are redrawn.
 */
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { buildLookPick } from '../../base/look-picks.ts';
import { answerOf, messageLine, setHint, setSection, setSub, workButton } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { hasQueue } from '../../state/agents.ts';
import { listItems } from './custom-items.ts';

/** Each id is a shipped folder of that name. */
const SKILL_CATALOG = {
  docs: ['docx', 'xlsx', 'pptx', 'pdf', 'internal-comms'],
  design: ['frontend-design', 'theme-factory', 'algorithmic-art'],
  code: [
    'webapp-testing',
    'playwright',
    'screenshot',
    'mcp-builder',
    'skill-creator',
    'jupyter-notebook',
    'gh-fix-ci',
    'gh-address-comments',
  ],
  safety: ['security-best-practices', 'security-threat-model'],
};
const CATEGORIES = ['all', 'docs', 'code', 'design', 'safety'] as const;

/** Codex brings a skill of that name itself. */
const isOffered = (engine: string, id: string) => engine !== 'codex' || id !== 'skill-creator';

export function buildSkillsCatalogSection(engine: string): HTMLElement {
  const message = messageLine();
  let connected = new Set<string>();

  function card(id: string, category: string) {
    const name = t(`sk.n.${id}`);
    const badge = el('span', 'set-pill on', t('sk.on'));
    const action = workButton('', async () => {
      // The state is noted before the call, so the request and the message afterwards speak of the
      // same action.
      const wasOn = connected.has(id);
      const answer = await answerOf(() =>
        wasOn
          ? sundrel().customRemove(engine, 'skill', id)
          : sundrel().customAdd(engine, { kind: 'skill', catalog: id }),
      );
      if (answer?.ok) message.say(t(wasOn ? 'sk.removed' : 'sk.added', { name }));
      else message.fail(answer?.error || t('sk.failed'));
      // There is one message line for the whole grid; appending it moves it out of its former card
      // into the one just used.
      node.append(message.line);
      await refresh();
    });
    const head = el('div', 'set-name', el('span', 'skill-tile', name.slice(0, 1).toUpperCase()), name);
    const node = el('div', 'skill-card', head, setSub(t(`sk.d.${id}`)), el('div', 'set-acts', action, badge));
    Object.assign(node, { role: 'group', ariaLabel: name });
    // `connected` is read at each call, so a card follows the new set after `refresh` has replaced
    // the old one.
    const draw = () => {
      badge.hidden = !connected.has(id);
      action.textContent = t(connected.has(id) ? 'sk.remove' : 'sk.add');
    };
    draw();
    return { node, category, draw };
  }

  async function refresh(): Promise<void> {
    const items = await listItems(engine, 'skill');
    // Skills that the person wrote have no `catalog` mark and are left out, so one with the same
    // name does not turn a card on.
    connected = new Set(items.filter(({ catalog }) => catalog).map(({ name }) => name));
    for (const { draw } of cards) draw();
  }

  const cards = Object.entries(SKILL_CATALOG).flatMap(([category, ids]) =>
    ids.filter((id) => isOffered(engine, id)).map((id) => card(id, category)),
  );
  const filter = buildLookPick(
    CATEGORIES.map((value) => ({ value, name: t(`sk.cat.${value}`) })),
    'all',
    (chosen) => {
      // Cards are hidden and not rebuilt, so their state outlasts a change of filter.
      for (const { node, category } of cards) node.hidden = chosen !== 'all' && chosen !== category;
    },
  );
  filter.ariaLabel = t('sk.label');
  // The first request comes after `cards` is filled, since `refresh` redraws them all.
  void refresh();
  return setSection(
    t('sk.label'),
    setHint(t('sk.hint')),
    hasQueue(engine) ? '' : setHint(t('sk.byKeyNote')),
    filter,
    el('div', 'skill-grid', ...cards.map(({ node }) => node)),
  );
}
