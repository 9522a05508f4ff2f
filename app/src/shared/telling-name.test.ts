/*
 * Checks the two ways of shortening a path for the person: tellingName judges a single path by
 * itself, and nameAmong compares it with the others in a list.
 */
import { expect, test } from 'vitest';
import { nameAmong, tellingName } from './telling-name.ts';

// The folder fares is kept before src/index.test.ts because neither src nor an index file says
// which one is meant. A build folder ahead of the telling part stays, as in dist/discount.js, so
// that the result is not taken for its source. The page about bees loses its folder, which is
// named after a chat's first message. The rows.csv path carries two stamps in a row, and both are
// removed. A value that is not a string gives an empty name.
test.each([
  ['/home/ann/shop/modules/fares/src/index.test.ts', 'fares/src/index.test.ts'],
  ['modules/fares/src/fares.ts', 'fares.ts'],
  ['clients/rates-client/src/generated/client.ts', 'rates-client/src/generated/client.ts'],
  ['./src/index.ts', 'src/index.ts'],
  ['/home/ann/shop/modules/fares/README.md', 'fares/README.md'],
  ['/index.html', 'index.html'],
  ['dist/cart/index.js', 'dist/cart/index.js'],
  ['/home/ann/shop/packages/cart/dist/discount.js', 'dist/discount.js'],
  ['shop/Студия/I need a page about bees/index.html', 'index.html'],
  ['/data/uploads/1798440742424_6526_orders.csv', 'orders.csv'],
  ['1798824958101_769_050910_yours_farms.csv', 'farms.csv'],
  ['/data/uploads/1798824999999_2_1798824958101_769_bced9e_rows.csv', 'rows.csv'],
  ['/data/uploads/claude/c1/q8e34707a83e7f35d-0_IMG_2213.jpg', 'IMG_2213.jpg'],
  [undefined, ''],
])('%s is told as "%s"', (path, name) => {
  expect(tellingName(path)).toBe(name);
});

// For the cart file, one part gives index.js and two give src/index.js, which the mail file
// shares, so it takes three. The lib file needs two. The bare index.js has no folder left to add,
// so the loop stops at once and the name stays as it is. With no namesake, a.md keeps its single
// part.
test('files of one name are told apart by as few folders as it takes', () => {
  const paths = ['shop/cart/src/index.js', 'shop/mail/src/index.js', 'shop/lib/index.js', 'index.js', 'a.md'];
  // Each path is passed along with the full list that contains it. nameAmong leaves the path
  // itself out of the comparison, otherwise it would clash with itself and grow to its whole
  // length.
  expect(paths.map((path) => nameAmong(paths, path))).toEqual([
    'cart/src/index.js',
    'mail/src/index.js',
    'lib/index.js',
    'index.js',
    'a.md',
  ]);
});
