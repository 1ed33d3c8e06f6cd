/*
 * Runs the app tester against small projects written into temporary folders: one with a server,
 * one that is a bare page, and one whose script fails. The tests go through `start`, `goOn` and
 * `end` in that order, and check what the tester is told, which pictures are kept and which view
 * events the host sends.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { IPC, type OfficeEvent } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test } from 'vitest';
import { startTestHost } from '../../test/testHost';
import { openRunLogs } from '../runLogs';
import { createAppTester } from './appTester';
import { startShots } from './shots';

/**
 * `lost` is defined nowhere and is called last, so the plant is added to the list before the page
 * throws. Without `preventDefault`, sending the form would load the page anew and empty the list.
 */
const PAGE = `<!doctype html><title>Garden</title><h1>Garden</h1>
<form onsubmit="event.preventDefault(); list.innerHTML += '<li>' + name1.value + '</li>'; lost()">
<label>Plant <input id="name1"></label><button>Add</button></form><ul id="list"></ul>`;
/**
 * Port 0 lets the system choose a free one, so the address can be learnt only from the printed
 * line.
 */
const SERVER = `const page = ${JSON.stringify(PAGE)};
const server = require('node:http').createServer((_, answer) => answer.setHeader('content-type', 'text/html').end(page));
server.listen(0, () => console.log('Ready at http://localhost:' + server.address().port + '/ now'));`;

function startTester(files: Readonly<Record<string, string>>) {
  const company = temporaryFolder();
  const folder = temporaryFolder();
  for (const [name, text] of Object.entries(files)) {
    // The `..` after the file's name leads to its parent folder, so names with subfolders work
    // too.
    mkdirSync(join(folder, name, '..'), { recursive: true });
    writeFileSync(join(folder, name), text);
  }
  const host = startTestHost({ services: [(core) => startShots(core, company)] });
  const runLogs = openRunLogs(host, company);
  onTestFinished(() => runLogs.stop());
  const app = createAppTester(
    host,
    company,
    runLogs,
  )({
    ...{ agentId: 'ines', runId: 'one', ticket: 'T-1.1', projectPath: folder, folder, sees: [] },
    signal: new AbortController().signal,
  });
  // A function, because events keep arriving: each call collects those heard so far.
  const views = () =>
    host.heard.flatMap(({ channel, args }) =>
      channel === IPC.hq.view ? (args[0] as Extract<OfficeEvent, { kind: 'run.view' }>[]) : [],
    );
  return { app, host, views };
}

test.each([
  ['a server', { 'package.json': '{"scripts":{"dev":"node server.js"}}', 'server.js': SERVER }],
  ['a page', { 'index.html': PAGE }],
])('a tester uses the app of %s as a person would, and keeps pictures', async (_, files) => {
  const { app, host, views } = startTester(files);
  const first = await app.start();
  expect(first.content).toMatch(
    /\[heading\] Garden\nPlant\n\[textbox\] Plant\n\[button\] Add\n<\/page>/,
  );

  // "plant" in small letters has to find the label "Plant". Nothing is called "Remove", so that
  // click fails and the `look` after it is not carried out.
  const steps = [
    { type: 'type', into: 'plant', text: 'Peas' },
    { type: 'click', on: 'Add' },
    { type: 'wait', for: 'Peas' },
    { type: 'click', on: 'Remove' },
    { type: 'look' },
  ];
  const next = await app.goOn({ reply: '', actions: steps });
  expect(next?.content).toContain(
    'This failed: click {"on":"Remove"}: Nothing here is called "Remove".\nThe steps after it were left out.',
  );
  // A failed step does not undo the earlier ones: the page still shows the added plant, and the
  // error from the form is told along with it.
  expect(next?.content).toMatch(/Peas\n<\/page>[\s\S]*lost is not defined/);
  // An answer without steps is the last word.
  expect(await app.goOn({ reply: '', actions: [{ type: 'verdict' }] })).toBeUndefined();

  const { app: tried } = await app.end();
  // Of the two clicks asked for, only the one that worked is counted.
  expect(tried).toMatchObject({ started: true, actions: { clicked: 1, typed: 1 } });
  const [opened = ''] = tried?.screenshots ?? [];
  expect(opened).toMatch(/-T-1\.1-open\.png$/);
  expect(await host.invoke(IPC.hq.shot, opened)).toEqual({
    url: expect.stringMatching(/^data:image\/png;base64,iVBOR/),
  });
  // A name that leads out of the folder of pictures gets null.
  expect(await host.invoke(IPC.hq.shot, '../run-logs.db')).toBeNull();
  // The closing event is among them, so more than one means that at least one frame was shown.
  expect(views().length).toBeGreaterThan(1);
  expect(views().at(-1)?.ended).toBe(true);
});

test('an app that does not start is told, and named as not verified', async () => {
  // The script prints a line and exits without serving anything. Its output has to turn up in the
  // reason.
  const { app } = startTester({ 'package.json': '{"scripts":{"dev":"echo no port; exit 1"}}' });
  expect((await app.start()).content).toContain('The app cannot be tried');
  expect(await app.end()).toMatchObject({
    app: { started: false },
    unverified: expect.stringContaining('no port'),
  });
});
