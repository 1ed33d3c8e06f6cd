import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

const here = (path: string) => decodeURIComponent(new URL(path, import.meta.url).pathname);

/** What a built page may load. Scripts come from files alone, and the page reaches nothing but its own bridge. */
const POLICY = {
  'default-src': "'self'",
  // Terminals and 3D scenes may bring compiled code; text never becomes a script.
  'script-src': "'self' 'wasm-unsafe-eval'",
  'worker-src': "'self' blob:",
  'style-src': "'self' 'unsafe-inline'",
  'font-src': "'self' data:",
  // The pictures of accounts come from where people sign in.
  'img-src':
    "'self' data: blob: https://*.googleusercontent.com https://avatars.githubusercontent.com",
  'media-src': "'self' data: blob:",
  'connect-src': "'self' data: blob: ws: wss:",
  // The built-in browser shows any site, in a frame where there is nothing better.
  'frame-src': "'self' blob: http: https:",
  'object-src': "'none'",
  'base-uri': "'none'",
  'form-action': "'none'",
};

/** Not while developing: the server writes its own scripts into the document. */
const contentPolicy: Plugin = {
  name: 'content-policy',
  apply: 'build',
  transformIndexHtml: () => {
    const content = Object.entries(POLICY).map((rule) => rule.join(' '));
    const attrs = { 'http-equiv': 'Content-Security-Policy', content: content.join('; ') };
    return [{ tag: 'meta', attrs, injectTo: 'head-prepend' }];
  },
};

const OWN_FILE = '/@page-script/';

/** The desktop window runs no script that stands inside the document, and the development server writes some there. */
function scriptsAsFiles(): Plugin {
  const scripts: string[] = [];
  return {
    name: 'scripts-as-files',
    apply: 'serve',
    resolveId: (id) => (id.startsWith(OWN_FILE) ? id : undefined),
    load: (id) =>
      id.startsWith(OWN_FILE) ? scripts[Number(id.slice(OWN_FILE.length))] : undefined,
    transformIndexHtml: {
      order: 'post',
      handler: (html) =>
        html.replace(/<script type="module">(.*?)<\/script>/gs, (_tag, script: string) => {
          if (!scripts.includes(script)) scripts.push(script);
          return `<script type="module" src="${OWN_FILE}${scripts.indexOf(script)}"></script>`;
        }),
    },
  };
}

export default defineConfig({
  root: here('.'),
  // The desktop window opens the files from a folder, so every address is relative.
  base: './',
  plugins: [react(), contentPolicy, scriptsAsFiles()],
  worker: { format: 'es' },
  build: {
    outDir: here('../dist/renderer'),
    emptyOutDir: true,
    rollupOptions: { input: [here('index.html'), here('gallery.html')] },
  },
});
