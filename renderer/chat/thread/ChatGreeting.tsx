/*
 * Renders the start of an empty chat: a greeting that depends on whether a model is chosen, and a
 * row of prompts to begin with. The two parts are independent. The greeting leads to the provider
 * settings when there is no model, while the prompts only hand the picked text to their parent.
 */
import { Button } from '../../app/controls/Button';
import { Mark } from '../../app/controls/Mark';
import { basename } from '../../app/format';
import { openSettings } from '../../app/windowEvents';
import { STARTER_PROMPTS } from '../composer/composerText';
import type { ChatSetup } from '../composer/useChatSetup';

/** What a chat shows before its first message. */
export function ChatGreeting({ setup, projectPath }: { setup: ChatSetup; projectPath: string }) {
  const { cwd, modelId, models } = setup;
  // While the models still load, a missing model proves nothing yet, so the request to set up a
  // provider waits until loading is over.
  const isMissing = !modelId && !models.isLoading;
  return (
    <div className="chat-greeting">
      <Mark size={40} />
      <h2 className="title">Hello, I'm Brenvik</h2>
      <p className="soft">
        {modelId
          ? `How can I help with ${basename(cwd)}?`
          : isMissing
            ? 'Connect a provider to start'
            : 'Checking providers…'}
      </p>
      {modelId && cwd !== projectPath && <p className="faint">isolated worktree</p>}
      {isMissing && (
        <>
          <p className="soft">
            No provider is connected, so nothing can answer yet. Brenvik can install and sign in to
            one for you.
          </p>
          <Button kind="primary" onClick={() => openSettings('providers')}>
            Set up a provider
          </Button>
        </>
      )}
    </div>
  );
}

/**
 * The title is both the text that is handed on and the key of its button, so titles have to be
 * unique. The subtitle is only shown.
 */
export const StarterPrompts = ({ onPick }: { onPick: (text: string) => void }) => (
  <div className="chat-starters">
    {STARTER_PROMPTS.map(({ title, subtitle }) => (
      <button key={title} type="button" className="card" onClick={() => onPick(title)}>
        <b>{title}</b>
        <small className="faint">{subtitle}</small>
      </button>
    ))}
  </div>
);
