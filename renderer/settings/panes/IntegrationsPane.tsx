/*
 * Describes the Jira account as three fields and leaves the rest to SecretFields. It holds no
 * state and has no handlers.
 */
import { SecretFields } from '../SecretFields';
import { SettingsGroup, SettingsRow } from '../SettingsRow';

/**
 * SecretFields gets just a name, label, type and placeholder for each field, so the name is all
 * that ties an entry to its value; renaming one here alone breaks that tie. Only the token has the
 * type password, and the site and the email stay readable.
 */
export const IntegrationsPane = () => (
  <SettingsGroup title="Issue trackers">
    <SettingsRow
      tall
      title="Jira (API token)"
      help="The assistant reads what is assigned to you, folds it into plan_today, and can comment on an issue or move it when you approve. Your own account: the site, the email you sign in with, and an API token from id.atlassian.com › Security › API tokens."
    >
      <SecretFields
        fields={[
          {
            ...{ name: 'jiraSite', label: 'Jira site', type: 'url' },
            placeholder: 'https://your-team.atlassian.net',
          },
          {
            ...{ name: 'jiraEmail', label: 'Jira account email', type: 'email' },
            placeholder: 'you@example.com',
          },
          {
            ...{ name: 'jiraApiToken', label: 'Jira API token', type: 'password' },
            placeholder: 'API token',
          },
        ]}
      />
    </SettingsRow>
  </SettingsGroup>
);
