import { expect, test } from 'vitest';
import { isSafeLink, resolveFileLink } from './links';

// Targets are judged after cleaning: "java&Tab;script&#x3a;alert(1)" becomes
// "javascript:alert(1)", whose scheme is not on the list.
test.each([
  ['https://example.com', true],
  ['MAILTO:robin@example.com', true],
  ['docs/guide.md', true],
  ['#top', true],
  ['//example.com', true],
  ['', false],
  ['javascript:alert(1)', false],
  ['java\nscript:alert(1)', false],
  ['\u0001javascript:alert(1)', false],
  ['&#106;avascript&colon;alert(1)', false],
  ['java&Tab;script&#x3a;alert(1)', false],
  ['data:text/html,x', false],
  ['file:///etc/passwd', false],
])('whether "%s" may be a link: %s', (target, isSafe) => expect(isSafeLink(target)).toBe(isSafe));

// A ".." at the top has nothing left to remove, so three of them from "/work/app/" end at "/etc".
// "100%.md" cannot be decoded and stays as written.
test.each([
  ['docs/guide.md#setup', '/work/app/docs/guide.md'],
  ['./a%20b.md?x', '/work/app/a b.md'],
  ['100%.md', '/work/app/100%.md'],
  ['../../../etc', '/etc'],
  ['/srv/x.md', '/srv/x.md'],
  ['https://example.com', undefined],
  ['//example.com', undefined],
  ['#top', undefined],
])('the link "%s" names the file %s', (target, path) =>
  expect(resolveFileLink(target, '/work/app/')).toBe(path),
);
