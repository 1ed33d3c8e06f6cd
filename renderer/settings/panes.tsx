/*
 * Connects the id of each settings pane with the component that draws it. The props type is taken
 * from the return value of useProviders, so a change there reaches the panes through type checking
 * alone.
 */
import type { ComponentType } from 'react';
import type { SettingsPaneId } from '../app/settingsSections';
import type { useProviders } from '../app/useProviders';
import { AboutPane } from './panes/AboutPane';
import { AccountPane } from './panes/AccountPane';
import { AppearancePane } from './panes/AppearancePane';
import { AssistantPane } from './panes/AssistantPane';
import { GeneralPane } from './panes/GeneralPane';
import { HostsPane } from './panes/HostsPane';
import { IntegrationsPane } from './panes/IntegrationsPane';
import { MemoryPane } from './panes/MemoryPane';
import { NotificationsPane } from './panes/NotificationsPane';
import { PluginsPane } from './panes/PluginsPane';
import { ProvidersPane } from './panes/ProvidersPane';
import { StoragePane } from './panes/StoragePane';
import { UsagePane } from './panes/UsagePane';
import { VoicePane } from './panes/VoicePane';

/** The window reads this once for all panes. */
type PaneProps = ReturnType<typeof useProviders>;

/**
 * The Record type demands a component for each SettingsPaneId, so an id added without a pane fails
 * type checking. All panes can be rendered with the same props; one that declares none, such as
 * AboutPane, still fits the type.
 */
export const PANES: Readonly<Record<SettingsPaneId, ComponentType<PaneProps>>> = {
  general: GeneralPane,
  appearance: AppearancePane,
  notifications: NotificationsPane,
  providers: ProvidersPane,
  usage: UsagePane,
  assistant: AssistantPane,
  voice: VoicePane,
  memory: MemoryPane,
  plugins: PluginsPane,
  integrations: IntegrationsPane,
  account: AccountPane,
  hosts: HostsPane,
  storage: StoragePane,
  about: AboutPane,
};
