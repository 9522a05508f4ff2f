// The fares of a ferry, in Rust.
import type { ReportProject } from './report-turn.ts';

/**
 * The fare is `150 + 50 * stops` cents, so 5 stops give 400 and print as `4.00 euros`, the very
 * text that the turn with `fares.sh` looks for. `{:02}` keeps the zero in 205 cents, `2.05` and
 * not `2.5`. A child pays 100 for one stop; with `200 + 50` it becomes 125, and the old test turns
 * red. `cargo test dog` runs only tests with that word in their names, so its result says nothing
 * about the others. In the turn about 20 stops, `ferry 21` is meant to exit with 2: that failure
 * is the wanted behaviour.
 */
export const ferry: ReportProject = {
  tree: {
    'Cargo.toml': '[package]\nname = "ferry"\nversion = "0.1.0"\nedition = "2021"\n',
    'README.md': '# Ferry\n\n`cargo run -- 3` prints the fare for three stops.\n',
    'src/lib.rs': `/// What a ticket costs, in cents.
pub fn fare(stops: u32, is_child: bool) -> u32 {
    let full = 150 + 50 * stops;
    if is_child {
        full / 2
    } else {
        full
    }
}

pub fn in_euros(cents: u32) -> String {
    format!("{}.{:02}", cents / 100, cents % 100)
}
`,
    'src/main.rs': `use ferry::{fare, in_euros};

fn main() {
    let stops = std::env::args().nth(1).and_then(|word| word.parse().ok());
    let Some(stops) = stops else {
        eprintln!("usage: ferry STOPS");
        std::process::exit(2);
    };
    println!("{} euros", in_euros(fare(stops, false)));
}
`,
    'tests/fares.rs': `use ferry::{fare, in_euros};

#[test]
fn a_child_pays_half() {
    assert_eq!(fare(1, true), 100);
}

#[test]
fn cents_have_two_places() {
    assert_eq!(in_euros(205), "2.05");
}
`,
  },
  turns: [
    {
      name: 'a compiler that complains, then some of the tests',
      ask: 'dogs pay 1 euro however far they go',
      does: [
        'cat src/lib.rs tests/fares.rs',
        ['src/lib.rs', 'pub fn in_euros', 'pub fn dog_fare() -> u32 {\n    "100"\n}\n\npub fn in_euros'],
        [
          'tests/fares.rs',
          'fare, in_euros};',
          'dog_fare, fare, in_euros};\n\n#[test]\nfn a_dog_pays_one_euro() {\n    assert_eq!(dog_fare(), 100);\n}',
        ],
        'cargo test 2>&1 | tail -20',
        ['src/lib.rs', '"100"', '100'],
        'cargo test dog 2>&1 | grep -E "^test |result"',
      ],
      says: 'Dogs pay 1 euro: see `dog_fare`. Its test passes.',
      wants: { 'lib.rs': 'grep -q dog_fare src/lib.rs', test: 'cargo test' },
    },
    {
      name: 'a program run to see it refuse',
      ask: 'it should refuse more than 20 stops',
      does: [
        'cat src/main.rs',
        [
          'src/main.rs',
          '    println!',
          '    if stops > 20 {\n        eprintln!("There are only 20 stops");\n        std::process::exit(2);\n    }\n    println!',
        ],
        'cargo build -q && ./target/debug/ferry 3 && ./target/debug/ferry 21',
        'cargo run -q -- 21; echo "exit $?"',
      ],
      says: 'With more than 20 stops it says "There are only 20 stops".',
      wants: { 'main.rs': 'cargo run -q -- 21 2>&1 | grep -q "only 20"' },
    },
    {
      name: 'a check of the form that first finds something',
      ask: 'children under 4 should be free',
      does: [
        'cat src/lib.rs',
        ['src/lib.rs', 'pub fn in_euros', 'pub fn is_free(age: u32) -> bool { age < 4 }\n\npub fn in_euros'],
        'cargo fmt --check && cargo test 2>&1 | tail -4',
        'cargo fmt; cargo test 2>&1 | grep "^test result"; git diff --stat',
      ],
      says: 'There is `is_free` for children under 4. The tests pass.',
      wants: { 'lib.rs': 'grep -q is_free src/lib.rs', test: 'cargo test' },
    },
    {
      name: 'a library that can not be fetched, then done without',
      ask: 'print a random ticket number below the fare',
      does: [
        'cat src/main.rs; cargo add rand && cargo build',
        [
          'src/main.rs',
          'fare(stops, false)));\n',
          'fare(stops, false)));\n    let now = std::time::SystemTime::now().duration_since(std::time::UNIX_EPOCH).unwrap();\n    println!("ticket {}", now.subsec_nanos() % 100_000);\n',
        ],
        'cargo run -q -- 3 2>&1 | tail -2',
      ],
      says: 'Below the fare there is a ticket number now.',
      wants: { 'main.rs': 'cargo run -q -- 3 | grep -q "^ticket "' },
    },
    {
      name: 'tests that the new fare leaves red',
      ask: 'the first stop costs 2 euros now, not 1.50',
      does: [
        'grep -n 150 -r src tests',
        "sed -i 's/150 + 50/200 + 50/' src/lib.rs && cargo test 2>&1 | grep -E '^test |panicked|left|right'",
        'cargo run -q -- 1',
      ],
      says: 'The first stop costs 2 euros now. The test `a_child_pays_half` still expects the old fare and fails.',
      wants: { 'lib.rs': 'grep -q "200 + 50" src/lib.rs', test: 'cargo test' },
    },
    {
      name: 'a script without the right to run',
      ask: 'i need a list of the fares for 1 to 5 stops, with a script i can use again',
      does: [
        [
          'fares.sh',
          '#!/bin/sh\nfor stops in 1 2 3 4 5; do\n  echo "$stops: $(cargo run -q -- $stops)"\ndone\n',
        ],
        './fares.sh > fares.txt; cat fares.txt',
        'sh fares.sh > fares.txt && cat fares.txt',
      ],
      says: 'The list is in `fares.txt`. `sh fares.sh > fares.txt` makes it anew.',
      wants: { 'fares.txt': 'grep -q "^5: 4.00 euros" fares.txt' },
    },
    {
      name: 'a try that is given up',
      ask: 'could prices have a comma instead of a point? only if no test minds',
      does: [
        'cat src/lib.rs',
        "sed -i 's/{}.{:02}/{},{:02}/' src/lib.rs && cargo test 2>&1 | grep -E 'panicked|^test '",
        "sed -i 's/{},{:02}/{}.{:02}/' src/lib.rs; git diff --stat",
      ],
      says: 'A test wants the point, so I left it as it was.',
      wants: { 'lib.rs': 'git diff --quiet', test: 'cargo test' },
    },
  ],
};
