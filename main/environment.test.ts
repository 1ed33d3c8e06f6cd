/*
 * Checks, on made-up values, how variables and search paths are filled in.
 */
import { expect, test } from 'vitest';
import { applyOverrides, withExtraFolders } from './environment';

test('a developer’s file fills variables that have no value yet', () => {
  const env: Record<string, string | undefined> = { KEPT: 'mine', EMPTY: '' };
  // `EMPTY` is filled because an empty value counts as none, and `NEW` splits at its first equals
  // sign.
  applyOverrides('# note\n=no key\nno value\n KEPT = theirs\nEMPTY= "quoted" \nNEW=a=b\r\n', env);
  expect(env).toEqual({ KEPT: 'mine', EMPTY: '"quoted"', NEW: 'a=b' });
});

test('the usual folders for tools follow the search path, each once', () => {
  expect(withExtraFolders('/bin::/usr/local/bin', '/home/ada')).toBe(
    '/bin:/usr/local/bin:/opt/homebrew/bin:/opt/homebrew/sbin:/usr/local/sbin:/home/ada/.local/bin',
  );
});
