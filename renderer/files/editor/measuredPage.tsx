/*
 * Measures how fast a file of a given size appears, in the app's file editor or in a bare Monaco
 * editor, and how fast typed letters follow. A bridge made up here answers from memory, so no disk
 * or server time is counted. `show` clears the last run, builds the chosen editor and waits for
 * its text; `watchKeys` then collects a time for each letter. All three are reached through the
 * global `measured`.
 */
import type { Bridge } from '@brenvik/shared-types';
import { createRoot } from 'react-dom/client';
import { ThemeProvider } from '../../app/theme';
import { FileEditor } from '../FileEditor';
import { monaco } from './monaco';
import '../../app/look/index.css';

/** The file editor beside the bare component, with files that lie in this page: what is measured is the page alone. */
type Kind = 'ours' | 'bare';

const LINE =
  'export const tideAt = (hour: number): number => Math.sin(hour / 12.4) * 2; // metres\n';
/**
 * Rounds up to whole lines, so asking for one byte still gives a full line.
 */
const textOf = (bytes: number) => LINE.repeat(Math.ceil(bytes / LINE.length));

/** As the connection to the host brings it. */
let message = '';
const completions = Array.from({ length: 200 }, (_, index) => ({
  label: `xTide${index}`,
  kind: 6,
}));
const none = () => () => undefined;
globalThis.bridge = {
  fs: { readFile: async () => JSON.parse(message) },
  watcher: { start: async () => undefined, stop: async () => undefined, onFilesChanged: none },
  lsp: {
    ts: {
      changeDocument: async () => undefined,
      closeDocument: async () => undefined,
      onDiagnostics: none,
      request: async ({ method }: { method: string }) =>
        method === 'textDocument/completion' ? completions : null,
    },
  },
} as unknown as Bridge;

let end = () => {};
let shown = 0;

/** Tells how long it took until the text stood there. */
async function show(kind: Kind, bytes: number): Promise<number> {
  end();
  document.body.innerHTML = '<main></main>';
  const main = document.querySelector('main');
  if (!main) return Number.NaN;
  shown += 1;
  // A new path for each run, so that nothing kept under an earlier one is met again.
  const path = `/garden/tides${shown}.ts`;
  const content = textOf(bytes);
  message = JSON.stringify({ success: true, content });
  // Clearing away the last run settles before the clock starts.
  await new Promise((resolve) => setTimeout(resolve, 300));

  const start = performance.now();
  if (kind === 'ours') {
    const root = createRoot(main);
    const props = { path, label: path, projectPath: '/garden', active: true };
    root.render(
      <ThemeProvider>
        <FileEditor {...props} onDirtyChange={() => undefined} />
      </ThemeProvider>,
    );
    end = () => root.unmount();
  } else {
    const text = monaco.editor.createModel(
      JSON.parse(message).content,
      'typescript',
      monaco.Uri.file(path),
    );
    const editor = monaco.editor.create(main, { model: text, automaticLayout: true });
    end = () => {
      editor.dispose();
      text.dispose();
    };
  }
  // Looks once per frame for the first piece of rendered text, so times come in steps of a frame.
  while (!document.querySelector('.view-line span span')) await new Promise(requestAnimationFrame);
  const took = performance.now() - start;
  document.querySelector<HTMLElement>('.native-edit-context, textarea')?.focus();
  return took;
}

/** Times from each key to its letter on the screen. */
const keyTimes: number[] = [];
function watchKeys(): void {
  let pressedAt = 0;
  let seen = 0;
  // Counts the x at the start of the first line: "xxexport" gives 2. Only an x typed at the very
  // beginning is measured.
  const letters = () =>
    document.querySelector('.view-line')?.textContent?.match(/^x*/)?.[0].length ?? 0;
  const press = ({ timeStamp }: KeyboardEvent) => {
    seen = letters();
    pressedAt = timeStamp;
  };
  // Caught on the way down, before the editor handles the key, so `seen` is the count without the
  // new letter.
  window.addEventListener('keydown', press, true);
  new MutationObserver(() => {
    // Zero means no key is waiting; changes that add no x are passed over.
    if (!pressedAt || letters() <= seen) return;
    keyTimes.push(performance.now() - pressedAt);
    pressedAt = 0;
  }).observe(document.body, { subtree: true, childList: true, characterData: true });
}

Object.assign(globalThis, { measured: { show, keyTimes, watchKeys } });
