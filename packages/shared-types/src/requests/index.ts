/*
 * Joins the request, message and event types of the feature modules into a few large interfaces,
 * and their argument lists into one table that can be read at run time. TypeScript types vanish
 * when the program runs, so the table is what lets a call that arrives as plain JSON be compared
 * with its declaration. The table is built once at load and indexed by channel name, and the three
 * functions at the end only read that index. One describes a wrong call, one gives the length of a
 * declaration, and one puts back the undefined values that JSON cannot carry.
 */
import { type AgentEvents, type AgentRequests, agentArguments } from './agent';
import { type AiRequests, aiArguments } from './ai';
import { type AiFeaturesRequests, aiFeaturesArguments } from './aiFeatures';
import { type AppEvents, type AppRequests, appArguments } from './app';
import { type ArgumentKind, misfit } from './argumentKinds';
import {
  type AssistantEvents,
  type AssistantMessages,
  type AssistantRequests,
  assistantArguments,
} from './assistant';
import { type AuthEvents, type AuthRequests, authArguments } from './auth';
import {
  type BrowserEvents,
  type BrowserMessages,
  type BrowserRequests,
  browserArguments,
} from './browser';
import { type ChatEvents, type ChatRequests, type ChatSyncMessages, chatArguments } from './chat';
import {
  type ChatRuntimeEvents,
  type ChatRuntimeMessages,
  type ChatRuntimeRequests,
  chatRuntimeArguments,
} from './chatRuntime';
import { type ChatTurnEvents, type ChatTurnRequests, chatTurnArguments } from './chatTurn';
import { type ClaudeCodeRequests, claudeCodeArguments } from './claudeCode';
import { type ClientsEvents, type ClientsRequests, clientsArguments } from './clients';
import { type ClipboardRequests, clipboardArguments } from './clipboard';
import { type DaemonRequests, daemonArguments } from './daemon';
import {
  type DesktopHostEvents,
  type DesktopHostMessages,
  type DesktopHostRequests,
  desktopHostArguments,
} from './desktopHost';
import { type DialogRequests, dialogArguments } from './dialog';
import { type FsRequests, fsArguments } from './fs';
import { type GitEvents, type GitRequests, gitArguments } from './git';
import { type HostsRequests, hostsArguments } from './hosts';
import { type HqEvents, type HqRequests, hqArguments } from './hq';
import { type LspEvents, type LspRequests, lspArguments } from './lsp';
import { type MemoryEvents, type MemoryRequests, memoryArguments } from './memory';
import { type MenuEvents, type MenuMessages, type MenuRequests, menuArguments } from './menu';
import { type ModelsRequests, modelsArguments } from './models';
import { type PlaceEvents, type PlaceRequests, placeArguments } from './place';
import { type PluginsRequests, pluginsArguments } from './plugins';
import { type ProjectCacheRequests, projectCacheArguments } from './projectCache';
import {
  type ProjectRunnerEvents,
  type ProjectRunnerRequests,
  projectRunnerArguments,
} from './projectRunner';
import { type ProjectsRequests, projectsArguments } from './projects';
import { type ProvidersEvents, type ProvidersRequests, providersArguments } from './providers';
import { type RemoteEvents, type RemoteRequests, remoteArguments } from './remote';
import { type ScmRequests, scmArguments } from './scm';
import { type SearchRequests, searchArguments } from './search';
import { type SecretsRequests, secretsArguments } from './secrets';
import { type SettingsEvents, type SettingsRequests, settingsArguments } from './settings';
import { type ShellRequests, shellArguments } from './shell';
import {
  type StateEvents,
  type StateRequests,
  type StateSyncMessages,
  stateArguments,
} from './state';
import { type TelemetryRequests, telemetryArguments } from './telemetry';
import { type TerminalEvents, type TerminalRequests, terminalArguments } from './terminal';
import { type UpdateEvents, type UpdateRequests, updateArguments } from './update';
import { type WatcherEvents, type WatcherRequests, watcherArguments } from './watcher';
import { type WindowEvents, type WindowRequests, windowArguments } from './window';
import { type WorkspacesRequests, workspacesArguments } from './workspaces';

export * from './agent';
export * from './ai';
export * from './aiFeatures';
export * from './app';
export * from './assistant';
export * from './auth';
export * from './browser';
export * from './chat';
export * from './chatRuntime';
export * from './chatTurn';
export * from './claudeCode';
export * from './clients';
export * from './clipboard';
export * from './daemon';
export * from './desktopHost';
export * from './dialog';
export * from './fs';
export * from './git';
export * from './hosts';
export * from './hq';
export * from './lsp';
export * from './memory';
export * from './menu';
export * from './models';
export * from './place';
export * from './plugins';
export * from './projectCache';
export * from './projectRunner';
export * from './projects';
export * from './providers';
export * from './remote';
export * from './scm';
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

/** All requests, with their arguments and their answer. */
export interface Requests
  extends AgentRequests,
    AiRequests,
    AiFeaturesRequests,
    AppRequests,
    AssistantRequests,
    AuthRequests,
    BrowserRequests,
    ChatRequests,
    ChatRuntimeRequests,
    ChatTurnRequests,
    ClaudeCodeRequests,
    ClientsRequests,
    ClipboardRequests,
    DaemonRequests,
    DesktopHostRequests,
    DialogRequests,
    FsRequests,
    GitRequests,
    HostsRequests,
    HqRequests,
    LspRequests,
    MemoryRequests,
    MenuRequests,
    ModelsRequests,
    PlaceRequests,
    PluginsRequests,
    ProjectCacheRequests,
    ProjectRunnerRequests,
    ProjectsRequests,
    ProvidersRequests,
    RemoteRequests,
    ScmRequests,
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
/** One-way messages, which have no answer. */
export interface Messages
  extends AssistantMessages,
    BrowserMessages,
    ChatRuntimeMessages,
    DesktopHostMessages,
    MenuMessages {}
