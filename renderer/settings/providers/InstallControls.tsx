/*
 * Draws the two visible parts of a provider's installation from the state that the install hook
 * returns. The buttons ask first and start the installer on a second click, and the progress block
 * exists only while the installer runs.
 */
import { Button } from '../../app/controls/Button';
import { Progress } from '../../app/controls/Progress';
import type { ProviderInstall } from './useProviderInstall';

export const InstallButton = ({ installer }: { installer: ProviderInstall }) =>
  installer.phase === 'confirm' ? (
    <>
      <Button onClick={installer.cancel}>Cancel</Button>
      <Button kind="primary" onClick={() => void installer.install()}>
        Install
      </Button>
    </>
  ) : (
    <Button busy={installer.phase === 'installing' && 'Installing…'} onClick={installer.ask}>
      Install
    </Button>
  );

export function InstallProgress({
  installer: { phase, progress },
}: {
  installer: ProviderInstall;
}) {
  if (phase !== 'installing') return null;
  // Until the first report arrives, all three values are undefined and the text reads Resolving.
  const { percent, phase: step, line } = progress ?? {};
  // The percent runs from 0 to 100 and the bar takes a fraction: 42.4 shows as 42% and is passed
  // on as 0.424.
  return (
    <div className="provider-install">
      <span>{percent === undefined ? step || 'Resolving' : `${Math.round(percent)}%`}</span>
      <Progress
        label="Provider installation"
        value={percent === undefined ? undefined : percent / 100}
      />
      {line && (
        <span className="cut" title={line}>
          {line}
        </span>
      )}
    </div>
  );
}
