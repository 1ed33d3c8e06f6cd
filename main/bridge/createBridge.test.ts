/*
 * These tests build the page's bridge on a recording transport and compare what passes through it.
 * Outgoing messages land in `sent` in their order, the `answers` callbacks supply the results, and
 * `emit` plays the host by calling the listeners of one channel. Most tests check exact message
 * lists, so an additional message fails them as much as a missing one. The last test bundles the
 * preload script and runs it in a separate context, to check what a page can reach and change.
 */
import { runInNewContext } from 'node:vm';
import { gzipSync } from 'node:zlib';
import type { Bridge } from '@brenvik/shared-types';
import type { PageShell } from '@brenvik/shell/contract';
import { build } from 'esbuild';
import { expect, test, vi } from 'vitest';
import { createBridge } from './createBridge';

/** A transport that writes down what passes, and delivers what `emit` sends. */
function recordingShell(
  answers: {
    /**
     * Receives the arguments without the channel, so one callback answers requests on whichever
     * channel they come.
     */
    request?: (...args: readonly unknown[]) => unknown;
    sync?: () => unknown;
    path?: (file: unknown) => string;
  } = {},
) {
  const sent: unknown[][] = [];
  const listeners = new Set<{ channel: string; listener: (...args: unknown[]) => void }>();
  let zoom = 1;
  const shell: PageShell = {
    platform: 'linux',
    isDesktop: true,
    request: async (channel, args) => {
      sent.push(['request', channel, ...args]);
      // The empty object stands in for a missing answer, because some bridge methods, such as
      // `getAllFiles`, take fields out of the answer and would reject on undefined.
      return answers.request?.(...args) ?? {};
    },
    send: (channel, args) => void sent.push(['send', channel, ...args]),
    sendSync: (channel, args) => {
      sent.push(['sync', channel, ...args]);
      return answers.sync?.();
    },
    on: (channel, listener) => {
      // A new object for each subscription keeps two registrations of the same function apart in
      // the set, so ending one leaves the other in place.
      const entry = { channel, listener };
      sent.push(['on', channel]);
      listeners.add(entry);
      return () => void listeners.delete(entry);
    },
    pathOf: (file) => answers.path?.(file) ?? '',
    getZoom: () => zoom,
    setZoom: (factor) => {
      zoom = factor;
    },
  };
  const emit = (channel: string, ...args: unknown[]) => {
    // Looping over a copy settles who hears this event: a listener that is added during delivery
    // waits for the next one.
    for (const entry of [...listeners]) if (entry.channel === channel) entry.listener(...args);
  };
  return { bridge: createBridge(shell), shell, sent, emit };
}

/**
 * The test below compares this list in order, so a new namespace must stand here at the same
 * position as in the bridge object.
 */
const NAMESPACES = `scm projects terminal clipboard window menu app dialog fs projectCache state settings secrets
  workspaces auth telemetry models claudeCode git agent daemon search ai providers aiFeatures watcher memory hq
  assistant plugins browser zoom lsp shell update projectRunner remote place clients`;

test('the name of each method tells whether it subscribes', () => {
  const { bridge, sent } = recordingShell();
  expect(Object.keys(bridge)).toEqual(NAMESPACES.split(/\s+/));

  // Goes down into nested groups such as `lsp.volar`, so their methods have to follow the naming
  // rule too.
  function check(group: object) {
    for (const [name, method] of Object.entries(group)) {
      if (typeof method !== 'function') {
        check(method);
        continue;
      }
      // Empties the array in place, since the shell keeps pushing to this same one; a new array
      // would stay empty.
      sent.length = 0;
      method('a');
      // Results are not awaited, because the first message is recorded before a method first
      // waits. A method that sends nothing, such as `getPlatform`, leaves `sent[0]` undefined and
      // so counts as no subscription.
      expect(sent[0]?.[0] === 'on', name).toBe(/^on[A-Z]/.test(name));
    }
  }
  check(bridge);
});

