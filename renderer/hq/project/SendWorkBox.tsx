/*
 * A form that sends a task to a project, either to its own team or to one free person. The chosen
 * person and the text are kept under keys of the project, so drafts for two projects do not mix.
 * The button and the keyboard shortcut both end in send, which clears the form when the work was
 * accepted and leaves it as it was when it was refused.
 */
import type { OfficeState, ProjectGrant, StaffAgent } from '@brenvik/shared-types';
import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Keys } from '../../app/controls/Keys';
import { TextArea } from '../../app/controls/TextArea';
import { EmptyNote } from '../controls/EmptyNote';
import { useKeptText } from '../controls/useKeptText';
import { hqActions } from '../store/hqActions';
import { useHqField } from '../store/useHq';
import { freeStaff } from './projectFacts';

interface SendWorkBoxProps {
  grant: ProjectGrant;
  roster: readonly StaffAgent[];
  office: OfficeState;
}

/** Gives a project work: to its own team, or to someone who is free in the lounge. */
export function SendWorkBox({ grant, roster, office }: SendWorkBoxProps) {
  const company = useHqField((hq) => hq.company);
  const [chosenId, setChosenId] = useKeptText(`worker ${grant.projectId}`);
  const [text, setText] = useKeptText(`work ${grant.projectId}`);
  // Shows the button as busy and makes send ignore a second request while the first is still open.
  const [isSending, setSending] = useState(false);
  const { projectId, name, scope, team } = grant;
  const free = freeStaff(grant, company, roster, office);
  // The kept id is looked up among those who are free now. If the person is no longer free, nobody
  // is chosen, and the question, the hint and the button all change back to the team.
  const chosen = free.find(({ id }) => id === chosenId);

  // This and the next return must stay below the hooks, which React needs in the same order on
  // each render.
  if (scope === 'read') return null;
  if (free.length === 0 && team.length === 0)
    return (
      <div className="send-work">
        <EmptyNote>
          Nobody can take work in {name} yet: it has no team, and nobody is free in the lounge.
        </EmptyNote>
        <Button kind="primary" onClick={() => hqActions.openWizard(true)}>
          Hire someone
        </Button>
      </div>
    );

  async function send() {
    const task = text.trim();
    // The shortcut does not go through the button, so empty text and double sending have to be
    // stopped here too.
    if (!task || isSending) return;
    setSending(true);
    // With nobody chosen the id is undefined, and the work goes to the project's team.
    const answer = await hqActions.dispatch(chosen?.id, projectId, task);
    setSending(false);
    // Leaving early keeps the text and the person, so the user can send the same work again
    // without typing it twice.
    if (!answer.success) return;
    setText('');
    setChosenId('');
  }
  // Serves as both the hidden label and the placeholder, so the field's accessible name changes
  // with the choice.
  const question = chosen
    ? `What should ${chosen.name} do in ${name}?`
    : `What should ${name}'s team do?`;
  return (
    <div className="send-work">
      {free.length > 0 && (
        // biome-ignore lint/a11y/useSemanticElements: a group of fields is something else
        <div className="send-work-people" role="group" aria-label="Who does it">
          <button
            type="button"
            className="chip"
            aria-pressed={!chosen}
            onClick={() => setChosenId('')}
          >
            Its own team
          </button>
          {free.map((agent) => (
            <button
              key={agent.id}
              type="button"
              className="chip"
              aria-pressed={agent === chosen}
              title={agent.role}
              onClick={() => setChosenId(agent.id)}
            >
              {agent.name}
            </button>
          ))}
        </div>
      )}
      <TextArea
        label={question}
        labelHidden
        placeholder={question}
        rows={3}
        value={text}
        onChange={setText}
        onKeyDown={(event) => {
          // Enter alone still starts a new line. Sending takes Ctrl or the Meta key with it.
          if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return;
          event.preventDefault();
          void send();
        }}
      />
      <div className="actions">
        <p className="faint">
          {chosen
            ? 'They come over from the lounge, take the work, and go back when it is done.'
            : 'Opens a ticket for the people who work here.'}
        </p>
        <Keys>⌘↵</Keys>
        <Button
          kind="primary"
          busy={isSending && 'Sending…'}
          unavailable={!text.trim() && 'Write what is to be done'}
          onClick={send}
        >
          {chosen ? 'Send' : 'Open ticket'}
        </Button>
      </div>
    </div>
  );
}
