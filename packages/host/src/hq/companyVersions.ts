import { failure, type HqCompany, type Result } from '@brenvik/shared-types';
import { mergeChange } from './mergeChange';

const VERSIONS_KEPT = 50;

/**
 * Pages send the whole record, and other windows or the company itself may have changed it since. `rev` tells from
 * which version a page started.
 */
export function createCompanyVersions() {
  const versions = new Map<string, HqCompany>();
  const nameOf = (client: string, rev: number) => `${client} ${rev}`;

  function remember(client: string, company: HqCompany) {
    const name = nameOf(client, company.rev ?? 0);
    versions.delete(name);
    versions.set(name, company);
    const [oldest] = versions.keys();
    if (versions.size > VERSIONS_KEPT && oldest) versions.delete(oldest);
  }

  return {
    /** Called with each version that is stored, whoever has made it. */
    note: (company: HqCompany) => remember('', company),
    /** What the record becomes. The company's own fields stay when the page does not know them. */
    join(
      client: string,
      sent: HqCompany,
      stored: HqCompany,
    ): Result<{ readonly company: HqCompany }> {
      const { rev = 0 } = sent;
      const known = rev === (stored.rev ?? 0) ? stored : versions.get(nameOf('', rev));
      // A page may save twice before it reads again. Its second change started from its first.
      const base = versions.get(nameOf(client, rev)) ?? known;
      if (!base) return failure('The company was changed elsewhere, and has been read again.');
      const joined = mergeChange(base, { ...ownFields(stored), ...sent }, stored);
      const grants = joined.grants.map((grant) => {
        const old = stored.grants.find(({ projectId }) => projectId === grant.projectId);
        return old ? { ...ownGrantFields(old), ...grant } : grant;
      });
      const company = { ...joined, grants, rev: (stored.rev ?? 0) + 1 };
      remember(client, sent);
      return { success: true, company };
    },
  };
}

const present = (fields: object) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));
const ownFields = ({ autonomy }: HqCompany) => present({ autonomy });
const ownGrantFields = ({ path, extraDesks, spareDesks }: HqCompany['grants'][number]) =>
  present({ path, extraDesks, spareDesks });
