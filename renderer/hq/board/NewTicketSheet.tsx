/*
 * A dialog that collects a draft of a ticket and files it through the store. The draft holds only
 * what the user entered; `choicesFor` works out from it, the company and the roster who can be
 * chosen, the route shown in the footer and any problem that prevents filing. Both the button and
 * the key go through `create`, which turns draft and choices into the request.
 */
import type { HqCompany, StaffAgent } from '@brenvik/shared-types';
import { Zap } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { classes } from '../../app/controls/classes';
import { Keys } from '../../app/controls/Keys';
import { Select } from '../../app/controls/Select';
import { TextArea } from '../../app/controls/TextArea';
import { TextField } from '../../app/controls/TextField';
import { HqDialog } from '../controls/HqDialog';
import { MiniAvatar } from '../controls/MiniAvatar';
import { PersonChoice } from '../controls/PersonChoice';
import { hqActions } from '../store/hqActions';
import './NewTicketSheet.css';
import { choicesFor, emptyDraft, newTicketOf, type TicketDraft } from './newTicket';

interface NewTicketSheetProps {
  projectId: string;
  company: HqCompany;
  roster: readonly StaffAgent[];
  /**
   * Read only when the sheet mounts. Later changes of the initial texts do not reach a draft that
   * is already being edited.
   */
  initialTitle?: string;
  initialDescription?: string;
}

/**
 * Specialties may be missing. An agent without them gives an empty string, which the builder list
 * filters out so that no separator is left after the name.
 */
const knownFor = ({ specialties = [] }: StaffAgent) => specialties.join(', ');

