/*
 * Holds the form of a new hire and leads through its steps up to saving the agent. The steps write
 * back to this one form; where it has no models or skills of its own, defaults are worked out at
 * each render from the role, the rights and the connected models. The same problems block the
 * steps, the Hire button and the save itself. A failed save leaves the form as it is for another
 * try.
 */
import { hireRights } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Notice } from '../../app/controls/Notice';
import { useChatModels } from '../../app/useChatModels';
import { HqDialog } from '../controls/HqDialog';
import { modelFitsAgent } from '../status/agentStatus';
import { hqActions } from '../store/hqActions';
import { getHqState } from '../store/hqState';
import { useHqField } from '../store/useHq';
import { HireDetails } from './HireDetails';
import { HireInstructions } from './HireInstructions';
import { HireRoles } from './HireRoles';
import {
  agentOfHire,
  defaultSkillsOf,
  detailsProblem,
  type HireForm,
  newHireForm,
  withProjectStacks,
  withRole,
} from './hireForm';
import { LookStudio } from './LookStudio';
import { ModelChainEditor } from './ModelChainEditor';
import { isSameModel, type ModelChain, pickDefaultModel } from './modelChain';
import { SkillsPicker } from './SkillsPicker';

const close = () => hqActions.openWizard(false);

/**
 * Reads the store once, for the first value of the form: selecting another project later does not
 * move the new hire.
 */
function startForm(): HireForm {
  const { roster, company, selectedProject } = getHqState();
  const names = roster.map(({ name }) => name);
  // A selected project without a grant is not found here, so the hire starts without a home, in
  // the lounge.
  const home = company.grants.find(({ projectId }) => projectId === selectedProject);
  return newHireForm(names, home?.projectId);
}

export function HireDialog() {
  const grants = useHqField((hq) => hq.company.grants);
  const roster = useHqField((hq) => hq.roster);
  const { models } = useChatModels();
  const [form, setForm] = useState(startForm);
  const [isHiring, setHiring] = useState(false);
  const [error, setError] = useState('');
  // Builds on the latest form rather than that of the render, so an edit does not overwrite stacks
  // that arrived in the meantime.
  const change = (facts: Partial<HireForm>) => setForm((now) => ({ ...now, ...facts }));

  const { home } = form;
  // Looks up what the chosen project is built with whenever home changes. Answers can come late
  // and out of order: after a quick change from project A to B, the cleanup has ended the visit to
  // A, so its stacks cannot replace those of B.
  useEffect(() => {
    // Serves only as a flag. The signal is not handed to the call, which runs to its end.
    const visit = new AbortController();
    const show = (stacks: readonly string[]) => {
      if (!visit.signal.aborted) setForm((now) => withProjectStacks(now, stacks));
    };
    // The lounge has no stacks, so the empty list takes the place of those of the project just
    // left.
    if (!home) show([]);
    else
      bridge.hq?.detectStacks?.(home).then(
        (found) => found?.stacks && show(found.stacks),
        () => {
          // The first stack is chosen instead.
        },
      );
    return () => visit.abort();
  }, [home]);

  const takenNames = roster.map(({ name }) => name);
  // The rights depend on mode and shell, so a change on the Instructions step can make a model
  // picked earlier unfit and block the Models step again.
  const { requires } = hireRights(form.role.position, form.mode, form.shell);
  const suggested = pickDefaultModel(models, requires, form.role.tier);
  // Until the user edits the list, the suggestion follows the role and the models that connect
  // later. A list the user has emptied is kept as []: it leaves no main model and leads to 'Pick a
  // model.' instead of bringing the suggestion back.
  const chain: ModelChain = form.models ?? (suggested ? [suggested] : []);
  const [main, ...fallbacks] = chain;
  // Fallbacks must fit as well, and a model that is not connected counts as unfit. An empty chain
  // passes this test, which is why the problems below ask for a main model first.
  const isFitting = chain.every((entry) => {
    const connected = models.find((model) => isSameModel(entry, model));
    return connected && modelFitsAgent(requires, connected).ok;
  });
  const problems = {
    details: detailsProblem(form, takenNames),
    models: main
      ? isFitting
        ? undefined
        : 'A model in the list cannot do this job.'
      : 'Pick a model.',
  };
  const skills = defaultSkillsOf(form);

  async function buildHiredAgent() {
    // Repeats the conditions of the button, and isHiring stops a second save while the first is
    // under way. Past this line main is known to exist, as the non-empty list below needs.
    if (!main || problems.details || problems.models || isHiring) return;
    setHiring(true);
    setError('');
    const agent = agentOfHire(form, [main, ...fallbacks], Date.now());
    // On success the busy state stays on, so no second press can hire the same person again while
    // the dialog goes away.
    if (await hqActions.addAgent(agent, false)) return;
    // The screen behind the dialog shows it, too, but not for long.
    setError(getHqState().liveError ?? 'Could not hire them');
    setHiring(false);
  }

  return (
    <HqDialog title="Hire someone" onClose={close} className="studio-dialog hire-dialog">
      {error && <Notice tone="danger">{error}</Notice>}
      <LookStudio
        steps
        value={form.look}
        onChange={(look) => change({ look })}
        onCancel={close}
        tabs={[
          {
            id: 'role',
            label: 'Role',
            content: (
              <HireRoles chosen={form.role} onChoose={(role) => setForm(withRole(form, role))} />
            ),
          },
          {
            id: 'details',
            label: 'Details',
            blocker: problems.details,
            content: <HireDetails {...{ form, onChange: setForm, takenNames, grants }} />,
          },
          {
            id: 'models',
            label: 'Models',
            blocker: problems.models,
            content: (
              <ModelChainEditor
                value={chain}
                onChange={(next) => change({ models: next })}
                requires={requires}
              />
            ),
          },
          {
            id: 'skills',
            label: 'Skills',
            content: (
              <SkillsPicker
                value={form.skills ?? skills}
                onChange={(next) => change({ skills: next })}
                defaults={skills}
              />
            ),
          },
          {
            id: 'instructions',
            label: 'Instructions',
            content: <HireInstructions form={form} onChange={setForm} />,
          },
        ]}
        footer={
          <Button
            kind="primary"
            busy={isHiring && 'Hiring…'}
            unavailable={problems.details ?? problems.models}
            onClick={buildHiredAgent}
          >
            Hire {form.name.trim()}
          </Button>
        }
      />
    </HqDialog>
  );
}
