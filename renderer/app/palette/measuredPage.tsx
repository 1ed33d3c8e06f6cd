import { type ReactNode, useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import '../look/index.css';
import { CommandPalette } from './CommandPalette';

// A page of its own, for `bench/palette.ts`: the palette, and the least that can answer a key.

const words = ['tide', 'harbour', 'lantern', 'chart', 'station', 'wind', 'ferry', 'notes'];
const projects = (count: number) =>
  Array.from({ length: count }, (_, place) => {
    const name = `${words[place % 8]}-${words[(place >> 3) % 8]}-${place}`;
    return { path: `/home/robin/code/${name}`, name };
  });

declare global {
  /** From each key press until its picture was handed to the screen, in milliseconds. */
  var timesMs: number[];
  var show: (what: 'nothing' | 'palette', entries: number) => void;
}
globalThis.timesMs = [];

window.addEventListener(
  'keydown',
  ({ timeStamp }) =>
    requestAnimationFrame(() => {
      // The first message after the frame's callbacks comes when its styles, layout and paint are done.
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => timesMs.push(performance.now() - timeStamp);
      port2.postMessage(undefined);
    }),
  { capture: true },
);

function Opener({ children }: { children: (close: () => void) => ReactNode }) {
  const [isOpen, setOpen] = useState(false);
  useEffect(() => {
    const open = ({ key }: KeyboardEvent) => key === 'F2' && setOpen(true);
    window.addEventListener('keydown', open);
    return () => window.removeEventListener('keydown', open);
  }, []);
  return isOpen && children(() => setOpen(false));
}

/** A field, and a line that follows it. */
function Bare({ onClose }: { onClose: () => void }) {
  const [text, setText] = useState('');
  return (
    <p>
      <input
        ref={(field) => field?.focus()}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={({ key }) => key === 'Escape' && onClose()}
      />
      {text}
    </p>
  );
}

const root = createRoot(document.body.appendChild(document.createElement('div')));

globalThis.show = (what, entries) => {
  const tabs = projects(entries);
  root.render(
    <Opener key={`${what} ${entries}`}>
      {(close) =>
        what === 'nothing' ? (
          <Bare onClose={close} />
        ) : (
          <CommandPalette
            projectPath={undefined}
            tabs={tabs}
            onSelectTab={() => {}}
            onClose={close}
          />
        )
      }
    </Opener>,
  );
};
