/*
 * Joins the running terminals with the titles that pages have sent, and finds one by what a model
 * calls it. The titles live in memory and are written to a record when they change, so they are
 * there again after a restart.
 */
import { basename } from 'node:path';
import { IPC, type Stop } from '@brenvik/shared-types';
import { loadRecord, updateRecord } from '@brenvik/state';
import type { HostCore } from '../hostCore';
import { describeTerminals } from '../terminal/hostTerminals';

const RECORD = 'terminalTitles';
const MOST_TITLES = 1000;
type Titles = Readonly<Record<string, string>>;

/** The terminals by the names that the user sees. Pages send the names whenever they change. */
export function openTerminalNames({ messages, stateDir }: HostCore) {
  let titles: Titles = loadRecord<Titles>(stateDir, RECORD) ?? {};

  const stop: Stop = messages.listen(IPC.assistant.terminalTitles, (_, entries) => {
    const told = entries.map(({ id, title }) => [String(id), String(title).slice(0, 100)]);
    const all: Titles = { ...titles, ...Object.fromEntries(told) };
    // Drops entries from the front. A known id keeps its place when it is renamed, so the earliest
    // go first, unless ids look like integers, which JavaScript sorts by number.
    const next = Object.fromEntries(Object.entries(all).slice(-MOST_TITLES));
    // Pages may send the same titles again, and this spares a write.
    if (JSON.stringify(next) === JSON.stringify(titles)) return;
    titles = next;
    updateRecord<Titles>(stateDir, RECORD, () => titles);
  });

  const list = () =>
    describeTerminals().map((terminal) => ({
      ...terminal,
      title: titles[terminal.id] ?? terminal.task ?? basename(terminal.cwd),
    }));
  return {
    list,
    stop,
    /** By its id, its name or a part of the name. Throws a sentence for the model. */
    find(named: unknown) {
      const all = list();
      const name = typeof named === 'string' ? named.trim().toLowerCase() : '';
      // Exact matches come before partial ones: "build" finds the terminal of that name even if
      // "build docs" is listed earlier. An empty name skips the last step, since every title
      // contains it.
      const found =
        all.find(({ id }) => id === named) ??
        all.find(({ title }) => title.toLowerCase() === name) ??
        (name ? all.find(({ title }) => title.toLowerCase().includes(name)) : undefined);
      if (found) return found;
      const names = all.map(({ title }) => JSON.stringify(title)).join(', ') || 'none';
      throw new Error(`No terminal is called ${JSON.stringify(named)}. Terminals: ${names}.`);
    },
  };
}
export type TerminalNames = ReturnType<typeof openTerminalNames>;
