import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '@brenvik/shared-types';

/** Removes what deleted chats have left: turns that no page has taken over, and actions that they asked for. */
export function forgetChats(folders: readonly string[], sessionIds: readonly string[]): void {
  if (sessionIds.length === 0) return;
  for (const folder of folders.filter(existsSync)) {
    for (const name of readdirSync(folder).filter((one) => one.endsWith('.json'))) {
      const path = join(folder, name);
      try {
        const { sessionId } = JSON.parse(readFileSync(path, 'utf8'));
        if (sessionIds.includes(sessionId)) rmSync(path, { force: true });
      } catch (error) {
        console.error(`[chat] ${path}: ${messageOf(error)}`);
      }
    }
  }
}
