/*
 * Mounts each dialog from a field of the store, so opening and closing one means changing that
 * field, not passing props down. Several can be mounted at once, since no condition excludes
 * another.
 */
import type { OpenProjectTab, StaffAgent } from '@brenvik/shared-types';
import { NewTicketSheet } from '../board/NewTicketSheet';
import { GrantDialog } from '../grants/GrantDialog';
import { HqPalette } from '../palette/HqPalette';
import { figureLook } from '../people/agentLook';
import { HireDialog } from '../people/HireDialog';
import { LookDialog } from '../people/LookDialog';
import { hqActions } from '../store/hqActions';
import { useHqField } from '../store/useHq';

/** The dialogs of the company. Any view opens them through the store. */
export function HqDialogs({ projects }: { projects: readonly OpenProjectTab[] }) {
  const company = useHqField((hq) => hq.company);
  const roster = useHqField((hq) => hq.roster);
  // The dialog is keyed by `projectId`: a grant for another project mounts it afresh, without the
  // state of the former one.
  const grant = useHqField((hq) => hq.grantDialog);
  const isHiring = useHqField((hq) => hq.wizardOpen);
  const ticket = useHqField((hq) => hq.ticketDialog);
  const hasPalette = useHqField((hq) => hq.paletteOpen);
  const studioFor = useHqField((hq) => hq.studioFor);
  // The store holds only an id. If that person leaves the roster, the look dialog closes by
  // itself.
  const dressed = roster.find(({ id }) => id === studioFor);
  // Until an assistant is hired, the palette stays away even when `paletteOpen` is set.
  const isSetUp = roster.some(({ position }) => position === 'assistant');
  return (
    <>
      {hasPalette && isSetUp && <HqPalette />}
      {isHiring && <HireDialog />}
      {grant && <GrantDialog key={grant.projectId} {...{ company, roster, projects }} {...grant} />}
      {ticket && (
        <NewTicketSheet
          {...{ company, roster }}
          projectId={ticket.projectId}
          initialTitle={ticket.title}
          initialDescription={ticket.description}
        />
      )}
      {dressed && <AgentLook key={dressed.id} agent={dressed} />}
    </>
  );
}

function AgentLook({ agent }: { agent: StaffAgent }) {
  const close = () => hqActions.openStudio(null);
  return (
    <LookDialog
      name={agent.name}
      initial={figureLook(agent)}
      onClose={close}
      onSave={(appearance) => {
        // The agent goes out whole, with only `appearance` replaced, and the dialog closes without
        // looking at the result.
        hqActions.updateAgent({ ...agent, appearance });
        close();
      }}
    />
  );
}
