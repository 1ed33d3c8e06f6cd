import type { ArgumentKinds } from './argumentKinds';

/** The keys that the user enters in the settings. The account's own tokens are not included. */
export interface UserSecrets {
  readonly geminiApiKey?: string;
  readonly jiraSite?: string;
  readonly jiraEmail?: string;
  readonly jiraApiToken?: string;
}

export interface SecretsRequests {
  'secrets:load': () => UserSecrets;
  /** Changes the given fields. An empty text removes a key. */
  'secrets:save': (secrets: UserSecrets) => boolean;
}

export const secretsArguments: ArgumentKinds<SecretsRequests> = {
  'secrets:load': [],
  'secrets:save': ['record'],
};
