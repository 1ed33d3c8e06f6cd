/*
 * Puts together the window of one agent from the office state and the roster. The facts about the
 * current run, the talk and the tickets are derived here once and handed down to the status card,
 * the figures and the tab that is showing. Which tab that is comes from useAgentTab, which also
 * turns requests from other screens into a tab and a way of showing the activity. The message
 * composer sits below the chat, activity and work tabs, and sending from it leads back to the
 * chat.
 */
import type { HqCompany, OfficeState, StaffAgent } from '@brenvik/shared-types';
import { useEffect, useMemo, useState } from 'react';
import { Segmented } from '../../app/controls/Segmented';
import { isActivePhase } from '../controls/agentStatusKind';
import { PaneTabs } from '../controls/PaneTabs';
import { RunTerminal } from '../controls/RunTerminal';
import { hqActions } from '../store/hqActions';
import { formatTokens } from '../store/labels';
import { useHqField } from '../store/useHq';
import type { TabRequest } from '../store/windows';
import { AgentChatThread } from '../talk/AgentChatThread';
import { AgentComposer } from '../talk/AgentComposer';
import { useLetGo } from '../talk/useLetGo';
import { useWindowTab } from '../windows/useWindowTab';
import { ActivityTimeline } from './ActivityTimeline';
import './AgentPane.css';
import { AgentProfile } from './AgentProfile';
import { AgentStatusCard } from './AgentStatusCard';
import { AgentWork } from './AgentWork';
import { agentWork, chatThreadOf, runEventsOf, runUsage, spentToday } from './agentFacts';
import { runStepsFromEvents } from './runSteps';

interface AgentPaneProps {
  windowKey: string;
  isOnTop: boolean;
  agent: StaffAgent;
  office: OfficeState;
  roster: readonly StaffAgent[];
  company: HqCompany;
  tabRequest?: TabRequest;
}

/**
 * Used at run time too: a wanted tab that is not in this list falls back to the chat. "terminal"
 * is left out on purpose of the type, because it is translated before the lookup.
 */
const TABS = ['chat', 'activity', 'work', 'profile'] as const;
type AgentTab = (typeof TABS)[number];

