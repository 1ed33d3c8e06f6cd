/*
 * Draws the bar, the notices and the empty frame of the browser, while the desktop lays the site
 * itself over that frame. The state pushed by the desktop decides what the buttons offer; presses
 * and keys go back through `control`, and addresses through `open`. `useSitePlace` measures the
 * two elements that carry its refs and reports their boxes, so both must stay attached to the
 * parts where the site and its tools belong.
 */
import type { BrowserReply, BrowserRequests } from '@brenvik/shared-types';
import { Cookie, SquareMousePointer } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { bridge } from '../app/bridge';
import { Button } from '../app/controls/Button';
import { Empty } from '../app/controls/Empty';
import { IconButton } from '../app/controls/IconButton';
import { Loading } from '../app/controls/Loading';
import { Notice } from '../app/controls/Notice';
import { Splitter } from '../app/controls/Splitter';
import { AddressField } from './AddressField';
import { CookieList } from './CookieList';
import { useBrowserState } from './useBrowserState';
import { useSiteKeys } from './useSiteKeys';
import { useSitePlace } from './useSitePlace';
import './BrowserPanel.css';

/**
 * Taken from the request's own parameters, so the buttons and the keys in `useSiteKeys` can name
 * only actions that the bridge's types know.
 */
export type BrowserAction = Parameters<BrowserRequests['browser:control']>[0];

/** The share of the page while the tools for developers are docked below it. */
const SPLIT = { initial: 0.62, min: 0.2, max: 0.85 };

interface BrowserPanelProps {
  visible: boolean;
  /**
   * Its identity counts, not its content: a new object moves the focus to the address again, even
   * if it equals the last one.
   */
  focusRequest?: object;
}

/** The built-in browser of the desktop, which puts the site over `browser-site`. */
export function BrowserPanel({ visible, focusRequest }: BrowserPanelProps) {
  const state = useBrowserState();
  const { url, loading, devtoolsOpen } = state;
  const [notice, setNotice] = useState<string>();
  const [noticedUrl, setNoticedUrl] = useState(url);
  const [isCookiesOpen, setCookiesOpen] = useState(false);
  // Outlives the closing of the tools. While they are open, 0.62 gives the site a basis of 62.00%;
  // without them it gets 100.00%.
  const [split, setSplit] = useState(SPLIT.initial);
  const address = useRef<HTMLInputElement>(null);
  const { site, tools } = useSitePlace(visible, devtoolsOpen);

  // Runs during rendering, so an old notice is gone before the new address is painted. Remembering
  // the address first keeps this from repeating endlessly. An address that becomes empty leaves
  // the notice alone, since no page has replaced the failed one.
  if (url !== noticedUrl) {
    setNoticedUrl(url);
    if (url) setNotice(undefined);
  }
  useEffect(() => {
    if (focusRequest) address.current?.focus();
  }, [focusRequest]);

  // Changes nothing here: the buttons follow when the desktop pushes its new state, and a failed
  // request leaves them as they are.
  function control(action: BrowserAction) {
    bridge.browser?.control?.(action).catch(() => undefined);
  }
  useSiteKeys(visible, { control, toAddress: () => address.current?.focus() });

  // Called without a text by the button of the empty page, which leaves the choice of the address
  // to the desktop.
  async function open(text?: string) {
    setNotice(undefined);
    const silent: BrowserReply = { ok: false, text: 'The browser did not answer.' };
    // The catch covers a request that fails, the fallback behind it a bridge that has no
    // `navigate`; both end in the same notice.
    const answer = (await bridge.browser?.navigate?.(text).catch(() => silent)) ?? silent;
    if (!answer.ok) setNotice(answer.text);
  }

  return (
    <div className="browser-panel" data-visible={visible || undefined}>
      <div className="browser-bar">
        <IconButton
          icon="left"
          label="Back"
          small
          disabled={!state.canGoBack}
          onClick={() => control('back')}
        />
        <IconButton
          icon="right"
          label="Forward"
          small
          disabled={!state.canGoForward}
          onClick={() => control('forward')}
        />
        <IconButton
          icon={loading ? 'close' : 'refresh'}
          label={loading ? 'Stop' : 'Reload'}
          small
          onClick={() => control(loading ? 'stop' : 'reload')}
        />
        <AddressField ref={address} url={url} onOpen={open} />
        <IconButton
          icon={Cookie}
          label="Cookies"
          tip="Cookies for this site"
          small
          pressed={isCookiesOpen}
          aria-expanded={isCookiesOpen}
          onClick={() => setCookiesOpen(!isCookiesOpen)}
        />
        <IconButton
          icon={SquareMousePointer}
          label="Inspect"
          tip={devtoolsOpen ? 'Hide devtools' : 'Inspect'}
          small
          pressed={devtoolsOpen}
          onClick={() => control('devtools')}
        />
      </div>
      {notice && (
        <Notice tone="danger" onDismiss={() => setNotice(undefined)}>
          {notice}
        </Notice>
      )}
      {isCookiesOpen && <CookieList onClose={() => setCookiesOpen(false)} />}
      <div className="browser-body">
        <div
          ref={site}
          className="browser-site"
          style={{ flexBasis: `${((devtoolsOpen ? split : 1) * 100).toFixed(2)}%` }}
        />
        {devtoolsOpen && (
          <>
            <Splitter
              label="Resize devtools"
              orientation="horizontal"
              unit="share"
              value={split}
              {...SPLIT}
              onChange={setSplit}
            />
            <div ref={tools} className="browser-tools">
              <Loading>Opening devtools…</Loading>
            </div>
          </>
        )}
        {!url && (
          <div className="browser-empty">
            <Empty
              icon="globe"
              action={<Button onClick={() => open()}>Open the dev server</Button>}
            >
              Nothing open.
            </Empty>
          </div>
        )}
      </div>
    </div>
  );
}
