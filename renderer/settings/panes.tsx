import type { ComponentType } from 'react';
import type { SettingsPaneId } from '../app/settingsSections';
import type { useProviders } from '../app/useProviders';
import { AboutPane } from './panes/AboutPane';
import { AccountPane } from './panes/AccountPane';
import { AppearancePane } from './panes/AppearancePane';
import { AssistantPane } from './panes/AssistantPane';
import { GeneralPane } from './panes/GeneralPane';
import { MemoryPane } from './panes/MemoryPane';
import { NotificationsPane } from './panes/NotificationsPane';
import { PluginsPane } from './panes/PluginsPane';
import { ProvidersPane } from './panes/ProvidersPane';
import { StoragePane } from './panes/StoragePane';
import { UsagePane } from './panes/UsagePane';

/** The window reads this once for all panes. */
type PaneProps = ReturnType<typeof useProviders>;

const notYet = (part: string) => () => <p>{part} not part of this version yet.</p>;

export const PANES: Readonly<Record<SettingsPaneId, ComponentType<PaneProps>>> = {
  general: GeneralPane,
  appearance: AppearancePane,
  notifications: NotificationsPane,
  providers: ProvidersPane,
  usage: UsagePane,
  assistant: AssistantPane,
  voice: notYet('The voice assistant and dictation are'),
  memory: MemoryPane,
  plugins: PluginsPane,
  integrations: notYet('Connections to other services are'),
  account: AccountPane,
  hosts: notYet('Remote access to your computers is'),
  storage: StoragePane,
  about: AboutPane,
};
