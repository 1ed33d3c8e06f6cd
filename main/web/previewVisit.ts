import type { WebAccount } from './webAccount';

const NAME = /^preview-([a-z\d]{10})-\d{1,5}\.(.+)$/;

/**
 * The gateway sends a browser here when it does not know it at a private preview. Answers the address that lets the owner
 * in, and undefined for previews of others and for addresses elsewhere: the pass in it would be theirs.
 */
export async function previewEntrance(
  asked: string,
  server: string,
  account: Pick<WebAccount, 'computers' | 'passForPreview'>,
): Promise<string | undefined> {
  if (!URL.canParse(asked)) return undefined;
  const { protocol, host, pathname, search } = new URL(asked);
  const own = new URL(server.replace('//gateway.', '//'));
  const [, code, domain] = NAME.exec(host) ?? [];
  if (!code || domain !== own.host || protocol !== own.protocol) return undefined;
  if (!(await account.computers()).some((computer) => computer.code === code)) return undefined;
  const query = new URLSearchParams({
    pass: await account.passForPreview(),
    to: pathname + search,
  });
  return `${protocol}//${host}/.brenvik/enter?${query}`;
}
