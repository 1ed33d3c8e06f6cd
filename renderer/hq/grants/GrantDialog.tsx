/*
 * Adds a project or room to the company, or edits one that it has. The stored grant supplies the
 * base values, the unsaved edits and moves are laid over it on each render, and the tabs receive
 * the result and report changes back. Saving turns the merged form into a record, stores it with
 * its team and, for something new, may then ask for staff. Hiring from the team tab and removing
 * act on the company directly, without waiting for Save.
 */
import {
  autonomyOf,
  type HqCompany,
  type ProjectGrant,
  roomKind,
  type StaffAgent,
} from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Segmented } from '../../app/controls/Segmented';
import { askToConfirm } from '../../app/dialogs/askToConfirm';
import { isMac } from '../../app/shortcuts';
import { HqDialog } from '../controls/HqDialog';
import { hqActions } from '../store/hqActions';
import { getHqState } from '../store/hqState';
import { DutiesEditor } from './DutiesEditor';
import './GrantDialog.css';
import { GrantRules } from './GrantRules';
import { GrantTeam } from './GrantTeam';
import {
  formOf,
  type GrantForm,
  type GrantKind,
  grantOf,
  inRoleOrder,
  startBranchesOf,
} from './grantForm';
import { KindChoice } from './KindChoice';
import { type FolderProject, ProjectChoice } from './ProjectChoice';
import { ROOM_PRESETS, type RoomPreset } from './presets';
import { RoomFields } from './RoomFields';
import { useDefaultBranch } from './useBranches';
import { useDescription } from './useDescription';

interface GrantDialogProps {
  company: HqCompany;
  roster: readonly StaffAgent[];
  /** Open in this window. */
  projects: readonly FolderProject[];
  /** Missing: the dialog adds a new project or room. */
  projectId?: string;
  /** "budget" opens the rules, at the daily limit. */
  focus?: string;
}

/**
 * Duties are offered for code projects only. The tabs themselves appear only once a grant is
 * stored.
 */
type Tab = 'team' | 'duties' | 'rules';

const close = () => hqActions.closeGrant();

