/*
 * Shows the roles as cards, group by group, and reports the one that is clicked. Only the chosen
 * card is in the tab order; gridArrowNav handles the keys for moving between cards.
 */
import { HIRE_ROLE_GROUPS, HIRE_ROLES, type HireRole } from '@brenvik/shared-types';
import { gridArrowNav } from '../status/agentStatus';
import './HireRoles.css';

interface HireRolesProps {
  /**
   * Compared by identity, so it must be an entry of HIRE_ROLES itself: a copy would leave no card
   * pressed and none in the tab order.
   */
  chosen: HireRole;
  onChoose: (role: HireRole) => void;
}

/** The arrows lead through all groups. */
export const HireRoles = ({ chosen, onChoose }: HireRolesProps) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset would want a legend
  <div role="group" aria-label="Role" className="hire-roles" data-moves-on onKeyDown={gridArrowNav}>
    {HIRE_ROLE_GROUPS.map(({ id, title }) => (
      <section key={id}>
        <h3>{title}</h3>
        {HIRE_ROLES.filter(({ group }) => group === id).map((role) => (
          <button
            key={role.id}
            type="button"
            className="card"
            aria-pressed={role === chosen}
            tabIndex={role === chosen ? 0 : -1}
            onClick={() => onChoose(role)}
          >
            <strong>{role.name}</strong>
            <small>{role.line}</small>
          </button>
        ))}
      </section>
    ))}
  </div>
);
