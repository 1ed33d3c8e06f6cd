import { useEffect, useRef, useState } from 'react';
import { Button } from '../app/controls/Button';
import { isInLayer, useWindowKeys } from '../app/pageKeys';
import { SETTINGS_SECTIONS } from '../app/settingsSections';
import { useProviders } from '../app/useProviders';
import { PANES } from './panes';
import { SettingsNavigation } from './SettingsNavigation';
import './SettingsWindow.css';

interface SettingsWindowProps {
  /** The last requested pane, a new object for each request. Its id comes from outside, so it may not exist. */
  askedPane?: { readonly id: string };
  onClose: () => void;
}

/** Covers the workspace, which stays alive behind it. */
export function SettingsWindow({ askedPane, onClose }: SettingsWindowProps) {
  const [current, setCurrent] = useState(askedPane?.id ?? 'general');
  const [asked, setAsked] = useState(askedPane);
  /** A small window shows the list of panes or one pane. It begins with the list. */
  const [isChoosing, setChoosing] = useState(!askedPane);
  const providers = useProviders();
  const frame = useRef<HTMLDivElement>(null);

  function show(pane: string) {
    setCurrent(pane);
    setChoosing(false);
  }
  if (asked !== askedPane) {
    setAsked(askedPane);
    if (askedPane) show(askedPane.id);
  }

  useEffect(() => {
    void isChoosing;
    // Only one of the two is shown, and only that one can take the focus.
    for (const stop of ['nav [aria-current]', '.settings-all'])
      frame.current?.querySelector<HTMLElement>(stop)?.focus();
  }, [isChoosing]);
  useWindowKeys(({ key, defaultPrevented, isComposing, target }) => {
    if (key === 'Escape' && !defaultPrevented && !isComposing && !isInLayer(target)) onClose();
  });

  const pane = SETTINGS_SECTIONS.flatMap(({ items }) => [...items]).find(
    ({ id }) => id === current,
  );
  const Pane = pane && PANES[pane.id];
  return (
    <div className="settings" ref={frame} data-choosing={isChoosing || undefined}>
      <SettingsNavigation current={current} onChoose={show} onClose={onClose} />
      <main key={current}>
        <Button kind="quiet" icon="left" className="settings-all" onClick={() => setChoosing(true)}>
          All settings
        </Button>
        {Pane && (
          <>
            <h1>{pane.label}</h1>
            <Pane {...providers} />
          </>
        )}
      </main>
    </div>
  );
}
