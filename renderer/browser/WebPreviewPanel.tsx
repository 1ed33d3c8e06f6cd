/*
 * Shows a typed address in a sandboxed frame and offers to open it in a tab. The text field and
 * the frame have separate states: typing changes only the first, and Enter moves it to the second
 * through `previewAddress`. Hiding the panel keeps it mounted, so the address and the framed page
 * stay.
 */
import { type KeyboardEvent, useState } from 'react';
import { Button } from '../app/controls/Button';
import { Empty } from '../app/controls/Empty';
import { TextField } from '../app/controls/TextField';
import { previewAddress } from './previewAddress';
import './WebPreviewPanel.css';

/** Stands for the built-in browser where this page itself runs in an ordinary browser. */
export function WebPreviewPanel({ visible }: { visible: boolean }) {
  const [typed, setTyped] = useState('');
  const [address, setAddress] = useState<string>();

  function onKeyDown({ key, nativeEvent }: KeyboardEvent) {
    if (key !== 'Enter' || nativeEvent.isComposing) return;
    // A text that may not be shown gives undefined, and the frame then keeps its present address.
    // Enter that only confirms an input method's composition never gets here.
    setAddress((now) => previewAddress(typed, location.origin) ?? now);
  }
  return (
    <div className="web-preview" hidden={!visible}>
      <div className="web-preview-bar">
        <TextField
          label="Address"
          labelHidden
          className="web-preview-address"
          placeholder="Address — a host's dev server: its preview address"
          spellCheck={false}
          value={typed}
          onChange={setTyped}
          onKeyDown={onKeyDown}
        />
        {address && (
          <Button
            small
            icon="external"
            onClick={() => window.open(address, '_blank', 'noopener,noreferrer')}
          >
            Open in a tab
          </Button>
        )}
      </div>
      {address ? (
        <iframe
          title="Preview"
          src={address}
          sandbox="allow-scripts allow-forms allow-same-origin allow-popups"
          referrerPolicy="no-referrer"
        />
      ) : (
        <Empty icon="globe">Enter an address to show it here.</Empty>
      )}
    </div>
  );
}