test('all files of a folder come as one text, and only when some have come or gone', async () => {
  let paths = 'notes.md//beds/peas.md';
  const { bridge } = recordingShell({
    // Plays the host, using the path text itself as the version. The first call brings no version
    // and gets the packed list, and the second brings the current one and gets the version alone.
    request: (_folder, known) =>
      known === paths
        ? { version: paths }
        : { version: paths, paths: gzipSync(paths).toString('base64') },
  });
  const first = await bridge.fs.getAllFiles('/garden');
  expect(first).toEqual([
    { path: '/garden/notes.md', name: 'notes.md', relativePath: 'notes.md' },
    { path: '/garden/beds/peas.md', name: 'peas.md', relativePath: 'beds/peas.md' },
  ]);
  // `toBe` asks for the very same array, so a list that was unpacked again with equal content
  // would fail.
  expect(await bridge.fs.getAllFiles('/garden')).toBe(first);
  paths = '';
  // The gzip form of an empty text is still a non-empty string, so the bridge sees a new list and
  // drops the two old files instead of keeping them.
  expect(await bridge.fs.getAllFiles('/garden')).toEqual([]);
});

const GARDEN = '/garden';
// Each row names a rule, makes one call and gives the only message expected from it. Undefined
// entries count, since `toEqual` compares array lengths: `terminal.create('t', GARDEN)` must still
// send four arguments.
test.each<[string, (bridge: Bridge) => unknown, unknown[]]>([
  [
    'a left-out argument keeps its place',
    (b) => b.terminal.create('t', GARDEN),
    ['request', 'terminal:create', 't', GARDEN, undefined, undefined],
  ],
  [
    'output is read from the start',
    (b) => b.terminal.readOutput('t'),
    ['request', 'terminal:readOutput', 't', 0],
  ],
  ['held models will do', (b) => b.models.getAll(false), ['request', 'models:get-all']],
  [
    'forced, models are read afresh',
    (b) => b.models.getAll(true),
    ['request', 'models:refresh-all'],
  ],
  ['the held catalogue will do', (b) => b.models.getCatalog(), ['request', 'models:get-catalog']],
  [
    'forced, the catalogue is read afresh',
    (b) => b.models.getCatalog(true),
    ['request', 'models:refresh-catalog'],
  ],
  [
    'commits are searched without options',
    (b) => b.git.searchCommits(GARDEN, 'fix'),
    ['request', 'git:searchCommits', GARDEN, 'fix', {}],
  ],
  [
    'files are searched without options',
    (b) => b.search.searchInProject(GARDEN, 'fix'),
    ['request', 'search:searchInProject', GARDEN, 'fix', {}],
  ],
  [
    'a match is replaced at its place',
    (b) => b.search.replaceInFile('a.ts', 'x', 'y', undefined, 3, 7),
    ['request', 'search:replaceInFile', 'a.ts', 'x', 'y', {}, 3, 7],
  ],
  [
    'everything is replaced without options',
    (b) => b.search.replaceAll(GARDEN, 'x', 'y'),
    ['request', 'search:replaceAll', GARDEN, 'x', 'y', {}],
  ],
  ['nobody named clears the team chat', (b) => b.hq.clearChat(), ['request', 'hq:clearChat', null]],
  [
    'pull requests pass everything on',
    (b) => (b.scm.getStatus as (...args: unknown[]) => unknown)(1, 2, 3),
    ['request', 'scm:getStatus', 1, 2, 3],
  ],
  [
    'a click event stays in the page',
    (b) => (b.window.reload as (event: object) => unknown)({}),
    ['request', 'window:reload'],
  ],
  [
    'a chat turn keeps its old name',
    (b) => b.providers.reportVisibleChat(null),
    ['send', 'providers:chatVisible', null],
  ],
  [
    'a clipboard image is the desktop’s',
    (b) => b.fs.saveClipboardImage(),
    ['request', 'clipboard:saveImage'],
  ],
  [
    'the meter goes out one way',
    (b) => b.assistant.puckCommand('mic'),
    ['send', 'assistant:puckCommand', 'mic'],
  ],
])('%s', (_sentence, use, message) => {
  const { bridge, sent } = recordingShell();
  use(bridge);
  expect(sent).toEqual([message]);
});