/** A page waits for the answer to these. It sends them only while its window closes. */
export interface SyncMessages extends ChatSyncMessages, StateSyncMessages {}
/** All events to which pages can subscribe. The value is the list of arguments. */
export interface Events
  extends AgentEvents,
    AppEvents,
    AssistantEvents,
    AuthEvents,
    BrowserEvents,
    ChatEvents,
    ChatRuntimeEvents,
    ChatTurnEvents,
    ClientsEvents,
    DesktopHostEvents,
    GitEvents,
    HqEvents,
    LspEvents,
    MemoryEvents,
    MenuEvents,
    PlaceEvents,
    ProjectRunnerEvents,
    ProvidersEvents,
    RemoteEvents,
    SettingsEvents,
    StateEvents,
    TerminalEvents,
    UpdateEvents,
    WatcherEvents,
    WindowEvents {}

/**
 * The Record type demands an entry for each request, message and sync message, so a channel that
 * is declared in an interface but missing from its module's list stops the build here. Events are
 * not part of the key, because pages receive them and do not call them. Channel names must be
 * unique across modules: with two equal keys the later spread silently wins. The prefix before the
 * colon, as in "lsp:" or "memory:", keeps them apart.
 */
const argumentTable: Readonly<
  Record<keyof (Requests & Messages & SyncMessages), readonly ArgumentKind[]>
> = {
  ...agentArguments,
  ...aiArguments,
  ...aiFeaturesArguments,
  ...appArguments,
  ...assistantArguments,
  ...authArguments,
  ...browserArguments,
  ...chatArguments,
  ...chatRuntimeArguments,
  ...chatTurnArguments,
  ...claudeCodeArguments,
  ...clientsArguments,
  ...clipboardArguments,
  ...daemonArguments,
  ...desktopHostArguments,
  ...dialogArguments,
  ...fsArguments,
  ...gitArguments,
  ...hostsArguments,
  ...hqArguments,
  ...lspArguments,
  ...memoryArguments,
  ...menuArguments,
  ...modelsArguments,
  ...placeArguments,
  ...pluginsArguments,
  ...projectCacheArguments,
  ...projectRunnerArguments,
  ...projectsArguments,
  ...providersArguments,
  ...remoteArguments,
  ...scmArguments,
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
/**
 * A Map holds only the entries put into it. Indexing the plain object with a name from outside
 * would also find inherited members, so "constructor" or "toString" would look like a channel. The
 * key type is widened to string because callers pass names that have not been checked yet.
 */
const kindsByChannel = new Map<string, readonly ArgumentKind[]>(Object.entries(argumentTable));

/** Describes what is wrong with the arguments of a request or message from outside. Undefined when they are right. */
export function checkArguments(channel: string, args: readonly unknown[]): string | undefined {
  // An empty list is a valid declaration, as for "lsp:status:list", and it is truthy in
  // JavaScript. The test below therefore catches only unknown names, not channels without
  // arguments.
  const kinds = kindsByChannel.get(channel);
  // An unknown name is reported as text like any other fault, not thrown, so the caller has a
  // single result to test. The names of events end up here as well, since the table does not hold
  // them.
  if (!kinds) return `There is no request "${channel}".`;
  // The comparison itself is left to misfit, which gets the declared kinds first and the received
  // values second.
  const fault = misfit(kinds, args);
  // When misfit finds nothing, && passes its undefined through, and that is the sign for correct
  // arguments. Otherwise its text is placed after the channel name and closed with a full stop, so
  // the text from misfit should be a fragment without one.
  return fault && `"${channel}" was called wrongly: ${fault}.`;
}

/** The number of arguments of a request or message. Undefined for an event. */
export function argumentCount(channel: string): number | undefined {
  // Optional arguments count too: "lsp:status:logs" is declared as text and number?, which gives 2
  // even if a caller sends only the first. A channel without arguments gives 0, which is falsy, so
  // callers must compare with undefined to recognise an unknown name.
  return kindsByChannel.get(channel)?.length;
}

/** Restores the arguments for a handler: JSON has turned missing ones into null. */
export function givenArguments(channel: string, args: readonly unknown[]): unknown[] {
  // An unknown channel is treated as having no declared kinds, so its values come back unchanged
  // in a new array. This function reports no error; that is the task of checkArguments.
  const kinds = kindsByChannel.get(channel) ?? [];
  // Only a null whose declared kind ends in "?" becomes undefined, so that default values in a
  // handler take effect, which they do not for null. For "memory:read", declared as text, text,
  // record?, the values ["/p", "a", null] become ["/p", "a", undefined]. A null in a required
  // place stays null, and so does one inside a record or list, since only the outer values are
  // visited. The ?. covers values beyond the end of the declared list. The result is as long as
  // the input: arguments left off at the end are not added.
  return args.map((value, index) =>
    value === null && kinds[index]?.endsWith('?') ? undefined : value,
  );
}
