// Components that are put together from the roles of whatever system is at hand.
import { recordOf, textOf } from '../values.ts';
import { type DesignSystemDoc, dsIconList, dsTokens, dsTokRef, type Fields, type Named } from './document.ts';
import { dsAppend, dsDefined, dsNewName, isFreeIn } from './edits.ts';
import { leadingNumber, plain } from './form.ts';
import { dsRoleRef, type Role } from './roles.ts';
import { dsStyleNames } from './text-styles.ts';

/** A catalogue property that is a list names tokens by preference; one that finds none is left out. */
export function dsCatalogAdd(ds: DesignSystemDoc, item: Fields): Named {
  // Only lists are looked up as token names; any other value is taken over as it stands.
  const found = (values: unknown) => {
    const entries = Object.entries(recordOf(values));
    return dsDefined(
      Object.fromEntries(
        entries.map(([key, value]) => [key, Array.isArray(value) ? dsTokRef(ds, value) : value]),
      ),
    );
  };
  const states = Object.entries(recordOf(item.states)).map(([state, values]) => [state, found(values)]);
  const { kind, title: usage, label, icon, passport } = item;
  return dsAppend(ds, 'components', {
    name: textOf(item.id),
    ...dsDefined({ kind, usage, label, icon, props: found(item.props) }),
    ...(states.length > 0 && { states: Object.fromEntries(states) }),
    ...dsDefined({ passport }),
  });
}

export function dsNewCmp(ds: DesignSystemDoc, kind: string): Named {
  // The value has to begin with a digit, so a reference in braces doesn't count. Zero and pill
  // shapes such as 999px are left out too, as they say little about the usual corner.
  const radii = dsTokens(ds, 'radius').filter(
    ({ value }) => /^\d/.test(plain(value)) && leadingNumber(value) > 0 && leadingNumber(value) < 100,
  );
  // The middle goes by the order of the tokens, not by size: of three it is the second, of two
  // also the second. Without any it is undefined, and the radius below becomes 8px.
  const middle = radii[Math.floor(radii.length / 2)];
  const role = (name: Role) => dsRoleRef(ds, name);
  // Undefined for the other kinds lets a `??` chain go on to its next choice. An empty text
  // doesn't: that is how a link stops at '' and gets neither a surface colour nor the middle
  // radius.
  const only = (kinds: string, value?: string) => (kinds.split(' ').includes(kind) ? value : undefined);
  // A button gets the accent as `bg`, the `onAccent` role as `text`, 36px of height and 16px of
  // `padX`. A badge differs in its radius of 999px, its `padX` of 8px and in having no height.
  // Where the system lacks `onAccent`, the text falls back to the `text` role.
  const props = dsDefined({
    bg: only('link', '') ?? role(only('button badge switch checkbox', 'yes') ? 'accent' : 'surface'),
    text: only('button badge', role('onAccent')) ?? role('text'),
    border: only('input card menu tab tooltip toast', role('line')),
    knob: only('switch', role('onAccent') ?? role('surface')),
    radius: only('link', '') ?? only('switch badge', '999px') ?? (middle ? `{${middle.name}}` : '8px'),
    height: only('button input tab', '36px'),
    padX: only('button input tab', '16px') ?? only('badge tooltip', '8px'),
    size: only('checkbox', '18px'),
  });
  const name = dsNewName(kind, (each) => isFreeIn(ds, 'components', each));
  return dsAppend(ds, 'components', { name, kind, props });
}

/** A text, an icon and a line to try things on. They are never written to the system. */
export function dsTryFree(ds: DesignSystemDoc): Named[] {
  const styles = dsStyleNames(ds);
  const text = dsRoleRef(ds, 'text');
  const ref = (names: string) => dsTokRef(ds, names.split(' '));
  const sample = (kind: string, props: Fields) => ({ name: `~${kind}`, kind, props: dsDefined(props) });
  const size = ref('icon size-icon-md icon-md') ?? '24px';
  // The font is the first style with "body" or "текст" in its name, else the first of all. The
  // icon's name stands outside `props`, beside `kind`, and is empty when the system has no icons.
  return [
    sample('text', { text, font: styles.find((name) => /body|текст/i.test(name)) ?? styles[0] }),
    { ...sample('icon', { text, size, stroke: ref('icon-stroke') }), icon: dsIconList(ds)[0]?.name ?? '' },
    sample('line', {
      border: ref('line-strong border-strong border-default line border'),
      borderW: ref('hairline border-hairline border-default-width') ?? '1px',
      size: '160px',
    }),
  ];
}
