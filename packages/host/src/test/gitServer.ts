/*
 * Runs an HTTP server on a free local port that hands each request with the right login to git's
 * http-backend as a CGI program, and turns its output back into an HTTP response. Each such
 * request gets its own process, and both bodies are held in memory whole. The server closes when
 * the calling test finishes, so it has to be started inside a test.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { onTestFinished } from 'vitest';

interface GitServerOptions {
  /** Every repository below it is served. */
  readonly folder: string;
  readonly username: string;
  readonly password: string;
}

/** Serves repositories over HTTP, as git's own server program does, to whoever knows name and password. */
export async function startGitServer({ folder, username, password }: GitServerOptions) {
  const expected = `Basic ${Buffer.from(`${username}:${password}`).toString('base64')}`;
  /** What came as a login, with every request. */
  const logins: (string | undefined)[] = [];

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const { pathname, search } = new URL(request.url ?? '/', 'http://127.0.0.1');
    const { authorization } = request.headers;
    // Noted before the check, so refused requests are in the list too, with undefined where no
    // login came.
    logins.push(authorization);
    if (authorization !== expected) {
      // Git asks without a login first, and this header makes it try again with one.
      response.writeHead(401, { 'WWW-Authenticate': 'Basic realm="git"' }).end();
      return;
    }
    const header = (name: string) => String(request.headers[name] ?? '');
    const program = spawn('git', ['http-backend'], {
      env: {
        ...process.env,
        GIT_PROJECT_ROOT: folder,
        GIT_HTTP_EXPORT_ALL: '1',
        REMOTE_USER: username, // only those with a name may push
        REQUEST_METHOD: request.method,
        PATH_INFO: pathname,
        QUERY_STRING: search.slice(1),
        CONTENT_TYPE: header('content-type'),
        HTTP_CONTENT_ENCODING: header('content-encoding'),
      },
    });
    // It ends without reading what it does not need.
    program.stdin.on('error', () => {});
    program.stdin.end(await buffer(request));
    const output = await buffer(program.stdout);
    // An empty line ends the header fields. The body after it can be binary, so it stays a buffer
    // and only the fields become text.
    const end = output.indexOf('\r\n\r\n');
    const fields = output.subarray(0, end).toString().split('\r\n');
    const headers = Object.fromEntries(fields.map((field) => field.split(': ', 2)));
    // "Status: 404 Not Found" gives 404, since parsing stops after the digits. Without such a
    // field the answer is 200.
    response.writeHead(Number.parseInt(headers.Status ?? '200', 10), headers);
    response.end(output.subarray(end + 4));
  }

  const server = createServer((request, response) => void answer(request, response));
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => {
    // Connections that are still open would keep the server from closing.
    server.closeAllConnections();
    server.close();
  });
  return { host: `127.0.0.1:${(server.address() as AddressInfo).port}`, logins };
}
