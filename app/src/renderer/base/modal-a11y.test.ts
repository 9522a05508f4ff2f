// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { installModalA11y } from './modal-a11y.ts';

const byId = (id: string) => document.getElementById(id) as HTMLElement;
/**
 * Counts whatever is inert among the body's children, so `off` from the fixture is in the list
 * even with no dialog open.
 */
const hidden = () =>
  [...document.body.children].filter((child) => child.hasAttribute('inert')).map(({ id }) => id);

function open(id: string, content: string, trigger?: HTMLElement) {
  const overlay = document.createElement('div');
  overlay.id = id;
  overlay.innerHTML = `<div><h2>Title</h2>${content}</div>`;
  document.body.append(overlay);
  const panel = overlay.firstElementChild as HTMLElement;
  const release = installModalA11y(overlay, panel, { labelledByEl: panel.querySelector('h2'), trigger });
  return {
    panel,
    // The overlay leaves the page before the release, so focus is handed back when the dialog is
    // already gone.
    release: () => {
      overlay.remove();
      release();
    },
  };
}

/**
 * A dispatched Tab moves no focus by itself. Undefined means the trap left the key to the browser;
 * otherwise the answer is the id of what the trap focused.
 */
function tab(shiftKey = false): string | undefined {
  const event = new KeyboardEvent('keydown', { key: 'Tab', shiftKey, bubbles: true, cancelable: true });
  (document.activeElement ?? document.body).dispatchEvent(event);
  return event.defaultPrevented ? document.activeElement?.id : undefined;
}

beforeEach(() => {
  // `off` starts inert with an aria-hidden of its own, to show that old values come back.
  document.body.innerHTML =
    '<main id="app"><div data-focus-return="#menu"><button id="row"></button></div><button id="menu"></button></main><aside id="off" inert aria-hidden="false"></aside><script></script>';
});

test('Tab stays inside, whatever comes into the dialog later', () => {
  const { panel, release } = open(
    'dialog',
    '<input type="hidden"><button id="a"></button><p id="text" tabindex="-1"></p><button disabled></button><button id="b"></button>',
    byId('row'),
  );
  expect([document.activeElement?.id, panel.getAttribute('aria-modal'), panel.getAttribute('role')]).toEqual([
    'a',
    'true',
    'dialog',
  ]);
  expect(byId(panel.getAttribute('aria-labelledby') ?? '').textContent).toBe('Title');
  // From `a` the browser may go on by itself; only the steps over the edge, back to `b` and on to
  // `a`, are the trap's.
  expect([tab(), tab(true), tab()]).toEqual([undefined, 'b', 'a']);
  byId('text').focus();
  expect([tab(), byId('text').focus(), tab(true)]).toEqual(['b', undefined, 'a']);
  panel.insertAdjacentHTML('beforeend', '<button id="late"></button>');
  expect(tab(true)).toBe('late');
  byId('menu').focus();
  expect(tab()).toBe('a');
  release();
  // The trigger was `row`, but its data-focus-return names `menu`.
  expect(document.activeElement?.id).toBe('menu');
  expect(tab()).toBeUndefined();
});

test('a dialog without controls keeps the focus itself', () => {
  const { panel, release } = open('dialog', 'Wait');
  // The panel has no id, so '' means the key was caught and the panel kept the focus.
  expect([document.activeElement, tab(), document.activeElement]).toEqual([panel, '', panel]);
  release();
});

test('dialogs may close in any order: nothing stays hidden, nothing else changes', () => {
  const before = document.body.innerHTML;
  const first = open('first', '<button id="one"></button>');
  expect(hidden()).toEqual(['app', 'off']);
  const second = open('second', '<button id="two"></button>');
  expect(hidden()).toEqual(['app', 'off', 'first']);
  first.release();
  // `app` and `off` stay hidden because the second dialog recorded them as well.
  expect(hidden()).toEqual(['app', 'off']);
  second.release();
  // A repeated release must do nothing.
  second.release();
  expect(document.body.innerHTML).toBe(before);
});
