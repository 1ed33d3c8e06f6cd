import { IPC } from './ipc-channels';

type StringsOf<T> = T extends string ? T : { [K in keyof T]: StringsOf<T[K]> }[keyof T];

/** Any channel name of the table. A misspelt one is a type error. */
export type Channel = StringsOf<typeof IPC>;
type Namespace = keyof typeof IPC;

function stringsOf(group: object): string[] {
  return Object.values(group).flatMap((entry) =>
    typeof entry === 'string' ? [entry] : stringsOf(entry),
  );
}

/** All channels that a window may use. For terminals, the two prefixes stand for the channels of each terminal. */
export const knownChannels: ReadonlySet<string> = new Set(stringsOf(IPC));

/**
 * The namespaces that the owner can use from another device. They are about the work itself. All others concern this
 * computer's screen, its account or its keys, and only its own windows can use them.
 */
const REMOTE_NAMESPACES: readonly Namespace[] = [
  'terminal',
  'fs',
  'state',
  'workspaces',
  'settings',
  'models',
  'providerModels',
  'claudeCode',
  'git',
  'agent',
  'search',
  'ai',
  'watcher',
  'lsp',
  'projectCache',
  'clients',
  'place',
  'projectRunner',
  'hq',
  'memory',
  'assistant',
  'chatRuntime',
  'chat',
  'chatTurn',
  'projects',
  'preview',
  'scm',
  'projectEnv',
  'agentProfile',
  'handoff',
  'aiFeatures',
  'providers',
];

/**
 * The exceptions in those namespaces: channels that need the user or a window at this computer, or that accept keys or
 * permissions.
 */
const DESKTOP_ONLY: readonly Channel[] = [
  'terminal:dictate',
  'fs:pickAttachments',
  'state:saveSync',
  'state:saveProjectSync',
  'settings:updateTheme',
  'chat:saveSessionsSync',
  'chat:previewSound',
  'git:storeCredential',
  'git:listCredentialHosts',
  'git:deleteCredential',
  'git:credentialRequired',
  'scm:githubConnectWithPat',
  'scm:gitlabConnectWithPat',
  'hq:saveCompany',
  'assistant:browserAccess',
  'assistant:setBrowserAccess',
  'assistant:puckShow',
  'assistant:puckMove',
  'assistant:puckDropped',
  'assistant:puckResize',
  'assistant:puckThrough',
  'assistant:puckCommand',
  'assistant:voiceMeter',
];

/** Requests from paired clients to the desktop's windows, in a namespace that otherwise belongs to the desktop. */
const REMOTE_REQUESTS: readonly Channel[] = [
  'remote:openProject',
  'remote:closeProject',
  'remote:addTerminal',
  'remote:removeTerminal',
  'remote:setActiveTerminal',
  'remote:openFile',
  'remote:setView',
];

const remoteChannels: ReadonlySet<string> = (() => {
  const channels = new Set(REMOTE_NAMESPACES.flatMap((namespace) => stringsOf(IPC[namespace])));
  for (const channel of DESKTOP_ONLY) channels.delete(channel);
  for (const channel of REMOTE_REQUESTS) channels.add(channel);
  return channels;
})();

/** The channels of a single terminal follow the rules of their prefix. */
function ruleKey(channel: string): string {
  const { dataPrefix, exitPrefix } = IPC.terminal;
  return [dataPrefix, exitPrefix].find((prefix) => channel.startsWith(prefix)) ?? channel;
}

/** Whether clients on other devices may use the channel and receive its events. This must be allowed explicitly. */
export function isRemoteSafe(channel: string): boolean {
  return remoteChannels.has(ruleKey(channel));
}

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;

/** Git operations of a project run one after the other, so any of them may have to wait for a long pull. */
const NAMESPACE_TIMEOUTS: Partial<Record<Namespace, number>> = {
  git: 15 * MINUTE,
  ai: 5 * MINUTE,
  hq: 5 * MINUTE,
  handoff: 30 * MINUTE,
  agentProfile: 5 * MINUTE,
  search: 2 * MINUTE,
  scm: 2 * MINUTE,
  lsp: 2 * MINUTE,
  chat: 5 * MINUTE,
  chatTurn: 5 * MINUTE,
};

/** Requests that wait for a model, a download or the user. */
const CHANNEL_TIMEOUTS: Partial<Record<Channel, number>> = {
  'providers:chat': 24 * HOUR,
  'hq:chat': HOUR,
  'assistant:ask': HOUR,
  'assistant:voiceStart': 2 * MINUTE,
  'assistant:previewVoice': 2 * MINUTE,
  'memory:learn': HOUR,
  'memory:maintenanceRun': HOUR,
  'projects:clone': HOUR,
  'git:clone': HOUR,
  'git:hooksRun': HOUR,
  'scm:githubAwaitDeviceFlow': 20 * MINUTE,
  'scm:gitlabAwaitDeviceFlow': 20 * MINUTE,
  'providers:connect': 20 * MINUTE,
  'providers:submitLoginCode': 5 * MINUTE,
  'providers:install': 30 * MINUTE,
  'providers:refreshModels': 2 * MINUTE,
  'providers:chatSummarize': 5 * MINUTE,
  'providers:chatTitle': 5 * MINUTE,
  'models:refresh-all': 2 * MINUTE,
  'models:refresh-catalog': 2 * MINUTE,
  'plugins:test': 5 * MINUTE,
  'plugins:grant': 5 * MINUTE,
  'fs:upload': 5 * MINUTE,
  'fs:copyEntry': 10 * MINUTE,
  'fs:delete': 10 * MINUTE,
  'terminal:create': 10 * MINUTE,
  'terminal:executeCommand': 10 * MINUTE,
  'update:download': HOUR,
};

const timeouts: ReadonlyMap<string, number> = new Map([
  ...Object.entries(NAMESPACE_TIMEOUTS).flatMap(([namespace, delayMs]) =>
    stringsOf(IPC[namespace as Namespace]).map((channel) => [channel, delayMs] as const),
  ),
  ...Object.entries(CHANNEL_TIMEOUTS),
]);

/** How long a caller waits for the answer. */
export function requestTimeoutMs(channel: string): number {
  return timeouts.get(channel) ?? MINUTE;
}