/** Files a ticket with all that the user wants to say about it. The store closes it when the ticket is filed. */
export function NewTicketSheet({
  projectId,
  company,
  roster,
  initialTitle = '',
  initialDescription = '',
}: NewTicketSheetProps) {
  const [draft, setDraft] = useState(() => emptyDraft(projectId, initialTitle, initialDescription));
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');
  // Worked out anew on each render, so the people on offer follow the project in the draft. The
  // selects for review and QA show the values from `choices`, not those of the draft. For both, an
  // empty string leaves it to the team, `none` leaves the step out, and anything else is an
  // agent's id.
  const choices = choicesFor(draft, company, roster);
  // A room offers a plain choice of who does the work. Other projects offer a builder, whom the
  // lead picks if nobody is named, and also review and QA if there is a team.
  const { grant, isRoom, team, doers, reviewers, testers, problem } = choices;
  // A title of spaces counts as empty. The problem that blocks filing is shown in the footer in
  // place of the route.
  const isReady = draft.title.trim() !== '' && !problem && !isBusy;
  // Merges into the latest draft, so two changes in a row do not overwrite each other. A change of
  // project also empties builder, reviewer and tester, since those picks were made for the former
  // project.
  const change = (part: Partial<TicketDraft>) => setDraft((before) => ({ ...before, ...part }));

  async function create() {
    // The key press gets here without the button, so its disabled state alone would not hold back
    // an unfinished draft.
    if (!isReady) return;
    setBusy(true);
    setError('');
    // The texts the sheet was opened with go along, so `newTicketOf` has them next to the edited
    // draft.
    const before = { title: initialTitle, description: initialDescription };
    const answer = await hqActions.createTicket(newTicketOf(draft, choices, before));
    setBusy(false);
    // A refusal leaves the sheet open with the draft as it was, ready for another try. The
    // fallback also covers an empty error text.
    if (!answer.success) setError(answer.error || 'Could not create the ticket.');
  }
  // Sits on the element around the fields and receives their key presses as they bubble up.
  function press(event: KeyboardEvent) {
    // Enter alone stays with the field, where it makes a new line in the details.
    if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return;
    event.preventDefault();
    void create();
  }

  // Builds a select option. For an agent named Ada and the prefix "Review · " the label is "Review
  // · Ada", so the closed select still tells which step it is for.
  const nameOf = ({ id, name }: StaffAgent, before = '') => ({ value: id, label: before + name });
  return (
    <HqDialog
      title="New ticket"
      className="new-ticket"
      onClose={hqActions.closeTicket}
      head={
        company.grants.length > 1 ? (
          <Select
            label="Project"
            labelHidden
            title="Project"
            options={company.grants.map((one) => ({ value: one.projectId, label: one.name }))}
            value={draft.projectId}
            onChange={(next) => change({ projectId: next, builder: '', reviewer: '', tester: '' })}
          />
        ) : (
          <Chip>{grant?.name ?? draft.projectId}</Chip>
        )
      }
      actions={
        <>
          <p className="new-ticket-route">
            {problem ??
              choices.route.map(({ agent, role }, index) => (
                <span key={role}>
                  {index > 0 && '→ '}
                  <MiniAvatar agent={agent} size="sm" /> <b>{agent.name}</b> {role}
                </span>
              ))}
          </p>
          <Button
            kind="primary"
            busy={isBusy && 'Creating…'}
            disabled={!isReady && !isBusy}
            onClick={() => void create()}
          >
            Create ticket <Keys>⌘↵</Keys>
          </Button>
        </>
      }
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: each field of the form has the key */}
      <div className="new-ticket-form" onKeyDown={press}>
        <TextField
          label="Title"
          labelHidden
          dir="auto"
          placeholder="Ticket title"
          value={draft.title}
          onChange={(title) => change({ title })}
        />
        <TextArea
          label="Details"
          labelHidden
          rows={5}
          dir="auto"
          placeholder="Add details — the goal, what done looks like, anything the team should know…"
          value={draft.description}
          onChange={(description) => change({ description })}
        />
        <div className="new-ticket-facts">
          <Chip
            icon={Zap}
            tone={draft.urgent ? 'warn' : undefined}
            aria-pressed={draft.urgent}
            title="Urgent work goes ahead of what the team has queued"
            onClick={() => change({ urgent: !draft.urgent })}
          >
            {draft.urgent ? 'Urgent' : 'Normal'}
          </Chip>
          {isRoom && doers.length > 0 && (
            <PersonChoice
              label="Who does it"
              people={doers}
              value={choices.builder?.id}
              onChange={(builder) => change({ builder })}
            />
          )}
          {!isRoom && doers.length > 0 && (
            <Select
              label="Who builds it"
              labelHidden
              title="Who builds it — the lead decides unless you name someone"
              options={[
                { value: '', label: 'The lead decides' },
                ...doers.map((agent) => ({
                  value: agent.id,
                  label: [agent.name, knownFor(agent)].filter(Boolean).join(' · '),
                })),
              ]}
              value={draft.builder}
              onChange={(builder) => change({ builder })}
            />
          )}
          {!isRoom && team.length > 0 && (
            <>
              <Select
                label="Who reviews it"
                labelHidden
                className={classes(choices.reviewer === 'none' && 'new-ticket-off')}
                title="Who reviews the code — left to the team, the PM decides whether it needs a review and whoever is free does it"
                options={[
                  { value: '', label: 'Review · team decides' },
                  ...reviewers.map((agent) => nameOf(agent, 'Review · ')),
                  { value: 'none', label: 'No review' },
                ]}
                value={choices.reviewer}
                onChange={(reviewer) => change({ reviewer })}
              />
              <Select
                label="Who tests it"
                labelHidden
                className={classes(choices.tester === 'none' && 'new-ticket-off')}
                title="Who tries it in the running app — left to the team, the PM leaves QA out only when there is nothing to try (docs, tests, config)"
                options={[
                  { value: '', label: 'QA · team decides' },
                  ...testers.map((agent) => nameOf(agent, 'QA · ')),
                  { value: 'none', label: 'No QA' },
                ]}
                value={choices.tester}
                onChange={(tester) => change({ tester })}
              />
            </>
          )}
        </div>
        {error && (
          <p className="tone" data-tone="danger" role="alert">
            {error}
          </p>
        )}
      </div>
    </HqDialog>
  );
}
