/*
 * Turns each desktop service the host calls into a question for one open window. A question is
 * stored under a fresh id and sent out, and the window's result comes back through take, which
 * settles the waiting promise. It ends once: by an answer, by its time limit, or because the
 * window leaves. The locale, the clipboard folder and the focused preview are never asked for,
 * since windows push them and the latest values are kept here.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { ClipboardContent, DesktopServices, Picture } from '@brenvik/host/desktopServices';
import type { Capability, HostBus } from '@brenvik/host-core';
import {
  type DesktopHostConfig,
  type FocusedCapabilities,
  fieldsOf,
  IPC,
  messageOf,
  type ServiceOutcome,
} from '@brenvik/shared-types';

interface Question {
  readonly clientId: string;
  readonly settle: (answer: ServiceOutcome) => void;
}
type Tell = (clientId: string, channel: string, ...args: readonly unknown[]) => void;

const SECOND = 1000;
/** Opening a slow page or clicking through a form takes this long at most. */
const BROWSER_MS = 120 * SECOND;
/** The user has to see a question and answer it. */
const ANSWER_MS = 600 * SECOND;

/** The desktop services for a host in the background service: it asks an open window for each of them. */
export function createLinkedDesktop(
  { clients, router }: Pick<HostBus, 'clients' | 'router'>,
  tell: Tell,
  stateDir: string,
) {
  // Questions without an outcome yet, by id. Removing an entry is what makes its outcome final.
  const open = new Map<string, Question>();
  let config: Partial<DesktopHostConfig> = {};
  /** The app reports this every few seconds for the focused window. */
  let focus: FocusedCapabilities = {};

  // This listener stays as long as the service runs.
  clients.onLeave((clientId) => {
    // Entries may be deleted from a Map during its own loop. Without this, callers would wait for
    // the full time limit, which is ten minutes for ANSWER_MS.
    for (const [id, question] of open) {
      if (question.clientId === clientId)
        answered(clientId, id, { error: 'The window has closed.' });
    }
  });

  async function ask(
    capability: Capability,
    name: string,
    args: readonly unknown[],
    delayMs = 15 * SECOND,
  ): Promise<unknown> {
    const client = clients.pick(capability);
    if (!client) throw new Error('No window of Brenvik is open.');
    const { clientId } = client;
    const id = randomUUID();
    return await new Promise((resolve, reject) => {
      const late = () => answered(clientId, id, { error: 'The window did not answer in time.' });
      const timeout = setTimeout(late, delayMs);
      // Stored before the question is sent, so that even an immediate answer finds its entry.
      open.set(id, {
        clientId,
        settle({ value, error }) {
          clearTimeout(timeout);
          // An empty error text counts as success.
          if (error) reject(new Error(error));
          else resolve(value);
        },
      });
      tell(clientId, IPC.desktopHost.service, { id, name, args });
    });
  }

  /** Only the window that was asked can answer. */
  function answered(clientId: string, id: string, answer: ServiceOutcome) {
    const question = open.get(id);
    // An unknown id yields undefined, which differs from the client as well, so late and repeated
    // answers are dropped here too.
    if (question?.clientId !== clientId) return;
    open.delete(id);
    question.settle(answer);
  }

  /** For requests whose answer does not matter. Without an open window they are dropped. */
  const mention = (name: string, ...args: unknown[]) => {
    ask('desktop', name, args).catch(() => {});
  };

  const services: DesktopServices = {
    async notify(notice) {
      mention('notify', notice);
    },
    async playSound(sound) {
      // Null stands for a failed request, so a window that answers without a value still counts as
      // having played the sound.
      const played = await ask('desktop', 'playSound', [sound]).catch(() => null);
      return { played: played !== null };
    },
    async trashItem(path) {
      // Nothing but an exact true counts as moved. A failure, a timeout or any other value gives
      // false.
      return (await ask('desktop', 'trashItem', [path], 60 * SECOND).catch(() => false)) === true;
    },
    async microphoneAccess() {
      try {
        // A failure is returned as its message instead of thrown, and a missing value becomes
        // null.
        return ((await ask('voice', 'microphoneAccess', [], ANSWER_MS)) as string) ?? null;
      } catch (error) {
        return messageOf(error);
      }
    },
    async readClipboard() {
      const content = await ask('desktop', 'readClipboard', []).catch(() => null);
      return (content as ClipboardContent) ?? null;
    },
    async writeClipboard(text) {
      // Unlike reading, writing passes its error on, so the caller learns that nothing was
      // confirmed as copied.
      await ask('desktop', 'writeClipboard', [text]);
    },
    async captureEditor() {
      const picture = await ask('screen', 'captureEditor', []).catch(() => null);
      return (picture as Picture) ?? null;
    },
    async ptyLimitReached() {
      await ask('desktop', 'ptyLimitReached', [], ANSWER_MS).catch(() => {});
    },
    track: (event, properties) => mention('telemetry', event, properties),
    feedEvent: (event) => mention('feedEvent', event),
    locale: () => config.locale || 'en-US',
    clipboardImageDir: () => config.clipboardImageDir || join(stateDir, 'clipboard-images'),
    // The current address comes from the last focus report without asking a window, so it can lag
    // slightly. Other methods reject when no window can answer.
    browser: (method, args) =>
      method === 'currentUrl'
        ? Promise.resolve(focus.preview ?? null)
        : ask('browser', `browser.${method}`, args, BROWSER_MS),
    verifyBrowserCheck: async (check) =>
      String(await ask('browser', 'verifyBrowserCheck', [check], BROWSER_MS)),
  };

  /** Handles the "desktopHost:" channels of a window's connection. */
  function take(clientId: string, channel: string, args: readonly unknown[]): unknown {
    const [first, second] = args;
    switch (channel) {
      case IPC.desktopHost.serviceResult:
        return answered(clientId, String(first), fieldsOf(second));
      case IPC.desktopHost.focusedCapabilities:
        // The whole report is replaced, so one without a preview clears the earlier preview.
        focus = fieldsOf(first);
        return;
      case IPC.desktopHost.configure:
        return configure(fieldsOf(first));
      case IPC.desktopHost.channels:
        return router.channels();
      default:
        throw new Error(`There is no request "${channel}".`);
    }
  }

  function configure(next: Partial<DesktopHostConfig>): void {
    const { locale, clipboardImageDir, version } = next;
    // Only texts are kept, so a value of another type makes the services above use their defaults.
    config = Object.fromEntries(
      Object.entries({ ...config, locale, clipboardImageDir, version }).filter(
        ([, text]) => typeof text === 'string',
      ),
    );
  }

  return { services, take, configure };
}
