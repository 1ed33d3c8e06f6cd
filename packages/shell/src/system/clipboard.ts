import type { ClipboardImage } from '../contract';
import { run } from './run';

const PNG = 'image/png';

interface Tool {
  readonly name: string;
  readonly read: (type: string) => readonly string[];
  readonly write: readonly string[];
}
const WAYLAND: Tool = {
  name: 'wl-paste',
  read: (type) => ['--no-newline', '--type', type === PNG ? PNG : 'text'],
  write: ['wl-copy'],
};
const X11: Tool = {
  name: 'xclip',
  read: (type) => ['-selection', 'clipboard', '-o', '-t', type === PNG ? PNG : 'UTF8_STRING'],
  write: ['xclip', '-selection', 'clipboard', '-i'],
};
const tools = () => [
  ...(process.env.WAYLAND_DISPLAY ? [WAYLAND] : []),
  ...(process.env.DISPLAY ? [X11] : []),
];

/** Reads with the first tool that is there; an empty clipboard ends with an error and reads as nothing. */
async function read(type: string): Promise<Buffer | undefined> {
  for (const { name, read } of tools()) {
    const ran = await run(name, read(type), { seconds: 5 });
    if (ran) return ran.code === 0 ? ran.output : Buffer.alloc(0);
  }
  return undefined;
}

/** Undefined when no tool can say. */
export const readClipboardText = async () => (await read('text'))?.toString('utf8');

export async function writeClipboardText(text: string): Promise<boolean> {
  for (const { write } of tools()) {
    const [program = '', ...args] = write;
    const ran = await run(program, args, { input: text, seconds: 5 });
    if (ran) return ran.code === 0;
  }
  return false;
}

export async function readClipboardPng(): Promise<Buffer | undefined> {
  return read(PNG);
}

/** The size stands at a fixed place in every PNG file. */
export function imageOf(png: Uint8Array): ClipboardImage | undefined {
  const header = Buffer.from(png.buffer, png.byteOffset, png.byteLength);
  if (header.length < 24 || header.toString('latin1', 1, 4) !== 'PNG') return undefined;
  return { png, width: header.readUInt32BE(16), height: header.readUInt32BE(20) };
}
