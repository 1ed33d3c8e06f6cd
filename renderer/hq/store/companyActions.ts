/*
 * Holds the actions that change the company, the teams of its projects and its people. Most put
 * the new state into the store with setHq and then send it to the host; hiring asks the host
 * first, and seeding and resetting end in connectHq. Where a person lives is kept twice, as
 * homeProject in the roster and as an entry in a grant's team, so moves go through bindToProject
 * and both sides enter the store in one update. Calls on the bridge are optional: without one they
 * give undefined, which hqCall and resultOf turn into a failure.
 */
import {
  failure,
  type HqCompany,
  messageOf,
  type ProjectGrant,
  type Result,
  type StaffAgent,
} from '@brenvik/shared-types';
import { connectHq } from './connection';
import {
  bindToProject,
  getHqState,
  hqBridge,
  hqCall,
  NEEDS_DESKTOP,
  saveAgent,
  saveAgents,
  setHq,
  storeCompany,
  whileSaving,
} from './hqState';
import { withoutAgents } from './ingest';
import type { PoolSwitch } from './stages';
import { closeWidgets, openWidget } from './windows';
import { runAgent } from './workActions';

type Pool = NonNullable<HqCompany['pool']>;
type Agents = readonly StaffAgent[];

/**
 * Starts from the company in the store at that moment, so changes made in a row build on each
 * other. The fields of change replace the old ones whole, nested objects included.
 */
function changeCompany(change: Partial<HqCompany>): void {
  const company = { ...getHqState().company, ...change };
  setHq({ company });
  void storeCompany(company);
}
/**
 * Merges the pool first, because changeCompany would otherwise replace it whole and setting one
 * switch would drop the others. A company without a pool begins with an empty one.
 */
const changePool = (change: Partial<Pool>) =>
  changeCompany({ pool: { ...getHqState().company.pool, ...change } });

/**
 * Keeps the roster's order and swaps by id. A changed agent who is not in the roster is not added.
 */
const replaced = (roster: Agents, changed: Agents): Agents =>
  roster.map((agent) => changed.find(({ id }) => id === agent.id) ?? agent);
/** The assistant belongs to the whole company and stays where it is. */
const staffOf = (agentIds: readonly string[]) =>
  getHqState().roster.filter(
    ({ id, position }) => agentIds.includes(id) && position !== 'assistant',
  );

/**
 * Copies instead of changing in place, so a caller can work out a second result from the same
 * company, as removeAgents does. Grants that nobody leaves keep their identity.
 */
const withoutMembers = (company: HqCompany, gone: ReadonlySet<string>): HqCompany => ({
  ...company,
  grants: company.grants.map((grant) =>
    grant.team.some((id) => gone.has(id))
      ? { ...grant, team: grant.team.filter((id) => !gone.has(id)) }
      : grant,
  ),
});

async function bindAll(agents: Agents, projectId: string | null): Promise<void> {
  if (agents.length === 0) return;
  // Carried from one person to the next: each move builds on the company the last one left.
  // Starting from the store's company every time would keep only the final move.
  let { company } = getHqState();
  const moved = agents.map((agent) => {
    const bound = bindToProject(company, agent, projectId);
    company = bound.company;
    return bound.agent;
  });
  setHq({ company, roster: replaced(getHqState().roster, moved) });
  await saveAgents(moved, company);
}

/** Who a project is given to: the chosen agents come, those who lived there and are not chosen leave. */
function withTeam(company: HqCompany, grant: ProjectGrant, memberIds: readonly string[]) {
  const moved: StaffAgent[] = [];
  for (const agent of getHqState().roster) {
    const isChosen = memberIds.includes(agent.id);
    const livesHere = agent.homeProject === grant.projectId;
    if (agent.position === 'assistant') continue;
    // Skips whoever needs no change: a chosen agent who lives here and is on the team, or an
    // unchosen one who lives elsewhere. With arda and kai at home here and arda and lena chosen,
    // arda is skipped, lena is bound to the project and kai to none.
    if (isChosen ? livesHere && grant.team.includes(agent.id) : !livesHere) continue;
    const bound = bindToProject(company, agent, isChosen ? grant.projectId : null);
    company = bound.company;
    // An agent who already had this home but was missing from the team changes the company, not
    // their own record, so they need no save.
    if (bound.agent.homeProject !== agent.homeProject) moved.push(bound.agent);
  }
  return { company, moved };
}

