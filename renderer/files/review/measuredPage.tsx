import type { Bridge } from '@brenvik/shared-types';
import { createRoot } from 'react-dom/client';
import { ThemeProvider } from '../../app/theme';
import { ReviewFullscreen } from './ReviewFullscreen';
import { ReviewPanel } from './ReviewPanel';
import '../../app/look/index.css';

/** The review with many changed files. git answers at once here, so what is measured is the work of the page alone. */
type Kind = 'panel' | 'screen';

const FOLDERS = 500;
const statusOf = (count: number) => ({
  success: true,
  status: {
    ...{ current: 'main', tracking: null, ahead: 0, behind: 0, detached: false },
    files: Array.from({ length: count }, (_, index) => ({
      path: `src/part${index % FOLDERS}/tides${index}.ts`,
      index: ' ',
      working_dir: 'M',
    })),
  },
});

/** As the connection to the host brings it. */
let message = '';
const none = () => () => undefined;
const refused = async () => ({ success: false, error: '' });
globalThis.bridge = {
  git: {
    status: async () => JSON.parse(message),
    diffStat: refused,
    diff: refused,
    getMergeState: refused,
  },
  watcher: { start: async () => undefined, stop: async () => undefined, onFilesChanged: none },
} as unknown as Bridge;

const nothing = () => undefined;
const shared = { onOpenFile: nothing, onOpenMerge: nothing, onClose: nothing };
let end = () => {};
let shown = 0;

/** Tells how long it took until the first rows were on the screen. */
async function show(kind: Kind, count: number): Promise<number> {
  end();
  document.body.innerHTML = '<main></main>';
  const main = document.querySelector('main');
  if (!main) return Number.NaN;
  shown += 1;
  const cwd = `/garden${shown}`; // its status is known to nobody yet
  message = JSON.stringify(statusOf(count));
  await new Promise((resolve) => setTimeout(resolve, 300));

  const start = performance.now();
  const root = createRoot(main);
  end = () => root.unmount();
  root.render(
    <ThemeProvider>
      {kind === 'panel' ? (
        <ReviewPanel
          {...{ ...shared, cwd }}
          active
          visible
          focus={undefined}
          onExpand={undefined}
          onOpenHit={nothing}
          onOpenUrl={nothing}
        />
      ) : (
        <ReviewFullscreen {...{ ...shared, cwd }} compact={false} />
      )}
    </ThemeProvider>,
  );
  while (!document.querySelector('.list .file-icon')) await new Promise(requestAnimationFrame);
  // After the frame in which they are drawn.
  await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
  return performance.now() - start;
}

Object.assign(globalThis, { measured: { show } });
