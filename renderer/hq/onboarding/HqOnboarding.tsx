/*
 * Shows the form that names the company and hires its first agent, the assistant. The text fields,
 * the look and the model chain live in the component's state until hire sends them to hqActions.
 * Name and model are both required: the same two conditions block the tabs, the button and hire
 * itself.
 */
import {
  type AgentAppearance,
  type AgentModelRef,
  ASSISTANT_INSTRUCTIONS,
  type HqCompany,
  type StaffAgent,
} from '@brenvik/shared-types';
import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { TextField } from '../../app/controls/TextField';
import { useChatModels } from '../../app/useChatModels';
import { LookStudio } from '../people/LookStudio';
import { ModelChainEditor } from '../people/ModelChainEditor';
import { type ModelChain, pickDefaultModel } from '../people/modelChain';
import { hqActions } from '../store/hqActions';
import { DEFAULT_COMPANY } from '../store/hqState';
import './HqOnboarding.css';

/**
 * Used for the default model, for the editor and in the agent's own record, so that the three
 * can't disagree about what a model must offer.
 */
const ASSISTANT_REQUIRES = { tools: true };
const FIRST_LOOK: AgentAppearance = { character: 'female-f', accessory: 'headphones' };

/**
 * Only name, look and models come from the form; the rest is the same for each assistant. Without
 * fallbacks the key is left out altogether instead of holding an empty list.
 */
const assistantWith = (
  name: string,
  appearance: AgentAppearance,
  model: AgentModelRef,
  fallbacks: ModelChain,
): StaffAgent => ({
  id: 'assistant',
  name,
  role: 'Assistant',
  position: 'assistant',
  department: '',
  description:
    'Looks after every project, the work in it and the team; tells you when an area needs more people.',
  hue: 168,
  appearance,
  model,
  ...(fallbacks.length > 0 && { fallbacks }),
  prompt: ASSISTANT_INSTRUCTIONS,
  tools: ['Read', 'Glob', 'Grep'],
  mode: 'plan',
  memory: 'project',
  requires: ASSISTANT_REQUIRES,
  budget: { perRunUsd: 0.5 },
  triggers: [{ kind: 'manual' }],
});

/** A new company begins with its name and its assistant. The screen shows the office as soon as there is one. */
export function HqOnboarding({ company }: { company: HqCompany }) {
  const { models, isLoading } = useChatModels();
  // A company that still has the default name starts with an empty field, where that name shows as
  // the placeholder.
  const [companyName, setCompanyName] = useState(
    company.name === DEFAULT_COMPANY.name ? '' : company.name,
  );
  const [assistantName, setAssistantName] = useState('Mia');
  const [chain, setChain] = useState<ModelChain>([]);
  const [look, setLook] = useState(FIRST_LOOK);
  const [isHiring, setHiring] = useState(false);

  // Waits for the whole list, so that the default isn't picked while models are still loading.
  const usual = isLoading ? undefined : pickDefaultModel(models, ASSISTANT_REQUIRES);
  // Setting state while rendering makes React render again at once, and the check for an empty
  // chain keeps that from looping. It also means that a chain emptied in the editor is filled with
  // the default again.
  if (chain.length === 0 && usual) setChain([usual]);
  // A name of blanks alone becomes empty and counts as missing.
  const name = assistantName.trim();
  // The first model of the chain is the main one, and the order of the rest is kept as fallbacks.
  const [main, ...fallbacks] = chain;

  async function hire() {
    if (!main || !name) return;
    const wanted = companyName.trim();
    // A blank field keeps the present name, and an unchanged one causes no call.
    if (wanted && wanted !== company.name) hqActions.renameCompany(wanted);
    // Set before the wait, so that the button shows as busy until the agent has been added.
    setHiring(true);
    await hqActions.addAgent(assistantWith(name, look, main, fallbacks), false);
    setHiring(false);
  }
  return (
    <div className="hq-onboarding">
      <header>
        <h1>Start your company with an assistant</h1>
        <p className="soft">
          Your assistant looks after every project, the work in it and the people doing it — and
          tells you when a team needs more hands. Projects and teams come after; for now the company
          is a lounge with your assistant's desk in it.
        </p>
      </header>
      <div className="card">
        <LookStudio
          steps
          value={look}
          onChange={setLook}
          tabs={[
            {
              id: 'details',
              label: 'Details',
              blocker: name ? undefined : 'Give your assistant a name.',
              content: (
                <>
                  <TextField
                    label="Company name"
                    placeholder={DEFAULT_COMPANY.name}
                    value={companyName}
                    onChange={setCompanyName}
                  />
                  <TextField
                    label="Assistant's name"
                    value={assistantName}
                    onChange={setAssistantName}
                  />
                </>
              ),
            },
            {
              id: 'model',
              label: 'Model',
              blocker: main ? undefined : 'Pick a model.',
              content: (
                <ModelChainEditor value={chain} onChange={setChain} requires={ASSISTANT_REQUIRES} />
              ),
            },
          ]}
          footer={
            <Button
              kind="primary"
              busy={isHiring && 'Hiring…'}
              unavailable={!name ? 'Give your assistant a name.' : !main && 'Pick a model.'}
              onClick={hire}
            >
              {name ? `Hire ${name}` : 'Hire the assistant'}
            </Button>
          }
        />
      </div>
    </div>
  );
}
