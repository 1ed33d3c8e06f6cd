import type { CompanyLog, News, Records } from './companyLog';
import type { Outcome } from './engine';

/** Joins several acts into one write. Each of them reads the records as those before it have left them. */
export function gather(log: CompanyLog) {
  const news: News[] = [];
  let records: Records = {};
  const draft: CompanyLog = {
    ...log,
    record: (name) => (Object.hasOwn(records, name) ? records[name] : log.record(name)),
  };
  return {
    log: draft,
    add(act: Outcome): void {
      news.push(...(act.news ?? []));
      records = { ...records, ...act.records };
    },
    outcome: (): Outcome => ({ news, records }),
  };
}
