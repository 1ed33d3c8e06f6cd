import type {
  Failure,
  ModelInfo,
  ProviderAuthMethod,
  ProviderStatus,
  QuotaInfo,
  Result,
} from '@brenvik/shared-types';
import type { AgentProgramName } from '../agents/program/findProgram';

/** An account or a server whose models agents can work with. */
export interface Provider {
  readonly id: string;
  readonly label: string;
  /** What does its work. A server needs none. */
  readonly program?: AgentProgramName;
  readonly status: () => Promise<ProviderStatus>;
  readonly authMethod: (status: ProviderStatus) => ProviderAuthMethod;
  /** Throws when the provider does not answer, as `quota` does. */
  readonly models: () => Promise<readonly ModelInfo[]>;
  readonly quota: () => Promise<QuotaInfo>;
  /** How long a list of models counts as new, if it takes long to read. */
  readonly freshMs?: number;
  /** Another account is in use from now on. */
  readonly forget?: () => void;
  /** The arguments with which its program signs in. */
  readonly signInArguments?: readonly string[];
  /** Looks whether the user has signed in elsewhere, for a program whose sign-in we cannot start. */
  readonly findSignIn?: () => Promise<Result>;
  /** The program waits for a code that the sign-in page shows. */
  readonly acceptsCode?: boolean;
  /** Asks the provider whether the key is valid, and stores it. */
  readonly connectKey?: (apiKey: string) => Promise<Result>;
  readonly removeKey?: () => Promise<Result>;
  readonly addServer?: (address: string) => Promise<Result>;
  readonly disconnect: () => Promise<Result>;
}

export type ConnectAnswer =
  { readonly success: true } | (Failure & { readonly errorKind?: string });
