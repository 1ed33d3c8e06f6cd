/*
 * Shows a form for a GitHub token when a project has no pull request provider. Submitting sends
 * the trimmed token over the bridge; a refusal is shown at the field, which keeps what was typed,
 * and success empties the field and tells the parent through onConnected.
 */
import { useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { TextField } from '../../app/controls/TextField';

const REFUSED = 'GitHub did not accept that token.';

/** Nobody knows yet where the pull requests of the project are, or who the user is there. */
export function ConnectProvider({ onConnected }: { onConnected: () => void }) {
  const [token, setToken] = useState('');
  const [isChecking, setChecking] = useState(false);
  const [error, setError] = useState<string>();

  async function connect() {
    // A form can be submitted without its button, so the check for an empty token is made here as
    // well, and a second submit waits for the first to be answered.
    if (!token.trim() || isChecking) return;
    setChecking(true);
    setError(undefined);
    const answer = await ask(bridge.scm?.githubConnectWithPat(token.trim()), REFUSED);
    // Comes before the outcome is looked at, so that the button is free again after a refusal too.
    setChecking(false);
    if (!answer.success) return setError(answer.error || REFUSED);
    // The token is dropped from the state before the parent hears of it, and does not linger if
    // the form stays on screen.
    setToken('');
    onConnected();
  }
  return (
    <form
      className="pulls-page"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void connect();
      }}
    >
      <b className="title">No pull request provider for this project.</b>
      <p>
        Its origin has to be on GitHub or GitLab. For GitHub, paste a token with access to the
        repository — or sign in with <code>gh auth login</code> and reopen this tab.
      </p>
      <TextField
        type="password"
        autoComplete="off"
        label="GitHub token"
        labelHidden
        placeholder="GitHub token — ghp_… or github_pat_…"
        value={token}
        onChange={setToken}
        error={error}
      />
      <div className="actions">
        <Button
          type="submit"
          kind="primary"
          busy={isChecking && 'Checking…'}
          disabled={!token.trim()}
        >
          Connect
        </Button>
      </div>
    </form>
  );
}
