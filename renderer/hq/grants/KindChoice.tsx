/*
 * Shows the two cards from which the user picks what to add, a code project or a room. It holds no
 * state: the picked kind comes in as a prop, and a click only reports the new one to the parent.
 */
import { Icon } from '../../app/controls/Icon';
import { ChoiceGroup } from '../controls/ChoiceGroup';
import type { GrantKind } from './grantForm';

/**
 * The value 'space' is the one grantOf tests for when it builds a room record; as const keeps it a
 * literal type where it would otherwise widen to string.
 */
const KINDS = [
  {
    value: 'code',
    icon: 'folder',
    title: 'Code project',
    line: 'A repo of yours. The team plans, builds, reviews and tests; every change waits in your inbox for your OK.',
  },
  {
    value: 'space',
    icon: 'people',
    title: 'Room',
    line: "Work that is not code: news, reports, video, ads. Brenvik keeps the room's folder; you get a report each time.",
  },
] as const;

interface KindChoiceProps {
  value: GrantKind;
  onChange: (kind: GrantKind) => void;
}

export const KindChoice = ({ value, onChange }: KindChoiceProps) => (
  <ChoiceGroup
    label="What to add"
    radio
    className="grant-cards"
    choices={KINDS.map((kind) => ({
      value: kind.value,
      content: (
        <>
          <strong>
            <Icon name={kind.icon} /> {kind.title}
          </strong>
          <small>{kind.line}</small>
        </>
      ),
      button: { className: 'card' },
    }))}
    value={value}
    onChange={onChange}
  />
);
