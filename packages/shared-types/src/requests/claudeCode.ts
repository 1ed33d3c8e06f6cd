/*
 * Declares one request without arguments that reports availability and, optionally, a version.
 */
import type { ArgumentKinds } from './argumentKinds';

export interface ClaudeCodeRequests {
  'claudeCode:check': () => { readonly available: boolean; readonly version?: string };
}

export const claudeCodeArguments: ArgumentKinds<ClaudeCodeRequests> = {
  'claudeCode:check': [],
};
