/*
 * Shows the running version and the settings file, followed by the switches for updates and usage
 * data. Version and path are asked for separately when the pane is mounted, so either can be
 * missing without holding back the other. The two switches name their setting by its flag and
 * leave the rest to FlagRow, and UpdateCheckRow handles updates by hand.
 */
import { useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { FlagRow } from '../FlagRow';
import { SettingsError } from '../SettingsError';
import { SettingsGroup, SettingsRow } from '../SettingsRow';
import { UpdateCheckRow } from '../UpdateCheckRow';

export function AboutPane() {
  const [version, setVersion] = useState<string>();
  // While this is undefined, the row shows a general location as text and the Open button stays
  // disabled. That text is never passed to openFile.
  const [path, setPath] = useState<string>();
  const [error, setError] = useState<string>();

  useEffect(() => {
    // Without an answer, the rows say that the version is unknown.
    bridge.app?.getVersion?.().then(setVersion, () => undefined);
    bridge.settings?.getPath?.().then(setPath, () => undefined);
  }, []);

  async function openFile(file: string) {
    // A missing bridge method becomes a rejected promise, so it ends in the same message as a
    // failed call.
    const answer = bridge.shell?.openPath?.(file) ?? Promise.reject();
    // Whatever text openPath resolves to is shown as the error, so a resolved promise alone does
    // not mean that the file was opened.
    setError(await answer.catch(() => 'The file could not be opened.'));
  }

  return (
    <>
      <SettingsGroup>
        <SettingsRow title="Version" help="The build running right now.">
          <span className="number">{version || '—'}</span>
        </SettingsRow>
        <SettingsRow title="Settings file" help={path ?? '~/.brenvik/settings.json'}>
          {Boolean(bridge.shell?.openPath) && (
            <Button disabled={!path} onClick={() => path && void openFile(path)}>
              Open
            </Button>
          )}
        </SettingsRow>
        <SettingsError message={error} />
      </SettingsGroup>
      <SettingsGroup title="Updates">
        <FlagRow
          flag="autoUpdate"
          title="Automatic updates"
          help="Checks every half hour — and on waking, and on coming back to the app — then downloads new versions in the background; installs when you quit, or right away from the button below. Off still checks and tells, but never downloads unasked."
          label="Automatic updates"
        />
        <UpdateCheckRow />
      </SettingsGroup>
      <SettingsGroup title="Privacy">
        <FlagRow
          flag="shareUsageData"
          title="Share usage data"
          help="Sends what helps keep Brenvik working: which features are used, model and provider names, how long turns take, token counts, app version, and crash reports. Never your code, prompts, answers, file paths, commands or project names."
          label="Share usage data"
        />
      </SettingsGroup>
    </>
  );
}
