import type { AssistantAction, Fields, Settings } from '@brenvik/shared-types';
import type { HostTool } from '../agents/hostTool';

/** What a call would change, in words for the user. */
export interface Proposal {
  /** "Comment on SHOP-12" */
  readonly summary: string;
  /** The whole text that is sent, run or changed. */
  readonly task: string;
  readonly warning?: string;
  readonly cwd?: string;
  /** Must still be so when the user has said yes: "claude" runs in the terminal, and the text is for it. */
  readonly during?: string;
  /** A window carries this out, in place of the tool. */
  readonly action?: Partial<AssistantAction>;
  /** The call changes this setting. The user can take it back for five minutes. */
  readonly setting?: keyof Settings;
}

/** A tool of the assistant, for the written and the spoken conversation. */
export interface AssistantTool extends HostTool {
  /**
   * Tools that change something have this. The call then waits for the user's yes, unless the settings let the assistant
   * act without asking. What it throws is told to the model, and nothing is proposed. Undefined: this call only looks.
   */
  readonly proposes?: (input: Fields) => Proposal | undefined | Promise<Proposal | undefined>;
}