/** Changes show at once and are then sent to the host. When it refuses one, its own state comes back. */
export const companyActions = {
  renameCompany: (name: string) => changeCompany({ name }),
  setPoolSetting: (key: PoolSwitch, value: boolean) => changePool({ [key]: value }),
  /** Without a model, the company chooses one. */
  setQuickModel: (quickModel?: Pool['quickModel']) => changePool({ quickModel }),
  // NaN, infinite and negative amounts are stored as 0; fractions are kept.
  setCompanyBudget: (usd: number) =>
    changeCompany({ dailyBudgetUsd: Number.isFinite(usd) && usd > 0 ? usd : 0 }),
  togglePauseAll() {
    const pausedAll = !getHqState().pausedAll;
    setHq({ pausedAll });
    // The flag already shows. The refresh is there so that a refusal brings back the host's own
    // value.
    void whileSaving(() =>
      hqCall(
        hqBridge()?.setPaused?.(pausedAll),
        pausedAll ? 'Could not pause' : 'Could not resume',
        {
          refresh: true,
        },
      ),
    );
  },

  // Resolves to whether the save went through. Without memberIds only the grant itself changes and
  // nobody moves.
  async saveGrant(grant: ProjectGrant, memberIds?: readonly string[]): Promise<boolean> {
    const { company: before, roster } = getHqState();
    const isKnown = before.grants.some(({ projectId }) => projectId === grant.projectId);
    // A known grant is replaced in its place, so the order of projects holds; a new one goes to
    // the end.
    const grants = isKnown
      ? before.grants.map((other) => (other.projectId === grant.projectId ? grant : other))
      : [...before.grants, grant];
    const granted = { ...before, grants };
    // An empty list is not the same as none: it counts as a choice, and everyone who lives here
    // leaves except the assistant.
    const { company, moved } = memberIds
      ? withTeam(granted, grant, memberIds)
      : { company: granted, moved: [] };
    // The dialog closes before the host answers; a refusal reaches the caller as false.
    setHq({
      company,
      roster: replaced(roster, moved),
      grantDialog: null,
      selectedProject: grant.projectId,
    });
    // Called even when nobody moved, because the grant has changed and the company goes along.
    return saveAgents(moved, company);
  },
  revokeGrant(projectId: string) {
    const { company: before, widgets, floor } = getHqState();
    const grants = before.grants.filter((grant) => grant.projectId !== projectId);
    const company = { ...before, grants };
    // One update, so the floor and the project's windows do not outlast the grant they show.
    setHq({
      company,
      selectedProject: null,
      floor: floor === projectId ? null : floor,
      ...closeWidgets(widgets, (entry) => entry.projectId === projectId),
    });
    void storeCompany(company);
  },
  /** Without a project, the agent goes to the lounge. */
  bindAgent(agentId: string, projectId: string | null) {
    // An unknown id gives an empty list, and bindAll then does nothing.
    const agents = getHqState().roster.filter(({ id }) => id === agentId);
    void bindAll(agents, projectId);
  },
  bindAgents(agentIds: readonly string[], projectId: string | null) {
    void bindAll(staffOf(agentIds), projectId);
  },
  setDepartment(agentIds: readonly string[], department: string) {
    const moved = staffOf(agentIds)
      .filter((agent) => agent.department !== department)
      .map((agent) => ({ ...agent, department }));
    // When everyone is in the department already, neither the store nor the host is touched.
    if (moved.length === 0) return;
    setHq({ roster: replaced(getHqState().roster, moved) });
    for (const agent of moved) void saveAgent(agent);
  },

  /** Answers whether the agent was hired. */
  async addAgent(agent: StaffAgent, runNow: boolean, isSaved = false): Promise<boolean> {
    // The host comes first here, so a refused hire leaves the wizard open and nothing to take
    // back. With isSaved the call is skipped.
    const isHired =
      isSaved ||
      (await whileSaving(() => hqCall(hqBridge()?.saveAgent?.(agent), 'Could not hire them')));
    if (!isHired) return false;
    // Read after the wait, since the store may have changed in the meantime.
    const { company, roster } = getHqState();
    // A homeProject without a grant still lets the agent be hired, but no team changes and no run
    // starts.
    const home = company.grants.find(({ projectId }) => projectId === agent.homeProject);
    const bound = home ? bindToProject(company, agent, home.projectId).company : company;
    // An entry with the same id is dropped before the agent is appended, so nobody is listed
    // twice.
    setHq({
      company: bound,
      roster: [...roster.filter(({ id }) => id !== agent.id), agent],
      wizardOpen: false,
      selectedAgent: agent.id,
      ...openWidget(getHqState(), 'agent', { agentId: agent.id }),
    });
    if (home) void storeCompany(bound);
    if (home && runNow) runAgent(agent.id, home.projectId);
    return true;
  },
  /** Takes the complete record with the change in it. */
  updateAgent(agent: StaffAgent) {
    setHq({ roster: replaced(getHqState().roster, [agent]) });
    void saveAgent(agent, 'Could not save the agent');
  },
  async removeAgent(agentId: string): Promise<void> {
    const gone = new Set([agentId]);
    const company = withoutMembers(getHqState().company, gone);
    setHq({ ...withoutAgents(getHqState(), gone), company, selectedAgent: null });
    await whileSaving(async () => {
      // The smaller team is stored only once the host has deleted the agent; otherwise its company
      // would lose someone it still employs.
      if (await letGo(agentId)) await storeCompany(company);
    });
  },
  async removeAgents(agentIds: readonly string[]): Promise<void> {
    const ids = staffOf(agentIds).map(({ id }) => id);
    if (ids.length === 0) return;
    const gone = new Set(ids);
    // Kept from before the removal, because the company to store is worked out from it again once
    // the answers are in.
    const { company } = getHqState();
    setHq({ ...withoutAgents(getHqState(), gone), company: withoutMembers(company, gone) });
    await whileSaving(async () => {
      // Promise.all keeps the order of ids, so each result belongs to the id at its index: kai and
      // arda with false and true leave only arda in deleted.
      const results = await Promise.all(ids.map(letGo));
      const deleted = new Set(ids.filter((_id, index) => results[index]));
      // Whoever could not be removed stays on the team.
      if (deleted.size > 0) await storeCompany(withoutMembers(company, deleted));
    });
  },

  async seedTeam(): Promise<void> {
    const answer = await resultOf(hqBridge()?.seedTeam?.(), 'Could not set up the team.');
    if (answer.success) await connectHq();
    else setHq({ liveError: answer.error });
  },
  // A refusal goes back to the caller and leaves the screen as it was. After a success the
  // selection, floor and windows are cleared before connecting, as they point into the company
  // that was reset.
  async resetCompany(): Promise<Result> {
    const answer = await resultOf(hqBridge()?.reset?.(), NEEDS_DESKTOP);
    if (!answer.success) return answer;
    setHq({
      selectedProject: null,
      floor: null,
      floorTicket: null,
      ...closeWidgets(getHqState().widgets, () => true),
    });
    await connectHq();
    return answer;
  },
};

const letGo = (agentId: string) =>
  hqCall(hqBridge()?.deleteAgent?.(agentId), 'Could not remove them', { refresh: true });

/**
 * Turns every outcome into a Result. No call, or a failure with an empty message, gives the passed
 * text; a rejection gives its own message instead.
 */
async function resultOf(call: Promise<Result> | undefined, text: string): Promise<Result> {
  try {
    const answer: Result | undefined = await call;
    return answer && (answer.success || answer.error) ? answer : failure(text);
  } catch (error) {
    return failure(messageOf(error));
  }
}
