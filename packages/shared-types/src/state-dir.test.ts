import { expect, test } from 'vitest';
import { brenvikStateDir } from './state-dir';

test.each([
  [{}, '/home/u|.brenvik'],
  [{ BRENVIK_DEV: 'true', BRENVIK_PROFILE: 'a' }, '/home/u|.brenvik'],
  [{ BRENVIK_DEV: '1', BRENVIK_PROFILE: 'my profile!' }, '/home/u|.brenvik-dev-myprofile'],
  [{ BRENVIK_DEV: '1', BRENVIK_PROFILE: 'Team-B2' }, '/home/u|.brenvik-dev-Team-B2'],
  [{ BRENVIK_DEV: '1', BRENVIK_PROFILE: '___' }, '/home/u|.brenvik-dev'],
  [{ BRENVIK_HOME: ' /srv/u ', BRENVIK_STATE_DIR: '  ' }, '/srv/u|.brenvik'],
  [{ BRENVIK_DEV: '1', BRENVIK_HOME: '/srv/u', BRENVIK_STATE_DIR: ' state ' }, 'state'],
])('%j keeps its state in "%s"', (env, folder) => {
  const join = (base: string, name: string) => `${base}|${name}`;
  expect(brenvikStateDir({ env, homeDir: '/home/u', join })).toBe(folder);
});
