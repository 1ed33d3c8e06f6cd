import { type AppEvents, type AppRequests, appArguments } from './app';
import { type ArgumentKind, misfit } from './argumentKinds';
import { type AuthEvents, type AuthRequests, authArguments } from './auth';
import { type ChatEvents, type ChatRequests, type ChatSyncMessages, chatArguments } from './chat';
import { type ClientsEvents, type ClientsRequests, clientsArguments } from './clients';
import { type ClipboardRequests, clipboardArguments } from './clipboard';
import { type DaemonRequests, daemonArguments } from './daemon';
import { type DialogRequests, dialogArguments } from './dialog';
import { type FsRequests, fsArguments } from './fs';
import { type MenuEvents, type MenuMessages, type MenuRequests, menuArguments } from './menu';
import { type PlaceEvents, type PlaceRequests, placeArguments } from './place';
import { type ProjectCacheRequests, projectCacheArguments } from './projectCache';
import {
  type ProjectRunnerEvents,
  type ProjectRunnerRequests,
  projectRunnerArguments,
} from './projectRunner';
import { type ProjectsRequests, projectsArguments } from './projects';
import { type RemoteEvents, type RemoteRequests, remoteArguments } from './remote';
import { type SearchRequests, searchArguments } from './search';
import { type SecretsRequests, secretsArguments } from './secrets';
import { type SettingsEvents, type SettingsRequests, settingsArguments } from './settings';
import { type ShellRequests, shellArguments } from './shell';
import { type StateRequests, type StateSyncMessages, stateArguments } from './state';
import { type TelemetryRequests, telemetryArguments } from './telemetry';
import { type TerminalEvents, type TerminalRequests, terminalArguments } from './terminal';
import { type UpdateEvents, type UpdateRequests, updateArguments } from './update';
import { type WatcherEvents, type WatcherRequests, watcherArguments } from './watcher';
import { type WindowEvents, type WindowRequests, windowArguments } from './window';
import { type WorkspacesRequests, workspacesArguments } from './workspaces';

export * from './app';
export * from './auth';
export * from './chat';
export * from './clients';
export * from './clipboard';
export * from './daemon';
export * from './dialog';
export * from './fs';
export * from './menu';
export * from './place';
export * from './projectCache';
export * from './projectRunner';
export * from './projects';
export * from './remote';
export * from './search';
export * from './secrets';
export * from './settings';
export * from './shell';
export * from './state';
export * from './telemetry';
export * from './terminal';
export * from './update';
export * from './watcher';
export * from './window';
export * from './workspaces';

/** Every request: what is passed, and the one answer. */
export interface Requests
  extends AppRequests,
    AuthRequests,
    ChatRequests,
    ClientsRequests,
    ClipboardRequests,
    DaemonRequests,
    DialogRequests,
    FsRequests,
    MenuRequests,
    PlaceRequests,
    ProjectCacheRequests,
    ProjectRunnerRequests,
    ProjectsRequests,
    RemoteRequests,
    SearchRequests,
    SecretsRequests,
    SettingsRequests,
    ShellRequests,
    StateRequests,
    TelemetryRequests,
    TerminalRequests,
    UpdateRequests,
    WatcherRequests,
    WindowRequests,
    WorkspacesRequests {}
/** One-way messages: nothing comes back. */
export interface Messages extends MenuMessages {}
/** The page waits for these, and sends them only while its window closes. */
export interface SyncMessages extends ChatSyncMessages, StateSyncMessages {}
/** What pages subscribe to, as the list of arguments. */
export interface Events
  extends AppEvents,
    AuthEvents,
    ChatEvents,
    ClientsEvents,
    MenuEvents,
    PlaceEvents,
    ProjectRunnerEvents,
    RemoteEvents,
    SettingsEvents,
    TerminalEvents,
    UpdateEvents,
    WatcherEvents,
    WindowEvents {}

const argumentTable: Readonly<
  Record<keyof (Requests & Messages & SyncMessages), readonly ArgumentKind[]>
> = {
  ...appArguments,
  ...authArguments,
  ...chatArguments,
  ...clientsArguments,
  ...clipboardArguments,
  ...daemonArguments,
  ...dialogArguments,
  ...fsArguments,
  ...menuArguments,
  ...placeArguments,
  ...projectCacheArguments,
  ...projectRunnerArguments,
  ...projectsArguments,
  ...remoteArguments,
  ...searchArguments,
  ...secretsArguments,
  ...settingsArguments,
  ...shellArguments,
  ...stateArguments,
  ...telemetryArguments,
  ...terminalArguments,
  ...updateArguments,
  ...watcherArguments,
  ...windowArguments,
  ...workspacesArguments,
};
const kindsByChannel = new Map<string, readonly ArgumentKind[]>(Object.entries(argumentTable));

/** What is wrong with the arguments of a request or message from outside, as a sentence, or nothing. */
export function checkArguments(channel: string, args: readonly unknown[]): string | undefined {
  const kinds = kindsByChannel.get(channel);
  if (!kinds) return `There is no request "${channel}".`;
  const fault = misfit(kinds, args);
  return fault && `"${channel}" was called wrongly: ${fault}.`;
}
