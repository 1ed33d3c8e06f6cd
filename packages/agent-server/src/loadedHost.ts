/* The host with its native modules, apart from the rest so that the service is up before they are loaded. */
export {
  beginHostShutdown,
  closeAllLiveSessions,
  drainChatTurns,
  startHost,
  stopHost,
} from '@brenvik/host/hostRuntime';
export * from '@brenvik/host/terminal/hostTerminals';
