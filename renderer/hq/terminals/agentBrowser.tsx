import type { StaffAgent } from '@brenvik/shared-types';
import { Dot } from '../../app/controls/Dot';
import { IconButton } from '../../app/controls/IconButton';
import { useWindowKeys } from '../../app/pageKeys';
import { hqActions } from '../store/hqActions';
import { urlHostPath } from '../store/labels';
import { type RunView, useRunView } from '../store/runViews';
import './agentBrowser.css';

interface FrameProps {
  frame: string;
  name: string;
}

/** The picture comes as Base64 from the host, so it can be nothing but a picture. */
const Frame = ({ frame, name }: FrameProps) => (
  <img
    src={`data:image/jpeg;base64,${frame}`}
    alt={`What ${name} sees in the app`}
    draggable={false}
  />
);
const Address = ({ url }: Pick<RunView, 'url'>) => (
  <span className="agent-browser-address cut" title={url}>
    {urlHostPath(url)}
  </span>
);

interface AgentBrowserThumbProps {
  view: RunView;
  /** The name of the agent. */
  name: string;
  onOpen: () => void;
}

/** The browser in which an agent tries the app, small and live. */
export const AgentBrowserThumb = ({ view, name, onOpen }: AgentBrowserThumbProps) => (
  <figure className="agent-browser" aria-label={`${name}'s browser, live`}>
    <figcaption>
      <Dot tone="success" live />
      Browser
      <Address url={view.url} />
    </figcaption>
    {view.frame && (
      <button type="button" title="Watch it large" onClick={onOpen}>
        <Frame frame={view.frame} name={name} />
      </button>
    )}
  </figure>
);

/** The same over the whole screen, for as long as the agent's browser is open. */
export function AgentBrowserWatch({ agent }: { agent: StaffAgent }) {
  const view = useRunView(agent.id);
  return view?.frame && <AgentBrowserTheater agent={agent} frame={view.frame} url={view.url} />;
}

const close = () => hqActions.watchBrowser(null);

function AgentBrowserTheater({
  agent: { name },
  frame,
  url,
}: Pick<RunView, 'url'> & { agent: StaffAgent; frame: string }) {
  // Before the screen below, whose windows Escape closes as well.
  useWindowKeys(
    (event) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      close();
    },
    { first: true },
  );
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape and the button close it, too
    <figure
      className="agent-browser agent-theater"
      aria-label={`${name}'s browser, live`}
      onClick={close}
    >
      <figcaption>
        <Dot tone="success" live />
        <b>{name}</b> is trying the app
        <Address url={url} />
        <IconButton small icon="close" label="Close" tip="Close (Esc)" onClick={close} />
      </figcaption>
      <Frame frame={frame} name={name} />
    </figure>
  );
}
