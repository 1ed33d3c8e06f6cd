import { IPC } from './ipc-channels';

type StringsOf<T> = T extends string ? T : { [K in keyof T]: StringsOf<T[K]> }[keyof T];

/** Any string of the table; a misspelt one is a type error. */
export type Channel = StringsOf<typeof IPC>;
type Namespace = keyof typeof IPC;

function stringsOf(group: object): string[] {
  return Object.values(group).flatMap((entry) =>
    typeof entry === 'string' ? [entry] : stringsOf(entry),
  );
}

/** What a window may invoke or send. The two per-terminal prefixes are in it as they stand. */
export const knownChannels: ReadonlySet<string> = new Set(stringsOf(IPC));

/**
 * The namespaces that the owner reaches from another device: the work itself. The others act on this
 * computer's screen, its account or its keys, and are for its own windows.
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

/** In those namespaces, what needs a person or a window here, or takes keys and consent. */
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

/** The wishes of paired clients, in a namespace that is otherwise the desktop's own. */
const REMOTE_WISHES: readonly Channel[] = [
  'remote:openProject',
  'remote:closeProject',
  'remote:addTerminal',
  'remote:removeTerminal',
  'remote:setActiveTerminal',
  'remote:openFile',
  'remote:setView',
];

/** A guest looks and changes nothing: no file, no terminal's output, no setting, nothing that runs. */
const GUEST_CHANNELS: ReadonlySet<string> = new Set<Channel>([
  'clients:list',
  'clients:changed',
  'clients:setPresence',
  'place:get',
  'place:changed',
  'terminal:list',
  'git:isRepo',
  'git:branchAtPath',
  'git:status',
  'git:getState',
  'git:branches',
  'git:log',
  'git:stateChanged',
]);

const remoteChannels: ReadonlySet<string> = (() => {
  const channels = new Set(REMOTE_NAMESPACES.flatMap((namespace) => stringsOf(IPC[namespace])));
  for (const channel of DESKTOP_ONLY) channels.delete(channel);
  for (const channel of REMOTE_WISHES) channels.add(channel);
  return channels;
})();

/** A terminal's own channel follows the rules of its prefix. */
function ruleKey(channel: string): string {
  const { dataPrefix, exitPrefix } = IPC.terminal;
  return [dataPrefix, exitPrefix].find((prefix) => channel.startsWith(prefix)) ?? channel;
}

/** Whether a client on another device may call the channel, or hears its events. Unmarked: no. */
export function isRemoteSafe(channel: string): boolean {
  return remoteChannels.has(ruleKey(channel));
}

/** Whether a client that does not belong to the owner of the host is refused. Unmarked: yes. */
export function isOwnerOnly(channel: string): boolean {
  return !GUEST_CHANNELS.has(channel);
}

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;

/** git works through a queue for each project, so any call may wait behind a long pull. */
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

/** What waits for a model at work, a download, or a person. */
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

/** How long a caller waits for an answer before it gives up. */
export function requestTimeoutMs(channel: string): number {
  return timeouts.get(channel) ?? MINUTE;
}
