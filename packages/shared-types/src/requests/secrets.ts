import type { ArgumentKinds } from './argumentKinds';

/** The keys that the user enters in the settings; the account's own never come here. */
export interface UserSecrets {
  readonly geminiApiKey?: string;
  readonly jiraSite?: string;
  readonly jiraEmail?: string;
  readonly jiraApiToken?: string;
}

export interface SecretsRequests {
  'secrets:load': () => UserSecrets;
  /** Changes the fields given; an empty text removes one. */
  'secrets:save': (secrets: UserSecrets) => boolean;
}

export const secretsArguments: ArgumentKinds<SecretsRequests> = {
  'secrets:load': [],
  'secrets:save': ['record'],
};
