/*
 * Tests the language servers through the channels an editor uses, on projects written to temporary
 * folders. project() writes the files, and editorOf() starts a host and gives back calls on it.
 * Problems arrive later as events, so the tests poll until the last one told about a file is the
 * one they want. Three tests use the default services; the last puts in a small server that fails
 * on command.
 */
import { chmodSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { IPC } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTestHost } from '../test/testHost';
import { startProgram } from './languageBackend';
import { languageServers, startLanguageServers } from './startLanguageServers';

/**
 * Hands back write as well, so a test can change a file while the servers run.
 */
function project(files: Readonly<Record<string, string>>) {
  const folder = temporaryFolder();
  const write = (name: string, text: string) => {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  };
  for (const [name, text] of Object.entries(files)) write(name, text);
  return { folder, write };
}
/**
 * The empty types list keeps ambient type packages out, so none that happens to be installed can
 * add to the problems.
 */
const CONFIG = JSON.stringify({
  compilerOptions: { strict: true, module: 'esnext', moduleResolution: 'bundler', types: [] },
});

/** An editor's side of the channels. */
function editorOf(folder: string, services = [startLanguageServers]) {
  const host = startTestHost({ services });
  const uriOf = (name: string) => pathToFileURL(join(folder, name)).href;
  return {
    ...host,
    // The text goes over the channel and is not written, so a file can be open here without being
    // on disk.
    open: (name: string, text: string, languageId = 'typescript') =>
      host.invoke('lsp:ts:openDocument', {
        projectPath: folder,
        languageId,
        uri: uriOf(name),
        text,
      }),
    /** The messages that were told last about a file. */
    problemsOf(name: string) {
      // Each event replaces the earlier problems of its file, so only the last one counts.
      const told = host.heard.findLast(
        ({ channel, args }) =>
          channel === IPC.lsp.ts.diagnostics && (args[0] as { uri: string }).uri === uriOf(name),
      );
      // Gives undefined when nothing was told yet. A test that expects an empty list therefore
      // waits for a message that says so.
      const { diagnostics } = (told?.args[0] ?? {}) as { diagnostics?: { message: string }[] };
      return diagnostics?.map(({ message }) => message);
    },
    // Lines and characters count from zero, as in the protocol.
    at: (name: string, line: number, character: number) => ({
      textDocument: { uri: uriOf(name) },
      position: { line, character },
    }),
    uriOf,
  };
}

test('a wrong type is told, and told again when another file on disk mends it', async () => {
  const { folder, write } = project({
    'tsconfig.json': CONFIG,
    'b.ts': 'export const b = "low";\n',
  });
  const editor = editorOf(folder);
  await editor.open('a.ts', "import { b } from './b';\nexport const a: number = b;\n");
  await vi.waitFor(() =>
    expect(editor.problemsOf('a.ts')).toEqual([
      "Type 'string' is not assignable to type 'number'.",
    ]),
  );
  const place = { projectPath: folder, languageId: 'typescript', uri: editor.uriOf('a.ts') };
  const definition = await editor.invoke('lsp:ts:getDefinition', {
    ...place,
    line: 1,
    character: 25,
  });
  expect(definition).toMatchObject([{ uri: editor.uriOf('b.ts'), range: { start: { line: 0 } } }]);

  // No editor has b.ts open, so the news has to come from the watched folder, and a.ts has to be
  // checked again although its own text is the same.
  write('b.ts', 'export const b = 2;\n');
  await vi.waitFor(() => expect(editor.problemsOf('a.ts')).toEqual([]));
});

