import { basename } from 'node:path';
import { IPC, type Stop, type WorkspaceFeedEvent } from '@brenvik/shared-types';
import { loadSettings } from '@brenvik/state';
import type { HostCore } from '../hostCore';

/** Nobody goes away for a shorter command. */
const LONG_MS = 30_000;
/** A dev server that fails again and again is told once. */
const PAUSE_MS = 30_000;

interface News {
  readonly title: string;
  readonly body: string;
}

/** What is worth a notice while the app is in the background. In focus mode, only work that has stopped. */
export function newsOf(event: WorkspaceFeedEvent, isFocused: boolean): News | undefined {
  const at = 'cwd' in event && event.cwd ? `${basename(event.cwd)}: ` : '';
  switch (event.kind) {
    case 'command-finished': {
      const { durationMs, exitCode, command = 'a command' } = event;
      if (durationMs < LONG_MS || (isFocused && exitCode === 0)) return undefined;
      const title = `${at}${exitCode === 0 ? 'a command has finished' : 'a command has failed'}`;
      return { title, body: command };
    }
    case 'agent-finished':
      if (event.durationMs < LONG_MS || isFocused) return undefined;
      return { title: `${at}an agent has ended`, body: event.command };
    case 'terminal-waiting':
      return { title: `${at}a terminal waits for an answer`, body: event.question };
    case 'runner-exit':
      if (event.exitCode === 0) return undefined;
      return {
        title: `${basename(event.projectPath)}: the dev server has ended`,
        body: `It ended with exit code ${event.exitCode}.`,
      };
    default:
      return undefined;
  }
}

/** Tells the user who works in another app. Chats tell of themselves. */
export function startTellingNews({ events, clients, desktop, stateDir }: HostCore): Stop {
  const told = new Map<string, number>();
  return events.subscribe(({ channel, args: [event] }) => {
    if (channel !== IPC.assistant.feedEvent) return;
    const { assistantNotifications = true, assistantFocusMode = false } = loadSettings(stateDir);
    if (!assistantNotifications) return;
    if (clients.list().some(({ presence }) => presence.focused)) return;
    const news = newsOf(event as WorkspaceFeedEvent, assistantFocusMode);
    if (!news || Date.now() - (told.get(news.title) ?? 0) < PAUSE_MS) return;
    told.set(news.title, Date.now());
    desktop.notify({ ...news, body: news.body.slice(0, 200) }).catch(() => {
      // No window is open that could show it. It is in the feed.
    });
  });
}
