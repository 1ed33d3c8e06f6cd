import { bridge } from '../app/bridge';

const STORED = 'brenvik-terminals:';

interface Named {
  readonly id: string;
  readonly title: string;
}
const isNamed = (shell: unknown): shell is Named => {
  const { id, title }: Partial<Record<keyof Named, unknown>> = Object(shell);
  return typeof id === 'string' && id !== '' && typeof title === 'string' && title !== '';
};

/** Tells the host the names of all shells that this computer's projects list. */
export function pushTerminalTitles(): void {
  const titles: Named[] = [];
  try {
    for (let at = 0; at < localStorage.length; at += 1) {
      const key = localStorage.key(at);
      if (!key?.startsWith(STORED)) continue;
      const { sessions }: { sessions?: unknown } = Object(JSON.parse(localStorage[key]));
      if (Array.isArray(sessions))
        titles.push(...sessions.filter(isNamed).map(({ id, title }) => ({ id, title })));
    }
  } catch {
    // A list that cannot be read ends the search. The names that were found are still right.
  }
  if (titles.length > 0) bridge.assistant?.terminalTitles?.(titles);
}