/** The window of one agent: what they do now, and all that the user can talk about or change with them. */
export function AgentPane(props: AgentPaneProps) {
  const { windowKey, isOnTop, agent, office, roster, company, tabRequest } = props;
  const { tab, chooseTab, isTerminal, setTerminal } = useAgentTab(windowKey, tabRequest);
  const backendError = useHqField((hq) => hq.backendError);
  const runLog = useHqField((hq) => hq.runLogs[agent.id]);

  const { id } = agent;
  // Can be undefined for an agent who was hired a moment ago, hence the optional access below.
  const view = office.agents[id];
  const { seen, messages, tickets } = office;
  // The memo also keeps the array's identity, so the steps below are not worked out again when
  // something unrelated in the office changes.
  const runEvents = useMemo(() => runEventsOf(seen, id, view?.runId), [seen, id, view?.runId]);
  const steps = useMemo(() => runStepsFromEvents(runEvents), [runEvents]);
  const thread = useMemo(() => chatThreadOf(messages, id, roster), [messages, id, roster]);
  const work = useMemo(() => agentWork(tickets, id), [tickets, id]);
  // Needs both a run and an active phase, so a run id that remains after the work has ended does
  // not count as running.
  const isRunning = Boolean(view?.runId) && isActivePhase(view?.phase);
  const isTalking = view?.talking !== undefined;
  // The second argument says whether the user can see the answer now. All three conditions matter:
  // an open talk behind another window or on another tab has not been seen.
  useLetGo(id, isTalking && isOnTop && tab === 'chat');
  // Follows isTerminal and the agent, not the tab. The log is asked for when the terminal view is
  // switched on and again when the pane changes to another agent.
  useEffect(() => {
    if (isTerminal) void hqActions.loadTerminal(id);
  }, [isTerminal, id]);

  // Adds up the usage of this run alone and appears just in the tooltip of a running agent. Two
  // reports of $0.25 and $0.50 read as $0.75, while the figure under Today covers the day.
  const turn = runUsage(runEvents);
  return (
    <div className="agent-pane">
      <AgentStatusCard {...{ agent, view, runEvents, office, company, roster, backendError }} />
      <dl className="agent-figures">
        <div>
          <dt>Done</dt>
          <dd>{work.finished.length}</dd>
        </div>
        <div title="Built and accepted without coming back from review or QA">
          <dt>First pass</dt>
          <dd>{work.firstPass === undefined ? '—' : `${work.firstPass}%`}</dd>
        </div>
        <div
          title={
            isRunning
              ? `This turn: $${turn.costUsd.toFixed(2)} · ${formatTokens(turn.tokens)} tokens`
              : undefined
          }
        >
          <dt>Today</dt>
          <dd>${spentToday(office, id, hqActions.todayStart()).toFixed(2)}</dd>
        </div>
      </dl>
      <PaneTabs
        label={agent.name}
        selected={tab}
        onChange={chooseTab}
        tabs={[
          { id: 'chat', label: 'Chat', count: thread.length },
          { id: 'activity', label: 'Activity', count: steps.length },
          { id: 'work', label: 'Work', count: work.open.length },
          { id: 'profile', label: 'Profile' },
        ]}
      />
      {tab === 'chat' && <AgentChatThread {...{ agent, thread, isTalking, roster }} />}
      {tab === 'activity' && (
        <div className="agent-activity">
          <Segmented
            label="How to show the turn"
            options={[
              { value: 'steps', label: 'Steps' },
              { value: 'terminal', label: 'Terminal' },
            ]}
            value={isTerminal ? 'terminal' : 'steps'}
            onChange={(value) => setTerminal(value === 'terminal')}
          />
          {isTerminal ? (
            <RunTerminal log={runLog} live={isRunning} name={agent.name} />
          ) : (
            <div className="agent-pane-scroll">
              <ActivityTimeline
                steps={steps}
                reason={isRunning ? view?.reason : undefined}
                startedAt={runEvents[0]?.ts ?? 0}
              />
            </div>
          )}
        </div>
      )}
      {tab === 'work' && (
        <div className="agent-pane-scroll agent-work">
          <AgentWork agent={agent} {...work} grants={company.grants} />
        </div>
      )}
      {tab === 'profile' ? (
        <div className="agent-pane-scroll">
          <AgentProfile key={id} {...{ agent, view, office, roster, company }} />
        </div>
      ) : (
        <AgentComposer
          {...{ agent, roster, company, isOnTop, tab, isTalking }}
          onSent={() => chooseTab('chat')}
        />
      )}
    </div>
  );
}

/** "terminal" is a way to show the activity, which other screens ask for by that name. */
function useAgentTab(windowKey: string, request: TabRequest | undefined) {
  // The raw wish, which may be "terminal" or a name that this window does not know.
  const [wanted, chooseTab] = useWindowTab(windowKey, 'chat', request);
  // The number tells one request for the terminal from the next. Without a request it is 0, which
  // still counts as asked, so the checks compare with undefined and not by truth.
  const asked = wanted === 'terminal' ? (request?.n ?? 0) : undefined;
  const [served, setServed] = useState(asked);
  const [isTerminal, setTerminal] = useState(asked !== undefined);
  // Setting state during render makes React render again at once, and recording the served number
  // ends the loop. Say request 1 opened the terminal and the user switched to Steps: asked and
  // served are both 1, so the choice stands. A request with number 2 differs from the served 1 and
  // switches the terminal on again.
  if (asked !== served) {
    setServed(asked);
    if (asked !== undefined) setTerminal(true);
  }
  const tab: AgentTab =
    wanted === 'terminal' ? 'activity' : (TABS.find((known) => known === wanted) ?? 'chat');
  // The narrowed chooseTab keeps this window from choosing "terminal" itself; it uses setTerminal
  // for that.
  return { tab, chooseTab: (next: AgentTab) => chooseTab(next), isTerminal, setTerminal };
}
