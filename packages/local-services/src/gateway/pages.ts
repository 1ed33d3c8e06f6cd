import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { extname, join, normalize } from 'node:path';

const TYPES: Readonly<Record<string, string>> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.woff2': 'font/woff2',
};
const A_YEAR = 'public, max-age=31536000, immutable';

/** The built app, and the script that connects it in an ordinary browser. */
export interface WebPages {
  readonly folder: string;
  readonly client: string;
}
const CLIENT = '/webClient.js';

/** Sends a file of the app. Answers false when there is none. */
export async function sendPage(
  { folder, client }: WebPages,
  pathname: string,
  response: ServerResponse,
): Promise<boolean> {
  // `normalize` takes out every "..", so the path cannot leave the folder.
  const path = normalize(`/${pathname}`);
  const file = path === CLIENT ? client : join(folder, path === '/' ? 'index.html' : path);
  const found = await stat(file).catch(() => undefined);
  if (!found?.isFile()) return false;
  const isDocument = path === '/';
  response.writeHead(200, {
    'content-type': TYPES[extname(file)] ?? 'application/octet-stream',
    ...(!isDocument && { 'content-length': found.size }),
    // The names of these files change with their content.
    'cache-control': path.startsWith('/assets/') ? A_YEAR : 'no-cache',
    'x-content-type-options': 'nosniff',
    'referrer-policy': 'no-referrer',
    'content-security-policy': "frame-ancestors 'none'",
  });
  if (isDocument) {
    // It has to run before the app's own scripts.
    const page = await readFile(file, 'utf8');
    response.end(page.replace('<head>', `<head><script src="${CLIENT}"></script>`));
    return true;
  }
  createReadStream(file)
    .on('error', () => response.destroy())
    .pipe(response);
  return true;
}
