/*
 * Draws one person as a row of the rail, with the phase read live from the store and the rest
 * taken from the `agent` prop. The parent may step in on clicks and on the menu; without its
 * callbacks the row opens the agent or the menu of that one agent itself.
 */
import { isResting, type StaffAgent } from '@brenvik/shared-types';
import type { MouseEvent } from 'react';
import { Dot, Lamp } from '../../app/controls/Dot';
import { Row } from '../../app/controls/Row';
import { triggerLabel } from '../status/agentStatus';
import { hqActions } from '../store/hqActions';
import { AGENT_PHASE_LABELS } from '../store/labels';
import { useHqField } from '../store/useHq';
import { showAgentMenu } from './contextMenus';

interface HqRailAgentRowProps {
  agent: StaffAgent;
  /**
   * Without `onPick` the row carries no pressed state at all, so it is not announced as a toggle.
   */
  picked?: boolean;
  /** Answers whether the click was about the picks. Otherwise it opens the agent. */
  onPick?: (agent: StaffAgent, click: MouseEvent) => boolean;
  /** In place of the menu of one agent. */
  onMenu?: (agent: StaffAgent) => void;
}

/** A person with what they do right now. */
export function HqRailAgentRow({ agent, picked, onPick, onMenu }: HqRailAgentRowProps) {
  const { id, name, role, hue, triggers } = agent;
  // A person without an entry in the office counts as idle.
  const phase = useHqField((hq) => hq.office.agents[id]?.phase ?? 'idle');
  const isOpen = useHqField((hq) => hq.panel === 'agent' && hq.selectedAgent === id);
  // Resting fades the dot to 0.45 and stops it being live. Waiting for approval and failure are
  // tested first and replace the dot in the person's colour.
  const rests = isResting(phase);
  return (
    <Row
      className="hq-rail-agent"
      data-picked={picked || undefined}
      lead={
        <span className="hq-rail-dot">
          {phase === 'waiting-approval' ? (
            <Lamp />
          ) : phase === 'failed' ? (
            <Dot tone="danger" />
          ) : (
            <Dot color={`hsl(${hue} var(--person) / ${rests ? 0.45 : 1})`} live={!rests} />
          )}
        </span>
      }
      title={name}
      end={<span data-phase={phase}>{AGENT_PHASE_LABELS[phase]}</span>}
      tip={`${role} · ${triggers.map(triggerLabel).join(', ')}`}
      current={isOpen}
      aria-pressed={onPick && Boolean(picked)}
      onClick={(event) => {
        // Without `onPick` the call gives undefined, so a plain click opens the agent.
        if (!onPick?.(agent, event)) hqActions.selectAgent(id);
      }}
      onContextMenu={(event) => {
        event.preventDefault();
        if (onMenu) onMenu(agent);
        else void showAgentMenu(agent);
      }}
    />
  );
}
