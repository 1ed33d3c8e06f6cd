import type { StaffAgent } from '@brenvik/shared-types';
import { figureLook } from '../people/agentLook';
import { HireDialog } from '../people/HireDialog';
import { LookDialog } from '../people/LookDialog';
import { hqActions } from '../store/hqActions';
import { useHqField } from '../store/useHq';

/** The dialogs of the company. Any view opens them through the store. */
export function HqDialogs() {
  const isHiring = useHqField((hq) => hq.wizardOpen);
  const dressed = useHqField(({ roster, studioFor }) => roster.find(({ id }) => id === studioFor));
  return (
    <>
      {isHiring && <HireDialog />}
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
        hqActions.updateAgent({ ...agent, appearance });
        close();
      }}
    />
  );
}
