/*
 * Answers requests for the update feed from one folder. An empty name gets an HTML page built from
 * the notes files; another name must pass a pattern and be an ordinary file, which is then
 * streamed, or the answer is 404.
 */
import { createReadStream } from 'node:fs';
import { readdir, readFile, stat } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';

/**
 * No slash matches, so a name can only mean an entry directly in the folder. Notes do not match
 * either and appear only on the page.
 */
const FILE = /^(latest\.json|[\w.-]+\.tar\.gz)$/;
const NOTES = /^notes-(.+)\.md$/;

const escaped = (text: string) => text.replace(/[&<>]/g, (letter) => `&#${letter.charCodeAt(0)};`);

/** The update feed: a folder that "npm run pack" fills. Without a name, it shows what each version has brought. */
export async function sendRelease(
  folder: string,
  name: string,
  response: ServerResponse,
): Promise<void> {
  if (name === '') {
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' });
    response.end(await changelog(folder));
    return;
  }
  const path = join(folder, name);
  const found = FILE.test(name) ? await stat(path).catch(() => undefined) : undefined;
  if (!found?.isFile()) {
    response.writeHead(404, { 'content-type': 'text/plain' }).end('There is no such release.');
    return;
  }
  response.writeHead(200, {
    'content-type': name.endsWith('.json') ? 'application/json' : 'application/gzip',
    'content-length': found.size,
    'cache-control': 'no-cache',
  });
  // The status has been set by now, so a failed read can only break off the connection.
  createReadStream(path)
    .on('error', () => response.destroy())
    .pipe(response);
}

async function changelog(folder: string): Promise<string> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => NOTES.test(name));
  // Newest first, with digits compared as numbers: 1.10 stands above 1.9.
  names.sort((one, other) => other.localeCompare(one, 'en', { numeric: true }));
  // The files are read at the same time, yet Promise.all keeps the sorted order. One failed read
  // rejects the whole page.
  const parts = names.map(async (name) => {
    const text = await readFile(join(folder, name), 'utf8');
    return `<h2>${escaped(NOTES.exec(name)?.[1] ?? '')}</h2><pre>${escaped(text)}</pre>`;
  });
  const style =
    'body{font:16px/1.5 system-ui;max-width:44em;margin:4em auto;padding:0 1em;color-scheme:light dark}pre{font:inherit;white-space:pre-wrap}';
  return `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>Brenvik: what is new</title><style>${style}</style><h1>What is new in Brenvik</h1>${(await Promise.all(parts)).join('')}`;
}