test('a subscription hears its own channel, with the arguments of the event, until it ends', () => {
  const { bridge, emit } = recordingShell();
  const heard: unknown[][] = [];
  const hear =
    (name: string) =>
    (...args: unknown[]) =>
      void heard.push([name, ...args]);
  const stop = bridge.terminal.onData('t1', hear('t1'));
  // The id `t10` begins with `t1`, so this listener would hear the data of `t1` if channels were
  // matched by their beginning.
  bridge.terminal.onData('t10', hear('t10'));
  bridge.terminal.onData('t1', hear('mirror'));
  bridge.remote.onSetViewRequested(hear('view'));
  bridge.clients.onChanged(hear('clients'));
  bridge.lsp.onStatus(hear('server'));
  bridge.lsp.status.onUpdate(hear('server too'));

  emit('terminal:data:t1', 'ls');
  stop();
  // Ending a subscription twice must do no harm, and `mirror` on the same channel still has to
  // hear `pwd`.
  stop();
  emit('terminal:data:t1', 'pwd');
  // The event carries three arguments but the listener may get only two; in the same way
  // `clients:changed` must arrive with none.
  emit('remote:setViewRequested', GARDEN, 'git', 'surplus');
  emit('clients:changed', 'surplus');
  emit('lsp:status:onUpdate', 'up');

  expect(heard).toEqual([
    ['t1', 'ls'],
    ['mirror', 'ls'],
    ['mirror', 'pwd'],
    ['view', GARDEN, 'git'],
    ['clients'],
    ['server', 'up'],
    ['server too', 'up'],
  ]);
});

test('a closing window learns whether its last save was written', () => {
  const state = { projectPath: GARDEN };
  const save = (sync: () => unknown) => {
    const { bridge } = recordingShell({ sync });
    return [
      bridge.state.saveProjectSync(GARDEN, state),
      bridge.state.saveChatSessionsSync(GARDEN, { upsert: [], remove: [] }),
      bridge.state.saveSync({} as never),
    ];
  };
  // Keeps the expected error out of the test output and records it for the check below.
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const fail = () => {
    throw new Error('gone');
  };
  // Each row holds the results of the project, chat and whole-state saves. An answer of 1 shows
  // the difference: the first two accept nothing but `true`, while `saveSync` hands the answer on
  // as it came.
  expect([save(() => true), save(() => 1), save(fail)]).toEqual([
    [true, true, true],
    [false, false, 1],
    [false, false, false],
  ]);
  expect(log).toHaveBeenCalledWith('State saveSync failed:', expect.any(Error));
  log.mockRestore();
});

test('a dropped file gives its path, from wherever it is known, and never fails', () => {
  const dropped = { path: '/garden/own.png' };
  const known = recordingShell({ path: () => '/garden/known.png' }).bridge;
  const failing = recordingShell({
    path: () => {
      throw new Error('no file');
    },
  }).bridge;
  expect(known.fs.getPathForFile(dropped)).toBe('/garden/known.png');
  expect(failing.fs.getPathForFile(dropped)).toBe('/garden/own.png');
  expect(failing.fs.getPathForFile({})).toBe('');
});

test('the zoom changes at once and is kept for the next start', () => {
  const { bridge, sent } = recordingShell();
  bridge.zoom.setLevel(1.5);
  // The level is worked back from the factor held by the shell, about 1.3145 for level 1.5, so the
  // conversion has to return exactly 1.5.
  expect(bridge.zoom.getLevel()).toBe(1.5);
  expect(bridge.zoom.getFactor()).toBeCloseTo(1.2 ** 1.5);
  expect(sent).toEqual([['request', 'settings:updatePreferences', { zoomLevel: 1.5 }]]);
});

test('the page finds the bridge, cannot change it, and finds no transport', async () => {
  // A script run in a bare context cannot import modules, so everything is bundled into one
  // self-contained function and kept in memory.
  const bundle = await build({
    entryPoints: [new URL('preload.ts', import.meta.url).pathname],
    bundle: true,
    write: false,
    format: 'iife',
  });
  // This object becomes the global scope of both scripts, so the second one finds what the first
  // has left there.
  const page = { shell: recordingShell().shell, console, addEventListener() {} };
  runInNewContext(bundle.outputFiles[0]?.text ?? '', page);

  // Strict mode makes a write to a frozen object throw; without it the writes would fail silently
  // and `refused` would stay empty. The three attempts replace the bridge, a namespace and a
  // method.
  const found = runInNewContext(
    `'use strict';
    const tries = [() => { bridge = {}; }, () => { bridge.git = {}; }, () => { bridge.git.push = 1; }];
    const refused = tries.filter((attempt) => { try { attempt(); } catch { return true; } });
    [typeof shell, typeof bridge.git.push, refused.length].join()`,
    page,
  );
  expect(found).toBe('undefined,function,3');
});
