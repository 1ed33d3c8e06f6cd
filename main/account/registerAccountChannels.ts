/*
 * Connects the pages to the account and telemetry functions of the main process. Requests come in
 * through `hostHandle` channels, and changes go out as messages: the account state to the tracked
 * windows, notices by broadcast. One call of `registerAccountChannels` sets up the handlers and
 * subscriptions and starts the token refresh.
 */
import { done, fieldsOf, textOf } from '@brenvik/shared-types';
import { hostHandle } from '../host';
import { broadcastToRenderers, getTrackedWindows, sendToPage } from '../windowManager';
import { deleteAccount, exportData } from './accountData';
import {
  currentAuthState,
  getAuthState,
  getClientNotices,
  logout,
  onAuthStateChanged,
  onNoticesChanged,
  onSignedOutByServer,
  refreshUser,
} from './accountState';
import { startTokenRefresh } from './authToken';
import { learnSignInWays } from './clientIds';
import { staysOnComputer } from './serviceAddress';
import { cancelLogin, login, loginWithEmail } from './signIn';
import { reportError, trackFromRenderer } from './telemetry';

/** Sends the state of the account to every editor window. */
function tellWindows(): void {
  for (const window of getTrackedWindows()) {
    sendToPage(window, 'auth:stateChanged', currentAuthState());
  }
}

/** The channels of the account. Pages never see its token. */
export function registerAccountChannels(): void {
  hostHandle('auth:login', (_event, way) => login(way));
  hostHandle('auth:loginWithEmail', (_event, ...sent) => loginWithEmail(...sent));
  hostHandle('auth:cancelLogin', () => {
    cancelLogin();
    return done;
  });
  hostHandle('auth:logout', () => {
    logout();
    tellWindows();
    return done;
  });
  hostHandle('auth:getUser', async () => {
    const state = getAuthState();
    // A signed-in user gets an answer at once. Only a signed-out one with a remote service waits
    // for the ways to sign in, and the state is read again after that wait.
    if (state.isAuthenticated || staysOnComputer) return state;
    await learnSignInWays();
    return currentAuthState();
  });
  hostHandle('auth:refresh', async () => {
    const answer = await refreshUser();
    // A failed refresh is told only to the page that asked.
    if (answer.success) tellWindows();
    return answer;
  });
  hostHandle('auth:exportData', () => exportData());
  hostHandle('auth:deleteAccount', (_event, typed) => deleteAccount(typed, tellWindows));
  onAuthStateChanged(tellWindows);
  onSignedOutByServer(tellWindows);
  startTokenRefresh();

  hostHandle('app:getNotices', () => getClientNotices());
  onNoticesChanged((notices) => broadcastToRenderers('app:noticesChanged', notices));

  hostHandle('telemetry:track', (_event, name: unknown, properties: unknown) => {
    // Values from a page have no guaranteed type, so an event without a text as its name is
    // dropped.
    if (typeof name === 'string') trackFromRenderer(name, fieldsOf(properties));
  });
  hostHandle('telemetry:reportError', (_event, report: unknown) => {
    if (typeof report !== 'object' || report === null) return;
    const { message, name, stack, source } = fieldsOf(report);
    const error = new Error(textOf(message) ?? 'unknown renderer error');
    error.name = textOf(name) ?? error.name;
    // Without a stack from the page, the error would keep the one made here, which points at this
    // handler and not at the fault.
    error.stack = textOf(stack) ?? '';
    // Any source other than 'renderer-rejection' counts as 'renderer', so a page cannot make up
    // new ones.
    reportError(error, source === 'renderer-rejection' ? source : 'renderer');
  });
}
