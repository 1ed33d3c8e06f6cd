/*
 * Lets the user change an agent, with two ways of saving side by side. The model chain, the
 * instructions and the skills are collected in a draft that lies over the saved values, and a bar
 * with Save and Discard shows while the two differ. The other rows and sections take the saved
 * agent directly and are no part of the draft. An assistant gets a shorter profile, without the
 * project row and the folded sections.
 */
import {
  type AgentModelRef,
  defaultInstructionsFor,
  defaultSkills,
  type HqCompany,
  type OfficeAgentView,
  type OfficeState,
  type StaffAgent,
  trackOf,
} from '@brenvik/shared-types';
import { type ReactNode, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { Caret } from '../../app/controls/Icon';
import { counted } from '../../app/format';
import { AgentPortrait } from '../controls/AgentPortrait';
import { figureLook } from '../people/agentLook';
import { InstructionsEditor } from '../people/InstructionsEditor';
import { ModelChainEditor } from '../people/ModelChainEditor';
import type { ModelChain } from '../people/modelChain';
import { SkillsPicker } from '../people/SkillsPicker';
import { useSkillsFor } from '../people/useSkills';
import { hqActions } from '../store/hqActions';
import { POSITION_LABELS, ROLE_CHOICES } from '../store/labels';
import { AgentKnowledge } from './AgentKnowledge';
import { AgentMore } from './AgentMore';
import './AgentProfile.css';
import { GrowthSummary } from './GrowthSummary';
import { ModeRow, WorksOnRow } from './profileRows';

interface AgentProfileProps {
  agent: StaffAgent;
  view: OfficeAgentView | undefined;
  office: OfficeState;
  roster: readonly StaffAgent[];
  company: HqCompany;
}

/** What the user has changed and not saved yet. Everything else on the profile is saved at once. */
interface Pending {
  readonly chain?: ModelChain;
  readonly prompt?: string;
  readonly skills?: readonly string[];
}

/** All that can be changed about an agent. */
export function AgentProfile({ agent, view, office, roster, company }: AgentProfileProps) {
  // Lives as long as the profile is mounted. AgentPane keys the profile by agent and mounts it for
  // its own tab, so changing the agent or the tab drops the draft.
  const [pending, setPending] = useState<Pending>({});
  // The values in the shape that the editors use: the model and its fallbacks become one chain,
  // and an agent without a skills list shows the skills of the role.
  const saved = {
    chain: [agent.model, ...(agent.fallbacks ?? [])],
    prompt: agent.prompt,
    skills: agent.skills ?? defaultSkills(agent),
  };
  // Goes by which keys are present, not by their truth, so a prompt that was emptied to '' still
  // wins over the saved one.
  const { chain, prompt, skills } = { ...saved, ...pending };
  // Compares values instead of asking whether a draft exists, so undoing a change by hand also
  // hides the bar. Skills are compared as sets: a, a, b equals b, a, since both have two different
  // members.
  const isDirty =
    !isSameChain(chain, saved.chain) || prompt !== saved.prompt || !isSameSet(skills, saved.skills);
  // Takes the drafted skills, so the usage follows the picker before anything is saved.
  const usage = useSkillsFor(agent.id, skills);
  const isAssistant = agent.position === 'assistant';
  const change = (next: Pending) => setPending({ ...pending, ...next });

  // The draft is not cleared here. The bar goes away when the updated agent comes back and its
  // saved values equal the draft.
  function save() {
    // Splits the chain again: A, B, C gives model A with fallbacks B and C. An empty chain keeps
    // the present model and stores no fallbacks.
    const [model = agent.model, ...fallbacks] = chain;
    // The old list is taken out first. Left in rest, it would be written back even when the skills
    // match the role and no list is to be stored.
    const { skills: _saved, ...rest } = agent;
    hqActions.updateAgent({
      ...rest,
      model,
      fallbacks,
      prompt,
      // With the skills of the role, the agent also gets those that the role gets later.
      ...(!isSameSet(skills, defaultSkills(agent)) && { skills }),
    });
  }

  return (
    <div className="agent-profile">
      <AboutCard agent={agent} />
      <div className="agent-rows">
        {!isAssistant && <WorksOnRow agent={agent} company={company} visiting={view?.visiting} />}
        <ModeRow agent={agent} />
        <div className="agent-row">
          <span>Model</span>
          <div>
            <ModelChainEditor
              compact
              value={chain}
              onChange={(next) => change({ chain: next })}
              requires={agent.requires}
            />
            {view?.fallback && (
              <p className="label">Running on a backup now — {view.fallback.reason}</p>
            )}
          </div>
        </div>
      </div>
      {!isAssistant && (
        <>
          <Fold title="Instructions" hint={`How ${agent.name} works, added to every turn`}>
            <InstructionsEditor
              value={prompt}
              onChange={(next) => change({ prompt: next })}
              defaultValue={defaultInstructionsFor(agent)}
              agentId={agent.id}
              placeholder={`How ${agent.name} should work: their focus, their bar, what they never do.`}
            />
          </Fold>
          <Fold
            title="Skills"
            hint={
              skills.length > 0
                ? `${counted(skills.length, 'pack')} they read when the work calls for it`
                : 'None'
            }
          >
            <SkillsPicker
              value={skills}
              onChange={(next) => change({ skills: next })}
              defaults={defaultSkills(agent)}
              usage={usage}
            />
          </Fold>
          <section className="agent-knowledge">
            <AgentKnowledge agent={agent} company={company} office={office} />
            <GrowthSummary agent={agent} office={office} roster={roster} />
          </section>
          <Fold title="More" hint="When they wake, budget, export, remove">
            <AgentMore agent={agent} company={company} />
          </Fold>
        </>
      )}
      {isDirty && (
        <div className="agent-save float" role="status">
          <span>Unsaved changes</span>
          <Button small kind="quiet" onClick={() => setPending({})}>
            Discard
          </Button>
          <Button small kind="primary" onClick={save}>
            Save
          </Button>
        </div>
      )}
    </div>
  );
}

/**
 * When other is undefined, the provider comparison is already false and other.model is not read.
 */
const isSameModel = (one: AgentModelRef, other: AgentModelRef | undefined) =>
  one.provider === other?.provider && one.model === other.model;
/**
 * Order counts, because the first entry becomes the model and the rest its fallbacks. A, B and B,
 * A are therefore different chains.
 */
const isSameChain = (one: ModelChain, other: ModelChain) =>
  one.length === other.length && one.every((model, index) => isSameModel(model, other[index]));
/** The order of skills means nothing. */
const isSameSet = (one: readonly string[], other: readonly string[]) =>
  new Set(one).size === new Set(other).size && one.every((id) => other.includes(id));

/**
 * An area that has no entry among the role choices is shown by its raw id.
 */
const areaLabel = (area: string) => ROLE_CHOICES.find(({ id }) => id === area)?.label ?? area;

function AboutCard({ agent }: { agent: StaffAgent }) {
  const { name, role, position, description, focus, specialties = [] } = agent;
  // Without a focus no track is looked up, and the tags come from the specialties instead.
  const track = focus ? trackOf(agent) : undefined;
  // The tags are filtered further down: one that equals the role, whatever the case of its
  // letters, is dropped so the card does not say the same thing twice.
  const tags = track ? [track.title] : specialties.map(areaLabel);
  return (
    <div className="agent-about">
      <button
        type="button"
        className="agent-look"
        title="Change how they look"
        aria-label={`Change how ${name} looks`}
        onClick={() => hqActions.openStudio(agent.id)}
      >
        <AgentPortrait appearance={figureLook(agent)} hue={agent.hue} alt={name} />
        <span aria-hidden="true">Edit</span>
      </button>
      <div>
        <p className={description ? undefined : 'faint'}>{description || 'No description.'}</p>
        <p className="agent-tags">
          <Chip>{POSITION_LABELS[position]}</Chip>
          {tags
            .filter((tag) => tag.toLowerCase() !== role.toLowerCase())
            .map((tag) => (
              <Chip key={tag} className="agent-tag-soft">
                {tag}
              </Chip>
            ))}
        </p>
      </div>
    </div>
  );
}

/**
 * The children are mounted while the fold is open, so closing it resets what they hold themselves,
 * such as the removal question under More. Drafted instructions and skills survive, because
 * AgentProfile holds them.
 */
function Fold({ title, hint, children }: { title: string; hint: string; children: ReactNode }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <section className="agent-fold">
      <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <Caret />
        <b>{title}</b>
        <span className="label cut">{hint}</span>
      </button>
      {isOpen && <div>{children}</div>}
    </section>
  );
}