/** Gives the company a project or a room, and sets who works there and by which rules. */
export function GrantDialog({ company, roster, projects, projectId, focus }: GrantDialogProps) {
  // Looked up on each render, so it becomes undefined as soon as the company no longer has the
  // project.
  const grant = company.grants.find((other) => other.projectId === projectId);
  // Kept from the first render, because a missing grant alone cannot tell a dialog that adds from
  // one whose project was just removed.
  const [isNew] = useState(!grant);
  const isGone = !isNew && !grant;
  useEffect(() => {
    // Another window has removed it.
    if (isGone) close();
  }, [isGone]);

  const [newKind, setNewKind] = useState<GrantKind>('code');
  // A stored grant decides its own kind; the choice of the user counts only while adding.
  const kind = grant ? roomKind(grant) : newKind;
  const isRoom = kind === 'space';
  // While adding there is no tab bar, so the dialog must start on the rules to show any settings.
  const [tab, setTab] = useState<Tab>(isNew || focus === 'budget' ? 'rules' : 'team');
  const [project, setProject] = useState<FolderProject>();
  // The last text taken from a README, kept so that choose() can tell it from the user's own
  // words.
  const [suggested, setSuggested] = useState('');
  const [isStaffing, setStaffing] = useState(true);

  // Only what the user changes is kept here. All else follows the company, which may change it meanwhile.
  const [edits, setEdits] = useState<Readonly<Record<GrantKind, Partial<GrantForm>>>>({
    code: {},
    space: {},
  });
  // By agent id: true joins, false leaves. An id that is absent follows the stored team.
  const [moves, setMoves] = useState<Readonly<Record<string, boolean>>>({});
  // Edits are kept per kind, so going from project to room and back while adding loses neither. An
  // edit set to undefined still covers the base value; choose() relies on this to clear the start
  // branch.
  const form = { ...formOf(grant), ...edits[kind] };
  // The kind is passed in because the handler of KindChoice still sees the old one until the next
  // render. Updating from the latest state lets several changes in one event add up.
  const changeAs = (changed: GrantKind, facts: Partial<GrantForm>) =>
    setEdits((now) => ({ ...now, [changed]: { ...now[changed], ...facts } }));
  const change = (facts: Partial<GrantForm>) => changeAs(kind, facts);

  const staff = roster.filter(({ position }) => position !== 'assistant');
  // The user's move wins over the stored team. With Kai stored and moves of { kai: false, taro:
  // true }, Kai is out and Taro is in, and someone bound meanwhile shows up through the grant. It
  // has to be ?? here, since || would skip a false and keep Kai.
  const isMember = ({ id }: StaffAgent) => moves[id] ?? grant?.team.includes(id) ?? false;
  const team = inRoleOrder(staff.filter(isMember));
  const preset = presetOf(form.name);
  // Cursor counts on every platform, OpenAI only outside macOS. If anyone is listed, the rules
  // show an extra switch and the saved record is told of it.
  const limited = team.filter(
    ({ model: { provider } }) => provider === 'cursor' || (provider === 'openai' && !isMac()),
  );

  // A project stored without a path uses its id as the folder, in line with findProblem, which
  // compares ids with paths.
  const folder = isRoom ? undefined : grant ? (grant.path ?? grant.projectId) : project?.path;
  const defaultBranch = useDefaultBranch(folder);
  // An edit wins even when it is an empty text; only undefined falls through to the stored or
  // default branch. The field and the saved record both use this value.
  const startBranches = form.startBranches ?? startBranchesOf(grant, defaultBranch);
  const description = useDescription({
    path: folder,
    isAutomatic: isNew && !isRoom,
    purpose: form.purpose,
    onDescribed: (purpose) => {
      setSuggested(purpose);
      change({ purpose });
    },
  });
  /** What was suggested or chosen for the last project says nothing about the next one. */
  function choose(next: FolderProject) {
    // Selecting the same project again must not throw away its purpose or branch.
    if (next.path === project?.path) return;
    setProject(next);
    // If "Grows beans." was suggested and still stands, it is emptied; any other text is the
    // user's and stays. The cleared branch lets the default of the new project take over.
    const purpose = form.purpose === suggested ? '' : form.purpose;
    change({ purpose, startBranches: undefined });
  }

  // Gives the first reason not to save. The button shows it, and save() tests it again. A stored
  // project has nothing to check, but a stored room can still lose its name.
  function findProblem(): string | undefined {
    if (isRoom) return form.name.trim() ? undefined : 'Give the room a name.';
    if (!isNew) return undefined;
    if (!project) return 'Choose a project.';
    const isTaken = company.grants.some((other) => other.projectId === project.path);
    return isTaken ? `${project.name} belongs to the company already.` : undefined;
  }
  const problem = findProblem();
  const staffsItself = autonomyOf(company).staffNewProjects === 'allow';

  // Staff can be requested only for a project the company already has, so the save comes first and
  // a failed one ends here. No request follows either for a stored grant, with hiring switched
  // off, when the company staffs by itself, or when a team was picked.
  async function save() {
    if (problem) return;
    const record = grantOf(form, {
      ...{ kind, grant, project, startBranches },
      team: staff.filter(isMember).map(({ id }) => id),
      hasPartialSandbox: limited.length > 0,
      now: Date.now(),
    });
    const isSaved = await hqActions.saveGrant(record, record.team);
    if (!isSaved || !isNew || !isStaffing || staffsItself || team.length > 0) return;
    // Without a preset, the assistant finds out whom the room needs.
    void hqActions.staffNow(record.projectId, isRoom ? peopleOf(preset) : []);
  }

  return (
    <HqDialog
      title={grant?.name ?? (isRoom ? 'Add a room' : 'Add a project')}
      name={isNew ? 'Grant a project' : 'Team & settings'}
      onClose={close}
      className="grant-dialog"
      head={
        grant && (
          <Segmented<Tab>
            label="Settings of the project"
            tabs
            options={[
              { value: 'team', label: `Team · ${team.length}` },
              ...(isRoom
                ? []
                : [
                    {
                      value: 'duties' as const,
                      label: `Duties · ${form.duties.filter(({ on }) => on).length}`,
                    },
                  ]),
              { value: 'rules', label: 'Rules' },
            ]}
            value={tab}
            onChange={setTab}
          />
        )
      }
      actions={
        <>
          {grant && (
            <span className="start grant-other-actions">
              <Button kind="danger" onClick={() => remove(grant)}>
                {isRoom ? 'Remove room' : 'Remove project'}
              </Button>
              {isRoom && grant.path && bridge.shell?.revealItem && (
                <Button onClick={() => void bridge.shell.revealItem(grant.path ?? '')}>
                  Show folder
                </Button>
              )}
            </span>
          )}
          <Button onClick={close}>Cancel</Button>
          <Button kind="primary" unavailable={problem} onClick={save}>
            {grant ? 'Save' : isRoom ? 'Add room' : 'Add project'}
          </Button>
        </>
      }
    >
      {isNew && (
        <KindChoice
          value={kind}
          onChange={(next) => {
            setNewKind(next);
            // The scope restarts with the kind: run for a project, and for a room that of its
            // preset or else propose. The name is read from the edits of the room because form
            // still belongs to the kind being left.
            const scope = presetOf(edits.space.name)?.scope ?? 'propose';
            changeAs(next, { scope: next === 'code' ? 'run' : scope });
          }}
        />
      )}
      {isRoom && <RoomFields form={form} isNew={isNew} preset={preset} onChange={change} />}
      {isNew && !isRoom && (
        <ProjectChoice
          open={projects}
          taken={company.grants}
          selected={project}
          onSelect={choose}
        />
      )}
      {tab === 'team' && grant && (
        <GrantTeam
          {...{ team, staff, preset, grant, grants: company.grants }}
          onMove={(agentId, isIn) => setMoves((now) => ({ ...now, [agentId]: isIn }))}
          onHire={async () => {
            // Awaited, so the dialog stays open until the hiring is through.
            await hqActions.staffNow(grant.projectId, isRoom ? peopleOf(preset) : []);
            // The user may have opened the dialog of another project meanwhile.
            if (getHqState().grantDialog?.projectId === grant.projectId) close();
          }}
        />
      )}
      {tab === 'duties' && (
        <DutiesEditor
          duties={form.duties}
          onChange={(duties) => change({ duties })}
          members={team}
          hasTests
        />
      )}
      {tab === 'rules' && (
        <GrantRules
          {...{ form, kind, isNew, folder, team, limited, preset, description }}
          {...{ startBranches, defaultBranch, isStaffing, staffsItself }}
          onChange={change}
          onStaffing={setStaffing}
          projectId={grant?.projectId}
          storedLimit={grant?.budgetUsdPerDay}
          focusLimit={focus === 'budget'}
        />
      )}
    </HqDialog>
  );
}

/** A room that is named like a preset is one, whoever typed the name. */
const presetOf = (room: string | undefined) => ROOM_PRESETS.find(({ name }) => name === room);

/**
 * Keeps only role and skill, and leaves the skill out where there is none, as in [{ role:
 * 'specialist', skill: 'translation' }, { role: 'editor' }]. Without a preset the list is empty.
 */
const peopleOf = (preset: RoomPreset | undefined) =>
  (preset?.team ?? []).map(({ role, skill }) => ({ role, ...(skill && { skill }) }));

async function remove(grant: ProjectGrant): Promise<void> {
  const isRoom = roomKind(grant) === 'space';
  // The question names what survives, which differs by kind.
  const kept = isRoom
    ? "the files it made stay in Brenvik's rooms folder"
    : "the project's files are not touched";
  const isSure = await askToConfirm({
    title: `Remove ${grant.name} from the company?`,
    message: `Its room, board and team go; ${kept}.`,
    action: isRoom ? 'Remove room' : 'Remove project',
  });
  if (!isSure) return;
  // Reached only after a yes. Closing right away does not wait for the company to change.
  hqActions.revokeGrant(grant.projectId);
  close();
}
