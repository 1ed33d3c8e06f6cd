/*
 * Reads the stored decision once on mount and opens the dialog only if there is none yet. A choice
 * goes to the bridge first, and the dialog closes after that has succeeded. Settings that already
 * hold a value for the browser tools keep it shut, whatever the first reading said.
 */
import { useEffect, useState } from 'react';
import { bridge } from '../app/bridge';
import { Button } from '../app/controls/Button';
import { Dialog } from '../app/controls/Dialog';
import { useSettings } from '../app/settings';
import { isWebMode } from '../app/webMode';

/** Asks once whether the assistant may use the browser. The answer can be changed in the settings. */
export function BrowserAccessDialog() {
  const { settings } = useSettings();
  const [isOpen, setOpen] = useState(false);
  const [isBusy, setBusy] = useState(false);

  useEffect(() => {
    // In web mode nothing is read, so the question never opens there.
    const access = isWebMode() ? undefined : bridge.assistant?.browserAccess?.();
    const visit = new AbortController();
    // A failed reading counts as undecided and opens the question, while a bridge without this
    // call leaves it shut.
    void access
      ?.catch(() => ({ decided: false }))
      .then((answer) => {
        if (!visit.signal.aborted && answer?.decided === false) setOpen(true);
      });
    return () => visit.abort();
  }, []);

  async function decide(isAllowed: boolean) {
    // Until the answer is stored, both buttons are disabled and the dialog ignores attempts to
    // close it.
    setBusy(true);
    try {
      await bridge.assistant?.setBrowserAccess?.(isAllowed);
      setOpen(false);
    } catch {
      // The question stays, and can be answered again.
    }
    // Reached after a failure too, so that the buttons work again.
    setBusy(false);
  }

  // Another window may have been answered.
  const isDecided = settings?.browserTools !== undefined;
  return (
    <Dialog
      open={isOpen && !isDecided}
      // Undecided, it is asked again at the next start.
      onClose={() => !isBusy && setOpen(false)}
      kicker="Browser tools"
      title="Let Brenvik work in the browser?"
      description="Assistant and voice chat can open pages, click, type, and capture pages in the browser beside your code."
      actions={
        <>
          <Button disabled={isBusy} onClick={() => void decide(false)}>
            Keep it off
          </Button>
          <Button kind="primary" disabled={isBusy} onClick={() => void decide(true)}>
            {isBusy ? 'Allowing…' : 'Allow browser tools'}
          </Button>
        </>
      }
    >
      <div className="prose">
        <ul>
          <li>Whichever you choose is remembered; Brenvik does not ask again.</li>
          <li>You can turn browser tools on or off any time in Settings › Plugins.</li>
        </ul>
      </div>
    </Dialog>
  );
}
