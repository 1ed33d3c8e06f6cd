/*
 * Reads and writes the desktop's clipboard by running command-line tools, and takes the size of a
 * picture from its bytes. The first tool that starts settles the result, even if it fails, and the
 * next is tried only when `run` gives undefined. Readers answer undefined if no tool ran, but an
 * empty buffer if one ran and had nothing suitable.
 */
import type { ClipboardImage } from '../contract';
import { run } from './run';

interface Tool {
  readonly name: string;
  readonly types: readonly string[];
  readonly read: (type: string) => readonly string[];
  readonly write: readonly string[];
}
const WAYLAND: Tool = {
  name: 'wl-paste',
  types: ['--list-types'],
  // Without `--no-newline` the tool may add a line break that was never copied.
  read: (type) => ['--no-newline', '--type', type],
  write: ['wl-copy'],
};
const SELECTION = ['-selection', 'clipboard'];
const X11: Tool = {
  name: 'xclip',
  types: [...SELECTION, '-o', '-t', 'TARGETS'],
  read: (type) => [...SELECTION, '-o', '-t', type],
  write: ['xclip', ...SELECTION, '-i'],
};
const tools = () => [
  ...(process.env.WAYLAND_DISPLAY ? [WAYLAND] : []),
  ...(process.env.DISPLAY ? [X11] : []),
];

/** Checks the offered types first, because some programs return a picture when they are asked for text. */
async function read(wanted: RegExp): Promise<Buffer | undefined> {
  for (const tool of tools()) {
    const offered = await run(tool.name, tool.types, { seconds: 5 });
    if (!offered) continue;
    const type = offered.output
      .toString('utf8')
      .split('\n')
      .find((line) => wanted.test(line));
    const ran = type && (await run(tool.name, tool.read(type), { seconds: 5 }));
    // The empty buffer is not undefined, so a caller using `??` does not go on to another source
    // when the clipboard merely lacks this type.
    return ran && ran.code === 0 ? ran.output : Buffer.alloc(0);
  }
  return undefined;
}

/** Undefined if there is no tool for the clipboard. */
export const readClipboardText = async () =>
  (await read(/^(UTF8_STRING|text\/plain;charset=utf-8)$/i))?.toString('utf8');

export async function writeClipboardText(text: string): Promise<boolean> {
  for (const { write } of tools()) {
    const [program = '', ...args] = write;
    const ran = await run(program, args, { input: text, seconds: 5 });
    if (ran) return ran.code === 0;
  }
  return false;
}

export async function readClipboardPng(): Promise<Buffer | undefined> {
  return read(/^image\/png$/);
}

/** Reads the size from the header of a PNG file. */
export function imageOf(png: Uint8Array): ClipboardImage | undefined {
  const header = Buffer.from(png.buffer, png.byteOffset, png.byteLength);
  // The width needs bytes 16 to 19 and the height 20 to 23, hence at least 24. An empty buffer
  // ends here too.
  if (header.length < 24 || header.toString('latin1', 1, 4) !== 'PNG') return undefined;
  return { png, width: header.readUInt32BE(16), height: header.readUInt32BE(20) };
}
