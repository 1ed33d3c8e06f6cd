import { randomUUID } from 'node:crypto';
import { hostname } from 'node:os';
import { updateRecord } from './storedRecords';

interface Stored {
  readonly id: string;
}

/** This computer among those of an account. The id stays the same, and the name is the one that its user has given it. */
export function hostIdentity(stateDir: string): { readonly id: string; readonly name: string } {
  const { id } = updateRecord<Stored>(
    stateDir,
    'hostIdentity',
    (stored) => stored ?? { id: randomUUID() },
  );
  return { id, name: hostname().replace(/\.(local|lan)$/i, '') || 'This computer' };
}
