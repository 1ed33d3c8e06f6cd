/*
 * Tables of repository addresses check which folder name a clone gets and which addresses are
 * accepted.
 */
import { expect, test } from 'vitest';
import { isCloneableRepoUrl, repoNameFromUrl } from './git-url';

// Trailing slashes are cut before ".git", so "///" leaves an empty name, which falls back just as
// ".." does.
test.each([
  ['owner/tool.git', 'tool'],
  ['server:team/tool/', 'tool'],
  [' tool.GIT ', 'tool'],
  ['git@example.com:tool', 'tool'],
  ['', 'repository'],
  ['///', 'repository'],
  ['https://example.com/team/..', 'repository'],
  ['https://example.com/team/./', 'repository'],
])('"%s" is cloned into "%s"', (url, folder) => expect(repoNameFromUrl(url)).toBe(folder));

// Surrounding spaces are trimmed, inner ones refused.
test.each([
  [' HTTPS://example.com/team/tool.git ', true],
  ['git@example.com:team/tool', true],
  ['/srv/tool.git', true],
  ['ext::sh -c "touch x"', false],
  ['--upload-pack=x', false],
  ['ftp://example.com/tool', false],
  ['https://example.com/a b', false],
  ['tool', false],
])('whether "%s" can be cloned: %s', (url, answer) => expect(isCloneableRepoUrl(url)).toBe(answer));
