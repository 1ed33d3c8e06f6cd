import type { ReactNode } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { isMac } from '../../app/shortcuts';
import { SettingsGroup, SettingsNote } from '../SettingsRow';
import type { Kept } from './keptAnswer';
import './MemorySection.css';

interface MemorySectionProps<T> {
  title: string;
  help: string;
  /** The plain file behind the section. */
  file?: string;
  /** Shown above the content, also while that is missing. */
  head?: ReactNode;
  /** What the section shows. */
  kept: Kept<T>;
  children: (kept: T) => ReactNode;
}

/** Something that the assistant keeps and that the user can correct. */
export function MemorySection<T>({
  title,
  help,
  file,
  head,
  kept,
  children,
}: MemorySectionProps<T>) {
  const place = isMac() ? 'Finder' : 'its folder';
  return (
    <SettingsGroup title={title} help={help}>
      {head}
      {kept === undefined && <SettingsNote>Loading…</SettingsNote>}
      {kept === null && <SettingsNote>The assistant does not answer yet.</SettingsNote>}
      {kept && children(kept)}
      {file && bridge.shell?.revealItem && (
        <div className="kept-file">
          <Button
            small
            kind="quiet"
            icon="file"
            title={`Show it in ${place} — it is a plain file you can open and edit`}
            // A refusal has nothing to show.
            onClick={() => void bridge.shell?.revealItem?.(file).catch(() => undefined)}
          >
            <span className="cut">{file}</span>
          </Button>
        </div>
      )}
    </SettingsGroup>
  );
}
