import { randomBytes, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';
import type { ToolServer } from '../agentOrder';
import type { HostTool } from '../hostTool';
import { callHostTool } from './callHostTool';

const HOST_TOOLS = 'brenvik';

/**
 * Agent programs start this as a tool server. It only passes their messages on to us. The file that it is given names the
 * socket and the password, so that neither stands in the list of processes.
 */
const PIPE = `
const { address, password } = JSON.parse(require('node:fs').readFileSync(process.argv[1], 'utf8'));
const host = require('node:net').connect(address);
host.write(password + '\\n');
process.stdin.pipe(host).pipe(process.stdout);
host.on('error', ({ message }) => console.error(message)).on('close', () => process.exit());
`;

/** Speaks MCP with one agent program. Its calls end with the connection. */
async function speak(socket: Socket, tools: readonly HostTool[]): Promise<void> {
  const names = tools.map(({ name }) => name);
  const server = new Server(
    { name: HOST_TOOLS, version: '1.0.0' },
    {
      capabilities: { tools: {} },
      instructions: `Tools of the app in which the user works: ${names.join(', ')}.`,
    },
  );
  server.setRequestHandler(ListToolsRequestSchema, () => ({
    tools: tools.map(({ name, description, input, required = [] }) => ({
      name,
      description,
      // Claude Code would otherwise make its model search for them.
      _meta: { 'anthropic/alwaysLoad': true },
      inputSchema: { type: 'object' as const, properties: input, required: [...required] },
    })),
  }));
  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { signal }) => {
    const tool = tools.find(({ name }) => name === params.name);
    if (!tool) throw new Error(`There is no tool "${params.name}".`);
    const { text, picture, isError } = await callHostTool(tool, params.arguments ?? {}, signal);
    const { base64: data = '', mimeType = '' } = picture ?? {};
    return {
      content: [
        { type: 'text' as const, text },
        ...(picture ? [{ type: 'image' as const, data, mimeType }] : []),
      ],
      ...(isError && { isError }),
    };
  });
  socket.on('close', () => void server.close());
  await server.connect(new StdioServerTransport(socket, socket));
  socket.resume();
}

/** Offers tools of this process to an agent program, until `close` is called. */
export async function serveTools(tools: readonly HostTool[]) {
  // Only this user may enter.
  const folder = await mkdtemp(join(tmpdir(), 'brenvik-tools-'));
  const password = randomBytes(32).toString('hex');
  const address =
    process.platform === 'win32'
      ? `\\\\.\\pipe\\brenvik-${randomBytes(16).toString('hex')}`
      : join(folder, 'socket');
  const file = join(folder, 'host.json');
  const sockets = new Set<Socket>();

  const listener = createServer((socket) => {
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
    socket.on('error', () => {}); // the program was ended while we wrote
    let greeting = Buffer.alloc(0);
    socket.on('data', function greet(part: Buffer) {
      greeting = Buffer.concat([greeting, part]);
      if (greeting.length <= password.length) return;
      socket.off('data', greet);
      const [said, rest] = [
        greeting.subarray(0, password.length),
        greeting.subarray(password.length + 1),
      ];
      if (!timingSafeEqual(said, Buffer.from(password))) {
        socket.destroy();
        return;
      }
      socket.pause();
      if (rest.length > 0) socket.unshift(rest);
      void speak(socket, tools);
    });
  });
  await writeFile(file, JSON.stringify({ address, password }), { mode: 0o600 });
  await once(listener.listen(address), 'listening');

  const server: ToolServer = {
    name: HOST_TOOLS,
    command: process.execPath,
    args: ['-e', PIPE, file],
    env: {},
    readingTools: tools.map(({ name }) => name),
  };
  async function close(): Promise<void> {
    listener.close();
    for (const socket of sockets) socket.destroy();
    await rm(folder, { recursive: true, force: true });
  }
  return { server, close };
}
