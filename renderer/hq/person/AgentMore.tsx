/*
 * Shows when an agent wakes, its MCP entries and its budget, then offers export and removal. An
 * export goes through the bridge for one granted project, and its outcome comes back as a message
 * under the buttons. Removal goes through hqActions after a second press. The two sections keep
 * their own state, so a message or an open question is gone once they unmount.
 */
import type { HqCompany, StaffAgent } from '@brenvik/shared-types';
import { useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { triggerLabel } from '../status/agentStatus';
import { hqActions } from '../store/hqActions';

interface AgentMoreProps {
  agent: StaffAgent;
  company: HqCompany;
}

/** What is seldom needed: when the agent runs, its file for other programs, and how it leaves. */
export function AgentMore({ agent, company }: AgentMoreProps) {
  const { id, name, triggers, mcp = [], budget } = agent;
  return (
    <div className="agent-more">
      <h4 className="label">Runs</h4>
      <dl>
        <dt>Wakes</dt>
        <dd>{triggers.map(triggerLabel).join(' · ')}</dd>
        {mcp.length > 0 && (
          <>
            <dt>MCP</dt>
            <dd>{mcp.join(', ')}</dd>
          </>
        )}
        <dt>Budget</dt>
        <dd>{budget.perRunUsd ? `$${budget.perRunUsd.toFixed(2)} a run` : 'No spending limit'}</dd>
      </dl>
      <ExportSection agentId={id} grants={company.grants.filter(({ path }) => path)} />
      <RemoveSection agentId={id} name={name} />
    </div>
  );
}

/**
 * The parent passes just the grants that have a path, and the file is written for one of these
 * projects.
 */
function ExportSection({ agentId, grants }: { agentId: string; grants: HqCompany['grants'] }) {
  const [message, setMessage] = useState('');
  // This return has to stay below useState, since React needs the same hooks on each render.
  if (grants.length === 0) return null;

  async function exportTo({ projectId, name }: HqCompany['grants'][number]) {
    // Both the bridge part and the method are optional, so call can be undefined here and is
    // handed to ask as it is.
    const call = bridge.hq?.exportAgent?.({ agentId, projectId });
    const answer = await ask(call, 'Could not write it');
    // One message serves all the buttons, so a later answer replaces the earlier one.
    setMessage(answer.success ? `Written to ${name}/.claude/agents` : answer.error);
  }
  return (
    <>
      <h4 className="label">Use in Claude Code</h4>
      <p className="soft">Writes .claude/agents/{agentId}.md</p>
      <div className="agent-buttons">
        {grants.map((grant) => (
          <Button key={grant.projectId} small onClick={() => void exportTo(grant)}>
            Export to {grant.name}
          </Button>
        ))}
      </div>
      {message && <p role="status">{message}</p>}
    </>
  );
}

/**
 * The three states of isAsking steer the focus. Undefined leaves the focus alone when the section
 * first appears, true puts it on Keep so that a stray Enter removes nobody, and false gives it
 * back to the first button after Keep.
 */
function RemoveSection({ agentId, name }: { agentId: string; name: string }) {
  /** Missing until the user has been asked once. */
  const [isAsking, setAsking] = useState<boolean>();
  return (
    <>
      <h4 className="label">Remove from the company</h4>
      {isAsking ? (
        <div className="agent-buttons">
          <p>Remove {name}? They leave every project's team.</p>
          <Button small kind="danger" onClick={() => void hqActions.removeAgent(agentId)}>
            Remove
          </Button>
          <Button small kind="quiet" autoFocus onClick={() => setAsking(false)}>
            Keep
          </Button>
        </div>
      ) : (
        <div>
          <Button small autoFocus={isAsking === false} onClick={() => setAsking(true)}>
            Remove {name}…
          </Button>
        </div>
      )}
    </>
  );
}