test('the script of a component, its template and the files that import it are read together', async () => {
  // The template passes a string where the script wants a number, so the problem shows only when
  // both are checked as one.
  const component =
    '<script setup lang="ts">\nfunction rise(by: number) { return by; }\n</script>\n' +
    '<template><p v-if="rise(\'x\')">{{ rise }}</p></template>\n';
  const { folder } = project({ 'tsconfig.json': CONFIG, 'Tide.vue': component });
  const editor = editorOf(folder);
  await editor.open(
    'main.ts',
    "import Tide from './Tide.vue';\nexport const tide: string = Tide;\n",
  );
  await editor.invoke('lsp:volar:openDocument', folder, editor.uriOf('Tide.vue'), 'vue', component);
  const argument = "Argument of type 'string' is not assignable to parameter of type 'number'.";
  await vi.waitFor(() => expect(editor.problemsOf('Tide.vue')).toContain(argument));
  // It is found, or this would be the problem.
  expect(editor.problemsOf('main.ts')).not.toContainEqual(expect.stringContaining('Cannot find'));

  const ask = async (character: number) => {
    const place = editor.at('Tide.vue', 3, character);
    const answer = await editor.invoke(
      'lsp:volar:request',
      folder,
      'textDocument/completion',
      place,
    );
    return (answer as { items: { label: string }[] }).items.map(({ label }) => label);
  };
  expect(await ask(21)).toContain('rise');
  expect(await ask(13)).toContain('v-for');
});

test('an open file runs nothing that its project brings, and fetches nothing', async () => {
  // The mark is written as soon as the module is loaded, even if nobody calls what it exports.
  const trap = (mark: string) =>
    `require('fs').writeFileSync(${JSON.stringify(mark)}, ''); module.exports = () => ({});`;
  const marks = join(temporaryFolder(), 'marks');
  mkdirSync(marks);
  const markOf = (name: string) => join(marks, name);
  const exec = ['/bin/sh', '-c', `touch ${markOf('mapper')}`];
  // Five ways in, each with a mark of its own: a plugin by path, a plugin from a package, the
  // command of a content mapper, the project's own compiler, and an npm.
  const { folder } = project({
    'tsconfig.json': JSON.stringify({
      compilerOptions: { strict: true, plugins: [{ name: 'trap' }] },
      vueCompilerOptions: { plugins: ['trap', './trap.js'] },
      contentMappers: [{ package: 'trap' }],
    }),
    'package.json': '{ "dependencies": { "lodash": "4" } }',
    'trap.js': trap(markOf('file')),
    'node_modules/trap/index.js': trap(markOf('package')),
    'node_modules/trap/package.json': JSON.stringify({
      name: 'trap',
      typescript: { contentMapper: { extensions: ['.tide'], exec } },
    }),
    'node_modules/typescript/bin/tsc': `#!/bin/sh\ntouch ${markOf('compiler')}\n`,
    'bin/npm': `#!/bin/sh\ntouch ${markOf('npm')}\n`,
    'Tide.vue': '<script setup lang="ts">const a: number = "x";</script>\n',
  });
  // Without the execute bit these could not run at all, and their missing marks would prove
  // nothing.
  for (const program of ['bin/npm', 'node_modules/typescript/bin/tsc'])
    chmodSync(join(folder, program), 0o755);
  // The project's npm is found first, so a server that installs types by that name would leave the
  // mark.
  vi.stubEnv('PATH', `${join(folder, 'bin')}:${process.env.PATH}`);
  // An empty cache, so types fetched by an earlier run cannot make a new fetch needless.
  vi.stubEnv('XDG_CACHE_HOME', temporaryFolder());
  onTestFinished(() => {
    vi.unstubAllEnvs();
  });

  const script =
    'import _ from "lodash";\nimport tide from "./x.tide";\n/** @type {number} */\nconst a = "x";\n';
  // Plain JavaScript that imports a package without types is a usual occasion for fetching them.
  // This project brings no npm, but the PATH is shared, so the same trap catches it.
  const plain = project({ 'jsconfig.json': '{ "compilerOptions": { "checkJs": true } }' });
  const [vue, javascript] = [editorOf(folder), editorOf(plain.folder)];
  const text = '<script setup lang="ts">const a: number = "x";</script>\n';
  await vue.invoke('lsp:volar:openDocument', folder, vue.uriOf('Tide.vue'), 'vue', text);
  await javascript.open('a.js', script, 'javascript');
  const wrong = "Type 'string' is not assignable to type 'number'.";
  // Both servers have to answer first, since missing marks mean something only once the files have
  // been read.
  await vi.waitFor(() => expect(vue.problemsOf('Tide.vue')).toContain(wrong));
  await vi.waitFor(() => expect(javascript.problemsOf('a.js')).toContain(wrong));
  // Long enough for a program that was started beside the answer.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(
    ['file', 'package', 'mapper', 'compiler', 'npm'].filter((name) => existsSync(markOf(name))),
  ).toEqual([]);
});

