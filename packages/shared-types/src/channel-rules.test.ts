/*
 * Checks which channels a paired device may use, how long a caller waits for an answer, and that
 * the channel table holds no name twice. The two lists of examples run against the same function
 * with opposite results.
 */
import { expect, test } from 'vitest';
import { isRemoteSafe, knownChannels, requestTimeoutMs } from './channel-rules';
import { IPC } from './ipc-channels';

test('each channel is in the table once, and older names have not changed', () => {
  // Matches a quoted string only after a colon, so it finds the values of the nested table and not
  // its keys. A name entered twice gives two matches but one member of the set, and the lengths
  // differ.
  const names = JSON.stringify(IPC).match(/:"[^"]+"/g);
  expect(names).toHaveLength(knownChannels.size);
  expect([IPC.chatTurn.run, IPC.models.getAll, IPC.watcher.filesChanged]).toEqual([
    'providers:chat',
    'models:get-all',
    'watcher:files-changed',
  ]);
});

test.each([
  ...['auth:exportData', 'auth:deleteAccount', 'remote:listHosts', 'remote:cloudHost'],
  ...['remote:forgetHost', 'remote:openWebApp', 'remote:setVisibility', 'remote:setPortAccess'],
  ...['dialog:openFolder', 'dialog:createProjectFolder', 'fs:pickAttachments', 'shell:openPath'],
  ...['clipboard:saveImage', 'secrets:load', 'secrets:save', 'git:storeCredential'],
  ...['plugins:setEnabled', 'daemon:stop', 'desktopHost:configure', 'auth:stateChanged'],
  ...['terminal:explode', 'toString', ''],
])('no other device reaches "%s"', (channel) => {
  expect(isRemoteSafe(channel)).toBe(false);
});

// `terminal:data:t1` is no entry of the table; it passes through the prefix that it starts with.
test.each([
  ...['terminal:write', 'terminal:data:t1', 'fs:readFile', 'git:configSet', 'git:hooksRun'],
  ...['agent:start', 'projectRunner:status', 'providers:connect', 'remote:openProject'],
  ...['projects:clone', 'preview:set', 'agentProfile:export', 'handoff:read', 'settings:changed'],
])('the owner reaches "%s" from another device', (channel) => {
  expect(isRemoteSafe(channel)).toBe(true);
});

test('a chat turn and a clone may take longer than a short request', () => {
  // `place` has no timeout of its own, so this is the default of one minute, and each channel
  // below must exceed ten minutes. `git:push` gets its 15 minutes from its namespace.
  const plain = requestTimeoutMs('place:get');
  for (const channel of ['providers:chat', 'git:clone', 'git:push', 'handoff:pack']) {
    expect(requestTimeoutMs(channel)).toBeGreaterThan(plain * 10);
  }
});
