/*
 * Shows a form that opens a pull request from the branch checked out in a folder. The branch is
 * read from git when the form appears or the folder changes, and until it is known nothing can be
 * sent. Submitting gathers the fields into one request; the parent gets the number on success,
 * while an error is shown below the fields, which keep their contents.
 */
import { useEffect, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Checkbox } from '../../app/controls/Checkbox';
import { TextArea } from '../../app/controls/TextArea';
import { TextField } from '../../app/controls/TextField';

interface NewPullRequestProps {
  cwd: string;
  onBack: () => void;
  /**
   * The number is undefined when the pull request was opened but the answer did not carry one.
   */
  onCreated: (number: number | undefined) => void;
}

const REFUSED = 'Could not open the pull request.';

/** Asks for the branch that is checked out to be merged. */
export function NewPullRequest({ cwd, onBack, onCreated }: NewPullRequestProps) {
  // Undefined while git is being asked and also when it has no answer; the form then shows "…" and
  // its button stays disabled.
  const [branch, setBranch] = useState<string>();
  const [title, setTitle] = useState('');
  const [body, setBody] = useState('');
  const [base, setBase] = useState('');
  const [draft, setDraft] = useState(false);
  const [isOpening, setOpening] = useState(false);
  const [error, setError] = useState<string>();

  useEffect(() => {
    // Serves only as a flag. The question to git is not cancelled, but an answer for an earlier
    // folder, or after the form has closed, is ignored.
    const visit = new AbortController();
    void bridge.git
      ?.branchAtPath(cwd)
      .catch(() => undefined) // it stays unknown, and the form says so
      .then((answer) => {
        // A null branch becomes undefined, so that there is a single value for "not known".
        if (!visit.signal.aborted) setBranch(answer?.branch ?? undefined);
      });
    return () => visit.abort();
  }, [cwd]);

  async function create() {
    // The same conditions as on the button, plus the request under way, so that submitting twice
    // does not open two.
    if (isOpening || !branch || !title.trim()) return;
    setOpening(true);
    setError(undefined);
    // Spreading an empty string adds nothing, so an optional field that is blank is left out
    // altogether: with "  " as base the request has no base key, rather than an empty one.
    const input = {
      title: title.trim(),
      ...(body.trim() && { body: body.trim() }),
      ...(base.trim() && { base: base.trim() }),
      head: branch,
      draft,
    };
    const answer = await ask(bridge.scm?.createPR(cwd, input), REFUSED);
    // Released for both outcomes, so that a refused request can be corrected and sent again.
    setOpening(false);
    if (answer.success) onCreated(answer.prNumber);
    else setError(answer.error || REFUSED);
  }
  return (
    <form
      className="pulls-page"
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would reload the page and lose
        // what was typed.
        event.preventDefault();
        void create();
      }}
    >
      <div>
        <Button small kind="quiet" icon="left" onClick={onBack}>
          Back
        </Button>
      </div>
      <p className="label">
        From <code>{branch ?? '…'}</code>. Push the branch first; this does not push.
      </p>
      <TextField
        label="Title"
        labelHidden
        placeholder="Title"
        autoFocus
        value={title}
        onChange={setTitle}
      />
      <TextArea
        label="Description"
        labelHidden
        placeholder="Description"
        rows={6}
        value={body}
        onChange={setBody}
      />
      <TextField
        label="Into"
        labelHidden
        placeholder="Into (default branch if empty)"
        spellCheck={false}
        value={base}
        onChange={setBase}
      />
      <Checkbox label="Draft" checked={draft} onChange={setDraft} />
      {error && (
        <p className="tone" role="alert" data-tone="danger">
          {error}
        </p>
      )}
      <div className="actions">
        <Button
          type="submit"
          kind="primary"
          busy={isOpening && 'Opening…'}
          disabled={!branch || !title.trim()}
        >
          Open pull request
        </Button>
      </div>
    </form>
  );
}
