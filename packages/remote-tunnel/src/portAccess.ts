import { fieldsOf, type PortAccessPolicy } from '@brenvik/shared-types';

const isPort = (value: unknown): value is number =>
  Number.isInteger(value) && Number(value) >= 1 && Number(value) <= 65_535;

/** The policy that a value from outside describes. For anything unclear, no port is open. */
export function normalizePortAccess(value: unknown): PortAccessPolicy {
  const { mode, allowedPorts } = fieldsOf(value);
  const ports = Array.isArray(allowedPorts) ? allowedPorts.filter(isPort) : [];
  return { mode: mode === 'full' ? 'full' : 'whitelist', allowedPorts: [...new Set(ports)] };
}

export const isPortOpen = ({ mode, allowedPorts }: PortAccessPolicy, port: number) =>
  isPort(port) && (mode === 'full' || allowedPorts.includes(port));
