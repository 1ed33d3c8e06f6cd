/*
 * Offers to publish the port of the running command, and once there is a link, shows it with its
 * visibility and a way to end it. The share store holds the state by project path, so a preview
 * stays known when this section is unmounted. Whether a link exists decides which half is drawn;
 * an error can appear below either. The section is left out in the web client, without a tunnel,
 * and when there is nothing to publish, show or wait for.
 */
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { IconButton } from '../../app/controls/IconButton';
import { Segmented } from '../../app/controls/Segmented';
import { useCopy } from '../../app/useCopy';
import { isWebMode } from '../../app/webMode';
import { openUrl, shortUrl } from './openUrl';
import { usePreviewServer } from './shareStore';
import { useSharePreview } from './useSharePreview';

interface ShareSectionProps {
  projectPath: string;
  /** The address of the running command. */
  localUrl: string | null;
}

/** Publishes the running command through the tunnel, and ends that again. */
export function ShareSection({ projectPath, localUrl }: ShareSectionProps) {
  // Both hooks stand before the early return below, because React needs the same hooks in each
  // render.
  const share = useSharePreview(projectPath);
  const server = usePreviewServer();
  const { url, busy, error } = share;
  const port = localUrl ? Number(new URL(localUrl).port) : 0;
  // The web client has no tunnel: it is itself connected from outside.
  if (isWebMode() || !bridge.remote?.enable || !(url || busy || port)) return null;

  return (
    <section className="run-share" aria-label="Share">
      <div className="run-share-head">
        <span className="label">Share</span>
        {url && <span className="label">live · {share.visibility}</span>}
      </div>
      {url ? (
        <>
          <div className="run-share-link">
            <Button kind="quiet" icon="links" title={`Open ${url}`} onClick={() => openUrl(url)}>
              <span className="cut">{shortUrl(url)}</span>
            </Button>
            <CopyLink url={url} />
          </div>
          <div className="run-share-link">
            <Segmented
              label="Link visibility"
              options={[
                { value: 'private', label: 'private' },
                { value: 'public', label: 'public' },
              ]}
              value={share.visibility}
              onChange={share.setVisibility}
            />
            <Button small busy={busy && 'Unpublishing…'} onClick={share.unpublish}>
              Unpublish
            </Button>
          </div>
        </>
      ) : (
        <>
          <div className="run-share-link">
            <Button
              small
              icon="globe"
              busy={busy && 'Publishing…'}
              onClick={() => share.publish(port, 'private')}
            >
              Publish :{port}
              {server && ` on ${server}`}
            </Button>
            {busy && (
              <Button small kind="quiet" onClick={share.cancelPublish}>
                Cancel
              </Button>
            )}
          </div>
          <p className="faint">
            Starts private — only you can open it. Flip to public after to share the link.
          </p>
        </>
      )}
      {error && (
        <p className="tone" data-tone="danger" role="alert">
          {error}
        </p>
      )}
    </section>
  );
}

/**
 * Mounted only beside a link, so the mark for a finished copy goes away together with the link.
 */
function CopyLink({ url }: { url: string }) {
  const [copied, copy] = useCopy();
  return (
    <IconButton
      icon={copied === 'copied' ? 'check' : 'copy'}
      label="Copy link"
      small
      onClick={() => copy(url)}
    />
  );
}
