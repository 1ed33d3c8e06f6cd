/*
 * Builds the outcome that adds a room to the company: one piece of news, and a company record with
 * the new grant at the end of its list and `rev` raised by one. The folder's path is only worked
 * out here, not created.
 */
import { join } from 'node:path';
import { nameKey, type ProjectGrant } from '@brenvik/shared-types';
import type { CompanyLog } from '../companyLog';
import type { Outcome } from '../engine';
import { companyOf } from '../people';

interface NewRoom {
  readonly name: string;
  readonly purpose?: string;
  readonly by: string;
}

export const roomFolder = (log: CompanyLog, projectId: string) =>
  join(log.folder, 'rooms', projectId);

/** Its people make files there and search the web. Commands need the user's permission. */
export function openRoom(log: CompanyLog, { name, purpose, by }: NewRoom): Outcome {
  const now = Date.now();
  // Words that nameKey turns into nothing drop out, and when none is left the id falls back to
  // `room`.
  const slug = name.trim().split(/\s+/).map(nameKey).filter(Boolean).join('-').slice(0, 32);
  const projectId = `space-${slug || 'room'}-${now.toString(36)}`;
  const grant: ProjectGrant = {
    ...{ projectId, name, kind: 'space', path: roomFolder(log, projectId), scope: 'propose' },
    ...(purpose && { purpose }),
    ...{ team: [], budgetUsdPerDay: 0, branches: [], grantedAt: now },
  };
  const company = companyOf(log);
  return {
    news: [{ kind: 'room.opened', projectId, name, by }],
    records: {
      company: { ...company, grants: [...company.grants, grant], rev: (company.rev ?? 0) + 1 },
    },
  };
}
