/*
 * Checks which opening blocks stripFrontMatter removes and which it leaves.
 */
import { expect, test } from 'vitest';
import { stripFrontMatter } from './stripFrontMatter';

// A closing line may end in blanks, but '--- x' does not close; without a closing line, the
// document stays whole.
test.each([
  ['---\nname: tides\n---\n\n# Tides', '# Tides'],
  ['\uFEFF---\r\nname: tides\r\n--- \t\r\n# Tides', '# Tides'],
  ['---\n---\n# Tides', '# Tides'],
  ['---\nname: tides\n---', ''],
  ['---\nname: a---b\n--- x\n---\n# Tides', '# Tides'],
  ['# Tides\n---\nname: tides\n---', '# Tides\n---\nname: tides\n---'],
  ['---\nno end', '---\nno end'],
])('%j is shown as %j', (document, shown) => expect(stripFrontMatter(document)).toBe(shown));
