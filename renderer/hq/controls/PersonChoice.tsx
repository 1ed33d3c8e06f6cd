/*
 * Offers people as a radio group of chips, with the selection held by the owner as an agent id.
 * Each tooltip joins the name with the skill or, if that is empty, the specialties; blank parts
 * are filtered out so that no separator is left over.
 */
import type { StaffAgent } from '@brenvik/shared-types';
import { ChoiceGroup } from './ChoiceGroup';
import { MiniAvatar } from './MiniAvatar';
import './PersonChoice.css';

interface PersonChoiceProps {
  label: string;
  people: readonly StaffAgent[];
  value: string | undefined;
  onChange: (agentId: string) => void;
}

/** One of a few people. The tooltips tell what they are good at. */
export const PersonChoice = ({ label, people, value, onChange }: PersonChoiceProps) => (
  <ChoiceGroup
    radio
    label={label}
    className="person-choice"
    value={value}
    onChange={onChange}
    choices={people.map((agent) => ({
      value: agent.id,
      content: (
        <>
          <MiniAvatar agent={agent} size="sm" /> {agent.name}
        </>
      ),
      button: {
        className: 'chip',
        title: [agent.name, agent.skill || agent.specialties?.join(', ')]
          .filter(Boolean)
          .join(' · '),
      },
    }))}
  />
);
