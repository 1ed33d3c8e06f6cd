/*
 * Shows the state of the updater and offers the one step that fits it: install after a download,
 * download when a version is available, otherwise a check. The buttons only start a call. What the
 * row shows next comes from useUpdateStatus.
 */
import { bridge } from '../app/bridge';
import { Button } from '../app/controls/Button';
import { updateStatusLabel, useUpdateStatus } from '../app/updateStatus';
import { SettingsRow } from './SettingsRow';

/** The updater tells the result of each call as a new status. */
export function UpdateCheckRow() {
  const update = useUpdateStatus();
  // A missing bridge method makes the whole chain undefined, so nothing happens, and a rejected
  // call is dropped here.
  const act = (name: 'check' | 'download' | 'install') => () =>
    void bridge.update?.[name]?.().catch(() => undefined);
  if (!bridge.update?.check)
    return (
      <SettingsRow
        title="New versions"
        help="Brenvik is updated on the computer itself. This page always fits it."
      />
    );
  // While downloading, neither branch for a ready version applies, so the check button is shown
  // with the status label as its reason for being unavailable.
  const isWorking = update.status === 'checking' || update.status === 'downloading';
  return (
    <SettingsRow title="New versions" help={updateStatusLabel(update)}>
      {update.status === 'downloaded' ? (
        <Button onClick={act('install')}>Restart to update</Button>
      ) : update.status === 'available' ? (
        <Button onClick={act('download')}>Download</Button>
      ) : (
        <Button unavailable={isWorking && updateStatusLabel(update)} onClick={act('check')}>
          Check now
        </Button>
      )}
    </SettingsRow>
  );
}
