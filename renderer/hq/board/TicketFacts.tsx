/*
 * Shows what is known about the work on one ticket: rows from `factsOf`, the QA commands with
 * their outcome, the changed files and, on request, the patch. The stage decides what can be done
 * here: a finished ticket can be opened in the editor, one awaiting approval links to the inbox
 * and takes a request for changes. `Code` splits the patch by file for the diff view.
 */
import type { OfficeTicket } from '@brenvik/shared-types';
import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Counts } from '../../app/controls/Counts';
import { openInEditor } from '../../app/windowEvents';
import { PatchDiffView } from '../controls/PatchDiffView';
import { hunksByFile } from '../store/diffs';
import { hqActions } from '../store/hqActions';
import { useHqField } from '../store/useHq';
import type { FindAgent } from '../ticket/marks';
import { RequestChangesForm } from './RequestChangesForm';
import './TicketFacts.css';
import { factsOf } from './ticketFacts';

/** Where the work on a ticket is, how it was checked, and what it has changed. */
export function TicketFacts({ ticket, byId }: { ticket: OfficeTicket; byId: FindAgent }) {
  const { ref, stage, detail } = ticket;
  // Only `files` gets a default, as its length is read without a check. The others may be missing,
  // and each is tested where it is used.
  const { files = [], patch, branch, inboxItemId, qa } = detail;
  // The patch starts folded. `Code` is mounted only while it is shown, so a patch that nobody
  // opens is never split.
  const [isCodeShown, setCodeShown] = useState(false);
  // The folder comes from the company's grants, not from the ticket. If the project is not granted
  // it is undefined, and the editor button is left out even for a finished ticket with files.
  const folder = useHqField(
    ({ company }) => company.grants.find(({ projectId }) => projectId === ref.projectId)?.path,
  );
  const facts = factsOf(detail, byId);
  const checks = qa?.checks ?? [];
  // Has to stay below the hooks, which React needs in the same order on every render. Facts and
  // files alone decide whether anything is shown.
  if (facts.length === 0 && files.length === 0) return null;
  return (
    <div className="ticket-facts">
      {stage === 'done' && folder && files.length > 0 && (
        <Button
          small
          kind="quiet"
          icon="external"
          title="Open the project and the files this changed"
          onClick={() => openInEditor({ path: folder, files: files.map(({ path }) => path) })}
        >
          Open in editor
        </Button>
      )}
      {stage === 'awaiting-approval' && (
        <div className="notice">
          <p>
            Not in your project yet — the change is on {branch ?? "Brenvik's branch"}.
            {inboxItemId && (
              <>
                {' '}
                <button
                  type="button"
                  className="ticket-link"
                  onClick={() => hqActions.openInboxItem(inboxItemId)}
                >
                  Review it in the inbox
                </button>{' '}
                and Apply to put it in — or ask for a change.
              </>
            )}
          </p>
        </div>
      )}
      {stage === 'awaiting-approval' && !ref.parentId && <RequestChangesForm ticketId={ref.id} />}
      <dl>
        {facts.map(({ name, text, tone, isCode, tip }) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd className="tone" data-tone={tone} title={tip}>
              {isCode ? <code>{text}</code> : text}
            </dd>
          </div>
        ))}
        {checks.length > 0 && (
          <div>
            <dt>QA ran</dt>
            <dd>
              {checks.map(({ command, ok }, index) => (
                <span key={command}>
                  {index > 0 && ' · '}
                  {command}{' '}
                  <span className="tone" data-tone={ok ? 'success' : 'danger'}>
                    {ok ? '✓' : '✗'}
                  </span>
                </span>
              ))}
            </dd>
          </div>
        )}
      </dl>
      {files.length > 0 && (
        <ul aria-label="Changed files">
          {files.map(({ path, added, removed }) => (
            <li key={path}>
              <span className="cut" title={path}>
                {path}
              </span>
              <Counts {...{ added, removed }} />
            </li>
          ))}
        </ul>
      )}
      {patch && (
        <>
          <Button
            small
            kind="quiet"
            aria-expanded={isCodeShown}
            onClick={() => setCodeShown(!isCodeShown)}
          >
            {isCodeShown ? 'Hide the code' : 'Show the code'}
          </Button>
          {isCodeShown && <Code patch={patch} />}
        </>
      )}
    </div>
  );
}

/**
 * The pairs of path and hunks are spread into an array so that they can be mapped. The path is the
 * key of its section, and each file gets a diff view of its own.
 */
const Code = ({ patch }: { patch: string }) => (
  <div className="ticket-code">
    {[...hunksByFile(patch)].map(([path, hunks]) => (
      <section key={path} aria-label={path}>
        <h4>{path}</h4>
        <PatchDiffView diff={hunks} />
      </section>
    ))}
  </div>
);
