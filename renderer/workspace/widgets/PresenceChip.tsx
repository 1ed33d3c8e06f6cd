/*
 * Counts the other clients of this workspace and names them in a tooltip. Two sources are merged:
 * the list of clients, and the paired sessions of the remote host, which are asked for only
 * outside web mode. A change event starts a new read, and so does a timer on the desktop. Reads
 * can overlap, and only the latest may set the state.
 */
import type { ConnectedClient } from '@brenvik/shared-types';
import { useRef, useState } from 'react';
import { bridge } from '../../app/bridge';
import { Chip } from '../../app/controls/Chip';
import { Dot } from '../../app/controls/Dot';
import { Tooltip } from '../../app/controls/Tooltip';
import { counted } from '../../app/format';
import { useBridgeEvent } from '../../app/useBridgeEvent';
import { useRepeated } from '../../app/useRepeated';
import { isWebMode } from '../../app/webMode';

const POLL_MS = 15_000;
const DETAIL = [
  'Terminals are shared — typing shows on every device.',
  'A file changed elsewhere is never saved over without asking.',
];
const DEVICES: Readonly<Record<string, string>> = {
  web: 'Browser',
  phone: 'Phone',
  desktop: 'Desktop',
};

/**
 * A device without an entry in DEVICES is called 'Device'.
 */
function clientDeviceLabel({ kind, device }: Pick<ConnectedClient, 'kind' | 'device'>) {
  if (kind === 'window') return 'Desktop window';
  return (device && DEVICES[device]) ?? 'Device';
}

/** "Browser ×2, Phone". */
function groupNames(names: readonly string[]): string {
  // A Map keeps the order of first insertion, so the names appear in the order in which the
  // clients were found.
  const counts = new Map<string, number>();
  for (const name of names) counts.set(name, (counts.get(name) ?? 0) + 1);
  return [...counts].map(([name, count]) => (count > 1 ? `${name} ×${count}` : name)).join(', ');
}

async function readOthers(): Promise<string[]> {
  // Both requests are under way before the first await. Each handles its own rejection, so a
  // failure of one still leaves the results of the other.
  const remoteStatus = isWebMode() ? undefined : bridge.remote?.getStatus?.();
  const [clients, remote] = await Promise.all([
    bridge.clients?.list?.().catch(() => []),
    remoteStatus?.catch(() => undefined),
  ]);
  // The list has them already, unless the desktop process runs the host itself.
  const listed = new Set(clients?.map(({ id }) => id));
  // The list writes a paired session with the prefix remote:, so session phone is dropped when
  // remote:phone is listed. Without this, that device would count twice.
  const paired = (remote?.sessions ?? []).filter(({ id }) => !listed.has(`remote:${id}`));
  return [
    ...(clients ?? []).filter(({ you }) => !you).map(clientDeviceLabel),
    ...paired.map(() => 'Remote device'),
  ];
}

/** The other clients that have this workspace open. */
export function PresenceChip() {
  const [others, setOthers] = useState<readonly string[]>([]);
  const reading = useRef(0);

  async function read() {
    reading.current += 1;
    // With read 1 still waiting when read 2 starts, the ref holds 2. The late answer of read 1
    // then fails the comparison and cannot replace newer data.
    const own = reading.current;
    const found = await readOthers();
    if (own === reading.current) setOthers(found);
  }
  // Paired clients come and go without an event.
  useRepeated(read, isWebMode() ? undefined : POLL_MS);
  useBridgeEvent(bridge.clients?.onChanged, read);

  if (others.length === 0) return null;
  return (
    <Tooltip label={`Also here: ${groupNames(others)}`} detail={DETAIL}>
      <Chip
        role="img"
        aria-label={`${counted(others.length, 'other device')} connected`}
        // With the focus, the chip shows its tooltip.
        tabIndex={0}
      >
        <Dot tone="success" />
        {others.length}
      </Chip>
    </Tooltip>
  );
}
