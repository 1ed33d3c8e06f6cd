import fs from 'node:fs';
import module from 'node:module';
import path from 'node:path';
import url from 'node:url';
import type { ServerProgram } from './serverProcess';

const installed = module.createRequire(import.meta.url);
const folderOf = (name: string) => path.dirname(installed.resolve(`${name}/package.json`));

/**
 * Always the compiler that came with the app. A project's own lies in the project, and a folder that was only
 * downloaded could carry any program under that name.
 */
export async function typeScriptProgram(): Promise<ServerProgram> {
  const finder = url.pathToFileURL(path.join(folderOf('typescript'), 'lib/getExePath.js')).href;
  const { default: getExePath } = (await import(finder)) as {
    default: (modules: object) => string;
  };
  const command = getExePath({ fs, module, path, url });
  return { name: 'TypeScript', command, args: ['--lsp', '--stdio'] };
}

/**
 * A project's configuration can name plugins, which these servers would load. Only the app's own packages may run.
 * The code goes before the server's, also in the processes that it starts.
 */
function ownPackagesOnly(): Readonly<Record<string, string>> {
  const roots = ['typescript6', '@vue/language-server', 'typescript-language-server']
    .map((name) => fs.realpathSync(folderOf(name)))
    .map((folder) => folder.slice(0, folder.lastIndexOf(`${path.sep}node_modules${path.sep}`)))
    .map((folder) => path.join(folder, 'node_modules') + path.sep);
  const code = `
    import module from 'node:module';
    const roots = ${JSON.stringify([...new Set(roots)])};
    const { load } = module.prototype;
    module.prototype.load = function (file) {
      if (!roots.some((root) => file.startsWith(root)))
        throw new Error(file + ' belongs to the project, and is not run.');
      return load.call(this, file);
    };`;
  return { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(code)}` };
}

/** The older compiler, which Vue's tools still need: it reads components through a plugin of theirs. */
export const vueTypeScriptProgram = (): ServerProgram => ({
  name: 'TypeScript for Vue',
  command: process.execPath,
  args: [path.join(folderOf('typescript-language-server'), 'lib/cli.mjs'), '--stdio'],
  env: ownPackagesOnly(),
  initializationOptions: {
    disableAutomaticTypingAcquisition: true,
    tsserver: {
      path: path.join(folderOf('typescript6'), 'lib/tsserver.js'),
      useSyntaxServer: 'never',
    },
    plugins: [
      {
        name: '@vue/typescript-plugin',
        location: folderOf('@vue/language-server'),
        languages: ['vue'],
      },
    ],
  },
});

export const vueProgram = (): ServerProgram => ({
  name: 'Vue',
  command: process.execPath,
  args: [
    path.join(folderOf('@vue/language-server'), 'bin/vue-language-server.js'),
    '--stdio',
    `--tsdk=${path.join(folderOf('typescript6'), 'lib')}`,
  ],
  env: ownPackagesOnly(),
});
