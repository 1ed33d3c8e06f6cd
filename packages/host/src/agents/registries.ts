import { mkdtempSync, rmSync } from 'node:fs';
import http from 'node:http';
import { connect, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Where package managers find packages, and GitHub's releases. */
const REGISTRIES = new Set([
  ...['registry.npmjs.org', 'registry.yarnpkg.com', 'npm.jsr.io', 'jsr.io'],
  ...['pypi.org', 'files.pythonhosted.org'],
  ...['crates.io', 'index.crates.io', 'static.crates.io'],
  ...['rubygems.org', 'index.rubygems.org', 'proxy.golang.org', 'sum.golang.org'],
  ...['repo.maven.apache.org', 'repo1.maven.org', 'plugins.gradle.org', 'services.gradle.org'],
  ...['maven.google.com', 'dl.google.com', 'api.nuget.org', 'pub.dev', 'repo.hex.pm'],
  ...['packagist.org', 'repo.packagist.org', 'api.github.com', 'codeload.github.com'],
  ...['github.com', 'objects.githubusercontent.com', 'release-assets.githubusercontent.com'],
]);
const PORT = 8118;
/** Inside of the sandbox. */
const SOCKET = '/tmp/registries';
const ADDRESS = `http://127.0.0.1:${PORT}`;
const JAVA = ['https', 'http'].map(
  (scheme) => `-D${scheme}.proxyHost=127.0.0.1 -D${scheme}.proxyPort=${PORT}`,
);

export const REGISTRY_ENVIRONMENT = [
  ...['https_proxy', 'HTTPS_PROXY', 'http_proxy', 'HTTP_PROXY'].flatMap((name) => [
    ...['--setenv', name, ADDRESS],
  ]),
  ...['--setenv', 'no_proxy', 'localhost,127.0.0.1'],
  ...['--setenv', 'JAVA_TOOL_OPTIONS', JAVA.join(' ')],
];

/**
 * A sandbox without a network has an own loopback interface. Programs speak to a port there, which leads through this
 * socket to `startRegistryProxy` outside.
 */
const FORWARD = `
const { connect, createServer } = require('node:net');
const { spawn } = require('node:child_process');
const server = createServer((near) => {
  const far = connect('${SOCKET}');
  const end = () => { near.destroy(); far.destroy(); };
  near.on('error', end).on('close', end).pipe(far);
  far.on('error', end).on('close', end).pipe(near);
});
server.listen(${PORT}, '127.0.0.1', () => {
  const command = spawn('/bin/sh', ['-c', process.argv[1]], { stdio: 'inherit' });
  command.on('exit', (code, signal) => process.exit(code ?? (signal ? 137 : 1)));
});`;

/** The program and arguments that run a shell command with the way to the registries. */
export const withRegistries = (command: string) => [process.execPath, '-e', FORWARD, command];

type IsAllowed = (host: string, port: number) => boolean;
const isRegistry: IsAllowed = (host, port) => port === 443 && REGISTRIES.has(host);

/** Carries encrypted connections to the allowed hosts, and refuses everything else. */
export function startRegistryProxy(path: string, isAllowed: IsAllowed): http.Server {
  const server = http.createServer((_, response) => response.writeHead(403).end());
  server.on('connect', ({ url = '' }, near: Socket, head: Buffer) => {
    const [, host = '', port] = /^([\w.-]+):(\d+)$/.exec(url) ?? [];
    near.on('error', () => near.destroy());
    if (!isAllowed(host.toLowerCase(), Number(port))) {
      near.end('HTTP/1.1 403 Only package registries can be reached from here\r\n\r\n');
      return;
    }
    const far = connect(Number(port), host, () => {
      near.write('HTTP/1.1 200 Connected\r\n\r\n');
      far.write(head);
      near.pipe(far).pipe(near);
    });
    far.on('error', () => near.destroy());
    far.on('close', () => near.destroy());
    near.on('close', () => far.destroy());
  });
  return server.listen(path).unref();
}

let opened: string | undefined;

/** The arguments that show the way to the registries inside of a sandbox. */
export async function openRegistries(): Promise<string[]> {
  if (!opened) {
    const folder = mkdtempSync(join(tmpdir(), 'brenvik-registries-'));
    opened = join(folder, 'socket');
    process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
    const server = startRegistryProxy(opened, isRegistry);
    await new Promise((resolve) => server.once('listening', resolve));
  }
  return ['--bind', opened, SOCKET];
}
