import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf, type TerminalInfo, type TerminalSize } from '@brenvik/shared-types';
import {
  PRIVATE_FILE,
  PRIVATE_FOLDER,
  removeUnfinishedCopies,
  writeFileWhole,
} from '@brenvik/state';

export interface SavedTerminal {
  readonly openedAt: number;
  readonly info: TerminalInfo;
  readonly size: TerminalSize;
  readonly shown: string;
  /** The working folder of its shell. */
  readonly folder?: string;
  /** The service ended as planned, to be replaced by a newer one. */
  readonly isHandedOver?: boolean;
  readonly title?: string;
  readonly pinned?: boolean;
}

function isSaved(value: unknown): value is SavedTerminal {
  const { openedAt, info, size, shown } = (value ?? {}) as Partial<SavedTerminal>;
  return (
    typeof openedAt === 'number' &&
    typeof info?.id === 'string' &&
    typeof info.cwd === 'string' &&
    Number.isInteger(size?.cols) &&
    Number.isInteger(size?.rows) &&
    typeof shown === 'string'
  );
}

/** The terminal itself goes on; only a restart would lose it. */
const reportUnsaved = (error: unknown) => console.error(`[terminal] ${messageOf(error)}`);

/** The terminals that the next service brings back, one file each, readable only for the user. */
export class SavedTerminals {
  private readonly folder: string;

  constructor(stateDir: string) {
    this.folder = join(stateDir, 'terminals');
  }

  /** In the order in which they were opened. */
  load(): SavedTerminal[] {
    if (!existsSync(this.folder)) return [];
    removeUnfinishedCopies(this.folder);
    const files = readdirSync(this.folder).filter((name) => name.endsWith('.json'));
    return files
      .flatMap((name) => {
        try {
          const saved: unknown = JSON.parse(readFileSync(join(this.folder, name), 'utf8'));
          return isSaved(saved) ? [saved] : [];
        } catch (error) {
          console.error(`[terminal] ${name}: ${messageOf(error)}`);
          return [];
        }
      })
      .sort((one, other) => one.openedAt - other.openedAt);
  }

  /** Writes a new terminal down before anything else can happen, even a kill. There is no older file to keep whole. */
  add(saved: SavedTerminal): void {
    try {
      mkdirSync(this.folder, { recursive: true, mode: PRIVATE_FOLDER });
      writeFileSync(this.pathOf(saved.info.id), JSON.stringify(saved), { mode: PRIVATE_FILE });
    } catch (error) {
      reportUnsaved(error);
    }
  }

  async save(saved: SavedTerminal): Promise<void> {
    try {
      await writeFileWhole(this.pathOf(saved.info.id), JSON.stringify(saved), PRIVATE_FILE);
    } catch (error) {
      reportUnsaved(error);
    }
  }

  remove(id: string): void {
    rmSync(this.pathOf(id), { force: true });
  }

  /** Pages choose the ids, so an id can contain characters that no file name may have. */
  private pathOf(id: string): string {
    const name = createHash('sha256').update(id).digest('hex').slice(0, 32);
    return join(this.folder, `${name}.json`);
  }
}