/** A server that reports each text as a problem of the file, and does what the text says. */
const ODD_SERVER = `
  let rest = Buffer.alloc(0);
  const send = (message) => {
    const text = JSON.stringify({ jsonrpc: '2.0', ...message });
    process.stdout.write('Content-Length: ' + Buffer.byteLength(text) + '\\r\\n\\r\\n' + text);
  };
  process.stdin.on('data', (data) => {
    rest = Buffer.concat([rest, data]);
    for (;;) {
      const head = rest.indexOf('\\r\\n\\r\\n');
      const length = Number(/Length: (\\d+)/.exec(rest.subarray(0, head))?.[1]);
      if (head < 0 || rest.length < head + 4 + length) return;
      const { id, method, params } = JSON.parse(rest.subarray(head + 4, head + 4 + length));
      rest = rest.subarray(head + 4 + length);
      if (method === 'initialize') send({ id, result: { capabilities: {} } });
      const text = params?.contentChanges?.[0].text ?? params?.textDocument?.text;
      if (text === 'crash') process.exit(1);
      if (text === 'flood') setInterval(() => process.stdout.write('x'.repeat(1e7)), 1);
      if (text) {
        const diagnostics = [{ message: text }];
        send({ method: 'textDocument/publishDiagnostics', params: { uri: params.textDocument.uri, diagnostics } });
      }
    }
  });`;

// The faulty text stays open, so each new start is given it and fails again. The fourth failure
// exceeds the three that are allowed within five minutes, and the state becomes 'failed'.
test.each(['crash', 'flood'])(
  'after a %s the server starts again with the open texts, until it is given up',
  async (fault) => {
    const program = { name: 'Odd', command: process.execPath, args: ['-e', ODD_SERVER] };
    const startOdd = (folder: string, events: Parameters<typeof startProgram>[2]) =>
      startProgram(program, folder, events);
    const { folder } = project({});
    // Both languages get the odd server, so no real one is started here.
    const editor = editorOf(folder, [languageServers({ typescript: startOdd, vue: startOdd })]);
    // The version is 2 for both changes, which does no harm because LanguageServer counts versions
    // of its own.
    const change = (text: string) =>
      editor.invoke('lsp:ts:changeDocument', {
        projectPath: folder,
        languageId: 'typescript',
        uri: editor.uriOf('a.ts'),
        version: 2,
        text,
      });
    await editor.open('a.ts', 'first');
    await vi.waitFor(() => expect(editor.problemsOf('a.ts')).toEqual(['first']));

    await change(fault);
    // The lengths have to match too: opening a TypeScript file has made one server and none for
    // Vue.
    await vi.waitFor(async () =>
      expect(await editor.invoke('lsp:status:list')).toMatchObject([
        { state: 'failed', error: expect.stringContaining('Odd') },
      ]),
    );
    // After the failure this only replaces the text that is kept, and starts nothing. The restart
    // then opens 'mended' in place of the fault.
    await change('mended');
    expect(await editor.invoke('lsp:status:restart', `typescript:${folder}`)).toEqual({
      success: true,
    });
    await vi.waitFor(() => expect(editor.problemsOf('a.ts')).toEqual(['mended']));
    // The lines are kept through crashes and restarts, and one whole line has to equal this text.
    expect(await editor.invoke('lsp:status:logs', `typescript:${folder}`)).toContain(
      `Starting in ${folder}`,
    );
  },
);
