/*
 * The host with its native modules. It is a module of its own so that the service can start before these are loaded.
 */
export {
  beginHostShutdown,
  closeAllLiveSessions,
  countChatTurns,
  countCompanyWork,
  drainChatTurns,
  listAgentRuns,
  startHost,
  stopHost,
} from '@brenvik/host/hostRuntime';
export { listRunningProjects } from '@brenvik/host/runner/startProjectRunner';
export * from '@brenvik/host/terminal/hostTerminals';
