import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { IPC, type Stop } from '@brenvik/shared-types';
import { PRIVATE_FILE, PRIVATE_FOLDER } from '@brenvik/state';
import { readPlainFile } from '../../files/readPlainFile';
import type { HostCore } from '../../hostCore';

/** Nothing but pictures of testers lies in their folder, so a plain name is all that has to be checked. */
const NAME = /^[\w.-]{1,120}\.png$/;
const KEPT = 1000;
const MOST_BYTES = 20 * 1024 * 1024;

const folderOf = (company: string) => join(company, 'shots');

/** The pictures that testers have taken, as evidence beside their verdicts. */
export function createShots(company: string) {
  const folder = folderOf(company);
  let count = 0;
  return {
    pathOf: (name: string) => join(folder, name),
    /** `what` is what the picture shows: "open" for an opened page, "look" for a closer look. */
    async keep(subject: string, what: string, picture: Buffer): Promise<string> {
      mkdirSync(folder, { recursive: true, mode: PRIVATE_FOLDER });
      count += 1;
      // The names sort by time.
      const time = `${Date.now().toString(36)}${String(count).padStart(4, '0')}`;
      const name = `${time}-${subject.replace(/[^\w.-]/g, '_').slice(0, 40)}-${what}.png`;
      await writeFile(join(folder, name), picture, { mode: PRIVATE_FILE });
      const old = readdirSync(folder).sort().slice(0, -KEPT);
      for (const file of old) rmSync(join(folder, file), { force: true });
      return name;
    },
  };
}

export const startShots = ({ router }: HostCore, company: string): Stop =>
  router.register(IPC.hq.shot, async (_, name) => {
    if (!NAME.test(name)) return null;
    const read = readPlainFile(join(folderOf(company), name), MOST_BYTES);
    const picture = await read.catch(() => undefined); // it was deleted
    return picture ? { url: `data:image/png;base64,${picture.toString('base64')}` } : null;
  });
